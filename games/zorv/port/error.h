// How the C functions of this folder report a failure.
#pragma once

#include <cstddef>
#include <cstdio>
#include <string>

namespace zorv::port {

// Writes the sentence, cut to the buffer's size. Always false.
inline bool Fail(const std::string& sentence, char* error, std::size_t error_size) {
  std::snprintf(error, error_size, "%s", sentence.c_str());
  return false;
}

} // namespace zorv::port
