// Helps to test the texts with which the converters fail.
#pragma once

#include <exception>
#include <string>

namespace cmr {

// Gives no text when the work ends well.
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
