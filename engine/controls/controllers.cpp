/*
 * Turns controller choices into setting text and back, and matches them with the connected
 * controllers. A controller is told apart by its GUID and by how many equal GUIDs stand before it,
 * so results depend on the order of `pads`, and positions hold for that list alone.
 * AssignControllers does not ask AutoFollowsPresses or PreferredAutoPad; acting on their answers
 * is left to the caller.
 */
#include "engine/controls/controllers.h"

#include "base/text.h"

#include <algorithm>

namespace engine::controls {
namespace {

using base::IsDigit;

constexpr std::size_t kGuidLength = 32;

bool IsHexDigit(char c) { return IsDigit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F'); }

bool Matches(const ControllerChoice& choice, const std::vector<ConnectedPad>& pads, std::size_t i) {
  return pads[i].guid == choice.guid && NthOfModel(pads, i) == choice.index;
}

} // namespace

std::string ChoiceText(const ControllerChoice& choice) {
  if (choice.mode == ControllerChoice::Mode::kAuto) return "auto";
  if (choice.mode == ControllerChoice::Mode::kNone) return "none";
  std::string text = choice.guid;
  // The first of a model gets no number, and ParseChoice reads a missing number as 0.
  if (choice.index > 0) text += "#" + std::to_string(choice.index);
  // Some controllers' names have blanks at their end, which no setting may have.
  std::string name = choice.name;
  // ParseChoice refuses a name with a line break in it. Replacing them before the trim also
  // removes those at the ends.
  std::ranges::replace_if(
      name, [](char c) { return c == '\r' || c == '\n'; }, ' ');
  const std::string_view trimmed = base::TrimBlanks(name);
  if (!trimmed.empty()) text.append("|").append(trimmed);
  return text;
}

bool ParseChoice(std::string_view text, ControllerChoice& out) {
  text = base::TrimBlanks(text);
  if (text == "auto" || text == "none") {
    out = {text == "auto" ? ControllerChoice::Mode::kAuto : ControllerChoice::Mode::kNone, {}, 0, {}};
    return true;
  }
  const std::size_t bar = text.find('|');
  // Splits at the first bar, so the name may itself contain bars and number signs. Without a bar
  // the whole text is the key.
  const std::string_view key = base::TrimBlanks(text.substr(0, bar));
  const std::string_view name = bar != text.npos ? base::TrimBlanks(text.substr(bar + 1)) : std::string_view{};
  const std::string_view guid = key.substr(0, key.find('#'));
  if (guid.size() != kGuidLength || !std::ranges::all_of(guid, IsHexDigit)) return false;
  if (name.find_first_of("\r\n") != name.npos) return false;

  int index = 0;
  if (guid.size() != key.size()) {
    const std::string_view digits = key.substr(guid.size() + 1);
    // Two digits at most keep the index from 0 to 99, so the sum below can't overflow. A "#" with
    // nothing after it is refused.
    if (digits.empty() || digits.size() > 2 || !std::ranges::all_of(digits, IsDigit)) return false;
    for (const char digit : digits) index = 10 * index + (digit - '0');
  }
  // Matches compares GUIDs exactly, so upper-case digits are lowered here.
  out = {ControllerChoice::Mode::kPad, base::AsciiLower(guid), index, std::string(name)};
  return true;
}

// `i` must be a valid position, as its element is read. For GUIDs A, B, A, position 2 gives 1.
int NthOfModel(const std::vector<ConnectedPad>& pads, std::size_t i) {
  const auto pad = pads.begin() + static_cast<std::ptrdiff_t>(i);
  return static_cast<int>(std::count_if(pads.begin(), pad, [&](const auto& other) { return other.guid == pad->guid; }));
}

bool IsBuiltInPad(const ConnectedPad& pad) {
  return (pad.vendor == 0x28DE && pad.product == 0x1205) || pad.name.starts_with("Steam Deck");
}

bool AutoFollowsPresses(const PortChoices& choices) {
  // Skips port 0, whose own mode plays no part. An automatic choice on a later port counts as
  // somebody playing.
  return std::all_of(choices.begin() + 1, choices.end(),
                     [](const auto& choice) { return choice.mode == ControllerChoice::Mode::kNone; });
}

int PreferredAutoPad(const std::vector<ConnectedPad>& pads, int pressed) {
  const int count = static_cast<int>(pads.size());
  if (count < 2) return -1;
  // The controller pressed last wins, even if it is the built-in one. Without it, a preference
  // exists only beside a built-in pad: the first controller that is not built in.
  if (pressed >= 0 && pressed < count) return pressed;
  if (std::ranges::none_of(pads, IsBuiltInPad)) return -1;
  const auto other = std::ranges::find_if_not(pads, IsBuiltInPad);
  return other != pads.end() ? static_cast<int>(other - pads.begin()) : -1;
}

std::array<int, kPortCount> AssignControllers(const PortChoices& choices, const std::vector<ConnectedPad>& pads) {
  std::array<int, kPortCount> assigned;
  assigned.fill(-1);
  std::vector<bool> taken(pads.size());
  // Particular choices take a whole pass first. Otherwise an automatic port 0 could take the very
  // controller that port 2 names.
  for (const auto mode : {ControllerChoice::Mode::kPad, ControllerChoice::Mode::kAuto}) {
    for (std::size_t port = 0; port < choices.size(); ++port) {
      if (choices[port].mode != mode) continue;
      for (std::size_t i = 0; i < pads.size() && assigned[port] < 0; ++i) {
        // A controller serves one port. If two ports name the same one, the lower port gets it and
        // the other keeps -1.
        if (taken[i] || (mode == ControllerChoice::Mode::kPad && !Matches(choices[port], pads, i))) continue;
        assigned[port] = static_cast<int>(i);
        taken[i] = true;
      }
    }
  }
  return assigned;
}

} // namespace engine::controls
