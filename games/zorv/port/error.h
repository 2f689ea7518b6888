// How the functions of this folder report a failure: with a sentence and false.
#pragma once

#include "base/fail.h"

#include <cstddef>
#include <cstdio>
#include <string>

namespace zorv::port {

using base::Fail;

// Serves callers in C: the sentence is cut to the buffer's size. Always returns false.
inline bool Fail(char* error, std::size_t error_size, const std::string& sentence) {
  std::snprintf(error, error_size, "%s", sentence.c_str());
  return false;
}

} // namespace zorv::port
