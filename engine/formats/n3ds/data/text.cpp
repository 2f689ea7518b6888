/*
 * Cleans up game texts in small steps that the four functions at the end chain together. Variable
 * marks are dropped and curly apostrophes straightened; then names are capitalised and
 * descriptions get their line breaks. Work on single characters goes through `to_u32` and back
 * through `to_utf8`, while plain replacements run on the UTF-8 bytes.
 */
#include "engine/formats/n3ds/data/text.h"

#include "base/text.h"

#include <algorithm>
#include <bit>
#include <cstdint>

namespace n3ds {
namespace {

struct UpperCase {
  char16_t letter;
  char16_t capitals[3]; // filled up with zeros
};

constexpr UpperCase kUpperCase[] = {
#include "engine/formats/n3ds/data/upper_case.inc"
};
// `append_upper` searches by halves, which works only on sorted rows.
static_assert(std::ranges::is_sorted(kUpperCase, {}, &UpperCase::letter));

constexpr char32_t kFirstEastAsian = 0x2E80;

bool is_white(char32_t c) {
  constexpr std::u32string_view kSingle = U"\x85\xA0\x1680\x2028\x2029\x202F\x205F\x3000";
  return (c >= 0x09 && c <= 0x0D) || (c >= 0x1C && c <= 0x20) || (c >= 0x2000 && c <= 0x200A) ||
         kSingle.find(c) != kSingle.npos;
}

void append_upper(char32_t c, std::u32string& out) {
  const auto row = std::ranges::lower_bound(kUpperCase, c, {}, &UpperCase::letter);
  if (row != std::end(kUpperCase) && row->letter == c) {
    // Copies up to the first zero. A row with three capitals has none, so `find` gives the array's
    // end and all three are taken.
    out.append(std::begin(row->capitals), std::ranges::find(row->capitals, u'\0'));
  } else {
    out += c >= 'a' && c <= 'z' ? c - ('a' - 'A') : c;
  }
}

std::string upper_if_latin(const std::string& text) {
  // Four bytes are enough for the first code point. The test for an empty text must come first, as
  // `front` needs a character.
  if (text.empty() || to_u32(text.substr(0, 4)).front() >= kFirstEastAsian) return text;
  // Splitting and joining also removes white space at both ends.
  return upper_str(base::Join(py_split(text), " "));
}

std::string tick(std::string text) { return replace_all(std::move(text), "\u2019", "'"); }

std::string plain(std::string_view text) { return tick(replace_all(std::string(text), kVariableMark, "")); }

std::string with_apostrophes(std::string_view text) { return replace_all(std::string(text), "\uFFFD", "'"); }

} // namespace

std::u32string to_u32(std::string_view text) {
  std::u32string codes;
  while (!text.empty()) {
    const auto lead = static_cast<std::uint8_t>(text.front());
    // The leading ones of the first byte give the length: 0xE2 is 11100010 in binary, so 3. Plain
    // ASCII gives 0 and a stray continuation byte 1, and both are taken as single bytes.
    auto size = static_cast<std::size_t>(std::countl_one(lead));
    if (size < 2 || size > 4 || size > text.size()) size = 1;
    // Keeps the lead's payload bits: for a length of 3 the mask is 0x7F >> 3 = 0x0F, which leaves
    // 2 of 0xE2.
    char32_t code = size == 1 ? lead : lead & (0x7FU >> size);
    for (const char next : text.substr(1, size - 1)) code = code << 6 | (static_cast<std::uint8_t>(next) & 0x3FU);
    codes += code;
    text.remove_prefix(size);
  }
  return codes;
}

std::string to_utf8(std::u32string_view text) {
  std::string bytes;
  for (const char32_t code : text) base::AppendUtf8(code, bytes);
  return bytes;
}

std::string upper_str(std::string_view text) {
  std::u32string capitals;
  for (const char32_t c : to_u32(text)) append_upper(c, capitals);
  return to_utf8(capitals);
}

std::vector<std::string> py_split(std::string_view text) {
  const std::u32string codes = to_u32(text);
  std::vector<std::string> words;
  // Skips white space before each word, so runs of it yield no empty words and a blank text yields
  // none at all.
  for (auto at = codes.begin(); (at = std::find_if_not(at, codes.end(), is_white)) != codes.end();) {
    const auto end = std::find_if(at, codes.end(), is_white);
    words.push_back(to_utf8({at, end}));
    at = end;
  }
  return words;
}

std::string py_strip(std::string_view text) {
  std::u32string codes = to_u32(text);
  while (!codes.empty() && is_white(codes.back())) codes.pop_back();
  // The end was trimmed first, so a text of white space alone is empty by now and gives an empty
  // string.
  return to_utf8({std::ranges::find_if_not(codes, is_white), codes.end()});
}

std::string replace_all(std::string text, std::string_view from, std::string_view to) {
  // Going on behind the inserted text keeps "a" to "aa" from looping: "aba" becomes "aabaa". An
  // empty `from` would match at every position.
  for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size()) {
    text.replace(at, from.size(), to);
  }
  return text;
}

std::string shown(std::string_view text) { return upper_if_latin(plain(text)); }
// Each line break gets its own {00}, so two in a row give two. Spaces and letter case are left as
// they are.
std::string desc_text(std::string_view text) { return replace_all(plain(text), "\n", "{00}"); }
// U+FFFD is replaced only for moves; `shown` by itself leaves it in the name.
std::string move_upper(std::string_view text) { return shown(with_apostrophes(text)); }
std::string move_desc(std::string_view text) { return desc_text(with_apostrophes(text)); }

} // namespace n3ds
