// Reads and writes the console's 4-bit sound format: frames of 14 samples, each predicted from the two before it by one
// of eight coefficient pairs. The same sound always gives the same bytes.
#pragma once

#include "base/bytes.h"

#include <array>

namespace engine::audio {

inline constexpr std::size_t kFrameSamples = 14;
inline constexpr std::size_t kFrameBytes = 8; // a header, then two samples in each byte

constexpr std::uint64_t AdpcmFrames(std::uint64_t samples) {
  return samples / kFrameSamples + (samples % kFrameSamples != 0);
}
constexpr std::uint64_t AdpcmSize(std::uint64_t samples) { return AdpcmFrames(samples) * kFrameBytes; }

// Holds what a decoder must know of a channel, as it stands in the game's files.
struct AdpcmChannel {
  std::array<std::int16_t, 16> coefs{}; // eight pairs, in which 2048 stands for 1
  std::int16_t gain = 0;
  std::int16_t pred_scale = 0; // the first frame's header
  std::int16_t hist1 = 0;      // the two samples before the first frame, the later one first
  std::int16_t hist2 = 0;
  std::int16_t loop_pred_scale = 0; // the same for the frame at which the loop starts
  std::int16_t loop_hist1 = 0;
  std::int16_t loop_hist2 = 0;
};

// Gives at most `count` samples; fewer when the data ends first. With `from_loop`, the data begins where the loop does.
std::vector<std::int16_t> AdpcmDecode(const std::uint8_t* data, std::size_t size, std::size_t count,
                                      const AdpcmChannel& channel, bool from_loop);

// `loop_start` is negative for a sound that doesn't loop. Fills `channel` and `out` anew.
void AdpcmEncode(const std::vector<std::int16_t>& pcm, std::int64_t loop_start, AdpcmChannel& channel,
                 std::vector<std::uint8_t>& out);

} // namespace engine::audio
