// The texts of the Gen 4 pack in the game's form. What a content table with rows lacks throws `Fail`.
#pragma once

#include "engine/formats/cmr/json/json.h"
#include "engine/formats/cmr/rows/content.h"

#include <array>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace cmr {

// The codes stand in the order of `Translations`.
inline constexpr std::array<std::string_view, 5> kLangCodes = {"sp", "fr", "ge", "it", "jp"};

// The description of a move that isn't offered, and its key in the group "sys".
inline constexpr char kNotBuiltYet[] = "Not built yet: does nothing.";

// Gives null when the content has no translations at all.
const Translations* gen4_lang_row(const PackContent& content, std::string_view group, std::string_view key);

struct LangField {
  std::string_view name;
  const Translations* texts = nullptr; // null adds nothing
};

// Sets "name.sp", "doc.sp", "name.fr" and so on.
void gen4_add_lang_fields(Json& object, std::initializer_list<LangField> fields);

// A machine's name in the language at that place of `kLangCodes`.
std::string gen4_tm_name(int language, int number);

std::string gen4_move_name_text(std::string_view name);

// Gives a move's English description, for its own text box and for that of its machine. Gives nothing when the content
// has no descriptions at all.
std::optional<std::string> gen4_move_doc(const PackContent& content, const std::string& move);
std::optional<std::string> gen4_item_doc(const PackContent& content, const std::string& move);

// Breaks a text at its spaces into lines of at most `width` bytes, joined by "{00}". Throws `Fail` when it doesn't fit.
std::string wrap(std::string_view text, std::size_t width, std::size_t max_lines);

} // namespace cmr
