// Names the controls: what a GameCube controller has, what a PC controller or a keyboard has, and the tokens by which
// settings.ini names them. Ports count from 0 in code and from 1 in setting ids and texts.
#pragma once

#include "engine/i18n/i18n.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine::controls {

inline constexpr int kPortCount = 4;

struct Name {
  const char* id;    // in setting ids and scripts
  const char* label; // in English, for people
};

enum class GcInput : std::uint8_t {
  kA,
  kB,
  kX,
  kY,
  kZ,
  kL,
  kR,
  kStart,
  kDpadUp,
  kDpadDown,
  kDpadLeft,
  kDpadRight,
  kStickUp,
  kStickDown,
  kStickLeft,
  kStickRight,
  kCUp,
  kCDown,
  kCLeft,
  kCRight,
};
inline constexpr std::size_t kGcInputCount = 20;
inline constexpr std::array<Name, kGcInputCount> kGcInputs = {{
    {"a", "A"},
    {"b", "B"},
    {"x", "X"},
    {"y", "Y"},
    {"z", "Z"},
    {"l", "L"},
    {"r", "R"},
    {"start", "Start"},
    {"dpad_up", i18n::TrLater("D-pad up")},
    {"dpad_down", i18n::TrLater("D-pad down")},
    {"dpad_left", i18n::TrLater("D-pad left")},
    {"dpad_right", i18n::TrLater("D-pad right")},
    {"stick_up", i18n::TrLater("Main stick up")},
    {"stick_down", i18n::TrLater("Main stick down")},
    {"stick_left", i18n::TrLater("Main stick left")},
    {"stick_right", i18n::TrLater("Main stick right")},
    {"c_up", i18n::TrLater("C-stick up")},
    {"c_down", i18n::TrLater("C-stick down")},
    {"c_left", i18n::TrLater("C-stick left")},
    {"c_right", i18n::TrLater("C-stick right")},
}};

// Actions are what a port does besides playing. Each works only while its game setting is on.
enum class Action : std::uint8_t { kFastForward, kSpeedrunBreak, kReplayBar, kCheatMenu };
inline constexpr std::size_t kActionCount = 4;
inline constexpr std::array<Name, kActionCount> kActions = {{
    {"fast_forward", i18n::TrLater("Fast-forward")},
    {"speedrun_break", i18n::TrLater("Speedrun break")},
    {"replay_bar", i18n::TrLater("Replay bar")},
    {"cheat_menu", i18n::TrLater("Cheat menu")},
}};

// Targets are what the game reads from a port: twelve buttons, then six numbers.
enum class Target : std::uint8_t {
  kA,
  kB,
  kX,
  kY,
  kZ,
  kStart,
  kL,
  kR,
  kUp,
  kDown,
  kLeft,
  kRight,
  kLeftX,
  kLeftY,
  kRightX,
  kRightY,
  kTriggerL,
  kTriggerR,
};
inline constexpr std::array<const char*, 18> kTargetIds = {
    "a",    "b",    "x",     "y",      "z",      "start",   "l",       "r",         "up",
    "down", "left", "right", "left_x", "left_y", "right_x", "right_y", "trigger_l", "trigger_r"};

// The kind of a controller decides its standard buttons and what they are called.
enum class Device : std::uint8_t {
  kKeyboard,
  kXbox,
  kPlayStation,
  kSwitch,
  kGameCube,    // through the USB adapter
  kNsoGameCube, // the Switch Online GameCube controller
  kGeneric,
};
inline constexpr std::array<const char*, 7> kDeviceIds = {"keyboard", "xbox",         "playstation", "switch",
                                                          "gamecube", "nso_gamecube", "generic"};

// The layout says where GameCube A, B, X and Y go: by place, by printed letter, or by letter on Switch controllers
// alone.
enum class Layout : std::uint8_t { kPosition, kLabel, kAuto };

// These letters are printed on face buttons.
enum class FaceLabel : std::uint8_t { kA, kB, kX, kY };
inline constexpr std::array<const char*, 4> kLabelTokens = {"a", "b", "x", "y"};

enum class InputKind : std::uint8_t { kNone, kKey, kButton, kAxis, kLabel };

// An input is one key, pad button, half of an axis or lettered face button. Codes are SDL's: scancodes, gamepad buttons
// and axes.
struct Input {
  InputKind kind = InputKind::kNone;
  std::uint16_t code = 0;
  std::int8_t direction = 0; // of an axis: +1 for right, down or pulled, -1 for left or up

  friend bool operator==(const Input&, const Input&) = default;
};

using InputList = std::vector<Input>;
using PadList = std::optional<InputList>; // no value: the controller's standard buttons

inline constexpr std::uint16_t kPadButtonCount = 26;
inline constexpr std::uint16_t kPadAxisCount = 6;

constexpr Input Key(std::uint16_t code) { return {InputKind::kKey, code, 0}; }
constexpr Input Button(std::uint16_t code) { return {InputKind::kButton, code, 0}; }
constexpr Input Axis(std::uint16_t code, int direction) {
  return {InputKind::kAxis, code, static_cast<std::int8_t>(direction)};
}
constexpr Input Label(FaceLabel label) { return {InputKind::kLabel, static_cast<std::uint16_t>(label), 0}; }

// These give empty texts for values outside the tables.
const char* GcInputId(GcInput input);
const char* GcInputName(GcInput input);
const char* ActionId(Action action);
const char* ActionName(Action action);
const char* TargetId(Target target);
const char* DeviceId(Device device); // gives "generic" for an unknown one
std::optional<GcInput> GcInputFromId(std::string_view id);
std::optional<Action> ActionFromId(std::string_view id);

constexpr bool IsAxisTarget(Target target) { return target >= Target::kLeftX && target <= Target::kTriggerR; }

std::optional<Input> ParseKeyToken(std::string_view text);
std::optional<Input> ParsePadToken(std::string_view text);
std::string InputToken(const Input& input); // gives "none" where there is no token

// Lists are tokens with commas between them, "none" or, for pads, "default". A list with anything else in it is refused
// and leaves `out` empty, or without a value.
std::string KeyListText(const InputList& list);
std::string PadListText(const PadList& list);
bool ParseKeyList(std::string_view text, InputList& out);
bool ParsePadList(std::string_view text, PadList& out);

namespace detail {

struct KeyInfo {
  std::uint16_t code; // a key of the USB HID standard, as SDL's scancodes are
  const char* token;
  const char* label;
};

// Gives null for keys that settings.ini has no word for.
const KeyInfo* FindKey(std::uint16_t code);

} // namespace detail

} // namespace engine::controls
