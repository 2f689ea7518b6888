// Face textures: 42 x 84 pixels as indices into a palette of 256 colours.
#include "games/zorv/content/faces.h"

#include "engine/formats/texel.h"

#include <algorithm>
#include <array>
#include <map>

namespace zorv::faces {
namespace {

using engine::memcard::thumbnail::Picture;

constexpr std::uint32_t kSide = 42;
constexpr std::uint32_t kRows = 2 * kSide;
constexpr std::uint32_t kTileWidth = 8, kTileHeight = 4;
// Six tiles are 48 pixels, 6 more than a face is wide.
constexpr std::uint32_t kTilesAcross = 6; // the pixels beyond the face are transparent
constexpr std::size_t kIndicesAt = 128;
// 84 rows of 48 indices are 4032 bytes, so the palette starts at 128 + 4032 = 4160.
constexpr std::size_t kPaletteAt = kIndicesAt + kRows * kTilesAcross * kTileWidth;
constexpr std::size_t kMostColours = 255; // the first of the palette is transparent

using Rgba = std::array<std::uint32_t, 4>;

// Indices are stored tile by tile, 32 bytes each, and row by row within a tile. For x = 10, y = 5
// the tile is 1 * 6 + 1 = 7, and the place is 128 + 7 * 32 + 1 * 8 + 2 = 362.
std::size_t IndexAt(std::uint32_t x, std::uint32_t y) {
  const std::uint32_t tile = y / kTileHeight * kTilesAcross + x / kTileWidth;
  return kIndicesAt + tile * kTileWidth * kTileHeight + y % kTileHeight * kTileWidth + x % kTileWidth;
}

// RGB5A3: 15 bits of colour when opaque, else 12 and 3 of alpha. 0 is transparent.
std::uint16_t Pack(const Rgba& c) {
  const auto [r, g, b, a] = c;
  // All nearly invisible pixels become the same 0, whatever their colour, so they take no room in
  // the palette.
  if (a < 16) return 0;
  // For example, red 255, green 128, blue 0 with alpha 128 becomes 0x4F80.
  if (a < 240) return static_cast<std::uint16_t>((a >> 5) << 12 | (r >> 4) << 8 | (g >> 4) << 4 | b >> 4);
  return static_cast<std::uint16_t>(0x8000 | (r >> 3) << 10 | (g >> 3) << 5 | b >> 3);
}

Rgba Expand(std::uint32_t packed) {
  const auto [r, g, b, a] = engine::formats::FromRgb5a3Scaled(packed);
  return {r, g, b, a};
}

// The mean of a part of the picture. Transparent pixels add no colour.
Rgba Mean(const Picture& picture, std::uint64_t left, std::uint64_t right, std::uint64_t top, std::uint64_t bottom) {
  std::array<std::uint64_t, 4> sums{};
  for (std::uint64_t y = top; y < bottom; ++y) {
    for (std::uint64_t x = left; x < right; ++x) {
      const std::uint8_t* const pixel = &picture.pixels[(y * picture.width + x) * 4];
      // Colours are weighted by alpha, so the hidden colour of clear pixels can't bleed into the
      // edges. An opaque red pixel beside a clear one gives full red with alpha 127.
      for (std::size_t i = 0; i < 3; ++i) sums[i] += std::uint64_t{pixel[i]} * pixel[3];
      sums[3] += pixel[3];
    }
  }
  const std::uint64_t alpha = sums[3];
  // Also keeps the divisions below from dividing by zero.
  if (alpha == 0) return {};
  const auto mean = [](std::uint64_t sum, std::uint64_t count) { return static_cast<std::uint32_t>(sum / count); };
  return {mean(sums[0], alpha), mean(sums[1], alpha), mean(sums[2], alpha),
          mean(alpha, (right - left) * (bottom - top))};
}

// Scales the picture to the pixels of both faces, row by row.
std::vector<Rgba> Fit(const Picture& picture) {
  const std::uint64_t width = picture.width, height = picture.height;
  // A picture at least 1.8 times as high as wide holds two faces, one above the other; any other
  // is used whole for both. 100 x 180 counts as two, 100 x 179 as one.
  const bool is_tall = height * 10 >= width * 18;
  const std::uint64_t face_height = is_tall ? height / 2 : height;
  std::vector<Rgba> pixels;
  for (std::uint64_t row = 0; row < kRows; ++row) {
    const std::uint64_t top = is_tall ? row / kSide * face_height : 0;
    const std::uint64_t y = row % kSide;
    const std::uint64_t first = top + y * face_height / kSide;
    // Each part is at least one pixel high, so small pictures are enlarged by repeating pixels.
    // With a face height of 8, row 1 would run from 0 to 0 and is widened to end at 1.
    const std::uint64_t end = std::min(std::max(top + (y + 1) * face_height / kSide, first + 1), height);
    for (std::uint64_t x = 0; x < kSide; ++x) {
      const std::uint64_t left = x * width / kSide;
      const std::uint64_t right = std::min(std::max((x + 1) * width / kSide, left + 1), width);
      pixels.push_back(Mean(picture, left, right, first, end));
    }
  }
  return pixels;
}

struct Colour {
  std::uint16_t packed = 0;
  std::uint32_t count = 0; // how many pixels have it
  // Expanded from the packed colour, so distances are measured between colours as the texture can
  // hold them.
  Rgba parts{};
};
using Box = std::vector<Colour>;

struct Split {
  std::size_t box = 0;
  std::size_t channel = 0;
  std::uint64_t score = 0; // 0 when no box can be split
};

// The widest box, and of equally wide ones the fullest.
Split FindSplit(const std::vector<Box>& boxes) {
  Split best;
  for (std::size_t box = 0; box < boxes.size(); ++box) {
    // A box with one colour can't be cut. One with two or more scores at least 2, so the score
    // stays 0 only when there is nothing left to split.
    if (boxes[box].size() < 2) continue;
    for (std::size_t channel = 0; channel < 4; ++channel) {
      const auto [low, high] =
          std::ranges::minmax(boxes[box], {}, [&](const Colour& colour) { return colour.parts[channel]; });
      // The range counts a thousandfold and the number of different colours breaks ties: a range
      // of 200 with 30 colours scores 200030.
      const std::uint64_t score = (high.parts[channel] - low.parts[channel]) * 1000 + boxes[box].size();
      if (score > best.score) best = {box, channel, score};
    }
  }
  return best;
}

// Cuts where half of the pixels are on each side, and returns the upper part.
Box CutBox(Box& box, std::size_t channel) {
  // The sort is stable, so colours that are equal in this channel keep their order.
  std::ranges::stable_sort(box, {}, [&](const Colour& colour) { return colour.parts[channel]; });
  std::uint64_t total = 0;
  for (const Colour& colour : box) total += colour.count;
  // Both parts must get at least one colour, so kept runs from 1 to one less than the size. With
  // pixel counts 1, 1 and 8 it stops at 2, although only 2 of the 10 pixels are below the cut. The
  // box must have two colours or more.
  std::size_t kept = 1;
  for (std::uint64_t pixels = box[0].count; pixels < total / 2 && kept < box.size() - 1; ++kept) {
    pixels += box[kept].count;
  }
  const auto cut = box.begin() + static_cast<std::ptrdiff_t>(kept);
  Box upper(cut, box.end());
  box.erase(cut, box.end());
  return upper;
}

std::uint16_t MeanColour(const Box& box) {
  std::array<std::uint64_t, 4> sums{};
  std::uint64_t total = 0;
  for (const Colour& colour : box) {
    // Weighted by pixels, so a common colour pulls the mean towards itself.
    for (std::size_t i = 0; i < 4; ++i) sums[i] += std::uint64_t{colour.parts[i]} * colour.count;
    total += colour.count;
  }
  Rgba mean{};
  for (std::size_t i = 0; i < 4; ++i) mean[i] = static_cast<std::uint32_t>(sums[i] / total);
  return Pack(mean);
}

// Colours of the picture, gathered in at most 255 boxes that are one colour each.
std::vector<Box> GatherColours(Box colours) {
  std::vector<Box> boxes;
  if (colours.size() <= kMostColours) {
    for (const Colour& colour : colours) boxes.push_back({colour});
    return boxes;
  }
  boxes.push_back(std::move(colours));
  // Each cut adds one box, so this ends at 255.
  while (boxes.size() < kMostColours) {
    const Split split = FindSplit(boxes);
    if (split.score == 0) break;
    boxes.push_back(CutBox(boxes[split.box], split.channel));
  }
  return boxes;
}

struct Quantized {
  // Entry 0 is there from the start, in the palette and in the map, so transparent pixels need no
  // box.
  std::vector<std::uint16_t> palette = {0};
  std::map<std::uint16_t, std::uint8_t> indices = {{0, 0}}; // the palette's indices by packed colour
};

Quantized Quantize(const std::vector<Rgba>& pixels) {
  std::map<std::uint16_t, std::uint32_t> counts;
  for (const Rgba& pixel : pixels) ++counts[Pack(pixel)];
  // Transparent already has index 0 and must not take part in the means.
  counts.erase(0);
  Box colours;
  for (const auto& [packed, count] : counts) colours.push_back({packed, count, Expand(packed)});

  const bool is_exact = colours.size() <= kMostColours;
  Quantized quantized;
  for (const Box& box : GatherColours(std::move(colours))) {
    for (const Colour& colour : box) {
      // The box's colour is pushed after this loop, so the size is its index to be: 1 for the
      // first box and at most 255 for the last, which still fits in a byte.
      quantized.indices[colour.packed] = static_cast<std::uint8_t>(quantized.palette.size());
    }
    // With few colours each box holds one, which is taken over unchanged.
    quantized.palette.push_back(is_exact ? box[0].packed : MeanColour(box));
  }
  return quantized;
}

} // namespace

// Returns nothing for an empty picture or a model that is too short. The first 128 bytes come from
// the model. All else starts as 0, which leaves the columns beyond the face transparent.
base::Bytes TextureFromPicture(base::ByteView model, const Picture& picture) {
  if (model.size() < kTextureSize || picture.width == 0 || picture.height == 0) return {};
  const std::vector<Rgba> pixels = Fit(picture);
  const Quantized colours = Quantize(pixels);
  base::Bytes texture(kTextureSize);
  std::copy_n(model.begin(), kIndicesAt, texture.begin());
  for (std::uint32_t i = 0; i < pixels.size(); ++i) {
    // Quantize has seen these same pixels, so each packed colour has an index and at() finds it.
    texture[IndexAt(i % kSide, i / kSide)] = colours.indices.at(Pack(pixels[i]));
  }
  for (std::size_t i = 0; i < colours.palette.size(); ++i) {
    base::PutNumber<std::endian::big>(std::span(texture), kPaletteAt + 2 * i, colours.palette[i]);
  }
  return texture;
}

bool DecodeTexture(base::ByteView texture, Picture& picture) {
  if (texture.size() < kTextureSize) return false;
  const base::BigEndian in(texture);
  // The new value also empties the old pixels, since the loop only appends.
  picture = {.width = kSide, .height = kRows};
  for (std::uint32_t i = 0; i < kSide * kRows; ++i) {
    const std::uint8_t index = in.U8(IndexAt(i % kSide, i / kSide));
    for (const std::uint32_t part : Expand(in.U16(kPaletteAt + 2 * std::size_t{index}))) {
      picture.pixels.push_back(static_cast<std::uint8_t>(part));
    }
  }
  return true;
}

} // namespace zorv::faces
