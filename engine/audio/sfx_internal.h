// What reading and replacing samples share.
#pragma once

#include "engine/audio/adpcm.h"
#include "engine/audio/sfx.h"

namespace engine::audio::sfx {

inline constexpr std::uint64_t kEntrySize = 32;
inline constexpr std::uint64_t kCoefBlockSize = 40;
inline constexpr std::uint32_t kRateMask = 0xFFFFFF;
inline constexpr std::uint8_t kAdpcm = 0; // a sample's type

// Null when there is none of that id.
const Sample* FindSample(const std::vector<Sample>& samples, std::uint16_t id);
// Nothing, or why the sample can't be decoded.
std::string CheckCoefBlock(const base::Bytes& directory, const Sample& sample);

} // namespace engine::audio::sfx
