// The forms in which the pack compares and writes names.
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace cmr {

// What two spellings of one name have in common: its ASCII letters as capitals, its digits, and "E" for "é".
std::string norm(std::string_view name);

// Finds the game's move with that name in any spelling; `moves` goes by `norm`. Throws `Fail` when there is none.
int port_move_named(const std::map<std::string, int>& moves, const std::string& name);

// Changes only ASCII letters.
std::string upper_case(std::string_view name);

// Makes the name one word of a line, with "_" for each space.
std::string underscored(std::string_view name);

} // namespace cmr
