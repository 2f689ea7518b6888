// Makes Lua write whole numbers with all their digits, for `..` and `table.concat` as for `tostring`. The build
// includes this file before the source that writes them.
#pragma once

#define lvm_c // defined for all of the settings, as in that source
#define LUA_CORE
#include <luaconf.h>

#include <cmath>
#include <cstdio>

inline int WriteLuaNumber(char* text, double number) {
  constexpr double kMostExact = 1LL << 53;
  if (std::isnan(number)) return std::sprintf(text, "nan"); // leaves out the sign that some PCs give it
  const bool is_whole = std::abs(number) <= kMostExact && number == std::trunc(number);
  return std::sprintf(text, is_whole ? "%.0f" : LUA_NUMBER_FMT, number);
}

#undef lua_number2str
#define lua_number2str(text, number) WriteLuaNumber(text, number)
