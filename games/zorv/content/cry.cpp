/*
 * Reads a WAV, limits it to the longest cry, resamples it to 32000 Hz and encodes it into the
 * header, body and waveform of a Cry. The length is cut twice: roughly at the file's own rate to
 * save work, then exactly at 32000 Hz. Whether the sound was too long is worked out before the
 * first cut, while the full length is still known.
 */
#include "games/zorv/content/cry.h"

#include "engine/audio/cry.h"
#include "engine/formats/dsp_adpcm.h"

#include <algorithm>
#include <array>

namespace zorv::species {
namespace {

using Samples = std::vector<std::int16_t>;
using engine::audio::kMostCrySamples;

constexpr std::uint32_t kRate = 32000;

// Keeps the two channels and the few seconds that count, so that the rest costs no time and memory.
void Shorten(engine::dsp::Pcm& pcm) {
  // A file at 48000 Hz needs 1.5 samples for each one at 32000 Hz; the 2 extra make up for the
  // division rounding down.
  const std::size_t needed = std::size_t{kMostCrySamples} * pcm.rate / kRate + 2;
  pcm.channels.resize(std::min<std::size_t>(pcm.channels.size(), 2));
  for (Samples& channel : pcm.channels) channel.resize(std::min(channel.size(), needed));
}

engine::audio::EncodedChannel Encode(const Samples& samples) {
  engine::dsp::Encoded sound = engine::dsp::Encode(samples);
  return engine::audio::CryChannel(sound.coefficients, std::move(sound.data));
}

} // namespace

bool MakeCry(const base::Bytes& wav, Cry& cry, std::string& error) {
  engine::dsp::Pcm pcm;
  if (!engine::dsp::ReadWav(wav, pcm, error)) return false;
  cry.cut = std::uint64_t{pcm.channels[0].size()} * kRate / pcm.rate > kMostCrySamples;
  Shorten(pcm);
  pcm = engine::dsp::Resample(pcm, kRate);
  for (Samples& channel : pcm.channels) channel.resize(std::min<std::size_t>(channel.size(), kMostCrySamples));

  const Samples& samples = pcm.channels[0];
  std::array<engine::audio::EncodedChannel, 2> sides = {Encode(samples)};
  // A mono sound is encoded once and its result copied to the second side.
  sides[1] = pcm.channels.size() > 1 ? Encode(pcm.channels[1]) : sides[0];
  cry.seconds = static_cast<double>(samples.size()) / kRate;
  cry.header =
      engine::audio::MakeStreamHeader({.rate = kRate, .samples = static_cast<std::uint32_t>(samples.size())}, sides);
  cry.data = engine::audio::MakeStreamBody(sides);
  cry.waveform = engine::audio::MakeWaveform(samples, kRate);
  return true;
}

} // namespace zorv::species
