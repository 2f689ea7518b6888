// Decodes the console's textures. Their texels lie in blocks: from left to right, then from top to bottom, and so
// within each block too. Blocks at the edges are whole.
#include "launcher/pictures/pixels.h"

#include "engine/formats/texel.h"

#include <optional>

namespace launcher::icon {
namespace {

using engine::formats::FromIa8;
using engine::formats::FromRgb565;
using engine::formats::FromRgb5a3;

constexpr std::uint64_t kHeaderSize = 128;
// Offsets are in bytes from the start of the file. The width and the height come before these, at
// 0 and 2.
constexpr std::uint64_t kFormatAt = 8, kPaletteFormatAt = 12, kTexelsAt = 40, kPaletteAt = 72;
constexpr int kLongestSide = 1024;

enum class Texels { kPalette16, kPalette256, kIntensity, kRgb565, kRgba8, kRgb5a3, kCompressed };
// The values are the ones in the file. As the type beneath is fixed, any number from a file can be
// held, and FromPalette treats those without a name as kRgb5a3.
enum class Colours : std::uint32_t { kIa8 = 1, kRgb565 = 2, kRgb5a3 = 3 };

// Block sizes are in texels and `palette_size` is in bytes, where 0 means that the format has no
// palette. Two bytes a colour make 32 bytes for 16 colours and 512 for 256.
struct Layout {
  Texels texels;
  int block_width;
  int block_height;
  int bits; // of a texel
  std::uint64_t palette_size = 0;
};
constexpr Layout kPalette16 = {Texels::kPalette16, 8, 8, 4, 32};
constexpr Layout kPalette256 = {Texels::kPalette256, 8, 4, 8, 512};
constexpr Layout kRgb5a3 = {Texels::kRgb5a3, 4, 4, 16};

std::optional<Layout> LayoutOf(std::uint32_t format) {
  switch (format) {
  case 0x00:
    return kPalette16;
  case 0x01:
    return kPalette256;
  case 0x42:
  case 0xA0:
  case 0xA1:
  case 0xA2:
  case 0xA3:
    return Layout{Texels::kIntensity, 8, 4, 8};
  case 0x44:
    return Layout{Texels::kRgb565, 4, 4, 16};
  case 0x45:
    return Layout{Texels::kRgba8, 4, 4, 32};
  case 0x90:
    return kRgb5a3;
  case 0xB0:
    return Layout{Texels::kCompressed, 8, 8, 4};
  default:
    return std::nullopt;
  }
}

// Reads one of 16 texels that share two colours and the shades between these.
Pixel InCompressed(const base::BigEndian& block, int texel) {
  // The first texel has the two highest bits, so the shift goes from 30 for texel 0 down to 0 for
  // texel 15. The two bits choose one of the four colours.
  return engine::formats::FromCompressed(block.U16(0), block.U16(2))[block.U32(4) >> (30 - 2 * texel) & 3];
}

// Decode goes through the pixels, At finds the block of each one, and InBlock reads the texel
// there, if need be by way of FromPalette.
struct Texture {
  int width;
  int height;
  Layout layout;
  base::BigEndian texels;
  base::BigEndian palette = {};
  Colours palette_colours = Colours::kRgb5a3;

  Image Decode() const {
    Image image = Blank(width, height);
    // The loops use the size of the new picture and not their own fields: Blank makes it 0 by 0
    // when a side isn't positive, and then nothing is read.
    for (int y = 0; y < image.height; ++y) {
      for (int x = 0; x < image.width; ++x) SetPixel(image, x, y, At(x, y));
    }
    return image;
  }

  // Rounds up, since a block that is only partly in the picture is stored whole: 45 pixels take 6
  // blocks of 8.
  static std::uint64_t Blocks(int pixels, int block) {
    return static_cast<std::uint64_t>((pixels + block - 1) / block);
  }
  std::uint64_t BlockSize() const {
    return static_cast<std::uint64_t>(layout.block_width * layout.block_height * layout.bits / 8);
  }
  std::uint64_t Size() const {
    return Blocks(width, layout.block_width) * Blocks(height, layout.block_height) * BlockSize();
  }

private:
  Pixel At(int x, int y) const {
    const int column = x / layout.block_width;
    const int row = y / layout.block_height;
    // Example for a width of 45 and blocks of 8x4 with 32 bytes: pixel (10, 5) is in column 1 of
    // row 1, so its block starts at (1 * 6 + 1) * 32 = 224. Within it the pixel is at (2, 1),
    // which is texel 10.
    const std::uint64_t block =
        (static_cast<std::uint64_t>(row) * Blocks(width, layout.block_width) + static_cast<std::uint64_t>(column)) *
        BlockSize();
    const base::BigEndian in(texels.Slice(block, BlockSize()));
    // A block that is cut short counts as missing altogether, even for texels whose bytes are
    // there.
    if (in.size() < BlockSize()) return {};
    return InBlock(in, x % layout.block_width, y % layout.block_height);
  }

  Pixel InBlock(const base::BigEndian& block, int x, int y) const {
    const auto texel = static_cast<std::uint64_t>(y * layout.block_width + x);
    switch (layout.texels) {
    case Texels::kPalette16:
      // Two texels share a byte, and the left one has the upper four bits.
      return FromPalette(block.U8(texel / 2) >> (texel % 2 == 0 ? 4 : 0) & 15);
    case Texels::kPalette256:
      return FromPalette(block.U8(texel));
    case Texels::kIntensity:
      return {block.U8(texel), block.U8(texel), block.U8(texel), 255};
    case Texels::kRgb565:
      return FromRgb565(block.U16(texel * 2));
    case Texels::kRgba8: // alpha and red of the whole block come first
      // Bytes 0 to 31 are pairs of alpha and red, bytes 32 to 63 pairs of green and blue. Texel 3
      // so has its alpha at 6, red at 7, green at 38 and blue at 39.
      return {block.U8(texel * 2 + 1), block.U8(texel * 2 + 32), block.U8(texel * 2 + 33), block.U8(texel * 2)};
    case Texels::kRgb5a3:
      return FromRgb5a3(block.U16(texel * 2));
    case Texels::kCompressed: // four parts of 4x4 texels
      // Each part has 8 bytes. Texel (5, 2) is in part 0 * 2 + 1 = 1, from byte 8 on, and there it
      // is number 2 * 4 + 1 = 9.
      return InCompressed(base::BigEndian(block.Slice(static_cast<std::uint64_t>(y / 4 * 2 + x / 4) * 8, 8)),
                          y % 4 * 4 + x % 4);
    }
    return {};
  }

  Pixel FromPalette(int index) const {
    const std::uint16_t colour = palette.U16(static_cast<std::uint64_t>(index) * 2);
    switch (palette_colours) {
    case Colours::kIa8:
      return FromIa8(colour);
    case Colours::kRgb565:
      return FromRgb565(colour);
    default:
      return FromRgb5a3(colour);
    }
  }
};

} // namespace

Image DecodeRGB5A3(base::ByteView texels, int width, int height) {
  return Texture{width, height, kRgb5a3, base::BigEndian(texels)}.Decode();
}

Image DecodeCI8(base::ByteView indices, base::ByteView palette, int width, int height) {
  return Texture{width, height, kPalette256, base::BigEndian(indices), base::BigEndian(palette)}.Decode();
}

Image DecodeJnTexture(base::ByteView file) {
  const base::BigEndian in(file);
  const int width = in.U16(0);
  const int height = in.U16(2);
  const std::optional<Layout> layout = LayoutOf(in.U32(kFormatAt));
  const bool has_size = width >= 1 && width <= kLongestSide && height >= 1 && height <= kLongestSide;
  // The header is read above before its length is known, and what came from a file that is too
  // short is dropped here. The layout may be used only after this check.
  if (!in.Holds(0, kHeaderSize) || !has_size || !layout) return {};

  const std::uint32_t texels = in.U32(kTexelsAt);
  const std::uint32_t palette = in.U32(kPaletteAt);
  const Texture texture{width,
                        height,
                        *layout,
                        base::BigEndian(in.Slice(texels)),
                        base::BigEndian(in.Slice(palette, layout->palette_size)),
                        Colours{in.U32(kPaletteFormatAt)}};
  const bool has_palette = layout->palette_size == 0 || (palette != 0 && in.Holds(palette, layout->palette_size));
  // Here all blocks must be in the file, unlike in the two functions above, which leave pixels
  // without bytes transparent. A palette at 0 is refused because the header is there.
  if (!in.Holds(texels, texture.Size()) || !has_palette) return {};
  return texture.Decode();
}

} // namespace launcher::icon
