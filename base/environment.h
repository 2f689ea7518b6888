// The variables that a program was started with.
#pragma once

#include <cstdlib>
#include <string>

namespace base {

// The variable's value, or an empty text when it isn't set.
inline std::string Environment(const char* name) {
  const char* const value = std::getenv(name);
  return value != nullptr ? value : "";
}

} // namespace base
