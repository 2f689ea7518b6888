// What the names of models and archives say, and whether they may become paths.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace cmr {

inline constexpr char kWhiteSpace[] = " \t\n\v\f\r";

// A model's name up to its first ":".
std::string model_key(std::string_view name);

// The number that begins the text, after white space and a sign: 0 without digits, the nearest `int` for too many.
int leading_number(std::string_view text);

// The national number behind "pkx_" in the name of a battle-game archive; nothing for a name that begins otherwise.
std::optional<int> archive_number(std::string_view archive);

// Whether the name can be one part of a path: not empty, overlong, "." or "..", and without separators and control
// characters.
bool is_plain_file_name(std::string_view name);

// Whether the path names something inside whatever folder it is joined to.
bool stays_below(std::string_view path);

// Gives the words of a text with one blank between them.
std::string collapse(std::string_view text);

} // namespace cmr
