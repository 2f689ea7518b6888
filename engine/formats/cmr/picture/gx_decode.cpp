// Decodes the console's textures. Their texels lie in tiles: from left to right, then from top to bottom, and so within
// each tile too. Tiles at the edges are whole.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/picture/gx_tex.h"
#include "engine/formats/cmr/support/model_work.h"
#include "engine/formats/texel.h"

#include <algorithm>
#include <cstring>
#include <optional>

namespace cmr {
namespace {

using engine::formats::FromIa8;
using engine::formats::FromRgb565;
using engine::formats::FromRgb5a3;
using engine::formats::Texel;

// Sides are in texels. Of the formats below, RGBA8 alone takes 64 bytes for a tile instead of 32.
struct Tile {
  std::size_t width;
  std::size_t height;
  std::size_t bytes = 32;
};

// Also knows the palette formats that gx_decode refuses, because gx_level_bytes has to give their
// sizes. Being constexpr, it supplies the decoders with tile sizes at compile time.
constexpr std::optional<Tile> tile_of(int format) {
  switch (format) {
  case kGxI4:
  case kGxC4:
  case kGxCmpr:
    return Tile{8, 8};
  case kGxI8:
  case kGxIa4:
  case kGxC8:
    return Tile{8, 4};
  case kGxIa8:
  case kGxRgb565:
  case kGxRgb5a3:
  case kGxC14x2:
    return Tile{4, 4};
  case kGxRgba8:
    return Tile{4, 4, 64};
  default:
    return std::nullopt;
  }
}

// The range relies on the formats from I4 to RGBA8 having consecutive numbers. Palette formats are
// left out, as gx_decode takes no palette format.
bool has_decoder(int format) { return (format >= kGxI4 && format <= kGxRgba8) || format == kGxCmpr; }

// A negative side counts as zero, which gives an empty picture rather than a huge unsigned number.
std::size_t side(int pixels) { return static_cast<std::size_t>(std::max(pixels, 0)); }

// The index counts words, not bytes, and the high byte comes first.
unsigned word_at(const std::uint8_t* bytes, std::size_t index) { return bytes[2 * index] << 8 | bytes[2 * index + 1]; }

// Where the pixels of one tile go.
struct Target {
  std::uint8_t* top_left;
  std::size_t row_bytes;

  void put(std::size_t x, std::size_t y, const Texel& texel) const {
    std::memcpy(top_left + y * row_bytes + x * sizeof(Texel), &texel, sizeof(Texel));
  }
};

// `data` covers all tiles. Those that reach past the picture are decoded aside.
template <int kFormat, typename DecodeTile>
Rgba decode_tiles(int picture_width, int picture_height, base::ByteView data, DecodeTile decode_tile) {
  constexpr Tile kTile = *tile_of(kFormat);
  constexpr std::size_t kTileRowBytes = kTile.width * sizeof(Texel);
  const std::size_t width = side(picture_width);
  const std::size_t height = side(picture_height);
  const std::size_t row_bytes = width * sizeof(Texel);
  count_work(width * height);
  base::Bytes pixels(row_bytes * height);

  const std::uint8_t* tile = data.data();
  for (std::size_t y = 0; y < height; y += kTile.height) {
    std::uint8_t* corner = pixels.data() + y * row_bytes;
    // The tile moves on in the loop header, so that it also does so after the continue below. Data
    // for tiles at the edges is whole and has to be skipped whole.
    for (std::size_t x = 0; x < width; x += kTile.width, tile += kTile.bytes) {
      // A tile that fits is written straight into the picture. In a picture 10 wide with tiles of
      // 8, the tile at x = 8 would reach 16, so it is decoded aside and 2 texels of each row are
      // copied.
      if (x + kTile.width <= width && y + kTile.height <= height) {
        decode_tile(tile, Target{corner + x * sizeof(Texel), row_bytes});
        continue;
      }
      std::uint8_t aside[kTileRowBytes * kTile.height];
      decode_tile(tile, Target{aside, kTileRowBytes});
      for (std::size_t row = 0; row < std::min(kTile.height, height - y); ++row) {
        std::memcpy(corner + row * row_bytes + x * sizeof(Texel), aside + row * kTileRowBytes,
                    std::min(kTile.width, width - x) * sizeof(Texel));
      }
    }
  }
  return {static_cast<int>(width), static_cast<int>(height), std::move(pixels)};
}

// Decodes formats whose texels stand alone: `texel_at(tile, place in the tile)`.
template <int kFormat, typename TexelAt>
Rgba decode_texels(int width, int height, base::ByteView data, TexelAt texel_at) {
  return decode_tiles<kFormat>(width, height, data, [texel_at](const std::uint8_t* tile, Target target) {
    constexpr Tile kTile = *tile_of(kFormat);
    for (std::size_t y = 0; y < kTile.height; ++y) {
#pragma GCC unroll 8
      for (std::size_t x = 0; x < kTile.width; ++x) target.put(x, y, texel_at(tile, y * kTile.width + x));
    }
  });
}

// Works out every value of a texel once: several times faster than arithmetic on each.
template <Texel (*kColour)(unsigned), std::size_t kValues>
const Texel* colour_table() {
  // Each pair of colour function and size has its own table, built on first use and kept until the
  // program ends, so the pointer stays valid. The language makes sure that threads don't build it
  // twice.
  static const std::vector<Texel> table = [] {
    std::vector<Texel> colours(kValues);
    for (unsigned value = 0; value < kValues; ++value) colours[value] = kColour(value);
    return colours;
  }();
  return table.data();
}

template <int kFormat, Texel (*kColour)(unsigned)>
Rgba decode_bytes(int width, int height, base::ByteView data) {
  // With 256 entries any byte is a valid index, so the lookup needs no check. decode_words does
  // the same for 16 bits with 65536 entries.
  const Texel* const colours = colour_table<kColour, 0x100>();
  return decode_texels<kFormat>(width, height, data,
                                [colours](const std::uint8_t* tile, std::size_t i) { return colours[tile[i]]; });
}

template <int kFormat, Texel (*kColour)(unsigned)>
Rgba decode_words(int width, int height, base::ByteView data) {
  const Texel* const colours = colour_table<kColour, 0x10000>();
  return decode_texels<kFormat>(
      width, height, data, [colours](const std::uint8_t* tile, std::size_t i) { return colours[word_at(tile, i)]; });
}

// Intensity serves as alpha too: 0x80 becomes the IA8 word 0x8080.
Texel from_i8(unsigned value) { return FromIa8(value * 0x101); }
// Times 17 repeats the four bits, so that 15 becomes 255 and 10 becomes 0xAA.
Texel from_i4(unsigned value) { return from_i8(value * 17); }
// The high four bits are alpha: 0x3C becomes the IA8 word 0x33CC.
Texel from_ia4(unsigned value) { return FromIa8((value >> 4) * 17 << 8 | (value & 15) * 17); }

Rgba decode_i4(int width, int height, base::ByteView data) {
  const Texel* const colours = colour_table<from_i4, 16>();
  return decode_texels<kGxI4>(width, height, data, [colours](const std::uint8_t* tile, std::size_t i) {
    // The first texel of each byte is in its high four bits.
    return colours[i % 2 == 0 ? tile[i / 2] >> 4 : tile[i / 2] & 15];
  });
}

// Alpha and red of the whole tile come first.
Rgba decode_rgba8(int width, int height, base::ByteView data) {
  return decode_texels<kGxRgba8>(width, height, data, [](const std::uint8_t* tile, std::size_t i) {
    // The second half of the tile, from byte 32, has green and blue. Texel 5 takes alpha from byte
    // 10, red from 11, green from 42 and blue from 43.
    return Texel{tile[2 * i + 1], tile[2 * i + 32], tile[2 * i + 33], tile[2 * i]};
  });
}

// A tile is four blocks of 4 x 4 texels: two colours, then a byte of choices for each row.
Rgba decode_cmpr(int width, int height, base::ByteView data) {
  return decode_tiles<kGxCmpr>(width, height, data, [](const std::uint8_t* tile, Target target) {
    // The blocks go top left, top right, bottom left, bottom right: block 3 starts at byte 24 and
    // fills the texels from (4, 4).
    for (std::size_t k = 0; k < 4; ++k) {
      const std::uint8_t* const block = tile + 8 * k;
      const std::array<Texel, 4> colours = engine::formats::FromCompressed(word_at(block, 0), word_at(block, 1));
      for (std::size_t y = 0; y < 4; ++y) {
        const unsigned choices = block[4 + y];
#pragma GCC unroll 4
        for (std::size_t x = 0; x < 4; ++x)
          target.put(k % 2 * 4 + x, k / 2 * 4 + y, colours[choices >> (6 - 2 * x) & 3]);
      }
    }
  });
}

} // namespace

// False covers palette formats as well as unknown ones, and the two outputs then keep their
// values.
bool gx_tile(int format, int& tile_width, int& tile_height) {
  if (!has_decoder(format)) return false;
  tile_width = static_cast<int>(tile_of(format)->width);
  tile_height = static_cast<int>(tile_of(format)->height);
  return true;
}

// Rounds both sides up to whole tiles: a CMPR picture of 10 x 10 takes 2 x 2 tiles, 128 bytes. The
// product is worked out in 64 bits. Unknown formats fail, and a side of zero or less gives 0.
std::uint64_t gx_level_bytes(int format, int width, int height) {
  const std::optional<Tile> tile = tile_of(format);
  if (!tile) fail("texture format " + std::to_string(format));
  const auto tiles = [](int pixels, std::uint64_t each) { return (side(pixels) + each - 1) / each; };
  return tiles(width, tile->width) * tiles(height, tile->height) * tile->bytes;
}

Rgba gx_decode(int format, int width, int height, base::ByteView data) {
  if (!has_decoder(format)) fail("texture format " + std::to_string(format) + ": no decoder");
  // The decoders read whole tiles without checking, so the size has to be settled here. Bytes
  // beyond it are ignored.
  if (data.size() < gx_level_bytes(format, width, height)) fail("texture data too short");

  switch (format) {
  case kGxI4:
    return decode_i4(width, height, data);
  case kGxI8:
    return decode_bytes<kGxI8, from_i8>(width, height, data);
  case kGxIa4:
    return decode_bytes<kGxIa4, from_ia4>(width, height, data);
  case kGxIa8:
    return decode_words<kGxIa8, FromIa8>(width, height, data);
  case kGxRgb565:
    return decode_words<kGxRgb565, FromRgb565>(width, height, data);
  case kGxRgb5a3:
    return decode_words<kGxRgb5a3, FromRgb5a3>(width, height, data);
  case kGxRgba8:
    return decode_rgba8(width, height, data);
  // Only CMPR gets here, since has_decoder has turned away what the cases above don't name.
  default:
    return decode_cmpr(width, height, data);
  }
}

// The palette follows directly behind the indices in the same data. Any palette format other than
// 1 and 2 is read as IA8.
Rgba gx_decode_c14x2(int width, int height, base::ByteView data, std::uint32_t tlut_format) {
  constexpr std::size_t kIndices = 0x4000;
  const std::uint64_t index_bytes = gx_level_bytes(kGxC14x2, width, height);
  if (data.size() < index_bytes) fail("cannot reshape array of size into shape");
  const base::ByteView entries = data.subspan(index_bytes);
  // At least one whole entry is needed, because the index of the last colour is the size less one.
  if (entries.size() < 2) fail("palette picture without a palette");

  const auto colour = tlut_format == 2 ? FromRgb5a3 : tlut_format == 1 ? FromRgb565 : FromIa8;
  // Holds no more colours than 14 bits can address, and an odd byte at the end is dropped.
  std::vector<Texel> palette(std::min(entries.size() / 2, kIndices));
  for (std::size_t i = 0; i < palette.size(); ++i) palette[i] = colour(word_at(entries.data(), i));
  return decode_texels<kGxC14x2>(
      width, height, data,
      [colours = palette.data(), last = palette.size() - 1](const std::uint8_t* tile, std::size_t i) {
        // The remainder drops the top two bits, and indices past the palette take its last colour.
        // With 4 colours 0xC002 gives 2 and 0x0009 gives 3.
        return colours[std::min(word_at(tile, i) % kIndices, last)];
      });
}

} // namespace cmr
