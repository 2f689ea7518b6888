/*
 * Checks the path from a WAV file to DSP ADPCM: reading samples, changing their rate, encoding and
 * decoding. Read and ProblemWith build a file from a short description and return either the first
 * channel or the reason for refusal. Chord supplies repeatable input for the encoder, whose output
 * is checked both by its noise and by an exact hash.
 */
#include "engine/formats/dsp_adpcm.h"

#include "base/hash.h"
#include "testkit/sound.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>

namespace engine::dsp {
namespace {

using testing::ElementsAre;
using testkit::WavFile;

// Gives the first channel, or says why there is none.
std::vector<std::int16_t> Read(const WavFile& wav) {
  Pcm pcm;
  std::string error;
  return ReadWav(wav.Make(), pcm, error) ? pcm.channels[0] : std::vector<std::int16_t>();
}

std::string ProblemWith(const WavFile& wav) {
  Pcm pcm;
  std::string error;
  EXPECT_FALSE(ReadWav(wav.Make(), pcm, error));
  return error;
}

// A chord that grows, in whole numbers so that it is the same everywhere.
std::vector<std::int16_t> Chord(int count) {
  std::vector<std::int16_t> samples;
  for (int i = 0; i < count; ++i) {
    // Each wave is a triangle from -1000 to 1000. Three of them reach 3000 and the growing factor
    // ends at 8, so a sample stays within 24000 and fits 16 bits.
    const auto wave = [&](int length) { return std::abs(i % length * 4000 / length - 2000) - 1000; };
    samples.push_back(static_cast<std::int16_t>((wave(90) + wave(71) + wave(60)) * (1 + i * 8 / count)));
  }
  return samples;
}

TEST(DspWav, ReadsEveryUsualFormat) {
  // 8-bit samples are unsigned with their middle at 0x80, so 0xFF becomes 127 * 256 = 32512.
  EXPECT_THAT(Read({.bits = 8, .data = {0x00, 0x80, 0xFF}}), ElementsAre(-32768, 0, 32512));
  // The 9s belong to the second channel, and the last byte is an incomplete frame that is dropped.
  EXPECT_THAT(Read({.channels = 2, .odd_chunk = true, .data = {0x34, 0x12, 9, 9, 0xFF, 0xFF, 9, 9, 1}}),
              ElementsAre(0x1234, -1));
  // Only the upper two of the three little-endian bytes are kept.
  EXPECT_THAT(Read({.bits = 24, .extensible = true, .data = {0x12, 0x34, 0x56}}), ElementsAre(0x5634));
  const float nan = std::numeric_limits<float>::quiet_NaN(), infinite = std::numeric_limits<float>::infinity();
  base::LittleEndianWriter floats;
  for (const float sample : {0.5F, 1.5F, -1.0F, nan, infinite}) floats.F32(sample);
  // Values beyond 1 are clamped, but NaN and infinity become silence.
  EXPECT_THAT(Read({.format = 3, .bits = 32, .data = floats.Take()}), ElementsAre(16384, 32767, -32767, 0, 0));
}

TEST(DspWav, SaysWhyAFileCantBeUsed) {
  Pcm pcm;
  std::string error;
  EXPECT_FALSE(ReadWav(base::Bytes(11), pcm, error));
  EXPECT_EQ(error, "not a WAV file (no RIFF/WAVE header)");
  // Two 16-bit channels need 4 bytes for one frame, so 3 bytes hold none.
  EXPECT_THAT(ProblemWith({.channels = 2, .data = {1, 2, 3}}), "the WAV file holds no sound");
  EXPECT_THAT(ProblemWith({.channels = 9, .data = base::Bytes(90)}), testing::HasSubstr("1 to 8 channels"));
  EXPECT_THAT(ProblemWith({.rate = 3999, .data = base::Bytes(90)}), testing::HasSubstr("from 4000 to 192000 Hz"));
  EXPECT_THAT(ProblemWith({.bits = 12, .data = base::Bytes(90)}), testing::HasSubstr("8, 16, 24 or 32-bit PCM"));
}

TEST(DspWav, ChangesTheRate) {
  EXPECT_THAT(Resample({22050, {{10, 20, 30, 40}}}, 11025).channels[0], ElementsAre(10, 30));
  // Samples in between are interpolated, and the last one is repeated as nothing follows it.
  EXPECT_THAT(Resample({16000, {{10, 20}}}, 32000).channels[0], ElementsAre(10, 15, 20, 20));
  // Halving a single sample must not leave an empty sound.
  EXPECT_THAT(Resample({44100, {{7}}}, 22050).channels[0], ElementsAre(7));
}

TEST(DspAdpcm, SoundsLikeTheOriginal) {
  const std::vector<std::int16_t> samples = Chord(30000);
  const Encoded encoded = Encode(samples);
  const std::vector<std::int16_t> decoded = Decode(encoded);
  ASSERT_EQ(decoded.size(), samples.size());
  double signal = 0, noise = 0;
  for (std::size_t i = 0; i < samples.size(); ++i) {
    signal += std::pow(samples[i], 2);
    noise += std::pow(samples[i] - decoded[i], 2);
  }
  // Above 30 dB, the noise has less than a thousandth of the signal's energy.
  EXPECT_GT(10 * std::log10(signal / noise), 30);
  // These bytes may never change: players compare what their mods made.
  EXPECT_EQ(base::Fnv1a(base::kFnvStandardStart, base::ByteView(encoded.data)), 16300363989952151218U);
}

TEST(DspAdpcm, TakesAnyLength) {
  EXPECT_TRUE(Encode({}).data.empty());
  // A frame holds 14 samples in 8 bytes, so the 15th sample takes a second frame.
  const Encoded silence = Encode(std::vector<std::int16_t>(15));
  EXPECT_EQ(silence.data, base::Bytes(16));
  EXPECT_THAT(silence.coefficients, testing::Each(0));
  Encoded cut = Encode(Chord(28));
  cut.samples = 100;
  cut.data.pop_back();
  // The 15 bytes left hold one whole frame, whatever the sample count claims.
  EXPECT_EQ(Decode(cut).size(), 14U);
}

} // namespace
} // namespace engine::dsp
