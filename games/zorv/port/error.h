// How the functions of this folder report a failure: with a sentence and false.
#pragma once

#include <cstddef>
#include <cstdio>
#include <string>

namespace zorv::port {

// Always false, as is the next.
inline bool Fail(std::string& error, std::string sentence) {
  error = std::move(sentence);
  return false;
}

// For callers in C. The sentence is cut to the buffer's size.
inline bool Fail(char* error, std::size_t error_size, const std::string& sentence) {
  std::snprintf(error, error_size, "%s", sentence.c_str());
  return false;
}

} // namespace zorv::port
