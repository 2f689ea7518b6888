/*
 * Resizes a picture in two equal passes, each of which filters along the rows and writes the
 * result turned on its side, so that one routine serves both directions. Colours are multiplied by
 * alpha before the first pass and divided by it after the second. Each pass computes its weights
 * once per output column, turns them into integers and rounds its sums back to bytes.
 */
#include "engine/formats/cmr/picture/lanczos.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace cmr {
namespace {

// A full byte times a total weight of one is 255 * 2^22, about half the range of a 32-bit integer.
// The other half is room for sums that overshoot.
constexpr int kFractionBits = 22;
constexpr double kLobes = 3;
constexpr std::size_t kChannels = 4, kAlpha = 3;

// What one pixel of the result is made of: input pixels from `first` on.
struct Taps {
  std::size_t first = 0;
  std::vector<std::int32_t> weights;
};
using Coeffs = std::vector<Taps>;

double sinc(double x) { return x == 0 ? 1 : std::sin(x * std::numbers::pi) / (x * std::numbers::pi); }

double lanczos(double x) { return -kLobes <= x && x < kLobes ? sinc(x) * sinc(x / kLobes) : 0; }

std::vector<std::int32_t> in_fixed_point(const std::vector<double>& weights) {
  double sum = 0;
  for (const double weight : weights) sum += weight;
  std::vector<std::int32_t> fixed;
  for (const double weight : weights) {
    const double share = sum == 0 ? weight : weight / sum;
    // The cast cuts towards zero, so the half must carry the sign of the weight to round to the
    // nearest integer.
    fixed.push_back(static_cast<std::int32_t>(share * (1 << kFractionBits) + (share < 0 ? -0.5 : 0.5)));
  }
  return fixed;
}

Coeffs precompute(int in_size, int out_size) {
  const double scale = static_cast<double>(in_size) / out_size;
  const double filter_scale = std::max(scale, 1.0);
  const double step = 1 / filter_scale, support = kLobes * filter_scale;
  Coeffs coeffs;
  for (int x = 0; x < out_size; ++x) {
    const double centre = (x + 0.5) * scale;
    // Input pixels beyond the border are left out, not repeated; `in_fixed_point` spreads their
    // share over the rest. Halving 4 pixels gives a support of 6, so both results draw on all
    // four.
    const int first = std::max(static_cast<int>(centre - support + 0.5), 0);
    const int end = std::min(static_cast<int>(centre + support + 0.5), in_size);
    std::vector<double> weights;
    for (int at = first; at < end; ++at) weights.push_back(lanczos((at - centre + 0.5) * step));
    coeffs.push_back({static_cast<std::size_t>(first), in_fixed_point(weights)});
  }
  return coeffs;
}

// Gives every row the new width and makes a column of it: after two passes the picture stands upright again.
Rgba resample_and_turn(const Rgba& picture, int width) {
  const auto rows = static_cast<std::size_t>(picture.height);
  const std::size_t row_bytes = static_cast<std::size_t>(picture.width) * kChannels;
  Rgba turned{picture.height, width, base::Bytes(rows * static_cast<std::size_t>(width) * kChannels)};
  std::uint8_t* out = turned.pixels.data();
  for (const Taps& taps : precompute(picture.width, width)) {
    for (std::size_t y = 0; y < rows; ++y) {
      const std::uint8_t* in = picture.pixels.data() + y * row_bytes + taps.first * kChannels;
      std::int32_t sums[kChannels] = {};
      for (const std::int32_t weight : taps.weights) {
        for (std::int32_t& sum : sums) sum += *in++ * weight;
      }
      // Adding half a unit before the shift rounds. The clamp is needed because the filter has
      // negative weights, which can push a sum below 0 or above 255 near sharp edges.
      for (const std::int32_t sum : sums)
        *out++ = static_cast<std::uint8_t>(std::clamp((sum + (1 << (kFractionBits - 1))) >> kFractionBits, 0, 255));
    }
  }
  return turned;
}

// Calls `change(part, alpha)` for red, green and blue.
template <typename Change>
Rgba with_parts(Rgba picture, Change change) {
  std::uint8_t* const end = picture.pixels.data() + picture.pixels.size();
  for (std::uint8_t* pixel = picture.pixels.data(); pixel != end; pixel += kChannels) {
    for (std::size_t c = 0; c < kAlpha; ++c) pixel[c] = static_cast<std::uint8_t>(change(pixel[c], pixel[kAlpha]));
  }
  return picture;
}

// Divides by 255 with rounding, using shifts only: 200 at alpha 128 gives 25728, then (25728 +
// 100) >> 8 = 100.
int premultiplied(int part, int alpha) {
  const int product = part * alpha + 128;
  return (product + (product >> 8)) >> 8;
}

// Colour and alpha are rounded separately, so a part can come out larger than its alpha: 130 at
// alpha 128 would give 258 and is capped. An alpha of 0 leaves the part as it is, which avoids the
// division.
int straight(int part, int alpha) { return alpha == 0 ? part : std::min(part * 255 / alpha, 255); }

} // namespace

Rgba resize_lanczos(const Rgba& picture, int width, int height) {
  return with_parts(resample_and_turn(resample_and_turn(with_parts(picture, premultiplied), width), height), straight);
}

} // namespace cmr
