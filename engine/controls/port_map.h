// Holds the bindings of a controller port, their defaults, and the standard buttons of each kind of controller.
#pragma once

#include "engine/controls/controllers.h"
#include "engine/controls/controls.h"

namespace engine::controls {

// Has one element for each value of an enumeration.
template <typename Key, typename T, std::size_t kCount>
struct PerValue : std::array<T, kCount> {
  using std::array<T, kCount>::operator[];
  T& operator[](Key key) { return (*this)[static_cast<std::size_t>(key)]; }
  const T& operator[](Key key) const { return (*this)[static_cast<std::size_t>(key)]; }
};
template <typename T>
using PerGcInput = PerValue<GcInput, T, kGcInputCount>;
template <typename T>
using PerAction = PerValue<Action, T, kActionCount>;

struct KeyboardMap {
  PerGcInput<InputList> keys;
  Input walk;         // while held, the main-stick keys tilt only part way
  int walk_tilt = 50; // how far they then tilt, in percent

  friend bool operator==(const KeyboardMap&, const KeyboardMap&) = default;
};

// Deadzones and click points are parts of the way that a stick or trigger can move.
struct GamepadMap {
  Layout layout = Layout::kAuto;
  std::optional<Device> kind; // no value takes what the controller says it is
  bool rumble = true;
  PerGcInput<PadList> inputs;
  float left_stick_deadzone = 8000.0F / 32767.0F;
  float right_stick_deadzone = 8000.0F / 32767.0F;
  float l_click = 31151.0F / 32767.0F;
  float r_click = 31151.0F / 32767.0F;

  friend bool operator==(const GamepadMap&, const GamepadMap&) = default;
};

struct ActionMap {
  PerAction<InputList> keys;
  PerAction<InputList> pads;

  friend bool operator==(const ActionMap&, const ActionMap&) = default;
};

struct PortMap {
  KeyboardMap keyboard;
  GamepadMap gamepad;
  ControllerChoice controller;
  ActionMap actions;

  friend bool operator==(const PortMap&, const PortMap&) = default;
};

KeyboardMap DefaultKeyboard(int port);
GamepadMap DefaultGamepad();
ControllerChoice DefaultChoice(int port);
ActionMap DefaultActions(int port);
PortMap DefaultPort(int port);

// Gives the standard buttons of an input on that kind of controller.
InputList DefaultPadInputs(GcInput input, Device device, Layout layout);

// Gives the buttons in force: the map's own, even if that is none at all, or the standard ones.
InputList PadInputs(const GamepadMap& map, GcInput input, Device device);

// Gives the SDL face button that bears the letter.
std::uint16_t LabelPosition(FaceLabel label, Device device);

// Tells whether the map leaves that device all its standard buttons, by place.
bool UsesDefaultButtons(const GamepadMap& map, Device device);

enum class PadPreset : std::uint8_t { kGameCube, kXbox, kPlayStation, kSwitchPro };
inline constexpr std::size_t kPadPresetCount = 4;
const char* PadPresetName(PadPreset preset);

// Replaces kind, layout and all buttons; rumble, deadzones and click points stay.
GamepadMap ApplyPadPreset(GamepadMap map, PadPreset preset);
std::optional<PadPreset> PadPresetOf(const GamepadMap& map);

} // namespace engine::controls
