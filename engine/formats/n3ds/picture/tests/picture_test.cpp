// The expected hashes come from another imaging library and from a second writer of the streams.
#include "base/hash.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/n3ds/picture/shaping.h"
#include "engine/formats/n3ds/picture/zlib_stream.h"
#include "engine/formats/png.h"
#include "testkit/noise.h"

#include <gmock/gmock.h>
#include <zlib.h>

namespace n3ds {
namespace {

using base::Bytes;
using cmr::failure_of;
using testkit::Noise;

std::uint64_t hash_of(const Bytes& bytes) { return base::Fnv1a(base::kFnvStandardStart, bytes); }

Image8 noise_picture(int width, int height, int channels) {
  return {width, height, channels, Noise(static_cast<std::size_t>(width * height * channels))};
}

// The data has a match from the window's very end, long chains, a long run, and a repeat beyond the window.
Bytes mixed_data() {
  Bytes few_values = Noise(9000);
  for (std::uint8_t& byte : few_values) byte &= 3;
  // The second noise starts 32768 bytes after the first, the farthest that deflate can refer back.
  // The last one starts 43468 bytes after the first, which is out of reach.
  return base::BigEndianWriter().Add(Noise(32768)).Add(Noise(1000)).Add(few_values).Zeros(700).Add(Noise(3000)).Take();
}

Bytes packed_by_zlib(const Bytes& data, int level) {
  uLongf size = compressBound(data.size());
  Bytes stream(size);
  compress2(stream.data(), &size, data.data(), data.size(), level);
  stream.resize(size);
  return stream;
}

// Takes bits in the order in which they are read; blanks only group them.
Bytes stream_of(std::string_view bits, std::size_t zeros_behind = 4) {
  Bytes stream = {0x78, 0x01};
  int count = 0;
  for (const char bit : bits) {
    if (bit == ' ') continue;
    // A new byte starts at every eighth bit, and the first bit read is the lowest: "1 11" gives
    // one byte of 7. The zeros added at the end stand where the checksum would.
    if (count % 8 == 0) stream.push_back(0);
    stream.back() |= static_cast<std::uint8_t>((bit - '0') << count++ % 8);
  }
  stream.resize(stream.size() + zeros_behind);
  return stream;
}

TEST(ZlibStream, TheWriterGivesItsFixedBytes) {
  // The bytes 0x03 0x00 hold the bits 1 and 10, for a last block with fixed codes, and the seven
  // zeros that end it. The checksum of nothing is 1.
  EXPECT_EQ(zlib_deflate({}), (Bytes{0x78, 0x01, 0x03, 0, 0, 0, 0, 0x01}));
  // Three literals and one match of length 6 at distance 3, which copies bytes that it has itself
  // just written.
  EXPECT_EQ(zlib_deflate(Bytes{'a', 'b', 'c', 'a', 'b', 'c', 'a', 'b', 'c'}),
            (Bytes{0x78, 0x01, 0x4B, 0x4C, 0x4A, 0x86, 0x20, 0x00, 0x11, 0x3D, 0x03, 0x73}));
  EXPECT_EQ(hash_of(zlib_deflate(mixed_data())), 0x0DAE69C9CCD78B98U);
}

TEST(ZlibStream, TheReaderTakesAllKindsOfBlocksWhateverTheirFrame) {
  const Bytes data = mixed_data();
  for (Bytes stream : {packed_by_zlib(data, 0), packed_by_zlib(data, 9), zlib_deflate(data)}) {
    // The changed bit makes the header's check fail, and the cut below takes the checksum away;
    // the data must come out all the same.
    stream[1] ^= 1;
    stream.resize(stream.size() - 4);
    EXPECT_EQ(zlib_inflate(stream), data);
  }
}

TEST(ZlibStream, DamageIsNamed) {
  // A last block with codes of its own: 257 length codes, one distance code, and four code
  // lengths, for the symbols 16, 17, 18 and 0 in that order.
  const std::string own_codes = "1 01 00000 00000 0000 ";
  // In "bad repeat" the first symbol is 16, which repeats a length when there is none yet. In "too
  // many lengths" two runs of zeros give 138 and 11 + 110 = 121, so 259 where 258 are due. In
  // "distance too far" one byte is out and the match goes back two.
  const std::pair<Bytes, const char*> cases[] = {
      {Bytes(5), "zlib: too short"},
      {stream_of("1 11"), "inflate: bad block type"},
      {stream_of("1 00 00000 11000000"), "inflate: stored block cut"},
      {stream_of("1 10 10000000 10000000 10000000 10000", 0), "inflate: data ends too early"},
      {stream_of("1 10 11000110"), "inflate: bad length"},
      {stream_of("1 10 10000000 0000001 00001"), "inflate: distance too far"},
      {stream_of("1 10 10000000 0000001 11110"), "inflate: bad code"},
      {stream_of(own_codes + "100 100 000 000 0"), "inflate: bad repeat"},
      {stream_of(own_codes + "000 100 100 000 1 1111111 1 0111011"), "inflate: too many lengths"},
      {packed_by_zlib(Bytes(65 << 20), 1), "inflate: too much data"},
  };
  for (const auto& [stream, text] : cases) EXPECT_EQ(failure_of([&] { zlib_inflate(stream); }), text);
}

using Chunk = std::pair<const char*, Bytes>;

Chunk header(std::uint32_t width, std::uint32_t height, std::uint8_t type, std::uint8_t depth = 8) {
  return {"IHDR", base::BigEndianWriter().U32(width).U32(height).U8(depth).U8(type).Zeros(3).Take()};
}

// `bytes` must hold the filter byte in front of each row.
Chunk rows(const Bytes& bytes) { return {"IDAT", zlib_deflate(bytes)}; }

Bytes png_of(const std::vector<Chunk>& chunks) {
  base::BigEndianWriter file;
  file.Add(engine::formats::kPngSignature);
  // Every checksum is written as 0 and no IEND chunk follows, so pictures made here decode only
  // while the reader insists on neither.
  for (const auto& [type, data] : chunks) file.U32(static_cast<std::uint32_t>(data.size())).Text(type).Add(data).U32(0);
  return file.Take();
}

TEST(ConverterPng, PicturesComeBackWithFourChannels) {
  const Image8 picture = noise_picture(37, 11, 4);
  EXPECT_EQ(png_decode(png_encode(picture)), picture);
  EXPECT_EQ(png_decode(png_encode({2, 1, 3, {9, 8, 7, 1, 2, 3}})).pixels, (Bytes{9, 8, 7, 255, 1, 2, 3, 255}));
  // The second row has filter 2, which adds the byte above: 1 + 5 = 6.
  EXPECT_EQ(png_decode(png_of({header(1, 2, 0), rows({0, 5, 2, 1})})).pixels, (Bytes{5, 5, 5, 255, 6, 6, 6, 255}));
  // The 99 lies behind the only row and must be ignored.
  EXPECT_EQ(png_decode(png_of({header(1, 1, 4), rows({0, 5, 70, 99})})).pixels, (Bytes{5, 5, 5, 70}));
  // The palette has two whole colours and a stray byte, and there is one alpha. So index 0 gets
  // alpha 40, index 1 is opaque, and index 2, past the end, becomes opaque black.
  const Bytes indexed = png_of({header(3, 1, 3), {"PLTE", {1, 2, 3, 4, 5, 6, 7}}, {"tRNS", {40}}, rows({0, 0, 1, 2})});
  EXPECT_EQ(png_decode(indexed).pixels, (Bytes{1, 2, 3, 40, 4, 5, 6, 255, 0, 0, 0, 255}));
}

TEST(ConverterPng, DamageIsNamed) {
  constexpr char kKind[] = "PNG kind not supported (8 bit, not interlaced only)";
  Chunk short_header = header(1, 1, 0);
  // With this header alone the file has 32 bytes, one fewer than a signature and a whole IHDR
  // chunk take. With rows behind it the file is longer, and the header's own length must be
  // noticed.
  short_header.second.pop_back();
  Bytes cut = png_of({header(1, 1, 0), rows({0, 0})});
  cut.pop_back();
  // The picture of 0x7FFFFFFF by 0x7FFFFFFF needs nearly 2^64 bytes, more than a signed 64-bit
  // count holds, and must still end as short data.
  const std::pair<Bytes, const char*> cases[] = {
      {png_of({short_header}), "not a PNG"},
      {cut, "PNG chunk cut"},
      {png_of({short_header, rows({0, 0})}), kKind},
      {png_of({header(1, 1, 0, 16), rows({0, 0, 0})}), kKind},
      {png_of({header(0x80000000, 1, 0), rows({0, 0})}), kKind},
      {png_of({header(1, 1, 5), rows({0, 0})}), "PNG colour type not supported"},
      {png_of({header(1, 2, 0), rows({0, 0, 0})}), "PNG data short"},
      {png_of({header(0x7FFFFFFF, 0x7FFFFFFF, 6), rows({0, 0})}), "PNG data short"},
      {png_of({header(1, 1, 0), rows({5, 0})}), "PNG filter"},
  };
  for (const auto& [file, text] : cases) EXPECT_EQ(failure_of([&] { png_decode(file); }), text);
}

TEST(FaceShaping, ResizingAndRoundingAreExact) {
  const std::tuple<int, int, int, int, int, std::uint64_t> cases[] = {{48, 48, 4, 42, 42, 0x278D14CD2C759250},
                                                                      {9, 14, 4, 84, 84, 0x82400DC362CBC849},
                                                                      {130, 70, 3, 31, 90, 0xC61FB7CE8D810F1F},
                                                                      {100, 3, 4, 1, 2, 0xDC8F1F81BBC4AA79}};
  for (const auto& [width, height, channels, new_width, new_height, hash] : cases)
    EXPECT_EQ(hash_of(pil_resize_lanczos(noise_picture(width, height, channels), new_width, new_height).pixels), hash);
  EXPECT_EQ(pil_resize_lanczos(noise_picture(9, 7, 3), 9, 7), noise_picture(9, 7, 3));
  EXPECT_EQ(hash_of(round_face(noise_picture(120, 120, 4), 84).pixels), 0xD29603F4E411A179U);
}

TEST(FaceShaping, OnlyWhatLiesInsideTheEllipseCounts) {
  // Of the 16 pixels, 12 have their centre in the ellipse: all but the corners. Alpha 129 counts
  // and 128 doesn't, so pixels 1, 5 and 6 give 3 / 12 = 0.25, while the corners 0, 3 and 15 add
  // nothing.
  Image8 picture{4, 4, 4, Bytes(64, 128)};
  for (const std::size_t pixel : {0U, 1U, 3U, 5U, 6U, 15U}) picture.pixels[4 * pixel + 3] = 129;
  EXPECT_TRUE(face_ok(picture, 0.25, 0.25));
  EXPECT_FALSE(face_ok(picture, 0.26, 1));
  EXPECT_FALSE(face_ok(picture, 0, 0.24));
  EXPECT_FALSE(face_ok({}, 0, 1));
}

TEST(FaceShaping, WhatIsVisibleOfAnIconIsCentred) {
  Image8 icon{8, 5, 4, Bytes(8 * 5 * 4)}, square{4, 4, 4, Bytes(4 * 4 * 4)}, face;
  EXPECT_FALSE(box_icon_face(icon, &face));
  EXPECT_EQ(face, Image8());

  // Even alpha 1 is visible, so the crop is two pixels wide and one high. From the icon's bottom
  // right corner it moves to row 1, columns 1 and 2, of a square of 4.
  const Bytes two_pixels = {200, 100, 50, 255, 9, 9, 9, 1};
  std::ranges::copy(two_pixels, &icon.pixels[4 * (4 * 8 + 6)]);
  std::ranges::copy(two_pixels, &square.pixels[4 * (1 * 4 + 1)]);
  ASSERT_TRUE(box_icon_face(icon, &face));
  EXPECT_EQ(face, pil_resize_lanczos(square, 84, 84));
}

} // namespace
} // namespace n3ds
