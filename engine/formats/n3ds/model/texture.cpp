/*
 * Parses a texture piece and turns its texels into an RGBA picture with the top row first.
 * `parse_texture` takes whatever data is there, even if it is short; `decode_texture` checks the
 * size, allocates an opaque black picture and chooses between two decoders. Plain formats are read
 * texel by texel and must have all their data, while compressed ones are read in 4 x 4 blocks
 * until the data ends. Both write through `put`, which turns the rows over.
 */
#include "engine/formats/n3ds/model/texture.h"

#include "engine/formats/n3ds/model/reader.h"

#include <algorithm>

namespace n3ds {
namespace {

// At the longest edge a picture takes 4096 * 4096 * 4 bytes, or 64 MiB.
constexpr std::uint32_t kLongestEdge = 4096, kTile = 8, kBlock = 4;

using Texel = std::array<std::uint32_t, 4>;

// Textures are stored from the bottom row up.
void put(cmr::Rgba& picture, std::uint32_t x, std::uint32_t y, const Texel& texel) {
  // In a picture 8 high, stored row 0 goes to row 7. The subtraction needs `y` below the height.
  const std::size_t row = static_cast<std::size_t>(picture.height) - 1 - y;
  std::uint8_t* pixel = &picture.pixels[4 * (row * static_cast<std::size_t>(picture.width) + x)];
  for (const std::uint32_t channel : texel) *pixel++ = static_cast<std::uint8_t>(channel);
}

// `decode_plain` calls this first, so an unknown format throws even when the picture is empty.
std::uint32_t bits_per_texel(std::uint32_t format) {
  switch (format) {
  case kRgba8:
    return 32;
  case kRgb8:
    return 24;
  case kRgb565:
  case kRgba4:
  case kRgba5551:
  case kLa8:
  case kHiLo8:
    return 16;
  case kL8:
  case kA8:
  case kLa4:
    return 8;
  case kL4:
  case kA4:
    return 4;
  default:
    throw Fail("unknown 3DS picture format");
  }
}

Texel texel_of(std::uint32_t format, std::uint32_t value) {
  const auto field = [value](int shift, int bits) {
    const std::uint32_t most = (1U << bits) - 1;
    // Widens a field to 0..255, rounding down: 16 in five bits gives 16 * 255 / 31 = 131. Full
    // fields give exactly 255.
    return (value >> shift & most) * 255 / most;
  };
  const auto grey = [](std::uint32_t light, std::uint32_t alpha) { return Texel{light, light, light, alpha}; };
  switch (format) {
  case kRgb565:
    return {field(11, 5), field(5, 6), field(0, 5), 255};
  case kRgb8:
    return {field(16, 8), field(8, 8), field(0, 8), 255};
  case kRgba8:
    return {field(24, 8), field(16, 8), field(8, 8), field(0, 8)};
  case kRgba4:
    return {field(12, 4), field(8, 4), field(4, 4), field(0, 4)};
  case kRgba5551:
    return {field(11, 5), field(6, 5), field(1, 5), field(0, 1)};
  case kLa8:
    return grey(field(8, 8), field(0, 8));
  case kHiLo8:
    return {field(8, 8), field(0, 8), 0, 255};
  case kL8:
    return grey(field(0, 8), 255);
  case kA8:
    return grey(255, field(0, 8));
  case kLa4:
    return grey(field(4, 4), field(0, 4));
  case kL4:
    return grey(field(0, 4), 255);
  // Only kA4 is left here, because `bits_per_texel` has refused the unknown formats.
  default:
    return grey(255, field(0, 4));
  }
}

void decode_plain(const KqTexture& texture, cmr::Rgba& picture) {
  const std::uint64_t bits = bits_per_texel(texture.format), count = std::uint64_t{texture.width} * texture.height;
  // The loop below indexes the data unchecked and relies on this test.
  if (texture.data.size() < count * bits / 8) throw Fail("picture data too short");
  if (count == 0) return;
  if (texture.width % kTile != 0 || texture.height % kTile != 0) throw Fail("picture size is not a multiple of 8");
  const std::uint32_t tiles_in_row = texture.width / kTile;
  for (std::uint32_t i = 0; i < count; ++i) {
    std::uint32_t value = 0;
    // Bytes are joined with the lowest first. A four-bit format reads one byte, the same one for
    // two neighbouring texels.
    for (std::uint64_t byte = 0; 8 * byte < bits; ++byte)
      value |= std::uint32_t{texture.data[i * bits / 8 + byte]} << 8 * byte;
    // Inside a tile the bits of x and y alternate.
    const std::uint32_t tile = i / (kTile * kTile);
    // x takes bits 0, 2 and 4 of the index, y takes bits 1, 3 and 5: texel 11, binary 001011, is
    // at x 1, y 3.
    const std::uint32_t x = (i & 1) | (i >> 1 & 2) | (i >> 2 & 4), y = (i >> 1 & 1) | (i >> 2 & 2) | (i >> 3 & 4);
    // The shift is 4 for odd texels of a four-bit format and 0 otherwise; `texel_of` masks off
    // what lies above.
    put(picture, tile % tiles_in_row * kTile + x, tile / tiles_in_row * kTile + y,
        texel_of(texture.format, value >> i * bits % 8));
  }
}

// Gives one channel of the colour of a block's first or second half.
int etc_base(std::uint32_t byte, bool differential, bool second) {
  if (!differential) return static_cast<int>(second ? byte & 15 : byte >> 4) * 17;
  // Extends the three-bit difference by its sign: 3 stays 3, and 7 becomes -1 as a wrapped number.
  // The mask on the next line removes the wrap, so 16 and -1 give 15.
  const std::uint32_t difference = ((byte & 7) ^ 4) - 4;
  const std::uint32_t value = ((byte >> 3) + (second ? difference : 0)) & 31;
  // Repeats the top bits below, so that 31 becomes 255 and 16 becomes 132.
  return static_cast<int>(value << 3 | value >> 2);
}

void decode_etc_block(std::uint64_t block, std::uint64_t alphas, std::uint32_t left, std::uint32_t top,
                      cmr::Rgba& picture) {
  constexpr int kModifiers[8][2] = {{2, 8}, {5, 17}, {9, 29}, {13, 42}, {18, 60}, {24, 80}, {33, 106}, {47, 183}};
  const auto high = static_cast<std::uint32_t>(block >> 32);
  const bool flipped = (high & 1) != 0, differential = (high & 2) != 0;
  for (std::uint32_t i = 0; i < kBlock * kBlock; ++i) {
    // Pixels are numbered down the columns, for the colour bits and the alphas alike.
    const std::uint32_t x = i / kBlock, y = i % kBlock;
    const bool second = (flipped ? y : x) >= 2;
    // Each half has its own row of the table. The low 16 bits of the block choose the small or
    // large step for a pixel, and the 16 above them its sign.
    const int size = kModifiers[high >> (second ? 2 : 5) & 7][block >> i & 1];
    const int modifier = (block >> (16 + i) & 1) != 0 ? -size : size;
    const auto channel = [&](int shift) {
      return static_cast<std::uint32_t>(
          std::clamp(etc_base(high >> shift & 255, differential, second) + modifier, 0, 255));
    };
    put(picture, left + x, top + y,
        {channel(24), channel(16), channel(8), static_cast<std::uint32_t>(alphas >> 4 * i & 15) * 17});
  }
}

void decode_etc(const KqTexture& texture, cmr::Rgba& picture) {
  if (texture.width < kBlock || texture.height < kBlock) return;
  const base::LittleEndian data(texture.data);
  const bool has_alpha = texture.format == kEtc1A4;
  const std::uint64_t size = has_alpha ? 16 : 8;
  std::uint64_t at = 0;
  for (std::uint32_t top = 0; top < texture.height; top += kTile) {
    for (std::uint32_t left = 0; left < texture.width; left += kTile) {
      // An 8 x 8 tile holds four blocks, two above two.
      for (std::uint32_t block = 0; block < 4; ++block, at += size) {
        if (!data.Holds(at, size)) return;
        const std::uint32_t x = left + block % 2 * kBlock, y = top + block / 2 * kBlock;
        // Comes after the test for data, so a picture of an odd size is refused only when there is
        // data for a block outside it.
        if (x + kBlock > texture.width || y + kBlock > texture.height)
          throw Fail("ETC1 picture size is not a multiple of 8");
        // The alphas fill the first eight bytes of a 16-byte block. Without them, all bits set
        // make each pixel opaque.
        decode_etc_block(data.U64(at + size - 8), has_alpha ? data.U64(at) : ~std::uint64_t{0}, x, y, picture);
      }
    }
  }
}

} // namespace

KqTexture parse_texture(base::ByteView piece) {
  R in(piece);
  in.skip(8);
  in.section();
  const std::uint32_t length = in.u32();
  in.skip(12);
  // Initialisers in braces run from left to right, so the fields are read in the order in which
  // they are stored.
  KqTexture texture{in.padded_name(64), in.u16(), in.u16(), in.u16(), in.u16()};
  // This step isn't checked, and `clipped` takes only what is left, so a short piece still parses.
  in.position += 16;
  texture.data = in.clipped(length);
  return texture;
}

cmr::Rgba decode_texture(const KqTexture& texture) {
  if (texture.width > kLongestEdge || texture.height > kLongestEdge) throw Fail("3DS picture too large");
  cmr::Rgba picture{static_cast<int>(texture.width), static_cast<int>(texture.height),
                    base::Bytes(std::size_t{4} * texture.width * texture.height)};
  // Compressed blocks that are missing leave their pixels as they are here.
  for (std::size_t alpha = 3; alpha < picture.pixels.size(); alpha += 4) picture.pixels[alpha] = 255;
  if (texture.format == kEtc1 || texture.format == kEtc1A4) {
    decode_etc(texture, picture);
  } else {
    decode_plain(texture, picture);
  }
  return picture;
}

} // namespace n3ds
