/*
 * Encodes pictures as texels, and wraps them in a texture file with a header of 128 bytes.
 * `EncodeLevel` chooses the encoding; most formats go through `Pixels`, which hands over one pixel
 * at a time in block order, while RGBA8 and the compressed formats arrange their blocks
 * themselves. The levels of one call share a palette that grows as they are encoded, so it can be
 * written only after the last of them.
 */
#include "testkit/texels.h"

#include <algorithm>

namespace testkit {
namespace {

using Writer = base::BigEndianWriter;

constexpr std::size_t kHeaderSize = 128;

// The lowest bits of each part are dropped and the alpha is ignored: red 255, green 128 and blue 0
// give 0xF800 | 0x0400 = 0xFC00.
std::uint16_t Rgb565(Colour c) {
  return static_cast<std::uint16_t>((c.red >> 3) << 11 | (c.green >> 2) << 5 | c.blue >> 3);
}

// Encodes a colour. Opaque ones have 5 bits for each part, the others 4, and 3 for the alpha.
std::uint16_t Rgb5a3(Colour c) {
  // The highest bit tells the two layouts apart. Only an alpha of exactly 255 sets it; white with
  // alpha 128 becomes 0x4FFF.
  if (c.alpha == 255)
    return static_cast<std::uint16_t>(0x8000 | (c.red >> 3) << 10 | (c.green >> 3) << 5 | c.blue >> 3);
  return static_cast<std::uint16_t>((c.alpha >> 5) << 12 | (c.red >> 4) << 8 | (c.green >> 4) << 4 | c.blue >> 4);
}

// Visits the pixels block by block, as the console stores them.
template <typename Visit>
void EachBlock(const Picture& picture, int block_width, int block_height, const Visit& visit) {
  // Blocks are always whole. With a width of 10 and blocks of 8, x is 0 and then 8, so `At` is
  // also asked for pixels beyond the right edge, and likewise below the bottom.
  for (int y = 0; y < picture.height; y += block_height) {
    for (int x = 0; x < picture.width; x += block_width) visit(x, y);
  }
}

template <typename Put>
base::Bytes Pixels(const Picture& picture, int block_width, int block_height, const Put& put) {
  Writer out;
  EachBlock(picture, block_width, block_height, [&](int left, int top) {
    // Within a block the pixels go row by row from the top left.
    for (int y = top; y < top + block_height; ++y) {
      for (int x = left; x < left + block_width; ++x) put(out, picture.At(x, y));
    }
  });
  return out.Take();
}

// Encodes the alpha and red of a block's pixels, then their green and blue.
base::Bytes Rgba8Pixels(const Picture& picture) {
  Writer out;
  EachBlock(picture, 4, 4, [&](int left, int top) {
    // Each block takes 64 bytes: 32 with pairs of alpha and red, then 32 with pairs of green and
    // blue.
    for (const bool first_half : {true, false}) {
      for (int i = 0; i < 16; ++i) {
        const Colour c = picture.At(left + i % 4, top + i / 4);
        out.U8(first_half ? c.alpha : c.green).U8(first_half ? c.red : c.blue);
      }
    }
  });
  return out.Take();
}

// Encodes one colour for every 4x4 pixels; the rest of them is transparent. The console has the first pixel's index in
// the highest bits, the PC in the lowest.
template <std::endian kOrder>
void PutCompressedBlock(base::ByteWriter<kOrder>& out, const Picture& picture, int left, int top) {
  // The last pixel that isn't fully transparent decides the block's colour, so a block with
  // several colours loses all but one.
  Colour colour;
  std::uint32_t indices = 0;
  for (int i = 0; i < 16; ++i) {
    const Colour c = picture.At(left + i % 4, top + i / 4);
    if (c.alpha != 0) colour = c;
    // Each pixel has two bits, and 3 stands for transparent. Pixel 0 is shifted by 30 for the
    // console and by 0 for the PC.
    if (c.alpha == 0) indices |= 3U << 2 * (kOrder == std::endian::big ? 15 - i : i);
  }
  // Two equal colours select the mode in which index 3 is transparent; if the first were greater,
  // 3 would be a mixed colour. The other pixels keep index 0, the first colour.
  out.U16(Rgb565(colour)).U16(Rgb565(colour)).U32(indices);
}

base::Bytes CompressedPixels(const Picture& picture) {
  Writer out;
  // The console groups four compressed blocks to a square of 8x8 pixels: the upper two, then the
  // lower two.
  EachBlock(picture, 8, 8, [&](int x, int y) {
    PutCompressedBlock(out, picture, x, y);
    PutCompressedBlock(out, picture, x + 4, y);
    PutCompressedBlock(out, picture, x, y + 4);
    PutCompressedBlock(out, picture, x + 4, y + 4);
  });
  return out.Take();
}

base::Bytes Bc1Pixels(const Picture& picture) {
  base::LittleEndianWriter out;
  EachBlock(picture, 4, 4, [&](int x, int y) { PutCompressedBlock(out, picture, x, y); });
  return out.Take();
}

// Joins two values of four bits to a byte.
base::Bytes Paired(const base::Bytes& values) {
  // The first value gets the high bits, so 1 and 2 become 0x12. The number of values must be even,
  // which blocks of 8x8 ensure, and each must be below 16 to stay out of its neighbour's bits.
  base::Bytes pairs;
  for (std::size_t i = 0; i < values.size(); i += 2) {
    pairs.push_back(static_cast<std::uint8_t>(values[i] << 4 | values[i + 1]));
  }
  return pairs;
}

// Green stands for the brightness, which suits grey pictures; fully transparent pixels count as
// black.
std::uint8_t Intensity(Colour c) { return c.alpha == 0 ? 0 : c.green; }

// Encodes one level. A palette format adds the colours that it meets to `palette`.
base::Bytes EncodeLevel(const Picture& picture, TexelFormat format, std::vector<std::uint16_t>& palette) {
  // Colours are compared after encoding, so opaque reds of 8 and 15 share an entry. A new colour's
  // index is the palette's size before it is added.
  const auto index = [&palette](Colour c) {
    const auto place = std::find(palette.begin(), palette.end(), Rgb5a3(c)) - palette.begin();
    if (place == std::ssize(palette)) palette.push_back(Rgb5a3(c));
    return static_cast<std::uint16_t>(place);
  };
  // The blocks here are 8 pixels wide. Formats with four bits for a pixel pass a height of 8 and
  // pair the bytes afterwards, those with eight bits pass 4.
  const auto bytes = [&picture](int block_height, const auto& value) {
    return Pixels(picture, 8, block_height,
                  [&](Writer& out, Colour c) { out.U8(static_cast<std::uint8_t>(value(c))); });
  };
  switch (format) {
  case TexelFormat::kI4:
    return Paired(bytes(8, [](Colour c) { return Intensity(c) >> 4; }));
  case TexelFormat::kI8:
    return bytes(4, Intensity);
  case TexelFormat::kIa4:
    return bytes(4, [](Colour c) { return (c.alpha & 0xF0) | Intensity(c) >> 4; });
  case TexelFormat::kIa8:
    return Pixels(picture, 4, 4, [](Writer& out, Colour c) { out.U8(c.alpha).U8(Intensity(c)); });
  case TexelFormat::kRgb565:
    return Pixels(picture, 4, 4, [](Writer& out, Colour c) { out.U16(Rgb565(c)); });
  case TexelFormat::kRgb5a3:
    return Rgb5a3Pixels(picture);
  case TexelFormat::kRgba8:
    return Rgba8Pixels(picture);
  case TexelFormat::kC4:
    return Paired(bytes(8, index));
  case TexelFormat::kC8:
    return bytes(4, index);
  case TexelFormat::kC14:
    return Pixels(picture, 4, 4, [&](Writer& out, Colour c) { out.U16(index(c)); });
  case TexelFormat::kCompressed:
    return CompressedPixels(picture);
  case TexelFormat::kPlainR8:
    return Pixels(picture, 1, 1, [](Writer& out, Colour c) { out.U8(Intensity(c)); });
  case TexelFormat::kPlainRg8:
    return Pixels(picture, 1, 1, [](Writer& out, Colour c) { out.U8(Intensity(c)).U8(c.alpha); });
  case TexelFormat::kPlainRgba8:
    return Pixels(picture, 1, 1, [](Writer& out, Colour c) { out.U8(c.red).U8(c.green).U8(c.blue).U8(c.alpha); });
  case TexelFormat::kBc1:
    return Bc1Pixels(picture);
  }
  return {};
}

TexelFormat TexelsOf(TextureFormat format) {
  switch (format) {
  case TextureFormat::kPalette16:
    return TexelFormat::kC4;
  case TextureFormat::kPalette256:
    return TexelFormat::kC8;
  case TextureFormat::kIntensity:
    return TexelFormat::kI8;
  case TextureFormat::kRgb565:
    return TexelFormat::kRgb565;
  case TextureFormat::kRgba8:
    return TexelFormat::kRgba8;
  case TextureFormat::kRgb5a3:
    return TexelFormat::kRgb5a3;
  case TextureFormat::kCompressed:
    break;
  }
  return TexelFormat::kCompressed;
}

} // namespace

PalettePixels EncodeTexels(std::span<const Picture> levels, TexelFormat format) {
  Writer texels;
  std::vector<std::uint16_t> colours;
  // All levels use the same `colours`, so an index means the same colour in each of them.
  for (const Picture& level : levels) texels.Add(EncodeLevel(level, format, colours));
  // These palettes get a fixed length, filled up with zeros; that of C14 stays as long as the
  // number of colours found.
  if (format == TexelFormat::kC4) colours.resize(16);
  if (format == TexelFormat::kC8) colours.resize(256);
  Writer palette;
  for (const std::uint16_t colour : colours) palette.U16(colour);
  return {texels.Take(), palette.Take()};
}

PalettePixels MakePalettePixels(const Picture& picture) { return EncodeTexels({&picture, 1}, TexelFormat::kC8); }

base::Bytes Rgb5a3Pixels(const Picture& picture) {
  return Pixels(picture, 4, 4, [](Writer& out, Colour c) { out.U16(Rgb5a3(c)); });
}

base::Bytes MakeTexture(const Picture& picture, TextureFormat format) {
  constexpr std::uint32_t kPaletteOfRgb5a3 = 3;
  const PalettePixels pixels = EncodeTexels({&picture, 1}, TexelsOf(format));
  Writer file;
  file.U16(static_cast<std::uint16_t>(picture.width)).U16(static_cast<std::uint16_t>(picture.height)).U32(0);
  // The fields so far take 16 bytes, and zeros fill the rest of the header. The offsets are then
  // put into that space.
  file.U32(static_cast<std::uint32_t>(format)).U32(kPaletteOfRgb5a3).Zeros(kHeaderSize - 16);
  file.Put(40, static_cast<std::uint32_t>(kHeaderSize));
  // The palette follows the texels. An 8x8 picture with 256 colours has 64 bytes of texels, so its
  // palette starts at 128 + 64 = 192. Without a palette the offset stays 0.
  if (!pixels.palette.empty()) file.Put(72, static_cast<std::uint32_t>(kHeaderSize + pixels.indices.size()));
  return file.Add(pixels.indices).Add(pixels.palette).Take();
}

} // namespace testkit
