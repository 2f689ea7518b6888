// A creature's cry is a short stream without a loop, and an outline of it for the game's dex.
#pragma once

#include "engine/audio/stream.h"

#include <span>

namespace engine::audio {

inline constexpr std::uint32_t kMostCrySamples = 2 * kBlockSamples;

// Makes a channel that begins in silence. `frames` must hold at least one frame.
EncodedChannel CryChannel(const std::array<std::int16_t, 16>& coefs, base::Bytes frames);

// Gives the number of points, then the points: each is the farthest that its part of the sound goes to one side, as a
// signed byte. `rate` must not be 0.
base::Bytes MakeWaveform(std::span<const std::int16_t> samples, std::uint32_t rate);

} // namespace engine::audio
