/*
 * Checks and splits labels, makes slugs from display names, and maps the slugs of the game's own
 * rows to row numbers and back. A slug from Slugify that isn't empty passes ValidSlug, because
 * both follow the same alphabet and length limit. BaseLabels fills its two maps in the constructor
 * and only reads them afterwards.
 */
#include "engine/mods/labels.h"

#include "base/text.h"

#include <algorithm>

namespace engine::mods {
namespace {

using base::IsDigit;

// Less than the longest parts add up to (16 + 1 + 40 + 1 + 48 = 106), so a label can be too long
// although each part fits.
constexpr std::size_t kLongestLabel = 96;
constexpr std::size_t kLongestKind = 16;
constexpr std::size_t kLongestNamespace = 40;
constexpr std::size_t kLongestSlug = 48;

constexpr bool IsSmallLetter(char c) { return c >= 'a' && c <= 'z'; }

// A word is small letters, digits, "-" and "_", with a letter or digit in front.
bool IsWord(std::string_view text) {
  const auto may_start = [](char c) { return IsSmallLetter(c) || IsDigit(c); };
  const auto may_follow = [&](char c) { return may_start(c) || c == '-' || c == '_'; };
  return !text.empty() && may_start(text.front()) && std::all_of(text.begin(), text.end(), may_follow);
}

// Takes the first character off the text. Gives 0 for a byte that starts none.
unsigned TakeCharacter(std::string_view& text) {
  // The text must not be empty.
  const auto first = static_cast<unsigned char>(text.front());
  std::size_t length = 1;
  unsigned character = first < 0x80 ? first : 0;
  // Stray bytes from 0x80 to 0xBF and from 0xF8 up keep length 1 and character 0, so broken text
  // is still used up and the caller's loop ends.
  if (first >= 0xC0 && first < 0xF8) {
    length = first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
    // The mask removes the length bits: 0xE2 starts three bytes, 0x7F >> 3 is 0x0F, which leaves
    // 2. With 0x99 and 0x80 following, the result is 0x2640.
    character = first & (0x7Fu >> length);
  }
  for (std::size_t i = 1; i < length && i < text.size(); ++i) {
    character = character << 6 | (static_cast<unsigned char>(text[i]) & 0x3F);
  }
  // A character cut off by the end of the text would otherwise remove more than is there.
  text.remove_prefix(std::min(length, text.size()));
  return character;
}

constexpr unsigned kFemaleSign = 0x2640;
constexpr unsigned kMaleSign = 0x2642;

// These vanish without leaving a separator, so "Farmer's" becomes "farmers" and not "farmer-s".
bool IsDropped(unsigned character) {
  return character == '\'' || character == '.' || character == '`' || character == 0x2018 || character == 0x2019;
}

// Gives the plain letter or digit that a character stands for, or 0. The table covers U+00C0 to U+00FF.
char PlainLetter(unsigned character) {
  // One place for each character from U+00C0 on; U+00E9 is at place 41, an "e". A "-" marks those
  // without a plain letter and ends up as 0.
  constexpr std::string_view kLatin = "aaaaaa-ceeeeiiii-nooooo-ouuuuy--aaaaaa-ceeeeiiii-nooooo-ouuuuy-y";
  char letter = 0;
  if (character < 0x80) letter = static_cast<char>(character);
  if (character >= 0xC0 && character <= 0xFF) letter = kLatin[character - 0xC0];
  if (letter >= 'A' && letter <= 'Z') letter = static_cast<char>(letter - 'A' + 'a');
  return IsSmallLetter(letter) || IsDigit(letter) ? letter : '\0';
}

// Keeps a slug from starting with "-" or having two in a row.
void AddSeparator(std::string& slug) {
  if (!slug.empty() && slug.back() != '-') slug += '-';
}

void RemoveLastSeparator(std::string& slug) {
  if (!slug.empty() && slug.back() == '-') slug.pop_back();
}

} // namespace

std::string Label::Text() const { return kind + ":" + ns + "/" + name; }

bool ValidKind(std::string_view text) {
  return !text.empty() && text.size() <= kLongestKind && std::all_of(text.begin(), text.end(), IsSmallLetter);
}

bool ValidSlug(std::string_view text) { return text.size() <= kLongestSlug && IsWord(text); }

bool ValidNamespace(std::string_view text) {
  const std::size_t dot = text.find('.');
  // Splits at the first dot only; a second one falls into the pack part, where IsWord refuses it.
  const bool has_good_pack = dot == std::string_view::npos || IsWord(text.substr(dot + 1));
  return text.size() <= kLongestNamespace && IsWord(text.substr(0, dot)) && has_good_pack;
}

bool LooksLikeLabel(std::string_view text) {
  const std::size_t colon = text.find(':');
  const std::size_t slash = text.find('/');
  return colon != std::string_view::npos && colon > 0 && slash != std::string_view::npos && slash > colon;
}

bool ParseLabel(std::string_view text, Label& label, std::string& error) {
  // Cleared first, so a failed call leaves an empty label; KindOf relies on that.
  label = {};
  const auto fail = [&](const char* message) {
    error = message;
    return false;
  };
  if (text.size() > kLongestLabel) return fail("a label is at most 96 characters");
  const std::size_t colon = text.find(':');
  // Without a colon the search starts at the end and finds nothing, so the one test below covers
  // both a missing colon and a missing slash.
  const std::size_t slash = text.find('/', std::min(colon, text.size()));
  if (slash == std::string_view::npos) {
    return fail("a label looks like kind:namespace/name, for example species:base/mossling");
  }
  const std::string_view kind = text.substr(0, colon);
  const std::string_view ns = text.substr(colon + 1, slash - colon - 1);
  const std::string_view name = text.substr(slash + 1);
  if (!ValidKind(kind)) return fail("the kind of a label is lower case letters (species, move, item)");
  if (!ValidNamespace(ns)) {
    return fail("the namespace of a label is base, or <author>.<pack>: lower case letters, digits, - and _ (one dot "
                "between author and pack)");
  }
  if (!ValidSlug(name)) {
    return fail("the name part of a label is lower case letters, digits, - and _ (it starts with a letter or digit)");
  }
  label = {std::string(kind), std::string(ns), std::string(name)};
  return true;
}

std::string KindOf(std::string_view label) {
  Label parsed;
  std::string error;
  ParseLabel(label, parsed, error);
  return parsed.kind;
}

// "Mr. Éclair ♀" becomes "mr-eclair-f": the dot is dropped, the space separates, and the sign
// turns into a letter of its own.
std::string Slugify(std::string_view display_name) {
  std::string slug;
  while (!display_name.empty()) {
    const unsigned character = TakeCharacter(display_name);
    if (const char letter = PlainLetter(character); letter != '\0') {
      slug += letter;
    } else if (!IsDropped(character)) {
      AddSeparator(slug);
      if (character == kFemaleSign) slug += 'f';
      if (character == kMaleSign) slug += 'm';
    }
  }
  RemoveLastSeparator(slug);
  if (slug.size() > kLongestSlug) slug.resize(kLongestSlug);
  // Cutting at 48 characters can leave a "-" at the end again.
  RemoveLastSeparator(slug);
  return slug;
}

BaseLabels::BaseLabels(std::string kind, const std::vector<std::pair<std::string, std::uint32_t>>& rows)
    : kind_(std::move(kind)) {
  std::map<std::string, std::vector<std::uint32_t>> groups;
  for (const auto& [display_name, number] : rows) {
    const std::string slug = Slugify(display_name);
    // A row whose name leaves no slug gets no label, so SlugOf fails for its number.
    if (slug.empty()) continue;
    std::vector<std::uint32_t>& group = groups[slug];
    // The same row given twice must not look like two rows that share a name.
    if (std::find(group.begin(), group.end(), number) == group.end()) group.push_back(number);
  }
  for (const auto& [slug, group] : groups) {
    for (const std::uint32_t number : group) {
      // Rows 5 and 9, both "Potion", become "potion-5" and "potion-9"; plain "potion" then finds
      // neither.
      const std::string name = group.size() == 1 ? slug : slug + "-" + std::to_string(number);
      numbers_[name] = number;
      names_[number] = name;
    }
  }
}

// Leaves `number` as it was when the name isn't found.
bool BaseLabels::Find(std::string_view name, std::uint32_t& number) const {
  const auto found = numbers_.find(name);
  if (found == numbers_.end()) return false;
  number = found->second;
  return true;
}

bool BaseLabels::SlugOf(std::uint32_t number, std::string& name) const {
  const auto found = names_.find(number);
  if (found == names_.end()) return false;
  name = found->second;
  return true;
}

} // namespace engine::mods
