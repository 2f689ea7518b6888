// Holds what reading and replacing samples share.
#pragma once

#include "engine/audio/adpcm.h"
#include "engine/audio/sfx.h"

namespace engine::audio::sfx {

inline constexpr std::uint64_t kEntrySize = 32;
inline constexpr std::uint64_t kCoefBlockSize = 40;
inline constexpr std::uint32_t kRateMask = 0xFFFFFF;
inline constexpr std::uint8_t kAdpcm = 0; // the type of a sample in this format

// Gives null when no sample has that id.
const Sample* FindSample(const std::vector<Sample>& samples, std::uint16_t id);
// Says why the sample can't be decoded; empty when it can.
std::string CheckCoefBlock(const base::Bytes& directory, const Sample& sample);

} // namespace engine::audio::sfx
