#include "engine/audio/pcm.h"

#include <algorithm>
#include <cmath>

namespace engine::audio {

std::int16_t ToInt16(double sample) {
  if (std::isnan(sample)) return 0;
  return static_cast<std::int16_t>(std::round(std::clamp(sample * 32768, -32768.0, 32767.0)));
}

std::uint64_t ToCount(double samples) {
  if (!(samples > 0)) return 0;
  return samples < 0x1p63 ? static_cast<std::uint64_t>(std::llround(samples)) : ~std::uint64_t{0};
}

bool IsTooLong(std::uint64_t samples, std::int64_t rate) {
  constexpr std::int64_t kHour = 3600;
  return samples > kMostSamples || static_cast<std::int64_t>(samples) > rate * kHour;
}

} // namespace engine::audio
