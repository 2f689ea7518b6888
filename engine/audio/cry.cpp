#include "engine/audio/cry.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace engine::audio {

EncodedChannel CryChannel(const std::array<std::int16_t, 16>& coefs, base::Bytes frames) {
  const std::uint8_t first = frames.front();
  return {.channel = {.coefs = coefs, .pred_scale = first, .loop_pred_scale = first}, .bytes = std::move(frames)};
}

base::Bytes MakeWaveform(std::span<const std::int16_t> samples, std::uint32_t rate) {
  constexpr std::size_t kPerSecond = 30, kFewest = 16, kMost = 60;
  const std::size_t rounded = (2 * kPerSecond * samples.size() + rate) / (2 * std::size_t{rate});
  const std::size_t count = std::clamp(rounded, kFewest, kMost);
  std::vector<int> peaks(count);
  int highest = 1;
  for (std::size_t i = 0; i < count; ++i) {
    const std::size_t end = samples.size() * (i + 1) / count;
    for (std::size_t at = samples.size() * i / count; at < end; ++at) {
      if (std::abs(int{samples[at]}) > std::abs(peaks[i])) peaks[i] = samples[at];
    }
    highest = std::max(highest, std::abs(peaks[i]));
  }
  base::Bytes waveform = {static_cast<std::uint8_t>(count)};
  for (const int peak : peaks) waveform.push_back(static_cast<std::uint8_t>(peak * 127 / highest));
  return waveform;
}

} // namespace engine::audio
