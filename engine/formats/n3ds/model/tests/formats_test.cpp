/*
 * Drives the model, command, vertex, texture and motion readers with pieces built in memory. Model
 * tests split the package that `testkit::HandheldCreature` makes and parse its first piece; the
 * other tests write their own words, texels or keys. Texture tests go through `decoded`, which
 * wraps the texels in a piece, parses it and decodes it, and they look at the result with
 * `pixel_at`. Refusals are compared by the text that `failure_of` returns, so rewording a message
 * breaks a test.
 */
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/n3ds/dump/packing.h"
#include "engine/formats/n3ds/model/commands.h"
#include "engine/formats/n3ds/model/motion.h"
#include "engine/formats/n3ds/model/texture.h"
#include "testkit/handheld/creature.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using base::Bytes;
using cmr::failure_of;
using testing::ElementsAre;
using Writer = base::LittleEndianWriter;
using Pixel = std::array<int, 4>;

TEST(HandheldModel, IsReadWithItsStripsAndConstantAttributes) {
  const Bytes package = testkit::HandheldCreature{.segments = 10}.Model();
  // The first 1024 bytes of the package have to be enough to find this name.
  EXPECT_EQ(model_first_texture(std::span(package).first(1024)), "pm0025_00_Body1");
  const KqModel model = parse_model(pc_split(package).at(0));
  EXPECT_EQ(model.bones.at(2).parent, "Waist");
  EXPECT_THAT(model.bones.at(3).translation, ElementsAre(0, -5, -20));
  EXPECT_EQ(model.materials.at(3).shader, "FireCore");
  EXPECT_THAT(model.materials.at(3).coords.at(0).wrap, ElementsAre(2, 3));
  EXPECT_EQ(triangles(model.meshes.at(0).subs.at(0)).size(), 180U);
  EXPECT_EQ(triangles(model.meshes.at(1).subs.at(0)).size(), 12U);
  const KqSub& flame = model.meshes.at(3).subs.at(0);
  EXPECT_THAT(flame.palette, ElementsAre(3, 2));
  EXPECT_THAT(flame.verts.get("bw").vec3(8), ElementsAre(1, 0, 0));
}

TEST(HandheldModel, PositionsNormalsAndUvsNeedTheirComponents) {
  const Bytes sound = pc_split(testkit::HandheldCreature{.segments = 10}.Model()).at(0);
  // The format word is found by its little-endian bytes, so the test needs no fixed offset into
  // the piece.
  const auto formats =
      static_cast<std::size_t>(std::ranges::search(sound, Writer().U32(0xDD7BB).Take()).begin() - sound.begin());
  // Each value lowers one hex digit of 0xDD7BB by 4: the last B to 7, the B before it to 7, then
  // the 7 to 3. Each must be refused on its own, so the loop starts from a fresh copy.
  for (const std::uint32_t narrower : {0xDD7B7U, 0xDD77BU, 0xDD3BBU}) {
    Bytes piece = sound;
    base::PutNumber<std::endian::little>(piece, formats, narrower);
    EXPECT_EQ(failure_of([&] { parse_model(piece); }), "vertex attribute with too few components");
  }
}

TEST(HandheldModel, CommandsWriteOneRegisterOrSeveral) {
  // A value comes before its header. The header 0x80200010 has two further values, and its top bit
  // spreads 1, 2 and 3 over registers 0x10 to 0x12. Without that bit, 0x00100020 sends both 4 and
  // 5 to register 0x20. The 0 after the 5 fills the command up to an even number of words.
  EXPECT_THAT(pica_cmds({1, 0x80200010, 2, 3, 4, 0x00100020, 5, 0, 6, 0x30}),
              ElementsAre(PicaCmd{0x10, {1}}, PicaCmd{0x11, {2}}, PicaCmd{0x12, {3}}, PicaCmd{0x20, {4, 5}},
                          PicaCmd{0x30, {6}}));
  // The header announces two further values, but only one follows.
  EXPECT_EQ(failure_of([] { pica_cmds({1, 0x80200010, 2}); }), "model command list ends too early");
  KqSub sub;
  // The last three values join to 96 bits that hold four 24-bit floats, the last component first:
  // 0x410000 is 4, 0x408000 is 3, 0xC00000 is -2 and 0x3F0000 is 1.
  set_up_attributes(pica_cmds({0x10000, 0x202, 0, 0x242, 0x41000040, 0x80200233, 0x8000C000, 0x003F0000}), sub);
  EXPECT_THAT(sub.fixed.at(0).second, ElementsAre(1, -2, 3, 4));
}

TEST(HandheldModel, AttributesAreAlignedAndJoined) {
  KqSub sub{
      .raw = {0xFF, 9, 0x00, 0x80, 1, 2, 3, 9},
      .attrs = {{"tan", kSignedByte, 1, 2}, {"uv1", kSignedShort}, {"bidx", kUnsignedByte, 2}, {"bidx", kUnsignedByte}},
      .fixed = {{"col", {1, 2, 3, 4}}},
      .stride = 8};
  // Eight bytes at a stride of 8 make one vertex. The byte 0xFF is -1, doubled by the scale; the
  // short then skips the first 9 to start at offset 2. The two "bidx" attributes end up in one
  // row.
  const KqVerts verts = decode_verts(sub);
  EXPECT_THAT(verts.get("tan").data, ElementsAre(-2));
  EXPECT_THAT(verts.get("uv1").data, ElementsAre(-32768));
  EXPECT_THAT(verts.get("bidx").data, ElementsAre(1, 2, 3));
  EXPECT_THAT(verts.get("fixed_col").data, ElementsAre(1, 2, 3, 4));
  // Now there are two vertices, and the second one's "bidx" would start at byte 8, just past the
  // buffer.
  sub.stride = 4;
  EXPECT_EQ(failure_of([&] { decode_verts(sub); }), "vertex data past its end");
}

TEST(HandheldModel, StripsAndFans) {
  // The doubled 2 makes two triangles without area, which are dropped. The last one sits at an odd
  // place in the strip, so its first two corners are swapped.
  EXPECT_THAT(triangles({.indices = {0, 1, 2, 2, 3, 4}, .primitive = kTriangleStrip}),
              ElementsAre(Triangle{0, 1, 2}, Triangle{3, 2, 4}));
  EXPECT_THAT(triangles({.indices = {0, 1, 2, 3}, .primitive = kTriangleFan}),
              ElementsAre(Triangle{0, 1, 2}, Triangle{0, 2, 3}));
}

cmr::Rgba decoded(int width, int height, TextureFormat format, const Bytes& data) {
  return decode_texture(
      parse_texture(testkit::MakeHandheldTexture("t", width, height, static_cast<int>(format), data)));
}

// Gives a pixel of an 8 x 8 picture, counting rows as they are stored.
Pixel pixel_at(const cmr::Rgba& picture, std::size_t x, std::size_t y) {
  // `decode_texture` turns the picture over, so stored row 0 is row 7 here.
  const std::uint8_t* at = &picture.pixels.at(4 * (8 * (7 - y) + x));
  return {at[0], at[1], at[2], at[3]};
}

TEST(HandheldTexture, EveryPlainFormat) {
  const std::tuple<TextureFormat, Bytes, Pixel> cases[] = {{kRgb565, {0x10, 0x84}, {131, 129, 131, 255}},
                                                           {kRgb8, {1, 2, 3}, {3, 2, 1, 255}},
                                                           {kRgba8, {1, 2, 3, 4}, {4, 3, 2, 1}},
                                                           {kRgba4, {0x34, 0x12}, {17, 34, 51, 68}},
                                                           {kRgba5551, {0x3E, 0x04}, {0, 131, 255, 0}},
                                                           {kLa8, {1, 2}, {2, 2, 2, 1}},
                                                           {kHiLo8, {1, 2}, {2, 1, 0, 255}},
                                                           {kL8, {9}, {9, 9, 9, 255}},
                                                           {kA8, {9}, {255, 255, 255, 9}},
                                                           {kLa4, {0x12}, {17, 17, 17, 34}}};
  for (const auto& [format, texel, expected] : cases) {
    // Seven empty texels come first, so the texel under test has index 7, which the order inside a
    // tile puts at x 3, y 1. With the 56 after it they fill one 8 x 8 tile.
    const Bytes data = Writer().Zeros(7 * texel.size()).Add(texel).Zeros(56 * texel.size()).Take();
    EXPECT_EQ(pixel_at(decoded(8, 8, format, data), 3, 1), expected) << format;
  }
  // The low half of a byte is the earlier texel: 0x21 gives 1 to the pixel at x 0 and 2 to its
  // neighbour, which become 17 and 34.
  EXPECT_EQ(pixel_at(decoded(8, 8, kL4, Bytes(32, 0x21)), 1, 0), (Pixel{34, 34, 34, 255}));
  EXPECT_EQ(pixel_at(decoded(8, 8, kA4, Bytes(32, 0x21)), 0, 0), (Pixel{255, 255, 255, 17}));
}

TEST(HandheldTexture, CompressedBlocksUpToTheEndOfTheData) {
  // The blocks have two colours side by side, then a colour and a difference above each other.
  const cmr::Rgba picture = decoded(
      8, 8, kEtc1A4, Writer().U64(0x5F).U64(0x12'34'56'1C'0002'0002).U64(0).U64(0x87'81'80'03'0000'0000).Take());
  // The first block has plain four-bit colours: red 1 * 17 + 2 = 19. The next pixel takes the
  // larger step downwards, 17 - 8 = 9, and its alpha 5 * 17 = 85.
  EXPECT_EQ(pixel_at(picture, 0, 0), (Pixel{19, 53, 87, 255}));
  EXPECT_EQ(pixel_at(picture, 0, 1), (Pixel{9, 43, 77, 85}));
  EXPECT_EQ(pixel_at(picture, 2, 0), (Pixel{81, 115, 149, 0}));
  EXPECT_EQ(pixel_at(picture, 7, 1), (Pixel{134, 134, 134, 0}));
  // The second block stores red 16 with a difference of -1, so its lower half has 15, widened to
  // 123, plus 2.
  EXPECT_EQ(pixel_at(picture, 4, 2), (Pixel{125, 142, 134, 0}));
  // The data ends after two blocks, so the third keeps the opaque black of the start.
  EXPECT_EQ(pixel_at(picture, 0, 4), (Pixel{0, 0, 0, 255}));
}

TEST(HandheldTexture, Refusals) {
  // The size has to be refused before the pixels are allocated; these would take about 17 GB.
  EXPECT_EQ(failure_of([] { decoded(65535, 65535, kEtc1, {}); }), "3DS picture too large");
  // Sixteen bytes hold two blocks, so decoding gets as far as the second, which lies outside the 4
  // x 4 picture.
  EXPECT_EQ(failure_of([] { decoded(4, 4, kEtc1, Bytes(16)); }), "ETC1 picture size is not a multiple of 8");
  EXPECT_EQ(failure_of([] { decoded(4, 4, kL8, Bytes(16)); }), "picture size is not a multiple of 8");
  EXPECT_EQ(failure_of([] { decoded(8, 8, kL8, Bytes(63)); }), "picture data too short");
  EXPECT_EQ(failure_of([] { decoded(8, 8, TextureFormat{1}, {}); }), "unknown 3DS picture format");
}

TEST(HandheldMotion, ConstantAndPackedKeysWithLongFrameNumbers) {
  Writer out;
  out.U32(0).U32(2).U32(0).U32(0).U32(32).U32(1).U32(0).U32(40).U32(300).U32(1);
  out.U32(1).U32(4).U8(1).Text("a").U16(0).U32(3 | 4 << 3).U32(0).F32(7);
  // The packed value 65535 stands for 1, so the key is 1 * 2 + 1 = 3, and the packed slope 0 gives
  // 0 * 5 - 1 = -1.
  out.U32(1).U16(299).U16(0).F32(2).F32(1).F32(5).F32(-1).U16(65535).U16(0);
  KqMotion motion;
  ASSERT_TRUE(parse_motion(out.bytes(), motion));
  EXPECT_TRUE(motion.flag && motion.bones.at(0).axis);
  EXPECT_THAT(motion.bones[0].channels[0], ElementsAre(KqKey{0, 7, 0}));
  EXPECT_THAT(motion.bones[0].channels[1], ElementsAre(KqKey{299, 3, -1}));
  EXPECT_FALSE(parse_motion(Bytes(16, 0xFF), motion));
  // Byte 64 holds the number of keys of the second channel, which now asks for far more than the
  // piece has.
  out.Put(64, std::uint32_t{0xFFFFFFFF});
  EXPECT_EQ(failure_of([&] { parse_motion(out.bytes(), motion); }), "model file ends too early");
}

TEST(HandheldMotion, CurvesFollowTheirSlopesAndRestOutside) {
  double value = 0;
  // At frame 5 the curve is halfway between 0 and 1, and the slope of 1 over ten frames lifts it
  // by 10 / 8 to 1.75. Before the first key and after the last the end values hold.
  for (const auto& [frame, expected] : {std::pair{-1.0, 0.0}, {5, 1.75}, {10, 1}, {15, 2}, {99, 3}}) {
    EXPECT_TRUE(herp({{0, 0, 1}, {10, 1, 0}, {20, 3, 0}}, frame, &value));
    EXPECT_EQ(value, expected);
  }
  EXPECT_FALSE(herp({}, 0, &value));
}

} // namespace
} // namespace n3ds
