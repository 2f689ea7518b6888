// Reads and writes small pieces of the one-line texts of choices and battle formats.
#pragma once

#include "base/text.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace engine::rulesets {

// Every separator ends a piece, even an empty one; after the last separator nothing more has to come.
std::vector<std::string> SplitOn(std::string_view text, char separator);

// Splits "key=value" at its first separator. False when the piece has none.
bool SplitPair(std::string_view piece, char separator, std::string& key, std::string& value);

// Takes 1 to 9 decimal digits and nothing else.
bool ToInt(std::string_view text, int& out);

std::string GensText(const std::vector<int>& numbers);

// Writes a JSON list on one line: ["a", "b"]
std::string JsonList(const std::vector<std::string>& texts);

void SortUnique(auto& list) {
  std::sort(list.begin(), list.end());
  list.erase(std::unique(list.begin(), list.end()), list.end());
}

} // namespace engine::rulesets
