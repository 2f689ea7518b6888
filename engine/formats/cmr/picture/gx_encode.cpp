// Encodes pictures as the console's textures. The order of every sum is fixed: it decides the last bit.
#include "engine/formats/cmr/picture/gx_tex.h"
#include "engine/formats/cmr/support/model_work.h"
#include "engine/formats/texel.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <tuple>

namespace cmr {
namespace {

using engine::formats::Texel;

constexpr std::uint64_t kStepsPerWord = 2, kStepsPerCompressedPixel = 20;

// 4 x 4 pixels, row by row.
using Block = std::array<Texel, 16>;
using Colour = std::array<double, 3>;

// Outside the picture its edge repeats.
Block block_at(const Rgba& picture, int left, int top) {
  // Only the right and bottom edges are guarded, so left and top must not be negative and the
  // picture must not be empty; the loops of the callers see to both. In a picture 5 wide, a block
  // at 4 reads column 4 four times.
  Block block;
  for (int i = 0; i < 16; ++i) {
    const auto x = static_cast<std::size_t>(std::min(left + i % 4, picture.width - 1));
    const auto y = static_cast<std::size_t>(std::min(top + i / 4, picture.height - 1));
    const std::size_t pixel = y * static_cast<std::size_t>(picture.width) + x;
    std::memcpy(&block[static_cast<std::size_t>(i)], &picture.pixels[pixel * sizeof(Texel)], sizeof(Texel));
  }
  return block;
}

base::Bytes encode_words(const Rgba& picture, int (*word_of)(const Texel&)) {
  count_work(kStepsPerWord * picture.pixels.size() / sizeof(Texel));
  base::BigEndianWriter out;
  // Tiles at the edges are written whole, as the decoder expects them: a picture of 5 x 4 gives
  // two tiles, 64 bytes.
  for (int y = 0; y < picture.height; y += 4) {
    for (int x = 0; x < picture.width; x += 4) {
      for (const Texel& pixel : block_at(picture, x, y)) out.U16(static_cast<std::uint16_t>(word_of(pixel)));
    }
  }
  return out.Take();
}

int to_rgb5a3(const Texel& pixel) {
  const auto [red, green, blue, alpha] = pixel;
  // Below 224, alpha keeps its top three bits, so 100 becomes 3, and colours get four bits each.
  // From 224 on those bits would be 7, which is full, so the pixel is written as opaque with five
  // bits per colour, marked by the top bit.
  if (alpha < 224) return (alpha >> 5) << 12 | (red >> 4) << 8 | (green >> 4) << 4 | blue >> 4;
  return 0x8000 | (red >> 3) << 10 | (green >> 3) << 5 | blue >> 3;
}

// The 1 rounds the mean to the nearest whole number: a sum of 4 gives 1 and a sum of 5 gives 2.
int to_ia8(const Texel& pixel) { return pixel[3] << 8 | (pixel[0] + pixel[1] + pixel[2] + 1) / 3; }

std::uint16_t nearest_rgb565(const Texel& pixel) {
  // Adding 127 rounds to the nearest step: 128 on a scale to 31 is 15.56 and becomes 16.
  const auto scaled = [](int value, int top) { return (top * value + 127) / 255; };
  return static_cast<std::uint16_t>(scaled(pixel[0], 31) << 11 | scaled(pixel[1], 63) << 5 | scaled(pixel[2], 31));
}

bool is_clear(const Texel& pixel) { return pixel[3] < 128; }

Colour offset_from(const Colour& origin, const Texel& pixel) {
  return {pixel[0] - origin[0], pixel[1] - origin[1], pixel[2] - origin[2]};
}

// Clear pixels count in none of the next three functions.
Colour mean_colour(const Block& block) {
  Colour sum = {};
  int count = 0;
  for (const Texel& pixel : block) {
    if (is_clear(pixel)) continue;
    for (std::size_t c = 0; c < 3; ++c) sum[c] += pixel[c];
    ++count;
  }
  // A block with no solid pixels keeps a sum of zero, and dividing by at least 1 keeps it from
  // becoming NaN.
  for (double& channel : sum) channel /= std::max(count, 1);
  return sum;
}

// The direction in which the colours spread most.
Colour principal_axis(const Block& block, const Colour& mean) {
  std::array<Colour, 3> spread = {};
  for (const Texel& pixel : block) {
    if (is_clear(pixel)) continue;
    const Colour d = offset_from(mean, pixel);
    for (std::size_t a = 0; a < 3; ++a) {
      for (std::size_t b = 0; b < 3; ++b) spread[a][b] += d[a] * d[b];
    }
  }
  Colour axis = {1, 1, 1};
  // Multiplying a vector by the spread again and again turns it towards the strongest direction;
  // six rounds serve as an approximation. The lower limit on the length prevents a division by
  // zero in a block of one colour, whose axis becomes zero.
  for (int round = 0; round < 6; ++round) {
    Colour u;
    for (std::size_t r = 0; r < 3; ++r)
      u[r] = spread[r][1] * axis[1] + (spread[r][0] * axis[0] + spread[r][2] * axis[2]);
    const double length = std::max(1e-9, std::sqrt(u[2] * u[2] + (u[1] * u[1] + u[0] * u[0])));
    for (std::size_t r = 0; r < 3; ++r) axis[r] = u[r] / length;
  }
  return axis;
}

// The two pixels that lie furthest apart along that direction.
std::pair<Texel, Texel> extremes(const Block& block) {
  const Colour mean = mean_colour(block);
  const Colour axis = principal_axis(block, mean);
  // The first pixel stands in if every pixel is clear. Otherwise the first solid one replaces both
  // ends, as any distance beats the infinities.
  std::pair<Texel, Texel> found = {block[0], block[0]};
  double least = HUGE_VAL;
  double greatest = -HUGE_VAL;
  for (const Texel& pixel : block) {
    if (is_clear(pixel)) continue;
    const Colour d = offset_from(mean, pixel);
    const double along = d[1] * axis[1] + (d[2] * axis[2] + d[0] * axis[0]);
    if (along < least) std::tie(least, found.first) = std::pair(along, pixel);
    if (along > greatest) std::tie(greatest, found.second) = std::pair(along, pixel);
  }
  return found;
}

// Their order tells the decoder whether the block has clear pixels.
std::pair<std::uint16_t, std::uint16_t> endpoints(const Block& block) {
  const auto [one, other] = extremes(block);
  const std::uint16_t low = std::min(nearest_rgb565(one), nearest_rgb565(other));
  const std::uint16_t high = std::max(nearest_rgb565(one), nearest_rgb565(other));
  // First not above second means three colours and clear; first above second means four colours.
  // So a solid block needs unequal ends: two of 0x1234 become 0x1235 and 0x1234. 0xFFFF can't be
  // raised, so there the second is lowered instead.
  if (std::ranges::any_of(block, is_clear)) return {low, high};
  if (high != low) return {high, low};
  if (low == 0xFFFF) return {0xFFFF, 0xFFFE};
  return {static_cast<std::uint16_t>(low + 1), low};
}

// Gives the same colours as the decoder, but not rounded; "clear" is far from every colour.
std::array<Colour, 4> choices_of(std::uint16_t first, std::uint16_t second) {
  const Texel a = engine::formats::FromRgb565(first);
  const Texel b = engine::formats::FromRgb565(second);
  std::array<Colour, 4> choices;
  for (std::size_t c = 0; c < 3; ++c) {
    choices[0][c] = a[c];
    choices[1][c] = b[c];
    choices[2][c] = first > second ? (2 * a[c] + b[c]) / 3.0 : (a[c] + b[c]) * 0.5;
    // At 1e9 the clear entry is never the nearest to a solid pixel, which would otherwise vanish
    // from the picture.
    choices[3][c] = first > second ? (a[c] + 2 * b[c]) / 3.0 : 1e9;
  }
  return choices;
}

std::uint32_t nearest_choice(const std::array<Colour, 4>& choices, const Texel& pixel) {
  std::uint32_t nearest = 0;
  double least = HUGE_VAL;
  for (std::uint32_t k = 0; k < choices.size(); ++k) {
    const Colour d = offset_from(choices[k], pixel);
    const double distance = d[2] * d[2] + (d[0] * d[0] + d[1] * d[1]);
    // Of equally near colours the first wins.
    if (distance < least) std::tie(least, nearest) = std::pair(distance, k);
  }
  return nearest;
}

void put_compressed(base::BigEndianWriter& out, const Block& block) {
  constexpr std::uint32_t kClear = 3;
  const auto [first, second] = endpoints(block);
  const std::array<Colour, 4> choices = choices_of(first, second);
  std::uint32_t chosen = 0;
  // Sixteen choices of two bits fill the 32-bit word, and the first pixel ends up in the highest
  // bits, where the decoder looks for it. Choice 3 is clear here because endpoints has put the
  // lower colour first for such a block.
  for (const Texel& pixel : block) chosen = chosen << 2 | (is_clear(pixel) ? kClear : nearest_choice(choices, pixel));
  out.U16(first).U16(second).U32(chosen);
}

} // namespace

base::Bytes gx_encode_cmpr(const Rgba& picture) {
  count_work(kStepsPerCompressedPixel * picture.pixels.size() / sizeof(Texel));
  base::BigEndianWriter out;
  for (int y = 0; y < picture.height; y += 8) {
    for (int x = 0; x < picture.width; x += 8) {
      // Writes the four blocks in the order in which decode_cmpr reads them. Blocks wholly outside
      // the picture are written too: at a width of 4 the right-hand ones repeat column 3.
      for (int k = 0; k < 4; ++k) put_compressed(out, block_at(picture, x + k % 2 * 4, y + k / 2 * 4));
    }
  }
  return out.Take();
}

base::Bytes gx_encode_rgb5a3(const Rgba& picture) { return encode_words(picture, to_rgb5a3); }

base::Bytes gx_encode_ia8(const Rgba& picture) { return encode_words(picture, to_ia8); }

} // namespace cmr
