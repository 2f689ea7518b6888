// Turns the handheld game's texts into names and descriptions for the game. Strings are UTF-8.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace n3ds {

// Stands where a game text holds a variable.
inline constexpr std::string_view kVariableMark = "{var}";

// These two never fail: a byte that begins no whole sequence is its own code point, and surrogates are encoded like the
// rest.
std::u32string to_u32(std::string_view text);
std::string to_utf8(std::u32string_view text);

// Uses Unicode's full mapping, in which one letter may become three, up to U+FFFF.
std::string upper_str(std::string_view text);

// These two take Unicode's white space.
std::vector<std::string> py_split(std::string_view text);
std::string py_strip(std::string_view text);

// `from` must not be empty. What was put in isn't searched again.
std::string replace_all(std::string text, std::string_view from, std::string_view to);

// Names come in capitals and with single spaces, unless they are East Asian. Descriptions get the game's line breaks.
std::string shown(std::string_view text);
std::string desc_text(std::string_view text);
// These two do the same for moves, whose texts have U+FFFD for an apostrophe.
std::string move_upper(std::string_view text);
std::string move_desc(std::string_view text);

} // namespace n3ds
