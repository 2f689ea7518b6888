#include "engine/audio/resample.h"

#include "engine/audio/parallel.h"

#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace engine::audio {
namespace {

using std::numbers::pi;

constexpr double kZeroCrossings = 24; // on either side of the filter's centre
constexpr std::size_t kLeastOutputsPerThread = 4096;
constexpr std::size_t kBlock = 128;

// Gives the sines and cosines of a row of angles that lie `step` apart. They come from a table by the addition theorem,
// since the library's functions would take most of the time.
class AngleRow {
public:
  AngleRow(double step, std::size_t count) : cos_(count), sin_(count) {
    for (std::size_t k = 0; k < count; ++k) {
      cos_[k] = std::cos(step * static_cast<double>(k));
      sin_[k] = std::sin(step * static_cast<double>(k));
    }
  }

  // Both give the value for the angle that lies `k` steps below the one whose sine and cosine are given.
  double Sin(double sin, double cos, std::size_t k) const { return sin * cos_[k] - cos * sin_[k]; }
  double Cos(double sin, double cos, std::size_t k) const { return cos * cos_[k] + sin * sin_[k]; }

private:
  std::vector<double> cos_, sin_;
};

// Band-limited interpolation with a Blackman-windowed sinc. Each sum runs over the taps in their order, whatever the
// thread, so the bits are always the same.
class Resampler {
public:
  Resampler(std::span<const std::vector<float>> in, double ratio)
      : in_(in), length_(static_cast<std::int64_t>(in.front().size())), ratio_(ratio), cutoff_(std::min(ratio, 1.0)),
        half_width_(kZeroCrossings / cutoff_), most_taps_(static_cast<std::size_t>(2 * half_width_) + 2),
        sinc_row_(pi * cutoff_, most_taps_), window_row_(pi / half_width_, most_taps_) {}

  void Run(std::size_t first, std::size_t last, std::vector<std::vector<float>>& out) const {
    for (std::size_t i = first; i < last; ++i) {
      const Sums sums = Interpolate(static_cast<double>(i) / ratio_);
      for (std::size_t c = 0; c < in_.size(); ++c)
        out[c][i] = static_cast<float>(sums.weights == 0 ? 0 : sums.values[c] / sums.weights);
    }
  }

private:
  struct Sums {
    double weights = 0;
    std::array<double, kMostChannels> values{};
  };
  using Weights = std::array<double, kBlock>;

  Sums Interpolate(double centre) const {
    const auto first_tap = static_cast<std::int64_t>(std::ceil(centre - half_width_));
    const auto last_tap = static_cast<std::int64_t>(std::floor(centre + half_width_));
    const auto taps = static_cast<std::size_t>(last_tap - first_tap + 1);
    const double distance = centre - static_cast<double>(first_tap);
    Sums sums;
    Weights weights;
    for (std::size_t start = 0; start < taps; start += kBlock) {
      const std::size_t count = std::min(kBlock, taps - start);
      FindWeights(distance, start, count, weights);
      Add(weights, first_tap + static_cast<std::int64_t>(start), count, sums);
    }
    return sums;
  }

  // Finds the weights of `count` taps from the one at `start`. The first tap of all lies `distance` before the centre.
  void FindWeights(double distance, std::size_t start, std::size_t count, Weights& weights) const {
    const double sinc_sin = std::sin(pi * cutoff_ * distance), sinc_cos = std::cos(pi * cutoff_ * distance);
    const double window_sin = std::sin(pi / half_width_ * distance), window_cos = std::cos(pi / half_width_ * distance);
    const double block_distance = distance - static_cast<double>(start);
    for (std::size_t k = 0; k < count; ++k) {
      const double x = pi * cutoff_ * (block_distance - static_cast<int>(k)); // an int, or the loop isn't vectorized
      const double cos = window_row_.Cos(window_sin, window_cos, start + k);
      const double window = 0.42 + 0.5 * cos + 0.08 * (2 * cos * cos - 1);
      weights[k] = window * (sinc_row_.Sin(sinc_sin, sinc_cos, start + k) / x) * cutoff_;
    }

    // The division magnifies the error of a small sine, so the taps around the centre are done without the table.
    const double near = 0.01 / cutoff_;
    const double end = std::min(distance + near, static_cast<double>(start + count - 1));
    for (double tap = std::max(std::ceil(distance - near), static_cast<double>(start)); tap <= end; ++tap)
      weights[static_cast<std::size_t>(tap) - start] = WeightAt(distance - tap);
  }

  double WeightAt(double distance) const {
    const double x = pi * cutoff_ * distance, l = pi * distance / half_width_;
    const double sinc = std::fabs(x) < 1e-12 ? 1 : std::sin(x) / x;
    return (0.42 + 0.5 * std::cos(l) + 0.08 * std::cos(2 * l)) * sinc * cutoff_;
  }

  // Outside the input the signal counts as silence: those taps have weight but no value.
  void Add(const Weights& weights, std::int64_t tap, std::size_t count, Sums& sums) const {
    for (std::size_t k = 0; k < count; ++k, ++tap) {
      sums.weights += weights[k];
      if (tap < 0 || tap >= length_) continue;
      for (std::size_t c = 0; c < in_.size(); ++c) sums.values[c] += in_[c][static_cast<std::size_t>(tap)] * weights[k];
    }
  }

  std::span<const std::vector<float>> in_;
  std::int64_t length_;
  double ratio_, cutoff_, half_width_;
  std::size_t most_taps_;
  AngleRow sinc_row_, window_row_;
};

} // namespace

std::vector<std::vector<float>> ResampleAll(std::span<const std::vector<float>> channels, double ratio,
                                            std::size_t count) {
  std::vector<std::vector<float>> out(channels.size());
  if (channels.empty() || channels.front().empty() || !(ratio > 0)) return out;
  const std::size_t length = channels.front().size();
  if (count == 0) count = static_cast<std::size_t>(std::llround(static_cast<double>(length) * ratio));
  if (std::fabs(ratio - 1) < 1e-12 && count == length) return {channels.begin(), channels.end()};

  for (std::vector<float>& channel : out) channel.resize(count);
  const Resampler resampler(channels, ratio);
  SplitOverThreads(count, kLeastOutputsPerThread,
                   [&](std::size_t first, std::size_t last) { resampler.Run(first, last, out); });
  return out;
}

std::vector<float> Resample(const std::vector<float>& in, double ratio, std::size_t count) {
  return std::move(ResampleAll({&in, 1}, ratio, count).front());
}

} // namespace engine::audio
