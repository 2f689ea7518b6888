/*
 * Pins the byte form of animation keys against streams written out by hand. Encoder and decoder
 * are held to the same bytes, so an error they share still shows. Packing, format choice and
 * refusals are tested apart.
 */
#include "engine/formats/cmr/model/hsd/key_stream.h"

#include "engine/formats/cmr/tests/failure.h"

#include <gmock/gmock.h>

namespace cmr::hsd {
namespace {

using base::Bytes;

std::vector<Key> decoded(const Bytes& stream, int value_format, int slope_format = kSigned8) {
  Allowance allowance(0);
  return decode_keys(stream, value_format, slope_format, allowance);
}

// A header keeps the opcode in its low four bits and the run length less one above them: nine keys
// of opcode 7 store 8, which spills into a second byte as 0x87, 0x01. A zero wait after the last
// key is left out.
TEST(KeyStream, IsTheSameBothWays) {
  const struct {
    std::vector<Key> keys;
    int value_format;
    Bytes stream;
  } cases[] = {
      {{{1, 0.25, 0, 40}, {1, 0.25}}, 0x2F, {0x11, 0x00, 0x20, 0x28, 0x00, 0x20}},
      {{{2, -1, 0, 300}, {6, 1, 0, 0}, {3, 2, 0, 5}}, kSigned8, {0x02, 0xFF, 0xAC, 0x02, 0x06, 1, 0, 0x03, 2, 5}},
      {{{4, 1, -2, 3}, {5, 0, 4}}, kSingle, {0x04, 0, 0, 0x80, 0x3F, 0xFE, 3, 0x05, 4}},
      {{{1, 127.5}}, kUnsigned8 + 1, {0x01, 0xFF}},
      {{{1, 65535}}, kUnsigned16, {0x01, 0xFF, 0xFF}},
      {std::vector<Key>(9, {7}), kSingle, {0x87, 0x01}},
  };
  for (const auto& [keys, value_format, stream] : cases) {
    EXPECT_EQ(encode_keys(keys, value_format, kSigned8), stream);
    EXPECT_EQ(decoded(stream, value_format), keys);
  }
  // The zero is read as a header with opcode 0, which ends the stream before the second slope key.
  EXPECT_EQ(decoded({0x05, 1, 0x00, 0x05, 2}, kSingle).size(), 1U);
}

TEST(KeyStream, RoundsHalvesToEvenAndClamps) {
  base::LittleEndianWriter out;
  for (const double x : {0.5, 1.5, -200.0, std::nan("")}) pack_num(out, x, kSigned8);
  pack_num(out, 40000, kSigned16);
  EXPECT_EQ(out.bytes(), (Bytes{0, 2, 0x80, 0x80, 0xFF, 0x7F}));
}

// At 0x28, -100 is stored as -25600; a ninth fraction bit would overflow 16 bits. Half a step is
// 1/512, about 0.00195, which passes 0.002 but not 0.0005.
TEST(KeyStream, ChoosesTheFinestFormatThatHoldsTheValues) {
  EXPECT_EQ(choose_format({}, 0.002), 0x20);
  EXPECT_EQ(choose_format({0, 0}, 0.002), 0x60);
  EXPECT_EQ(choose_format({0.25}, 0.0005), 0x2F);
  EXPECT_EQ(choose_format({1, -100}, 0.002), 0x28);
  EXPECT_EQ(choose_format({1, -100}, 0.0005), 0x00);
  EXPECT_EQ(choose_format({32768}, 1), 0x00);
}

TEST(KeyStream, RefusesWhatIsCutOrAbsurd) {
  // Nine bytes of 0xFF and a 0x01 carry seven bits each and make a wait of 2^64 - 1.
  Bytes long_wait = {0x01, 0};
  long_wait.resize(11, 0xFF);
  long_wait.push_back(0x01);
  EXPECT_EQ(failure_of([&] { decoded(long_wait, kSigned8); }), "a number in a key stream is too large");
  EXPECT_EQ(failure_of([] { decoded({0x81}, kSigned8); }), "index out of range");
  EXPECT_EQ(failure_of([] { decoded({0x01}, kSigned8); }), "unpack_from requires a buffer of at least 2 bytes");
  EXPECT_EQ(failure_of([] { decoded({0x01, 0}, 0xA0); }), "unknown track number format");
  EXPECT_EQ(failure_of([] { encode_keys({{1, 0, 0, -1}}, kSigned8, kSigned8); }), "negative wait");
}

} // namespace
} // namespace cmr::hsd
