/*
 * Gives an input the text and the identifier that fit the controller in use. Each make has a
 * Family table; InputLabel picks the table by device, then looks up buttons by SDL's code and
 * works out axes from code and direction. Named makes the identifier from the table's text, so
 * changing a text there changes its identifier too. Keys take a path of their own through
 * detail::FindKey. GcInputLabel goes one step further back, from a GameCube input to the first
 * thing assigned to it.
 */
#include "engine/controls/labels.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"

namespace engine::controls {
namespace {

using i18n::TrLater;

constexpr const char* kUp = TrLater("D-pad Up");
constexpr const char* kDown = TrLater("D-pad Down");
constexpr const char* kLeft = TrLater("D-pad Left");
constexpr const char* kRight = TrLater("D-pad Right");
constexpr const char* kTouchpad = TrLater("Touchpad");

// The tables below fill this by position, in the order left, right, up, down.
struct Stick {
  const char* left;
  const char* right;
  const char* up;
  const char* down;
};
constexpr Stick kLeftStick = {TrLater("Left stick left"), TrLater("Left stick right"), TrLater("Left stick up"),
                              TrLater("Left stick down")};
constexpr Stick kRightStick = {TrLater("Right stick left"), TrLater("Right stick right"), TrLater("Right stick up"),
                               TrLater("Right stick down")};
constexpr Stick kControlStick = {TrLater("Control stick left"), TrLater("Control stick right"),
                                 TrLater("Control stick up"), TrLater("Control stick down")};
constexpr Stick kCStick = {TrLater("C-stick left"), TrLater("C-stick right"), TrLater("C-stick up"),
                           TrLater("C-stick down")};

// Names the parts of one make of controllers.
struct Family {
  // `buttons` is indexed by SDL's gamepad button code, which starts with the bottom, right, left
  // and top face buttons. Each table must fill all 26 places: one left out would be null, and
  // Named can't make a string of that.
  const char* prefix;
  std::array<const char*, kPadButtonCount> buttons;
  Stick left_stick;
  Stick right_stick;
  const char* left_trigger;
  const char* right_trigger;
};

// SDL's paddle codes alternate between right and left, which is why the names run P1, P3, P2, P4.
constexpr Family kXbox = {
    .prefix = "xbox",
    .buttons = {"A",  "B",  "X",       "Y",      "View",   "Xbox",   "Menu",   "LS",    "RS",
                "LB", "RB", kUp,       kDown,    kLeft,    kRight,   "Share",  "P1",    "P3",
                "P2", "P4", kTouchpad, "Misc 2", "Misc 3", "Misc 4", "Misc 5", "Misc 6"},
    .left_stick = kLeftStick,
    .right_stick = kRightStick,
    .left_trigger = "LT",
    .right_trigger = "RT",
};

constexpr Family kPlayStation = {
    .prefix = "ps",
    .buttons = {TrLater("Cross"),
                TrLater("Circle"),
                TrLater("Square"),
                TrLater("Triangle"),
                "Share",
                "PS",
                "Options",
                "L3",
                "R3",
                "L1",
                "R1",
                kUp,
                kDown,
                kLeft,
                kRight,
                TrLater("Mic"),
                TrLater("Right paddle"),
                TrLater("Left paddle"),
                TrLater("Right Fn"),
                TrLater("Left Fn"),
                kTouchpad,
                "Misc 2",
                "Misc 3",
                "Misc 4",
                "Misc 5",
                "Misc 6"},
    .left_stick = kLeftStick,
    .right_stick = kRightStick,
    .left_trigger = "L2",
    .right_trigger = "R2",
};

// The letters sit in other places than on Xbox controllers: code 0, the bottom button, is B here
// and A there.
constexpr Family kSwitch = {
    .prefix = "switch",
    .buttons = {"B",
                "A",
                "Y",
                "X",
                TrLater("Minus"),
                "Home",
                TrLater("Plus"),
                "LS",
                "RS",
                "L",
                "R",
                kUp,
                kDown,
                kLeft,
                kRight,
                TrLater("Capture"),
                TrLater("Right SR"),
                TrLater("Left SL"),
                TrLater("Right SL"),
                TrLater("Left SR"),
                kTouchpad,
                "Misc 2",
                "Misc 3",
                "Misc 4",
                "Misc 5",
                "Misc 6"},
    .left_stick = kLeftStick,
    .right_stick = kRightStick,
    .left_trigger = "ZL",
    .right_trigger = "ZR",
};

// Here Z is the right shoulder, code 10, and codes 22 and 23 are L and R. These have the same
// texts as the two trigger axes, so a click and a pull of one trigger get the same label.
constexpr Family kGameCube = {
    .prefix = "gc",
    .buttons = {"A",  "X",  "B",       "Y",      "Back", "Guide", "Start",  "LS",    "RS",
                "LB", "Z",  kUp,       kDown,    kLeft,  kRight,  "Misc 1", "P1",    "P3",
                "P2", "P4", kTouchpad, "Misc 2", "L",    "R",     "Misc 5", "Misc 6"},
    .left_stick = kControlStick,
    .right_stick = kCStick,
    .left_trigger = "L",
    .right_trigger = "R",
};

// Shares the prefix "gc" with the table above, so equal texts give equal identifiers, though Z is
// code 4 here and L and R are the shoulders, codes 9 and 10.
constexpr Family kNsoGameCube = {
    .prefix = "gc",
    .buttons = {"A",      "X",     "B",  "Y",  "Z",       "Home",   "Start",  "LS",
                "RS",     "L",     "R",  kUp,  kDown,     kLeft,    kRight,   TrLater("Capture"),
                "P1",     "P3",    "P2", "P4", kTouchpad, "Misc 2", "Misc 3", "Misc 4",
                "Misc 5", "Misc 6"},
    .left_stick = kControlStick,
    .right_stick = kCStick,
    .left_trigger = "L",
    .right_trigger = "R",
};

constexpr Family kGeneric = {
    .prefix = "pad",
    .buttons = {"A",  "B",  "X",       "Y",      "Back",   "Guide",  "Start",  "LS",    "RS",
                "LB", "RB", kUp,       kDown,    kLeft,    kRight,   "Misc 1", "P1",    "P3",
                "P2", "P4", kTouchpad, "Misc 2", "Misc 3", "Misc 4", "Misc 5", "Misc 6"},
    .left_stick = kLeftStick,
    .right_stick = kRightStick,
    .left_trigger = "LT",
    .right_trigger = "RT",
};

// The keyboard, kGeneric and values outside the enum all get the generic table, so there is always
// one to refer to.
const Family& FamilyOf(Device device) {
  switch (device) {
  case Device::kXbox:
    return kXbox;
  case Device::kPlayStation:
    return kPlayStation;
  case Device::kSwitch:
    return kSwitch;
  case Device::kGameCube:
    return kGameCube;
  case Device::kNsoGameCube:
    return kNsoGameCube;
  default:
    return kGeneric;
  }
}

// Makes the identifier of both texts: lower-case letters, digits and single underscores between them.
ButtonLabel Named(const char* prefix, std::string text) {
  std::string slug;
  for (const char c : text) {
    const char lower = base::AsciiLower(c);
    if ((lower >= 'a' && lower <= 'z') || (lower >= '0' && lower <= '9')) {
      slug += lower;
    } else if (c == '-') {
      slug += "minus";
    } else if (c == '+') {
      slug += "plus";
    } else if (!slug.empty() && slug.back() != '_') {
      slug += '_';
    }
  }
  while (slug.ends_with('_')) slug.pop_back();
  return {std::move(text), std::string(prefix) + "_" + slug};
}

// A key without an entry is still told apart by its number: code 300 would give "Key 300" and
// "key_300".
ButtonLabel KeyLabel(std::uint16_t code) {
  const detail::KeyInfo* const key = detail::FindKey(code);
  if (key != nullptr) return {std::string(i18n::PlainOf(key->label)), std::string("key_") + key->token};
  const std::string number = std::to_string(code);
  return {"Key " + number, "key_" + number};
}

// SDL numbers the axes left x, left y, right x, right y, left trigger, right trigger. Even codes
// below 4 are therefore the sideways ones, and triggers are handled first because their direction
// doesn't matter. Code 3 with direction -1 is "Right stick up" on an Xbox controller and "C-stick
// up" on a GameCube one.
ButtonLabel AxisLabel(const Input& axis, const Family& family) {
  if (axis.code == 4) return Named(family.prefix, family.left_trigger);
  if (axis.code == 5) return Named(family.prefix, family.right_trigger);
  if (axis.code > 5) return {};
  const Stick& stick = axis.code <= 1 ? family.left_stick : family.right_stick;
  const bool sideways = axis.code % 2 == 0;
  if (axis.direction < 0) return Named(family.prefix, sideways ? stick.left : stick.up);
  return Named(family.prefix, sideways ? stick.right : stick.down);
}

} // namespace

ButtonLabel InputLabel(const Input& input, Device device) {
  const Family& family = FamilyOf(device);
  switch (input.kind) {
  case InputKind::kKey:
    return KeyLabel(input.code);
  case InputKind::kButton:
    return input.code < family.buttons.size() ? Named(family.prefix, family.buttons[input.code]) : ButtonLabel{};
  case InputKind::kAxis:
    return AxisLabel(input, family);
  case InputKind::kLabel:
    // A letter is turned into the button that carries it on this device and then labelled as that
    // button. The second call gets a button, so it goes no deeper.
    return InputLabel(Button(LabelPosition(static_cast<FaceLabel>(input.code), device)), device);
  case InputKind::kNone:
    break;
  }
  return {};
}

// Only the first assigned input is named, even when the list has more. An input outside the enum
// is turned away before it can index the key array, and an empty list gives an empty label.
ButtonLabel GcInputLabel(const PortMap& map, GcInput input, Device device) {
  if (static_cast<std::size_t>(input) >= kGcInputCount) return {};
  const InputList list = device == Device::kKeyboard ? map.keyboard.keys[input] : PadInputs(map.gamepad, input, device);
  return list.empty() ? ButtonLabel{} : InputLabel(list.front(), device);
}

} // namespace engine::controls
