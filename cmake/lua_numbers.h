// Comes before the source in which Lua writes numbers as text, for `..` and `table.concat` as for `tostring`: whole
// ones have all their digits.
#pragma once

#define lvm_c // as that source does, for all of the settings
#define LUA_CORE
#include <luaconf.h>

#include <cmath>
#include <cstdio>

inline int WriteLuaNumber(char* text, double number) {
  constexpr double kMostExact = 1LL << 53;
  if (std::isnan(number)) return std::sprintf(text, "nan"); // without the sign that some PCs give it
  const bool is_whole = std::abs(number) <= kMostExact && number == std::trunc(number);
  return std::sprintf(text, is_whole ? "%.0f" : LUA_NUMBER_FMT, number);
}

#undef lua_number2str
#define lua_number2str(text, number) WriteLuaNumber(text, number)
