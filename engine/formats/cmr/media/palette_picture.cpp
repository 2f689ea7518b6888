/*
 * Converts between RGBA pictures and files of 8-bit indices with a palette. Both directions read
 * the same header and use the same mapping from pixels to tiles. Encoding overwrites the indices
 * and the palette in a copy of the template and leaves its other bytes as they were. Place 0 of a
 * new palette is kept for transparency, so the quantiser's 255 colours move up by one.
 */
#include "engine/formats/cmr/media/palette_picture.h"

#include "engine/formats/cmr/checked_reader.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/media/quantise.h"
#include "engine/formats/cmr/picture/blocks.h"

#include <algorithm>
#include <cstring>
#include <optional>

namespace cmr {
namespace {

using engine::formats::Texel;

constexpr std::size_t kPaletteColours = 256;
constexpr std::size_t kAlpha = 3;
// Alpha 15 still becomes transparent, and 16 becomes opaque.
constexpr std::uint8_t kLeastOpaque = 16;
constexpr char kTemplateTooSmall[] = "face: template too small";

struct Header {
  std::uint16_t width;
  std::uint16_t height;
  std::uint64_t indices_at;
  std::uint64_t palette_at;

  static Header read(const CheckedBigEndian& in) { return {in.u16(0), in.u16(2), in.u32(40), in.u32(72)}; }

  // The tiles at the edges are whole.
  std::uint64_t index_bytes() const { return gx_level_bytes(kGxC8, width, height); }

  // Gives the place in the file of a pixel that is counted row by row.
  std::size_t index_offset(std::size_t pixel) const {
    constexpr std::size_t kTileWidth = 8, kTileHeight = 4;
    const std::size_t x = pixel % width, y = pixel / width;
    // In a picture 42 wide, a row has 6 tiles. The pixel at x 9, y 5 lies in tile 1 * 6 + 1 = 7,
    // and its index is (7 * 4 + 1) * 8 + 1 = 233 bytes after the first.
    const std::size_t tile = y / kTileHeight * ((width + kTileWidth - 1) / kTileWidth) + x / kTileWidth;
    return indices_at + (tile * kTileHeight + y % kTileHeight) * kTileWidth + x % kTileWidth;
  }
};

// All transparent pixels take the colour of the first, so that they use up one place of the palette.
std::vector<Texel> pixels_to_quantise(const Rgba& picture) {
  std::vector<Texel> pixels(picture.pixels.size() / sizeof(Texel));
  std::optional<Texel> transparent;
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    std::memcpy(pixels[i].data(), &picture.pixels[i * sizeof(Texel)], sizeof(Texel));
    if (pixels[i][kAlpha] != 0) continue;
    if (!transparent) transparent = pixels[i];
    pixels[i] = *transparent;
  }
  return pixels;
}

// The first colour is the transparent one.
base::Bytes palette_bytes(const std::vector<Texel>& colours) {
  base::BigEndianWriter out;
  // In RGB5A3 a clear top bit means that the colour has its own alpha, which is 0 here. The
  // colours below set that bit and are opaque: 255, 128, 0 becomes 0xFE00.
  out.U16(0);
  for (const auto& [red, green, blue, alpha] : colours)
    out.U16(static_cast<std::uint16_t>(0x8000 | (red >> 3) << 10 | (green >> 3) << 5 | blue >> 3));
  return out.Take();
}

} // namespace

Rgba decode_c8(base::ByteView file) {
  const CheckedBigEndian in(file, kFaceTooShort);
  const Header header = Header::read(in);
  std::array<Texel, kPaletteColours> palette;
  for (std::size_t i = 0; i < palette.size(); ++i)
    palette[i] = engine::formats::FromRgb5a3Scaled(in.u16(header.palette_at + 2 * i));
  // This must come before the picture is allocated and before `file` is indexed below, which has
  // no check of its own.
  if (!in.holds(header.indices_at, header.index_bytes())) throw Fail("face: texture data too short");

  Rgba picture = transparent_picture(header.width, header.height);
  for (std::size_t i = 0; i < picture.pixels.size() / sizeof(Texel); ++i)
    std::memcpy(&picture.pixels[i * sizeof(Texel)], palette[file[header.index_offset(i)]].data(), sizeof(Texel));
  return picture;
}

base::Bytes encode_c8(const Rgba& picture, base::ByteView model) {
  const CheckedBigEndian in(model, kFaceTooShort);
  const Header header = Header::read(in);
  if (header.width != picture.width || header.height != picture.height)
    throw Fail("face: picture and template differ in size");
  if (!in.holds(header.indices_at, header.index_bytes())) throw Fail(kTemplateTooSmall);
  // Together with the check above, this keeps the direct writes below inside the copy.
  if (!in.holds(header.palette_at, 2 * kPaletteColours)) throw std::out_of_range(kTemplateTooSmall);

  const std::vector<Texel> pixels = pixels_to_quantise(picture);
  const Quantised colours = quantise(pixels);
  base::Bytes file(model.begin(), model.end());
  // Zero is the transparent place. It also fills the parts of edge tiles that lie outside the
  // picture.
  std::fill_n(file.data() + header.indices_at, header.index_bytes(), 0);
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    // The quantiser's indices end at 254, so the sum still fits in a byte.
    if (pixels[i][kAlpha] >= kLeastOpaque) file[header.index_offset(i)] = colours.indices[i] + 1;
  }
  std::ranges::copy(palette_bytes(colours.palette), file.data() + header.palette_at);
  return file;
}

} // namespace cmr
