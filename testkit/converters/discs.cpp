/*
 * Turns lists of models into the disc images and side files of the converters' fixture folder. An
 * entry may have a battle model, a game model or both, and both discs of a pair are built from the
 * same list, so a number means the same creature on either. The exported Add functions open a
 * group first and then add their files to it by path. The picture and archive makers below are
 * building blocks that know nothing of these lists.
 */
#include "testkit/converters/discs.h"

#include "base/text.h"
#include "engine/formats/fsys_write.h"
#include "testkit/converters/internal.h"
#include "testkit/converters/made_up_content.h"
#include "testkit/disc_containers.h"
#include "testkit/fixtures.h"
#include "testkit/game_files.h"
#include "testkit/picture.h"

namespace testkit {
namespace {

// Gives "mon007:main" for 7 but plain "mon001" for 1, so both forms of member name get onto the
// discs.
std::string ModelName(int number) {
  return base::Fmt("mon%03d%s", number, number == 7 || number == 390 ? ":main" : "");
}

DiscModel Pair(int number, bool large = false) {
  return {number, BattleModel{.name = ModelName(number), .large = large}, GameModel{.large = large}};
}

// Keeps only the battle half of a pair, so the game half stays empty.
DiscModel Gen4Creature(int number, bool large = false) { return {number, Pair(number, large).battle}; }

// The file names are fixed, so two calls need different folders to stay apart.
void AddDiscPair(FixtureFolder& out, const std::string& folder, const std::vector<DiscModel>& models) {
  out.Add(folder + "RWNE01.iso", "the battle game's", MakeDiscImage(BattleDisc(models)));
  out.Add(folder + "GQVE01.iso", "the game's, with models and all that packs need",
          MakeDiscImage(ConverterGameDisc(models)));
}

void AddEncryptedDisc(FixtureFolder& out) {
  constexpr disc_image::AesBlock kKey = {1, 2, 3};
  const engine::formats::FsysMember model[] = {{.stored = Pair(1).battle->Make()}};
  const Disc disc = {.game_id = "RWNE01", .files = {{"pkx_001.fsys", engine::formats::MakeFsys(1, model)}}};
  out.Add("converters/encrypted.iso", "a Wii disc with one model of the battle game",
          containers::MakeWiiDisc(MakeDiscImage(disc).ToBytes(), containers::WiiForm::kEncrypted, kKey));
  // This has to be the key that MakeWiiDisc got above, or the image can't be opened with it.
  out.Add("converters/wii_common_key.bin", "its made-up key", base::ByteView(kKey));
}

} // namespace

base::Bytes converters::PalettePicture(int width, int height, const std::function<int(int x, int y)>& colour_at) {
  constexpr int kOpaqueColours = 240;
  base::Bytes file = MakeTexture(Picture(width, height), TextureFormat::kPalette256);
  // The file tells at offset 40 where its pixels begin. They lie in tiles of 8 by 4, so in a
  // picture 16 wide the pixel (9, 5) is in the fourth tile, 105 bytes in. With a width that isn't
  // a multiple of 8, `colour_at` is also asked for places beyond the edge.
  std::size_t at = base::BigEndian(file).U32(40);
  for (int top = 0; top < height; top += 4) {
    for (int left = 0; left < width; left += 8) {
      for (int i = 0; i < 32; ++i) file[at++] = static_cast<std::uint8_t>(colour_at(left + i % 8, top + i / 8));
    }
  }
  // `at` now stands on colour 0, which stays as MakeTexture left it; stepping before the write
  // starts at colour 1. Colours below 240 have the top bit set, so 1 is 0x8081. From 240 on it is
  // clear, so 240 is 0x2870.
  for (int i = 1; i < 256; ++i) {
    const int colour = i < kOpaqueColours ? 0x8000 | i * 129 : i % 7 << 12 | i * 9;
    base::PutNumber<std::endian::big>(file, at += 2, static_cast<std::uint16_t>(colour));
  }
  return file;
}

DiscFile converters::ModelArchive(int number, const std::string& member, base::Bytes model) {
  const engine::formats::FsysMember members[] = {
      {.id = 0x11E00, .type = 15, .name = member, .stored = std::move(model)}};
  return {base::Fmt("pkx_%03d.fsys", number), engine::formats::MakeFsys(ModelArchiveId(number), members)};
}

std::vector<DiscModel> FewModels() {
  DiscModel damaged = Pair(4);
  damaged.battle->damage = ModelDamage::kSiblingLoop;
  return {
      Pair(1),
      {2, Pair(1).battle},
      damaged,
      Pair(7),
      {.number = 18, .game = GameModel{}},
      {.number = 25, .game = GameModel{}},
      Gen4Creature(387),
      Gen4Creature(390),
  };
}

std::vector<DiscModel> ManyModels(bool large) {
  std::vector<DiscModel> models;
  for (int number = 1; number <= 250; ++number) models.push_back(Pair(number, large));
  models.push_back(Gen4Creature(387, large));
  models.push_back(Gen4Creature(390, large));
  return models;
}

void AddConverterDiscs(FixtureFolder& out) {
  out.Group("Discs for the model converters");
  AddDiscPair(out, "converters/", FewModels());
  AddEncryptedDisc(out);
  out.Add("converters/content.tsv", "made-up game content for the Gen 4 pack", MadeUpContent());
}

void AddDiscsOfManyModels(FixtureFolder& out) {
  out.Group("The converters' discs with 250 models");
  AddDiscPair(out, "converters/many/", ManyModels(false));
}

} // namespace testkit
