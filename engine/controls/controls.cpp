/*
 * Translates keys, pad inputs, actions and devices between their codes, the words used in settings
 * and the names shown to people. One table serves both directions, so a word that parses to an
 * input is also the word written for it. Lists are cut up by SplitList and read piece by piece
 * through ParseAll, and KeyListText and PadListText write them back. Pad lists have a state more
 * than key lists: "default" is an unset optional, while "none" is a list that is set but empty.
 */
#include "engine/controls/controls.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <algorithm>

namespace engine::controls {

using i18n::TrLater;

namespace detail {
namespace {

// Each row holds a key's code, its word in settings and its label. The codes follow the USB HID
// keyboard usages, with gaps; a key without a row can't be parsed and is written as "none". The
// array's size must equal the number of rows, because spare ones would take part in the searches.
// Changing a word makes settings that use the old one unreadable.
constexpr std::array<KeyInfo, 97> kKeys = {{
    {4, "a", "A"},
    {5, "b", "B"},
    {6, "c", "C"},
    {7, "d", "D"},
    {8, "e", "E"},
    {9, "f", "F"},
    {10, "g", "G"},
    {11, "h", "H"},
    {12, "i", "I"},
    {13, "j", "J"},
    {14, "k", "K"},
    {15, "l", "L"},
    {16, "m", "M"},
    {17, "n", "N"},
    {18, "o", "O"},
    {19, "p", "P"},
    {20, "q", "Q"},
    {21, "r", "R"},
    {22, "s", "S"},
    {23, "t", "T"},
    {24, "u", "U"},
    {25, "v", "V"},
    {26, "w", "W"},
    {27, "x", "X"},
    {28, "y", "Y"},
    {29, "z", "Z"},
    {30, "1", "1"},
    {31, "2", "2"},
    {32, "3", "3"},
    {33, "4", "4"},
    {34, "5", "5"},
    {35, "6", "6"},
    {36, "7", "7"},
    {37, "8", "8"},
    {38, "9", "9"},
    {39, "0", "0"},
    {40, "enter", TrLater("Enter##key")},
    {41, "escape", TrLater("Esc##key")},
    {42, "backspace", TrLater("Backspace##key")},
    {43, "tab", TrLater("Tab##key")},
    {44, "space", TrLater("Space##key")},
    {45, "minus", "-"},
    {46, "equals", "="},
    {47, "lbracket", "["},
    {48, "rbracket", "]"},
    {49, "backslash", "\\"},
    {51, "semicolon", ";"},
    {52, "apostrophe", "'"},
    {53, "grave", "`"},
    {54, "comma", ","},
    {55, "period", "."},
    {56, "slash", "/"},
    {57, "capslock", TrLater("Caps Lock##key")},
    {58, "f1", "F1"},
    {59, "f2", "F2"},
    {60, "f3", "F3"},
    {61, "f4", "F4"},
    {62, "f5", "F5"},
    {63, "f6", "F6"},
    {64, "f7", "F7"},
    {65, "f8", "F8"},
    {66, "f9", "F9"},
    {67, "f10", "F10"},
    {68, "f11", "F11"},
    {69, "f12", "F12"},
    {73, "insert", TrLater("Insert##key")},
    {74, "home", TrLater("Home##key")},
    {75, "pageup", TrLater("Page Up##key")},
    {76, "delete", TrLater("Delete##key")},
    {77, "end", TrLater("End##key")},
    {78, "pagedown", TrLater("Page Down##key")},
    {79, "right", TrLater("Right Arrow##key")},
    {80, "left", TrLater("Left Arrow##key")},
    {81, "down", TrLater("Down Arrow##key")},
    {82, "up", TrLater("Up Arrow##key")},
    {84, "kp_divide", "Num /"},
    {85, "kp_multiply", "Num *"},
    {86, "kp_minus", "Num -"},
    {87, "kp_plus", "Num +"},
    {88, "kp_enter", TrLater("Num Enter##key")},
    {89, "kp_1", "Num 1"},
    {90, "kp_2", "Num 2"},
    {91, "kp_3", "Num 3"},
    {92, "kp_4", "Num 4"},
    {93, "kp_5", "Num 5"},
    {94, "kp_6", "Num 6"},
    {95, "kp_7", "Num 7"},
    {96, "kp_8", "Num 8"},
    {97, "kp_9", "Num 9"},
    {98, "kp_0", "Num 0"},
    {99, "kp_period", "Num ."},
    {224, "lctrl", TrLater("Left Ctrl##key")},
    {225, "lshift", TrLater("Left Shift##key")},
    {226, "lalt", TrLater("Left Alt##key")},
    {228, "rctrl", TrLater("Right Ctrl##key")},
    {229, "rshift", TrLater("Right Shift##key")},
    {230, "ralt", TrLater("Right Alt##key")},
}};

// The position is the button's code, so inserting or moving a word would change what saved
// settings mean.
constexpr std::array<const char*, kPadButtonCount> kPadButtonTokens = {
    "south",        "east",         "west",      "north",     "back",     "guide",     "start",
    "lstick_click", "rstick_click", "lshoulder", "rshoulder", "dpad_up",  "dpad_down", "dpad_left",
    "dpad_right",   "misc1",        "rpaddle1",  "lpaddle1",  "rpaddle2", "lpaddle2",  "touchpad",
    "misc2",        "misc3",        "misc4",     "misc5",     "misc6"};

struct AxisToken {
  Input input;
  const char* token;
};
constexpr std::size_t kAxisTokenCount = 10;
// Each half of a stick axis has its own word, while triggers have just the positive half. Up is -1
// because SDL's y axes grow downwards; the sign a stick gets in the game comes from the binding
// instead.
constexpr std::array<AxisToken, kAxisTokenCount> kAxisTokens = {{
    {Axis(0, -1), "lstick_left"},
    {Axis(0, +1), "lstick_right"},
    {Axis(1, -1), "lstick_up"},
    {Axis(1, +1), "lstick_down"},
    {Axis(2, -1), "rstick_left"},
    {Axis(2, +1), "rstick_right"},
    {Axis(3, -1), "rstick_up"},
    {Axis(3, +1), "rstick_down"},
    {Axis(4, +1), "ltrigger"},
    {Axis(5, +1), "rtrigger"},
}};

} // namespace

// The result points into the constant table, so it stays valid and nobody frees it. It is null for
// a code without a row.
const KeyInfo* FindKey(std::uint16_t code) {
  const auto* const key = std::ranges::find(kKeys, code, &KeyInfo::code);
  return key != kKeys.end() ? key : nullptr;
}

} // namespace detail

namespace {

template <std::size_t kCount>
std::optional<std::size_t> PositionOf(const std::array<const char*, kCount>& words, std::string_view word) {
  // Comparing with a string_view compares the characters, not the pointers.
  const auto found = std::ranges::find(words, word);
  if (found == words.end()) return std::nullopt;
  return static_cast<std::size_t>(found - words.begin());
}

// Casts the position found to the enum, so `names` must be in the enum's order, without gaps.
template <typename Value, std::size_t kCount>
std::optional<Value> ValueFromId(const std::array<Name, kCount>& names, std::string_view id) {
  const auto found = std::ranges::find(names, id, &Name::id);
  if (found == names.end()) return std::nullopt;
  return static_cast<Value>(found - names.begin());
}

template <typename Value, std::size_t kCount>
Name NameOf(const std::array<Name, kCount>& names, Value value) {
  const auto i = static_cast<std::size_t>(value);
  // A value beyond the table gives empty strings rather than null, so the id and name functions
  // below always return usable text.
  return i < kCount ? names[i] : Name{"", ""};
}

// Like NameOf for plain words, but the caller picks the fallback. It takes raw input codes as well
// as enums, which is why the bounds check matters: a code may be larger than the table.
template <typename Value, std::size_t kCount>
const char* WordOf(const std::array<const char*, kCount>& words, Value value, const char* otherwise) {
  const auto i = static_cast<std::size_t>(value);
  return i < kCount ? words[i] : otherwise;
}

// Gives the pieces between the commas; none at all when one of them is blank.
std::vector<std::string_view> SplitList(std::string_view text) {
  std::vector<std::string_view> pieces;
  // The comparison includes the end, so text after a last comma counts as a piece. "a," comes to
  // start 2, equal to the size, finds a blank piece and gives nothing; "a" goes from 0 to 2, past
  // its size of 1, and stops with one piece.
  for (std::size_t start = 0; start <= text.size();) {
    // Without a further comma, `find` gives npos, and the minimum turns that into the end of the
    // text.
    const std::size_t comma = std::min(text.find(',', start), text.size());
    const std::string_view piece = base::TrimBlanks(text.substr(start, comma - start));
    if (piece.empty()) return {};
    pieces.push_back(piece);
    start = comma + 1;
  }
  return pieces;
}

// Gives each input once, in the list's order; nothing when one piece is no token.
std::optional<InputList> ParseAll(const std::vector<std::string_view>& pieces,
                                  std::optional<Input> (*parse)(std::string_view)) {
  InputList list;
  for (const std::string_view piece : pieces) {
    // The parser is handed in, so key and pad lists share this loop. One unknown word fails the
    // whole list, and no part of it is kept.
    const std::optional<Input> input = parse(piece);
    if (!input) return std::nullopt;
    if (std::ranges::find(list, *input) == list.end()) list.push_back(*input);
  }
  return list;
}

// The special words count only when they stand alone. "none, a" goes on to the token parser, which
// has no key called "none", and so fails.
bool IsOnly(const std::vector<std::string_view>& pieces, std::string_view word) {
  return pieces.size() == 1 && pieces.front() == word;
}

} // namespace

const char* GcInputId(GcInput input) { return NameOf(kGcInputs, input).id; }
const char* GcInputName(GcInput input) { return NameOf(kGcInputs, input).label; }
const char* ActionId(Action action) { return NameOf(kActions, action).id; }
const char* ActionName(Action action) { return NameOf(kActions, action).label; }
const char* TargetId(Target target) { return WordOf(kTargetIds, target, ""); }
// A device beyond the table is written as "generic" rather than as an empty word.
const char* DeviceId(Device device) { return WordOf(kDeviceIds, device, "generic"); }
std::optional<GcInput> GcInputFromId(std::string_view id) { return ValueFromId<GcInput>(kGcInputs, id); }
std::optional<Action> ActionFromId(std::string_view id) { return ValueFromId<Action>(kActions, id); }

std::optional<Input> ParseKeyToken(std::string_view text) {
  // The match is exact, including case: "a" is a key and "A" is not.
  const auto* const key = std::ranges::find(detail::kKeys, text, &detail::KeyInfo::token);
  if (key == detail::kKeys.end()) return std::nullopt;
  return Key(key->code);
}

std::optional<Input> ParsePadToken(std::string_view text) {
  // Tries buttons, then face labels, then axes. A word found in two of these tables would always
  // mean the earlier one, so new words must differ from those in all three.
  if (const auto button = PositionOf(detail::kPadButtonTokens, text))
    return Button(static_cast<std::uint16_t>(*button));
  if (const auto label = PositionOf(kLabelTokens, text)) return Label(static_cast<FaceLabel>(*label));
  const auto* const axis = std::ranges::find(detail::kAxisTokens, text, &detail::AxisToken::token);
  if (axis == detail::kAxisTokens.end()) return std::nullopt;
  return axis->input;
}

// The reverse of the two parsers. An input that has no word comes out as "none", so writing it and
// reading it back loses it.
std::string InputToken(const Input& input) {
  switch (input.kind) {
  case InputKind::kKey: {
    const detail::KeyInfo* const key = detail::FindKey(input.code);
    return key != nullptr ? key->token : "none";
  }
  case InputKind::kButton:
    return WordOf(detail::kPadButtonTokens, input.code, "none");
  case InputKind::kLabel:
    return WordOf(kLabelTokens, input.code, "none");
  case InputKind::kAxis: {
    // Compares the whole input rather than the code, since the two halves of a stick axis share
    // one code.
    const auto* const axis = std::ranges::find(detail::kAxisTokens, input, &detail::AxisToken::input);
    return axis != detail::kAxisTokens.end() ? axis->token : "none";
  }
  case InputKind::kNone:
    break;
  }
  return "none";
}

std::string KeyListText(const InputList& list) {
  std::string text;
  for (const Input& input : list) {
    if (!text.empty()) text += ", ";
    text += InputToken(input);
  }
  // An empty list needs a word of its own, as ParseKeyList refuses empty text.
  return text.empty() ? "none" : text;
}

std::string PadListText(const PadList& list) { return list ? KeyListText(*list) : "default"; }

bool ParseKeyList(std::string_view text, InputList& out) {
  // The old list is gone even if parsing fails; the caller then has an empty one.
  out.clear();
  const std::vector<std::string_view> pieces = SplitList(text);
  if (IsOnly(pieces, "none")) return true;
  std::optional<InputList> list = ParseAll(pieces, ParseKeyToken);
  // The check for no pieces is needed because ParseAll makes a valid empty list of them, and blank
  // text would then pass for "none".
  if (pieces.empty() || !list) return false;
  out = std::move(*list);
  return true;
}

bool ParsePadList(std::string_view text, PadList& out) {
  // Unset means "default", so that is what the caller is left with after a failure, and also why
  // "default" below has nothing more to do.
  out.reset();
  const std::vector<std::string_view> pieces = SplitList(text);
  if (pieces.empty()) return false;
  if (IsOnly(pieces, "default")) return true;
  // "none" sets an empty list, which leaves the input with no controls instead of the default
  // ones. If a word is unknown, ParseAll gives nothing, `out` stays unset and the result is false.
  out = IsOnly(pieces, "none") ? InputList{} : ParseAll(pieces, ParsePadToken);
  return out.has_value();
}

} // namespace engine::controls
