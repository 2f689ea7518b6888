/*
 * Builds the default bindings of a controller port and works out which pad buttons play a GameCube
 * input. PadInputs prefers the map's own list; without one, DefaultPadInputs picks by device and
 * layout, either as SDL button places or as letters, which LabelPosition can turn into places.
 * Presets are rows of one table: ApplyPadPreset writes a row into a map, and PadPresetOf finds the
 * row again by applying each and comparing. The functions share only constant tables and return
 * new values.
 */
#include "engine/controls/port_map.h"

#include "engine/i18n/i18n.h"

#include <algorithm>

namespace engine::controls {
namespace {

using i18n::TrLater;

// These are SDL's gamepad buttons. The adapter's driver reports the clicks of L and R as the last two.
constexpr std::uint16_t kSouth = 0, kEast = 1, kWest = 2, kNorth = 3, kBack = 4, kStart = 6, kRightStickClick = 8,
                        kLeftShoulder = 9, kRightShoulder = 10, kDpadUp = 11, kDpadDown = 12, kDpadLeft = 13,
                        kDpadRight = 14, kAdapterL = 22, kAdapterR = 23;
constexpr Input kLeftTrigger = Axis(4, +1), kRightTrigger = Axis(5, +1);

// Token n goes to the GcInput of value n, as DefaultKeyboard copies by place: "q" at index 5 plays
// L. Reordering either side moves the keys.
constexpr std::array<const char*, kGcInputCount> kDefaultKeys = {
    "x", "z", "c", "s", "d", "q", "w", "enter", "t", "g", "f", "h", "up", "down", "left", "right", "i", "k", "j", "l"};
constexpr std::array<const char*, kActionCount> kDefaultActionKeys = {"tab", "f6", "h", "f5"};

// An unknown token makes value() throw, so a misspelt default does not pass as an unbound key.
InputList KeyList(const char* token) { return {ParseKeyToken(token).value()}; }

bool GoesByLabel(Layout layout, Device device) {
  return layout == Layout::kLabel || (layout == Layout::kAuto && device == Device::kSwitch);
}

// A list set to nothing counts too: has_value() looks for a choice, not for buttons in it.
bool HasOwnButtons(const GamepadMap& map) {
  return std::ranges::any_of(map.inputs, [](const PadList& list) { return list.has_value(); });
}

// Two kinds have a separate button for the click, listed beside the trigger's travel; the rest
// have only the axis.
InputList StandardTrigger(Device device, std::uint16_t adapter_click, std::uint16_t shoulder, Input trigger) {
  if (device == Device::kGameCube) return {Button(adapter_click), trigger};
  if (device == Device::kNsoGameCube) return {Button(shoulder), trigger};
  return {trigger};
}

struct PadPresetInfo {
  const char* name;
  Device kind;
  Layout layout;
};
// Indexed by PadPreset, so the rows keep that enumeration's order. No two rows share a kind, so a
// map matches one preset at most.
constexpr std::array<PadPresetInfo, kPadPresetCount> kPadPresets = {{
    {TrLater("GameCube controller (adapter)"), Device::kGameCube, Layout::kPosition},
    {"Xbox", Device::kXbox, Layout::kPosition},
    {"PlayStation", Device::kPlayStation, Layout::kPosition},
    {"Switch Pro", Device::kSwitch, Layout::kLabel},
}};

} // namespace

KeyboardMap DefaultKeyboard(int port) {
  KeyboardMap map;
  if (port == 0) std::ranges::transform(kDefaultKeys, map.keys.begin(), KeyList);
  return map;
}

GamepadMap DefaultGamepad() { return {}; }

ControllerChoice DefaultChoice(int port) {
  ControllerChoice choice;
  if (port != 0) choice.mode = ControllerChoice::Mode::kNone;
  return choice;
}

ActionMap DefaultActions(int port) {
  ActionMap map;
  if (port == 0) std::ranges::transform(kDefaultActionKeys, map.keys.begin(), KeyList);
  // Pad actions go to every port, while only port 0 gets keys.
  map.pads[Action::kFastForward] = {Button(kRightStickClick)};
  map.pads[Action::kSpeedrunBreak] = {Button(kBack)};
  // Bound by letter, Y lies west on a Switch controller and north on the others.
  map.pads[Action::kReplayBar] = {Label(FaceLabel::kY)};
  map.pads[Action::kCheatMenu] = {Button(kLeftShoulder), Button(kRightShoulder), Button(kStart)};
  return map;
}

PortMap DefaultPort(int port) {
  return {DefaultKeyboard(port), DefaultGamepad(), DefaultChoice(port), DefaultActions(port)};
}

InputList DefaultPadInputs(GcInput input, Device device, Layout layout) {
  const bool by_label = GoesByLabel(layout, device);
  // Where this holds, GameCube B is the west button and X the east one; elsewhere the two swap.
  // Bindings by letter ignore it.
  const bool b_is_left = device == Device::kXbox || device == Device::kGameCube || device == Device::kNsoGameCube;
  const auto face = [&](FaceLabel label, std::uint16_t button) -> InputList {
    return {by_label ? Label(label) : Button(button)};
  };
  switch (input) {
  case GcInput::kA:
    return face(FaceLabel::kA, kSouth);
  case GcInput::kB:
    return face(FaceLabel::kB, b_is_left ? kWest : kEast);
  case GcInput::kX:
    return face(FaceLabel::kX, b_is_left ? kEast : kWest);
  case GcInput::kY:
    return face(FaceLabel::kY, kNorth);
  case GcInput::kZ:
    return {Button(device == Device::kNsoGameCube ? kBack : kRightShoulder)};
  case GcInput::kL:
    return StandardTrigger(device, kAdapterL, kLeftShoulder, kLeftTrigger);
  case GcInput::kR:
    return StandardTrigger(device, kAdapterR, kRightShoulder, kRightTrigger);
  case GcInput::kStart:
    return {Button(kStart)};
  case GcInput::kDpadUp:
    return {Button(kDpadUp)};
  case GcInput::kDpadDown:
    return {Button(kDpadDown)};
  case GcInput::kDpadLeft:
    return {Button(kDpadLeft)};
  case GcInput::kDpadRight:
    return {Button(kDpadRight)};
  case GcInput::kStickUp:
    return {Axis(1, -1)};
  case GcInput::kStickDown:
    return {Axis(1, +1)};
  case GcInput::kStickLeft:
    return {Axis(0, -1)};
  case GcInput::kStickRight:
    return {Axis(0, +1)};
  case GcInput::kCUp:
    return {Axis(3, -1)};
  case GcInput::kCDown:
    return {Axis(3, +1)};
  case GcInput::kCLeft:
    return {Axis(2, -1)};
  case GcInput::kCRight:
    return {Axis(2, +1)};
  }
  // Only a value outside the enumeration, such as 20, gets here, and it plays nothing.
  return {};
}

InputList PadInputs(const GamepadMap& map, GcInput input, Device device) {
  const auto i = static_cast<std::size_t>(input);
  // An own list that is empty is returned as it is, so an unbound input does not get its standard
  // button back.
  if (i < map.inputs.size() && map.inputs[i]) return *map.inputs[i];
  return DefaultPadInputs(input, device, map.layout);
}

std::uint16_t LabelPosition(FaceLabel label, Device device) {
  using Positions = std::array<std::uint16_t, 4>; // the buttons of A, B, X and Y
  static constexpr Positions kOfSwitch = {kEast, kSouth, kNorth, kWest};
  static constexpr Positions kOfGameCube = {kSouth, kWest, kEast, kNorth};
  static constexpr Positions kOfOthers = {kSouth, kEast, kWest, kNorth};
  const bool gamecube = device == Device::kGameCube || device == Device::kNsoGameCube;
  const Positions& positions = device == Device::kSwitch ? kOfSwitch : gamecube ? kOfGameCube : kOfOthers;
  // The remainder keeps an odd label inside the table: 5 reads as 1, the place of B.
  return positions[static_cast<std::size_t>(label) % positions.size()];
}

bool UsesDefaultButtons(const GamepadMap& map, Device device) {
  return !GoesByLabel(map.layout, device) && !map.kind && !HasOwnButtons(map);
}

const char* PadPresetName(PadPreset preset) {
  const auto i = static_cast<std::size_t>(preset);
  return i < kPadPresets.size() ? kPadPresets[i].name : "";
}

GamepadMap ApplyPadPreset(GamepadMap map, PadPreset preset) {
  // A preset past the table takes the last row.
  const PadPresetInfo& info = kPadPresets[std::min(static_cast<std::size_t>(preset), kPadPresets.size() - 1)];
  map.kind = info.kind;
  map.layout = info.layout;
  map.inputs = {};
  return map;
}

std::optional<PadPreset> PadPresetOf(const GamepadMap& map) {
  for (std::size_t i = 0; i < kPadPresets.size(); ++i) {
    const auto preset = static_cast<PadPreset>(i);
    // Rumble, deadzones and click points come from the map itself and so cannot differ here; only
    // kind, layout and buttons decide.
    if (ApplyPadPreset(map, preset) == map) return preset;
  }
  return std::nullopt;
}

} // namespace engine::controls
