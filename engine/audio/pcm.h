// Holds a decoded sound, as every reader gives it and every writer takes it.
#pragma once

#include "base/bytes.h"

#include <vector>

namespace engine::audio {

// Samples go from -1 to 1. All channels are equally long.
struct Pcm {
  std::int32_t rate = 32000; // in Hz
  std::vector<std::vector<float>> channels;

  std::size_t length() const { return channels.empty() ? 0 : channels.front().size(); }
};

struct LoopPoints {
  bool loops = false;
  std::uint64_t start = 0;
  std::uint64_t end = 0; // the sample after the last one
};

// Both round halves away from zero. A sample that is out of range becomes the nearest that isn't.
std::int16_t ToInt16(double sample); // from -1 to 1
std::uint64_t ToCount(double samples);

// No music is longer, but a small file can claim to be, and converting it would take all memory.
inline constexpr std::uint64_t kMostSamples = 200'000'000; // of a channel
bool IsTooLong(std::uint64_t samples, std::int64_t rate);
inline constexpr const char* kTooLong = "the sound is too long (an hour is the most)";
inline constexpr const char* kEmpty = "the sound file is empty";

} // namespace engine::audio
