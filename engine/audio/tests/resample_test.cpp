/*
 * Compares the resampler with a slow, direct calculation of the same filter, and checks its simple
 * cases. Interpolated works out one output sample from the input around it, and noise is run
 * through both at ratios far below and above 1.
 */
#include "engine/audio/resample.h"

#include "testkit/noise.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

using namespace engine::audio;

namespace {

std::vector<float> Noise(std::size_t count) {
  std::vector<float> samples;
  for (const std::uint8_t byte : testkit::Noise(count)) samples.push_back(static_cast<float>(byte) / 128 - 1);
  return samples;
}

// Follows the definition, tap by tap.
float Interpolated(const std::vector<float>& in, double ratio, std::size_t i) {
  using std::numbers::pi;
  // Below a ratio of 1 the filter gets wider: at 0.5 it reaches 48 samples to each side, at 1 and
  // above 24.
  const double cutoff = std::min(ratio, 1.0), width = 24 / cutoff, centre = static_cast<double>(i) / ratio;
  double sum = 0, weights = 0;
  for (double j = std::ceil(centre - width); j <= std::floor(centre + width); ++j) {
    const double d = centre - j, x = cutoff * d, l = d / width;
    const double sinc = std::fabs(x) < 1e-12 ? 1 : std::sin(pi * x) / (pi * x);
    const double weight = (0.42 + 0.5 * std::cos(pi * l) + 0.08 * std::cos(2 * pi * l)) * sinc * cutoff;
    weights += weight;
    // Places outside the sound count as silence: their weight is added, but no sample.
    if (j >= 0 && j < static_cast<double>(in.size())) sum += in[static_cast<std::size_t>(j)] * weight;
  }
  return static_cast<float>(sum / weights);
}

TEST(Resample, IsWhatTheFilterSaysForEveryRatio) {
  const std::vector<float> in = Noise(20000);
  for (const double ratio : {32000 / 44100.0, 0.01, 0.5, 1.00413, 2.8672}) {
    const std::vector<float> out = Resample(in, ratio, 0);
    EXPECT_EQ(out.size(), static_cast<std::size_t>(std::llround(20000 * ratio)));
    // The shortest output has 200 samples, so the step is at least 2.
    for (std::size_t i = 0; i < out.size(); i += out.size() / 97) EXPECT_FLOAT_EQ(out[i], Interpolated(in, ratio, i));
  }
}

TEST(Resample, KeepsWhatNeedsNoChange) {
  const std::vector<float> in = Noise(1000);
  EXPECT_EQ(Resample(in, 1, 0), in);
  EXPECT_EQ(Resample(in, 1, 500).size(), 500U);
  EXPECT_TRUE(Resample({}, 2, 10).empty());
  EXPECT_TRUE(Resample(in, -1, 10).empty());
}

} // namespace
