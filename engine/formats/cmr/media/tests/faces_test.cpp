/*
 * Checks the codec for pictures with 8-bit palette indices, then the faces and icons that are made
 * from two discs or taken from a source folder. The helpers build small picture files by hand for
 * the codec and for the discs. The fixture fills one disc with menu pictures and the other with
 * templates, and its tests replace single archives. `faces` and `icons` read the discs as they
 * stand at the call, so one test can damage them step by step.
 */
#include "base/hash.h"
#include "engine/formats/cmr/media/faces.h"
#include "engine/formats/cmr/media/palette_picture.h"
#include "engine/formats/cmr/media/quantise.h"
#include "engine/formats/cmr/picture/blocks.h"
#include "engine/formats/cmr/source/tests/memory_source.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/fsys_write.h"
#include "testkit/converters/discs.h"
#include "testkit/noise.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

using base::Bytes;
using engine::formats::FsysMember;
using engine::formats::Texel;
using testing::ElementsAre;
using testing::FieldsAre;

// The palette takes 256 entries of two bytes, so the indices begin at 128 + 512 = 640.
constexpr std::size_t kPaletteAt = 128, kIndicesAt = kPaletteAt + 512;

Bytes picture_file(std::uint16_t width, std::uint16_t height, const Bytes& indices) {
  base::BigEndianWriter out;
  out.U16(width).U16(height).PadTo(40).U32(kIndicesAt).PadTo(72).U32(kPaletteAt).Text("kept").PadTo(kPaletteAt);
  // An entry with its top bit set is opaque, with five bits a channel; otherwise it has three bits
  // of alpha and four a channel. Indices 0 to 4 are clear, white with alpha 6 of 7, blue, red and
  // green.
  return out.U16(0).U16(0x6FFF).U16(0x8010).U16(0xFC00).U16(0x83E0).PadTo(kIndicesAt).Add(indices).Take();
}

Bytes plain_file(std::uint16_t width, std::uint16_t height, std::uint8_t index) {
  return picture_file(width, height, Bytes(gx_level_bytes(kGxC8, width, height), index));
}

// The picture is red in its upper half and green in the lower.
Bytes two_colours(std::uint16_t width, std::uint16_t height) {
  Bytes file = plain_file(width, height, 3);
  const std::size_t row_of_tiles = gx_level_bytes(kGxC8, width, 4);
  for (std::size_t i = 0; kIndicesAt + i < file.size(); ++i) {
    if (i / row_of_tiles * 4 + i % 32 / 8 >= height / 2U) file[kIndicesAt + i] = 4;
  }
  return file;
}

Texel pixel(const Rgba& picture, int x, int y) {
  const Bytes parts = cut_out(picture, {x, y, 1, 1}).pixels;
  return {parts[0], parts[1], parts[2], parts[3]};
}

// The hashes, of each pixel's colour and then of the indices, come from a second, independent quantiser.
TEST(PalettePictures, TheQuantiserIsExactAlsoAmongEquallyFullCells) {
  // The largest count is that of a 42 by 84 face; 100 pixels are fewer than a palette has entries.
  const std::tuple<std::size_t, std::uint8_t, std::uint64_t> cases[] = {{3528, 0xFF, 0x1A121196F37F2057},
                                                                        {3528, 0x7F, 0x3EA050CEE5D722EB},
                                                                        {3528, 0x3F, 0xF5BA9790F5309F3B},
                                                                        {100, 0xFF, 0x81A9403B3B1F972F},
                                                                        {700, 0xBF, 0x492B00C8648CFF01}};
  for (const auto& [count, mask, hash] : cases) {
    const Bytes noise = testkit::Noise(4 * count);
    std::vector<Texel> pixels(count);
    // The lowest bit of alpha is set, so no pixel has alpha 0.
    for (std::size_t i = 0; i < noise.size(); ++i) pixels[i / 4][i % 4] = (noise[i] & mask) | (i % 4 == 3);
    const Quantised result = quantise(pixels);
    base::BigEndianWriter hashed;
    for (const std::uint8_t index : result.indices) hashed.Add(result.palette.at(index));
    EXPECT_EQ(base::Fnv1a(base::kFnvStandardStart, hashed.Add(result.indices).bytes()), hash) << count;
  }
}

TEST(PalettePictures, IndicesLieInTiles) {
  Bytes indices(4 * 32);
  // A picture of 9 by 5 takes two by two tiles. Byte 40 begins the second line of the second tile,
  // which is pixel (8, 1), and byte 96 begins the fourth tile, which is pixel (8, 4).
  indices[32 + 8] = 1;
  indices[3 * 32] = 2;
  const Rgba picture = decode_c8(picture_file(9, 5, indices));
  // Alpha 6 of 7 gives 6 * 255 / 7 = 218, and blue 16 of 31 gives 16 * 255 / 31 = 131, both
  // rounded down.
  EXPECT_EQ(pixel(picture, 8, 1), (Texel{255, 255, 255, 218}));
  EXPECT_EQ(pixel(picture, 8, 4), (Texel{0, 0, 131, 255}));
  EXPECT_EQ(pixel(picture, 0, 4), Texel{});
}

TEST(PalettePictures, PixelsBecomeTransparentOrOpaqueInACopyOfTheTemplate) {
  // Alpha 16 is enough to become opaque, while the green pixel with 15 gets index 0 like those
  // with 0.
  const Rgba picture{4, 1, {9, 9, 9, 0, 255, 0, 0, 16, 99, 99, 99, 0, 0, 255, 0, 15}};
  const Bytes model = plain_file(4, 1, 7);
  base::BigEndianWriter expected;
  // Entry 0 is kept for clear pixels. Green still has an entry although no index uses it, and the
  // rest is filled with opaque black.
  expected.Add(std::span(model).first(kPaletteAt)).U16(0).U16(0x8421).U16(0xFC00).U16(0x83E0);
  while (expected.size() < kIndicesAt) expected.U16(0x8000);
  EXPECT_EQ(encode_c8(picture, model), expected.U8(0).U8(2).Zeros(30).bytes());
}

TEST(PalettePictures, DamageIsNamed) {
  const Bytes cut = picture_file(1, 1, Bytes(31));
  Bytes palette_outside = plain_file(1, 1, 0);
  palette_outside[72] = 0xFF;
  EXPECT_EQ(failure_of([&] { decode_c8(cut); }), "face: texture data too short");
  EXPECT_EQ(failure_of([&] { decode_c8(picture_file(65535, 65535, {})); }), "face: texture data too short");
  EXPECT_EQ(failure_of([&] { decode_c8(palette_outside); }), "face: file too short");
  // A 1 by 2 picture also fits in one tile, so the last template is as long as a 1 by 1 one and
  // differs only in its header.
  const std::pair<Bytes, const char*> models[] = {{cut, "face: template too small"},
                                                  {palette_outside, "face: template too small"},
                                                  {plain_file(1, 2, 0), "face: picture and template differ in size"}};
  for (const auto& [model, text] : models)
    EXPECT_EQ(failure_of([&] { encode_c8(transparent_picture(1, 1), model); }), text);
}

class Gen4Pictures : public testing::Test {
protected:
  // Puts an archive in the place of the disc's file of that name.
  static void set_archive(testkit::Disc& disc, const std::string& name, const std::vector<FsysMember>& members) {
    // An older archive of that name stays in the list behind the new one, so this relies on the
    // first match being read.
    disc.files.insert(disc.files.begin(), {name, engine::formats::MakeFsys(1, members)});
  }

  void set_menu_pictures(const std::string& archive, const Bytes& picture) {
    // The upper half of an id is the species. This member shares its id with a later one but has
    // no data, so choosing it would fail.
    std::vector<FsysMember> members = {{.id = 387 << 16, .name = "hidden by the later one"}};
    for (std::uint32_t species = 387; species <= 493; ++species)
      members.push_back({.id = species << 16, .stored = picture});
    set_archive(battle_, archive, members);
  }

  void SetUp() override {
    set_archive(game_, "zibb_face.fsys", {{.name = "face024"}, {.name = "face025", .stored = plain_file(42, 84, 1)}});
    const Bytes body = base::BigEndianWriter().Add(body_head_).Add(plain_file(64, 192, 1)).Take();
    set_archive(game_, "zibb_dance.fsys", {{.name = "unknown_a", .stored = body}});
  }

  std::vector<FaceOut> faces() const { return gen4_faces(MemorySource(battle_), MemorySource(game_)); }
  std::vector<IconOut> icons() const { return gen4_icons(MemorySource(battle_), MemorySource(game_)); }

  static constexpr Texel kRed = {255, 0, 0, 255}, kGreen = {0, 255, 0, 255};
  const Bytes body_head_ = testkit::Noise(160);
  testkit::Disc battle_{.game_id = kClashMeridianId, .files = testkit::BattleTables()};
  testkit::Disc game_;
};

TEST_F(Gen4Pictures, EachFrameOfAFaceShrinksByItself) {
  set_menu_pictures("menu_face.fsys", two_colours(96, 96));
  const std::vector<FaceOut> made = faces();
  ASSERT_EQ(made.size(), 107U);
  // Each frame of 48 rows becomes 42 rows. Shrinking the whole picture at once could mix red and
  // green at the border between rows 41 and 42.
  const Rgba face = decode_c8(made.front().bytes);
  EXPECT_EQ(pixel(face, 41, 41), kRed);
  EXPECT_EQ(pixel(face, 0, 42), kGreen);
}

TEST_F(Gen4Pictures, ABodyStandsThreeTimesInItsPicture) {
  set_menu_pictures("menu_vorling.fsys", two_colours(54, 108));
  const std::vector<IconOut> made = icons();
  ASSERT_EQ(made.size(), 106U);
  // Of the 107 species, 438 gets no icon from the discs, so index 51 holds 439.
  EXPECT_EQ(made[438 - 387].species, 439);
  for (const auto& [file, colour] : {std::pair{made[0].normal, kRed}, {made[0].variant, kGreen}}) {
    EXPECT_TRUE(std::ranges::equal(std::span(file).first(160), body_head_));
    const Rgba picture = decode_c8(std::span(file).subspan(160));
    for (int y = 0; y < 192; ++y) {
      // The copies begin at rows 10, 72 and 134, each 54 high with 8 clear rows between them, and
      // fill columns 5 to 58 of 64.
      const Texel inside = y >= 10 && (y - 10) % 62 < 54 ? colour : Texel{};
      EXPECT_THAT(
          (std::array{pixel(picture, 4, y), pixel(picture, 5, y), pixel(picture, 58, y), pixel(picture, 59, y)}),
          ElementsAre(Texel{}, inside, inside, Texel{}));
    }
  }
}

TEST_F(Gen4Pictures, WhatTheDiscsLackIsNamed) {
  const auto of_faces = [this] { return failure_of([this] { faces(); }); };
  const auto of_icons = [this] { return failure_of([this] { icons(); }); };
  // The damage piles up from here on, so the messages also fix the order of the checks: the
  // template first, then the tables in common.fsys, then the menu pictures.
  for (const Bytes& picture : {plain_file(47, 96, 0), plain_file(54, 95, 0)}) {
    set_menu_pictures("menu_face.fsys", picture);
    EXPECT_EQ(of_faces(), "menu_face.fsys: the Clash Meridian disc image is damaged (Clash Meridian's menu picture 387 "
                          "has another size.)");
  }
  set_menu_pictures("menu_vorling.fsys", plain_file(55, 108, 0));
  EXPECT_EQ(of_icons(), "menu_vorling.fsys: the Clash Meridian disc image is damaged (Clash Meridian's menu picture "
                        "387 has another size.)");
  set_archive(battle_, "menu_face.fsys", {});
  EXPECT_EQ(of_faces(),
            "menu_face.fsys: the Clash Meridian disc image is damaged (Clash Meridian has no menu picture 387.)");
  set_archive(battle_, "common.fsys", std::vector<FsysMember>(22, {.stored = Bytes(5000)}));
  EXPECT_EQ(of_faces(), "common.fsys: the Clash Meridian disc image is damaged (Clash Meridian's picture table row 387 "
                        "is not this species.)");
  set_archive(battle_, "common.fsys", std::vector<FsysMember>(21, {.stored = Bytes(1)}));
  EXPECT_EQ(of_icons(), "common.fsys: the Clash Meridian disc image is damaged (The Clash Meridian disc's picture "
                        "tables are not as expected.)");
  // A body that ends with its 160-byte head counts as missing.
  set_archive(game_, "zibb_dance.fsys", {{.name = "unknown_a", .stored = body_head_}});
  EXPECT_EQ(of_icons(), "zibb_dance.fsys: the ZORV disc image is damaged (ZORV's zibb_dance.fsys has no unknown_a.)");
  set_archive(game_, "zibb_face.fsys", {});
  EXPECT_EQ(of_faces(), "zibb_face.fsys: the ZORV disc image is damaged (ZORV's zibb_face.fsys has no face025.)");
}

TEST_F(Gen4Pictures, FilesFarLargerThanAMenuPictureAreRefused) {
  set_menu_pictures("menu_face.fsys", plain_file(48, 96, 0));
  Bytes model = plain_file(42, 84, 1);
  model.resize(2 << 20);
  set_archive(game_, "zibb_face.fsys", {{.name = "face025", .stored = model}});
  EXPECT_EQ(failure_of([&] { faces(); }), "zibb_face.fsys: the ZORV disc image is damaged (face: file too large)");
  // This picture has 2 MiB of indices and the wrong size as well, so the message shows that the
  // file's length is checked before the picture's width and height.
  set_archive(battle_, "menu_vorling.fsys", {{.id = 387 << 16, .stored = plain_file(2048, 1024, 0)}});
  EXPECT_EQ(failure_of([&] { icons(); }),
            "menu_vorling.fsys: the Clash Meridian disc image is damaged (face: file too large)");
}

TEST_F(Gen4Pictures, ASourceFolderGivesThoseThatItHasWhole) {
  game_.files.clear();
  // Species 387 has only one of its two icons and is left out, while 438 is given although the
  // discs' icons skip it. Files of a single byte pass, so they are handed on undecoded.
  battle_ = {
      .game_id = kSourceFolderId,
      .files = {{"faces/438.face", {1}}, {"icons/387_n.bin", {2}}, {"icons/438_n.bin", {3}}, {"icons/438_s.bin", {4}}}};
  EXPECT_THAT(faces(), ElementsAre(FieldsAre(438, Bytes{1})));
  EXPECT_THAT(icons(), ElementsAre(FieldsAre(438, Bytes{3}, Bytes{4})));
}

} // namespace
} // namespace cmr
