// Names inputs as the player's own controller does.
#pragma once

#include "engine/controls/port_map.h"

namespace engine::controls {

struct ButtonLabel {
  std::string text; // in English
  std::string id;   // always the same for the same button

  friend bool operator==(const ButtonLabel&, const ButtonLabel&) = default;
};

// Both texts are empty where there is nothing to name.
ButtonLabel InputLabel(const Input& input, Device device);

// Names the first key or pad button that plays a GameCube input.
ButtonLabel GcInputLabel(const PortMap& map, GcInput input, Device device);

} // namespace engine::controls
