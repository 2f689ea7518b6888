/*
 * Gives a pack's data folder its name for a language, and cuts a species' category line down to
 * what the game shows.
 */
#include "engine/formats/n3ds/packs/languages.h"

#include "engine/formats/n3ds/data/text.h"

namespace n3ds {
namespace {

constexpr std::u32string_view kBlanks = U"\t\n\v\f\r \u00A0\u3000";
constexpr std::array<std::u32string_view, 4> kFamilyWords{U"Vörling", U"Vörlings", U"Vorling", U"ヴォリン"};

} // namespace

std::string data_folder_of(std::string_view lang) { return lang == kLangs[0] ? "data" : "data_" + std::string(lang); }

std::string shown_category(const std::string& line) {
  std::u32string category = to_u32(line);
  // Trailing blanks must go first, or no family word would match at the end. For a line of blanks
  // alone, npos + 1 wraps to 0 and the whole line is erased.
  category.erase(category.find_last_not_of(kBlanks) + 1);
  for (const std::u32string_view word : kFamilyWords) {
    if (!category.ends_with(word)) continue;
    category.resize(category.size() - word.size());
    break;
  }
  return shown(py_strip(to_utf8(category)));
}

} // namespace n3ds
