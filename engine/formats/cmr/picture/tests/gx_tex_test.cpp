/*
 * Checks decoding, encoding and scaling of textures against small pictures worked out by hand and
 * against a drawn face. The hand-made cases pin down single bits and rounding, while the face, 21
 * x 13, shows whether pixels land in the right tile and whether partly filled tiles at the edges
 * work. Round trips through an encoder and the decoder must give the face back unchanged.
 */
#include "engine/formats/cmr/picture/gx_tex.h"

#include "engine/formats/cmr/support/model_work.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/texel.h"
#include "testkit/picture.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

using base::Bytes;
using engine::formats::Texel;

Rgba row_of(const std::vector<Texel>& pixels) {
  Rgba row{static_cast<int>(pixels.size()), 1};
  for (const Texel& pixel : pixels) row.pixels.insert(row.pixels.end(), pixel.begin(), pixel.end());
  return row;
}

// Pads the data to 32 bytes, one whole tile, because the decoder wants full tiles even for a
// picture of one row.
Bytes tile(Bytes start) {
  start.resize(32);
  return start;
}

Bytes first(std::size_t count, Bytes bytes) {
  bytes.resize(count);
  return bytes;
}

// Draws shapes on clear ground, in colours that every format holds. No tile size divides its sides.
testkit::Picture face() { return testkit::DrawFace(21, 13, {255, 0, 255, 255}); }

Rgba as_rgba(const testkit::Picture& picture) {
  Rgba rgba{picture.width, picture.height};
  for (const auto& [r, g, b, a] : picture.pixels) rgba.pixels.insert(rgba.pixels.end(), {r, g, b, a});
  return rgba;
}

// The short fields are widened by repeating their bits: in RGB565, a red of 16 becomes 128 + 4 =
// 132. The two compressed cases hold the same end colours in opposite order. With the larger
// first, the other two colours are blends by thirds; otherwise there is one midpoint, and index 3
// is clear.
TEST(GxDecode, SpreadsEachFormatsBits) {
  const struct {
    int format;
    Bytes data;
    std::vector<Texel> pixels;
  } cases[] = {
      {kGxI4, {0x1F}, {{17, 17, 17, 17}, {255, 255, 255, 255}}},
      {kGxI8, {9, 200}, {{9, 9, 9, 9}, {200, 200, 200, 200}}},
      {kGxIa4, {0x2A}, {{170, 170, 170, 34}}},
      {kGxIa8, {10, 20}, {{20, 20, 20, 10}}},
      {kGxRgb565, {0x84, 0x01}, {{132, 130, 8, 255}}},
      {kGxRgb5a3, {0x7F, 0xFF, 0x31, 0x23, 0xC0, 0x01}, {{255, 255, 255, 255}, {17, 34, 51, 109}, {132, 0, 8, 255}}},
      {kGxCmpr, {0xF8, 0, 0, 0x1F, 0x1B}, {{255, 0, 0, 255}, {0, 0, 255, 255}, {170, 0, 85, 255}, {85, 0, 170, 255}}},
      {kGxCmpr, {0, 0x1F, 0xF8, 0, 0x1B}, {{0, 0, 255, 255}, {255, 0, 0, 255}, {127, 0, 127, 255}, {0, 0, 0, 0}}},
  };
  for (const auto& [format, data, pixels] : cases) {
    EXPECT_EQ(gx_decode(format, static_cast<int>(pixels.size()), 1, tile(data)), row_of(pixels)) << format;
  }
}

TEST(GxDecode, FindsEachPixelInItsTile) {
  using testkit::TextureFormat;
  const Rgba expected = as_rgba(face());
  const auto decoded = [](int format, TextureFormat code) {
    const Bytes file = testkit::MakeTexture(face(), code);
    // The pixels start 128 bytes into the file that the test kit makes.
    return gx_decode(format, 21, 13, base::ByteView(file).subspan(128));
  };
  EXPECT_EQ(decoded(kGxRgba8, TextureFormat::kRgba8), expected);
  EXPECT_EQ(decoded(kGxRgb5a3, TextureFormat::kRgb5a3), expected);
  const Rgba compressed = decoded(kGxCmpr, TextureFormat::kCompressed);
  const Rgba grey = decoded(kGxI8, TextureFormat::kIntensity);
  for (std::size_t at = 0; at < expected.pixels.size(); at += 4) {
    ASSERT_EQ(compressed.pixels[at + 3], expected.pixels[at + 3]) << at;
    // An intensity texture has one value per pixel, and here it must match the green of the face.
    ASSERT_EQ(grey.pixels[at], expected.pixels[at + 1]) << at;
  }
}

TEST(GxDecode, LooksC14x2UpInThePaletteBehindIt) {
  // The index is the low 14 bits, so 0xC000 means entry 0. 0x3FFF is 16383, far behind the
  // palette, and gets its last entry.
  Bytes data = tile({0xC0, 0x00, 0x3F, 0xFF});
  // Two whole entries and an odd byte, which must not count as a third.
  data.insert(data.end(), {0x80, 0x1F, 0xFF, 0x00, 0xEE});
  EXPECT_EQ(gx_decode_c14x2(2, 1, data, 2), row_of({{0, 0, 255, 255}, {255, 198, 0, 255}}));
  EXPECT_EQ(gx_decode_c14x2(1, 1, data, 1), row_of({{132, 0, 255, 255}}));
  EXPECT_EQ(gx_decode_c14x2(1, 1, data, 7), row_of({{31, 31, 31, 128}}));
}

TEST(GxDecode, RefusesWhatItCantRead) {
  EXPECT_EQ(failure_of([] { gx_decode(kGxC8, 8, 4, Bytes(32)); }), "texture format 9: no decoder");
  // Even 5 x 3 pixels take a whole tile of 32 bytes, so 31 are too few.
  EXPECT_EQ(failure_of([] { gx_decode(kGxI8, 5, 3, Bytes(31)); }), "texture data too short");
  // This picture needs 65536 * 65536 * 4 = 2^34 bytes, a size that would wrap to 0 in 32 bits and
  // let the short data pass.
  EXPECT_EQ(failure_of([] { gx_decode(kGxRgba8, 65535, 65535, Bytes(64)); }), "texture data too short");
  EXPECT_EQ(failure_of([] { gx_decode_c14x2(4, 4, Bytes(31), 2); }), "cannot reshape array of size into shape");
  EXPECT_EQ(failure_of([] { gx_decode_c14x2(4, 4, Bytes(33), 2); }), "palette picture without a palette");
  EXPECT_TRUE(gx_decode(kGxCmpr, 0, 8, {}).pixels.empty());
}

TEST(GxEncode, CutsOrRoundsAndRepeatsTheEdge) {
  // Alpha 223 is cut to 6 of 7 and takes the form with four bits per colour. From 224 on the pixel
  // counts as opaque and gets five bits per colour. The last pixel then fills the rest of the
  // tile's row.
  EXPECT_EQ(first(8, gx_encode_rgb5a3(row_of({{255, 31, 16, 223}, {255, 31, 16, 224}}))),
            (Bytes{0x6F, 0x11, 0xFC, 0x62, 0xFC, 0x62, 0xFC, 0x62}));
  EXPECT_EQ(first(4, gx_encode_ia8(row_of({{10, 10, 11, 1}, {10, 11, 11, 2}}))), (Bytes{1, 10, 2, 11}));
  EXPECT_EQ(gx_decode(kGxRgb5a3, 21, 13, gx_encode_rgb5a3(as_rgba(face()))), as_rgba(face()));
}

// The order of the ends picks the mode, so a single colour needs a neighbour that differs by one:
// red is stored as 0xF801 and 0xF800 with index 1 throughout. White can't go higher, so its second
// end goes lower. Alpha 127 counts as clear and 128 as opaque.
TEST(GxEncode, OrdersTheEndsOfACompressedBlock) {
  const struct {
    std::vector<Texel> row;
    Bytes block;
  } cases[] = {
      {{{255, 0, 0, 255}}, {0xF8, 0x01, 0xF8, 0x00, 0x55}},
      {{{255, 255, 255, 255}}, {0xFF, 0xFF, 0xFF, 0xFE, 0x00}},
      {{{255, 0, 0, 127}, {0, 255, 0, 0}}, {0xF8, 0x00, 0xF8, 0x00, 0xFF}},
      {{{80, 80, 80, 255}, {0, 0, 0, 255}, {255, 255, 255, 255}, {170, 170, 170, 255}}, {0xFF, 0xFF, 0, 0, 0xD2}},
      {{{255, 0, 0, 0}, {0, 0, 0, 255}, {255, 255, 255, 128}, {120, 120, 120, 255}}, {0, 0, 0xFF, 0xFF, 0xC6}},
  };
  for (const auto& [row, block] : cases) EXPECT_EQ(first(5, gx_encode_cmpr(row_of(row))), block);
}

TEST(GxEncode, CompressesTwoColoursAndClearWithoutLoss) {
  const Bytes texture = gx_encode_cmpr(as_rgba(face()));
  // 21 x 13 needs 3 x 2 tiles of 8 x 8 pixels, 32 bytes each.
  EXPECT_EQ(texture.size(), 6U * 32);
  EXPECT_EQ(gx_decode(kGxCmpr, 21, 13, texture), as_rgba(face()));
}

TEST(GxResize, AveragesWhatEachPixelCoversInBothDirections) {
  const auto greys = [](const Bytes& values, bool upright) {
    Rgba strip{static_cast<int>(values.size()), 1};
    for (const std::uint8_t value : values) strip.pixels.insert(strip.pixels.end(), {value, value, value, 255});
    if (upright) std::swap(strip.width, strip.height);
    return strip;
  };
  // The last case enlarges 2 pixels to 5: the middle result has its centre exactly on the border
  // and takes the later pixel.
  const std::pair<Bytes, Bytes> cases[] = {{{10, 20, 30, 50}, {15, 40}},
                                           {{10, 20, 90}, {15, 90}},
                                           {{10, 20, 90, 100, 200}, {15, 90, 150}},
                                           {{10, 20}, {10, 10, 20, 20, 20}}};
  for (const auto& [from, to] : cases) {
    for (const bool upright : {false, true}) {
      const Rgba expected = greys(to, upright);
      EXPECT_EQ(gx_resize(greys(from, upright), expected.width, expected.height), expected);
    }
  }
}

TEST(GxResize, TakesNoColourFromClearPixels) {
  const Rgba row = row_of({{200, 100, 50, 255}, {9, 255, 9, 0}});
  // The clear pixel halves alpha, 127.5 rounded up to 128, but its green of 255 must not tint the
  // result.
  EXPECT_EQ(gx_resize(row, 1, 1), row_of({{200, 100, 50, 128}}));
  EXPECT_EQ(gx_resize(row, 2, 1), row_of({{200, 100, 50, 255}, {0, 0, 0, 0}}));
}

TEST(GxResize, CannotGoOnForeverInOneModel) {
  const ModelWork work;
  // Leaves a million steps: 64 x 64 takes 61,455 of them, while 512 x 512 would need 3,932,175.
  count_work(kMostSteps - 1'000'000);
  EXPECT_EQ(failure_of([] { gx_resize(row_of({{1, 2, 3, 255}}), 64, 64); }), "");
  EXPECT_THAT(failure_of([] {
                gx_resize(row_of({{1, 2, 3, 255}}), 512, 512);
              }),
              testing::HasSubstr("too much to convert"));
}

} // namespace
} // namespace cmr
