#include "games/zorv/content/cry.h"

#include "engine/formats/dsp_adpcm.h"

#include <algorithm>
#include <cstdlib>

namespace zorv::species {
namespace {

using Samples = std::vector<std::int16_t>;
using engine::dsp::Encoded;

constexpr std::uint32_t kRate = 32000;
constexpr std::size_t kMostSamples = 114688;
constexpr std::size_t kBlock = 0x8000;

// Keeps the two channels and the few seconds that count, so that the rest costs no time and memory.
void Shorten(engine::dsp::Pcm& pcm) {
  const std::size_t needed = std::size_t{kMostSamples} * pcm.rate / kRate + 2;
  pcm.channels.resize(std::min<std::size_t>(pcm.channels.size(), 2));
  for (Samples& channel : pcm.channels) channel.resize(std::min(channel.size(), needed));
}

base::Bytes MakeHeader(std::uint32_t samples, const Encoded& left, const Encoded& right) {
  constexpr std::uint32_t kFirstAddress = 2; // in half bytes: each frame of 16 begins with 2 of its own
  const std::uint32_t last_address = 16 * ((samples - 1) / 14) + kFirstAddress + (samples - 1) % 14;
  base::BigEndianWriter out;
  out.Text("I_SF").U32(0x20040109).U32(kRate).U32(samples).U32(last_address + 1);
  out.U32(2).U32(kBlock).U32(0).U32(kFirstAddress).U32(last_address).U32(last_address).PadTo(64);
  for (const Encoded* const channel : {&left, &right}) {
    for (const std::int16_t coefficient : channel->coefficients) out.U16(static_cast<std::uint16_t>(coefficient));
    const std::uint8_t first_frame = channel->data.front();
    out.U16(0).U16(first_frame).U32(0).U16(first_frame).PadTo(64);
  }
  return out.Take();
}

base::Bytes MakeBlocks(const Encoded& left, const Encoded& right) {
  base::BigEndianWriter out;
  for (std::size_t at = 0; at < left.data.size(); at += kBlock) {
    for (const Encoded* const channel : {&left, &right}) {
      out.Add(base::BigEndian(channel->data).Slice(at, kBlock)).PadTo(kBlock);
    }
  }
  return out.Take();
}

// Each point is the farthest that its part of the sound goes to one side.
base::Bytes MakeWaveform(const Samples& samples) {
  constexpr std::size_t kFewest = 16, kMost = 60;
  const std::size_t count = std::clamp((60 * samples.size() + 32000) / 64000, kFewest, kMost);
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

} // namespace

bool MakeCry(const base::Bytes& wav, Cry& cry, std::string& error) {
  engine::dsp::Pcm pcm;
  if (!engine::dsp::ReadWav(wav, pcm, error)) return false;
  cry.cut = std::uint64_t{pcm.channels[0].size()} * kRate / pcm.rate > kMostSamples;
  Shorten(pcm);
  pcm = engine::dsp::Resample(pcm, kRate);
  for (Samples& channel : pcm.channels) channel.resize(std::min(channel.size(), kMostSamples));

  const Samples& samples = pcm.channels[0];
  const Encoded left = engine::dsp::Encode(samples);
  const Encoded right = pcm.channels.size() > 1 ? engine::dsp::Encode(pcm.channels[1]) : left;
  cry.seconds = static_cast<double>(samples.size()) / kRate;
  cry.header = MakeHeader(static_cast<std::uint32_t>(samples.size()), left, right);
  cry.data = MakeBlocks(left, right);
  cry.waveform = MakeWaveform(samples);
  return true;
}

} // namespace zorv::species
