// Turns a port's maps and the state of keyboard and pad into what the game reads from the port.
#pragma once

#include "engine/controls/port_map.h"

namespace engine::controls {

struct Binding {
  Input input;
  Target target = Target::kA;
  float scale = 1;        // multiplies the value where the target is a number
  float threshold = 0.5F; // the button counts as pressed from here on
  float deadzone = 0;     // the input counts as 0 up to here
  Input modifier;         // must be held as well, unless it is none
};

struct RawInputs {
  std::vector<std::uint16_t> keys; // held now
  std::array<bool, kPadButtonCount> buttons{};
  std::array<float, kPadAxisCount> axes{}; // SDL's values / 32767: y grows downwards, triggers go from 0 to 1
};

// Holds the start of a GameCube controller's status record. Up and right are positive.
struct PadState {
  std::uint16_t buttons = 0;
  std::int8_t stick_x = 0, stick_y = 0;
  std::int8_t cstick_x = 0, cstick_y = 0;
  std::uint8_t trigger_l = 0, trigger_r = 0;

  friend bool operator==(const PadState&, const PadState&) = default;
};
static_assert(sizeof(PadState) == 8);

// Gives the target's bit of `PadState::buttons`; 0 for numbers.
std::uint16_t ButtonBit(Target target);

std::vector<Binding> ResolveKeyboard(const KeyboardMap& map);

// `device` is the map's kind or else the controller's own. Set `derive_clicks` when the controller's triggers have no
// click of their own: pulling them far enough then presses L and R.
std::vector<Binding> ResolveGamepad(const GamepadMap& map, Device device, bool derive_clicks);

// `bindings` may hold those of keyboard and pad together, in any order.
float TargetValue(const std::vector<Binding>& bindings, Target target, const RawInputs& raw);
PadState Evaluate(const std::vector<Binding>& bindings, const RawInputs& raw);

} // namespace engine::controls
