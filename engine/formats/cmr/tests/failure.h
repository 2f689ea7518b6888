// For tests of the texts with which the converters fail.
#pragma once

#include <exception>
#include <string>

namespace cmr {

// Empty when the work ends well.
template <typename Work>
std::string failure_of(Work work) {
  try {
    work();
  } catch (const std::exception& error) {
    return error.what();
  }
  return {};
}

} // namespace cmr
