// Scales pictures. Values are kept as singles and summed as doubles, in an order that must not change.
#include "engine/formats/cmr/picture/gx_tex.h"
#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace cmr {
namespace {

// Work is charged by pixel count alone: going from 1 x 1 to 64 x 64 costs 15 * (1 + 4096) = 61,455
// steps.
constexpr std::uint64_t kStepsPerPixel = 15; // for each pixel of either picture

// A sample is red, green and blue times alpha, then alpha; each from 0 to 1.
using Sample = std::array<float, 4>;

// Tells for each output sample of one direction which input samples it takes, and their weights.
struct Coeffs {
  std::vector<int> starts;
  std::vector<int> counts;
  std::vector<double> kernel; // rows of `ksize`
  std::size_t ksize = 0;
};

// Shrinking widens the box to `scale` input pixels. Enlarging keeps it one pixel wide, so each
// output sample copies a single input. With 5 inputs and 3 outputs, `scale` is 1.67, the first
// centre is 0.83, and inputs 0 and 1 share the first output.
Coeffs precompute(int in_length, int out_length) {
  const double scale = static_cast<double>(in_length) / out_length;
  const double filterscale = std::max(1.0, scale);
  const double support = 0.5 * filterscale;
  const double narrowing = 1.0 / filterscale;

  Coeffs coeffs{.ksize = 2 * static_cast<std::size_t>(std::ceil(support)) + 1};
  for (int i = 0; i < out_length; ++i) {
    const double center = (i + 0.5) * scale;
    const int first = std::max(static_cast<int>((center - support) + 0.5), 0);
    const int last = std::min(static_cast<int>((support + center) + 0.5), in_length);
    std::vector<double> row;
    double total = 0;
    for (int x = first; x < last; ++x) {
      const double place = (x - center + 0.5) * narrowing;
      // The box leaves out its lower edge and takes its upper one, so an input whose centre lies
      // on a border counts once. With 3 inputs and 2 outputs, input 1 has `place` 0.5 for the
      // first output and isn't taken by the second.
      total += row.emplace_back(-0.5 < place && place <= 0.5 ? 1.0 : 0.0);
    }
    // Padding gives all rows the same length, which the index `i * ksize + j` in `resample` relies
    // on.
    row.resize(coeffs.ksize);
    for (const double weight : row) coeffs.kernel.push_back(total != 0 ? weight / total : weight);
    coeffs.starts.push_back(first);
    coeffs.counts.push_back(last - first);
  }
  return coeffs;
}

// Resamples the middle one of three dimensions: `lines` x `in_length` x `breadth` samples.
std::vector<Sample> resample(const std::vector<Sample>& in, int lines, int in_length, int out_length, int breadth) {
  const Coeffs coeffs = precompute(in_length, out_length);
  const auto step = static_cast<std::size_t>(breadth);
  std::vector<Sample> out;
  out.reserve(static_cast<std::size_t>(lines) * static_cast<std::size_t>(out_length) * step);
  for (std::size_t line = 0; line < static_cast<std::size_t>(lines); ++line) {
    for (std::size_t i = 0; i < coeffs.starts.size(); ++i) {
      // This counts in groups of `breadth` samples; the multiplication by `step` below turns it
      // into a sample index.
      const std::size_t first = line * static_cast<std::size_t>(in_length) + static_cast<std::size_t>(coeffs.starts[i]);
      const auto count = static_cast<std::size_t>(std::max(coeffs.counts[i], 0));
      for (std::size_t across = 0; across < step; ++across) {
        std::array<double, 4> sum = {};
        for (std::size_t j = 0; j < count; ++j) {
          const Sample& sample = in[(first + j) * step + across];
          for (std::size_t c = 0; c < 4; ++c) sum[c] += sample[c] * coeffs.kernel[i * coeffs.ksize + j];
        }
        std::ranges::transform(sum, out.emplace_back().begin(), [](double value) { return static_cast<float>(value); });
      }
    }
  }
  return out;
}

std::vector<Sample> premultiplied(const Rgba& picture) {
  std::vector<Sample> samples(picture.pixels.size() / 4);
  for (std::size_t i = 0; i < samples.size(); ++i) {
    const auto share = [&](std::size_t channel) { return static_cast<float>(picture.pixels[4 * i + channel]) / 255; };
    const float alpha = share(3);
    samples[i] = {share(0) * alpha, share(1) * alpha, share(2) * alpha, alpha};
  }
  return samples;
}

// Adding a half before the cast rounds to the nearest byte: 0.5 becomes 127.5 + 0.5 = 128.
std::uint8_t to_byte(float share) { return static_cast<std::uint8_t>(std::clamp(share, 0.0F, 1.0F) * 255 + 0.5F); }

} // namespace

Rgba gx_resize(const Rgba& picture, int width, int height) {
  Rgba result{std::max(width, 0), std::max(height, 0)};
  if (width <= 0 || height <= 0) return result;

  const std::uint64_t pixels = static_cast<std::uint64_t>(width) * static_cast<std::uint64_t>(height);
  // The charge comes before the sample buffers are made, so a request that is too large throws
  // before it takes memory for them.
  count_work(kStepsPerPixel * (picture.pixels.size() / 4 + pixels));
  std::vector<Sample> samples = premultiplied(picture);
  if (width != picture.width) samples = resample(samples, picture.height, picture.width, width, 1);
  // The first pass has already changed the row length, so `breadth` is the new width. The rows are
  // now the middle dimension, and each column is summed on its own.
  if (height != picture.height) samples = resample(samples, 1, picture.height, height, width);

  result.pixels.reserve(samples.size() * 4);
  for (const Sample& sample : samples) {
    const float alpha = sample[3];
    // Dividing by alpha undoes the weighting. Averaging red 200 at full alpha with a clear pixel
    // gives 0.392 / 0.5 = 0.784, which is 200 again. Below the threshold the colour becomes black,
    // even when the size stays the same.
    for (std::size_t c = 0; c < 3; ++c) result.pixels.push_back(alpha > 1e-6F ? to_byte(sample[c] / alpha) : 0);
    result.pixels.push_back(to_byte(alpha));
  }
  return result;
}

} // namespace cmr
