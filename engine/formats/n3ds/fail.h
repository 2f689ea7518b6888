// How the reading of a handheld dump and the conversion of its models fail.
#pragma once

#include <stdexcept>
#include <string>

namespace n3ds {

// Exit statuses.
inline constexpr int kFaultyData = 1;
inline constexpr int kUnusableInput = 2;

// One English sentence for the player, and the status with which the program ends.
struct Fail : std::runtime_error {
  explicit Fail(const std::string& sentence, int status = kFaultyData) : std::runtime_error(sentence), code(status) {}

  int code;
};

} // namespace n3ds
