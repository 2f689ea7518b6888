// How a converter refuses a run.
#pragma once

#include <stdexcept>
#include <string>

namespace cmr {

// Exit statuses.
inline constexpr int kFaultyData = 1;
inline constexpr int kUnusableInput = 2; // a disc image or folder that the command line names

// One English sentence for the player, and the status with which the program ends.
struct Fail : std::runtime_error {
  explicit Fail(const std::string& sentence, int status = kFaultyData) : std::runtime_error(sentence), code(status) {}

  int code;
};

} // namespace cmr
