// Changes the rate of a sound.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace engine::audio {

inline constexpr std::size_t kMostChannels = 2;

// `ratio` is the new rate divided by the old one, `count` the wanted length; 0 takes the length that the ratio gives.
// The result has the same bits on one core and on many.
std::vector<float> Resample(const std::vector<float>& in, double ratio, std::size_t count);

// Resamples all channels at once, which costs little more than one. There are at most two, equally long.
std::vector<std::vector<float>> ResampleAll(std::span<const std::vector<float>> channels, double ratio,
                                            std::size_t count);

} // namespace engine::audio
