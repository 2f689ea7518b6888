// Words for what a save holds: its texts, its language, its edition.
#include "games/zorv/save/save.h"

#include "base/text.h"

#include <array>

namespace zorv::save {
namespace {

struct Language {
  const char* id;
  const char* name;
};
constexpr std::uint8_t kFirstLanguage = 2;
constexpr std::array<Language, 5> kLanguages = {
    {{"us", "English"}, {"ge", "German"}, {"fr", "French"}, {"it", "Italian"}, {"sp", "Spanish"}}};

Language LanguageOf(std::uint8_t code) {
  const std::size_t index = static_cast<std::size_t>(code) - kFirstLanguage;
  return index < kLanguages.size() ? kLanguages[index] : Language{"", ""};
}

void AppendShown(std::string& out, char16_t unit) {
  if (unit < 0x20 || (unit >= 0x7F && unit <= 0x9F) || unit > 0xD7FF) {
    out += base::Fmt("\\u{%04X}", static_cast<unsigned>(unit));
  } else {
    base::AppendUtf8(unit, out);
  }
}

// The readings of the kana in the order of the characters, from the small a on. A small letter has its plain reading in
// capitals.
constexpr std::array<std::string_view, 86> kKana = {
    "A",  "a",  "I",  "i",  "U",   "u",  "E",  "e",  "O",  "o",  "ka", "ga", "ki", "gi", "ku",  "gu", "ke",  "ge",
    "ko", "go", "sa", "za", "shi", "ji", "su", "zu", "se", "ze", "so", "zo", "ta", "da", "chi", "ji", "TSU", "tsu",
    "zu", "te", "de", "to", "do",  "na", "ni", "nu", "ne", "no", "ha", "ba", "pa", "hi", "bi",  "pi", "fu",  "bu",
    "pu", "he", "be", "pe", "ho",  "bo", "po", "ma", "mi", "mu", "me", "mo", "YA", "ya", "YU",  "yu", "YO",  "yo",
    "ra", "ri", "ru", "re", "ro",  "wa", "wa", "i",  "e",  "o",  "n",  "vu", "ka", "ke"};
constexpr char16_t kFirstHiragana = 0x3041, kFirstKatakana = 0x30A1, kLongVowel = 0x30FC;

std::string_view ReadingOf(char16_t unit) {
  for (const char16_t first : {kFirstHiragana, kFirstKatakana}) {
    if (unit >= first && unit < first + kKana.size()) return kKana[static_cast<std::size_t>(unit - first)];
  }
  return {};
}

// Whether the text ends with a kana, or with anything else that the next one can join.
bool EndsWithLetter(std::string_view out) { return !out.empty() && out.back() >= 'a' && out.back() <= 'z'; }

// Adds one kana. A small vowel takes the place of the vowel before it, a small "tsu" doubles the next consonant.
void AppendReading(std::string& out, std::string_view reading, bool& doubled) {
  const std::string lower = base::AsciiLower(reading);
  if (reading == "TSU") {
    doubled = true;
    return;
  }
  if (reading != lower && EndsWithLetter(out)) {
    out.pop_back();
    const bool soft = out.ends_with("sh") || out.ends_with("ch") || out.ends_with('j');
    out += soft && lower[0] == 'y' ? lower.substr(1) : lower;
    return;
  }
  if (doubled) out += lower[0];
  doubled = false;
  out += lower;
}

} // namespace

const char* LanguageId(std::uint8_t code) { return LanguageOf(code).id; }
const char* LanguageName(std::uint8_t code) { return LanguageOf(code).name; }

const char* EditionName(Edition edition) {
  switch (edition) {
  case Edition::kZorv:
    return "ZORV";
  case Edition::kTessiv:
    return "Tessiv";
  case Edition::kUnknown:
    break;
  }
  return "unknown";
}

std::string ToUtf8(std::u16string_view text) {
  std::string out;
  for (const char16_t unit : text) AppendShown(out, unit);
  return out;
}

std::string DisplayUtf8(std::u16string_view text) {
  std::string out;
  bool doubled = false;
  for (const char16_t unit : text) {
    const std::string_view reading = ReadingOf(unit);
    if (!reading.empty()) {
      AppendReading(out, reading, doubled);
    } else if (unit == kLongVowel && EndsWithLetter(out)) {
      out += out.back();
    } else {
      AppendShown(out, unit);
    }
  }
  return out;
}

} // namespace zorv::save
