// Decides which PC controller plays which of the four ports.
#pragma once

#include "engine/controls/controls.h"

namespace engine::controls {

// Says what a port is to be played with. A particular controller is known by its model and, among several of one model,
// by its place among them, so that the choice outlives unplugging and restarts.
struct ControllerChoice {
  enum class Mode : std::uint8_t { kAuto, kNone, kPad };

  Mode mode = Mode::kAuto;
  std::string guid; // 32 lower-case hexadecimal digits
  int index = 0;
  std::string name; // shown to people, never compared with a controller's name

  friend bool operator==(const ControllerChoice&, const ControllerChoice&) = default;
};
using PortChoices = std::array<ControllerChoice, kPortCount>;

// Describes a plugged-in controller. The order of a list of them numbers controllers of one model.
struct ConnectedPad {
  std::string guid;
  std::string name;
  std::uint16_t vendor = 0; // 0: not known
  std::uint16_t product = 0;
};

// Writes "auto", "none" or "GUID#INDEX|NAME".
std::string ChoiceText(const ControllerChoice& choice);
bool ParseChoice(std::string_view text, ControllerChoice& out); // false leaves `out` alone

// Counts the controllers of the same model that stand before position `i`.
int NthOfModel(const std::vector<ConnectedPad>& pads, std::size_t i);

// Tells whether the pad is the controls of a handheld PC.
bool IsBuiltInPad(const ConnectedPad& pad);

// Tells whether the automatic port may follow whichever controller is pressed: it may while nobody else plays with one.
bool AutoFollowsPresses(const PortChoices& choices);

// Gives the position that an automatic port should prefer, or -1. `pressed` is the controller pressed last, or
// negative.
int PreferredAutoPad(const std::vector<ConnectedPad>& pads, int pressed);

// Gives each port's position in `pads`, or -1. Ports that want a particular controller go first, then lower ports.
std::array<int, kPortCount> AssignControllers(const PortChoices& choices, const std::vector<ConnectedPad>& pads);

} // namespace engine::controls
