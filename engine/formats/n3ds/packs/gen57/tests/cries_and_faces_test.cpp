/*
 * Tests the two steps that make cries and faces, each by itself and without a whole pack. The
 * fixture writes a made-up game into a scratch folder, opens it and hands `add_cries` or
 * `add_faces` a `Build` with three species. The same folder serves as the Gen 4 pack and as the
 * lists' folder, and the results land in its "pack" subfolder. The tests change the game, the disc
 * or the lists before a call and then look at the returned lines, the files or the failure's
 * message.
 */
#include "engine/formats/cmr/source/fsys_members.h"
#include "engine/formats/cmr/source/tests/memory_source.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/fsys_write.h"
#include "engine/formats/n3ds/cries/dump_cries.h"
#include "engine/formats/n3ds/model/texture.h"
#include "engine/formats/n3ds/packs/gen57/steps.h"
#include "engine/formats/n3ds/picture/image.h"
#include "engine/formats/n3ds/support/files.h"
#include "testkit/handheld/creature.h"
#include "testkit/handheld/whole_game.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace n3ds::gen57 {
namespace {

using base::Bytes;
using cmr::failure_of;
using testing::ElementsAre;
using testing::MatchesRegex;

// The species table begins at byte 100; the voices of its rows 1 and 2 are 701 and 702.
testkit::Disc disc_with_species_table() {
  // The zeros reach past row 25, since 100 + 25 * 292 + 142 = 7542, and six numbers follow them.
  // Rows 1 and 2 lie inside the zeros, so the next line can overwrite their voices in place, at
  // the bytes 404 and 696.
  base::BigEndianWriter module;
  module.Zeros(100 + 25 * 292 + 142).U16(35).U16(55).U16(30).U16(50).U16(40).U16(90);
  for (const std::size_t row : {1U, 2U}) module.Put(100 + row * 292 + 12, static_cast<std::uint16_t>(700 + row));
  const engine::formats::FsysMember members[] = {{.name = "common_rel", .stored = module.Take()}};
  return {.files = {{"common.fsys", engine::formats::MakeFsys(1, members)}}};
}

// The half that is stored first is as grey as `light`, the other one is black.
Bytes icon(std::string_view name, std::uint8_t light, int format = kL8) {
  // An 8 by 8 picture in `kL8` takes 64 bytes, one for each pixel: 32 with the given light, then
  // 32 zeros from the `resize`.
  Bytes texels(32, light);
  texels.resize(64);
  return testkit::MakeHandheldTexture(name, 8, 8, format, texels);
}

// Members are set up in the order in which they are declared: `options_` takes its paths from
// `folder_` and must stay below it.
class CriesAndFaces : public testing::Test {
protected:
  Build begin() {
    game_.Write(folder_.path());
    return {.options = options_,
            .dump = dump_.emplace(folder_ / "NUVO.3ds"),
            .species = {494, 495, 496},
            .stand_ins = {{494, 2}, {496, 1}},
            .files = {.root = folder_ / "pack"}};
  }

  // Writes the Gen 4 pack's "tables.txt" first, because `add_cries` counts the cry lines in it.
  Cries cries(const char* waves, const std::string& gen4_tables = "format 1\n") {
    folder_.Write("tables.txt", std::string_view(gen4_tables));
    return add_cries(begin(), cmr::Json::parse(waves), cmr::MemorySource(disc_));
  }

  // Gives the greys near the top and near the bottom.
  std::pair<int, int> greys_of_face(int nat) const {
    // The face is 84 pixels wide with four bytes to a pixel. Both samples are in column 42, in the
    // rows 20 and 63, well away from the edge between the light and the dark half.
    const Image8 face = png_decode(read_bytes(folder_ / "pack" / face_member(nat)));
    return {face.pixels.at(4 * (84 * 20 + 42)), face.pixels.at(4 * (84 * 63 + 42))};
  }

  const testkit::ScratchFolder folder_;
  const DataOptions options_{.data = folder_.path(), .gen4_pack = folder_.path()};
  testkit::WholeGame game_;
  testkit::Disc disc_ = disc_with_species_table();
  std::optional<Nuvo> dump_;
};

TEST_F(CriesAndFaces, CriesAreNumberedAsTheyAreMadeAndUnusedWavesAreNotRead) {
  game_.cries[0] = {'C', 'W'};
  const Cries made = cries(R"({"496": 2, "494": 7, "500": 0})");
  EXPECT_THAT(made.table_lines,
              ElementsAre("row snd_file 622 1 -1 0:4:4600 4:4:16787456 8:4:16853504", "row snd_data 1613 1 702 6:2:622",
                          MatchesRegex("wave 494 10[0-9a-f]{32}"),
                          "row snd_file 623 1 -1 0:4:4600 4:4:16918528 8:4:16984576", "row snd_data 1614 1 701 6:2:623",
                          MatchesRegex("wave 496 10[0-9a-f]{32}")));
  // That the number equals the species here is chance: cries are counted in the order they are
  // made, and 494 has 495.
  EXPECT_THAT(made.by_nat.at(496), testing::FieldsAre(496, 1614, testing::_));
  EXPECT_EQ(made.by_nat.at(494).report.dump(-1, true), R"({"wave": 7, "notes": []})");

  // The archive holds all headers before all bodies, while the ids alternate. The numbers in the
  // "snd_file" lines refer to these members: 16787456 is 0x100 * 65536 + 20 * 512, the id and the
  // kind of the first header.
  const Bytes archive = read_bytes(folder_ / "pack/files/stm_se_nakigoe_gen57.fsys");
  std::vector<std::tuple<std::uint32_t, std::uint32_t, Bytes>> members;
  for (const cmr::FsysEntry& entry : cmr::fsys_entries(archive))
    members.emplace_back(entry.id, entry.kind, cmr::fsys_extract(archive, entry));
  const DumpCry first = dump_cry(*dump_, 7), second = dump_cry(*dump_, 2);
  EXPECT_EQ(
      members,
      (decltype(members){
          {0x100, 20, first.header}, {0x102, 20, second.header}, {0x101, 21, first.body}, {0x103, 21, second.body}}));
}

// The text has exactly 106 rows and 106 waves, which still fits; either one more is refused. The
// bare first line "row snd_file" must not be counted, or the limit would be passed too early.
TEST_F(CriesAndFaces, NoArchiveIsWrittenWithoutCriesOrAfterAFailure) {
  std::string full = "row snd_file\n";
  for (int i = 0; i < 106; ++i) full += "row snd_file 1\nwave 1\n";
  EXPECT_THAT(cries("{}", full).table_lines, ElementsAre());
  for (const char* more : {"row snd_file 1", "wave 1"}) {
    EXPECT_EQ(failure_of([&] { cries("{}", full + more); }),
              "the Gen 4 pack has more cries than the Gen 5-7 pack left room for");
  }
  // The cry of 494 is good and only that of 496 fails, so this shows that the archive isn't
  // written before all cries have been read.
  EXPECT_EQ(failure_of([&] { cries(R"({"494": 1, "496": 40})"); }), "gen57_cry_waves.json: the dump has no cry 40");
  EXPECT_EQ(failure_of([&] { cries(R"({"494": "7"})"); }), "gen57_cry_waves.json: the wave of 494 is no whole number");
  disc_.files[0].content.clear();
  EXPECT_EQ(failure_of([&] { cries("{}"); }), "common.fsys: the ZORV disc image is damaged (common_rel is missing)");
  EXPECT_FALSE(std::filesystem::exists(folder_ / "pack"));
}

// Each icon has its own grey, so the face tells which one was chosen: 100 means that "normal_a"
// won for 494. The model numbers, given once as text and once as a number, lead 650 to the icons
// of 720 and 651 to those of 721. Faces are made for species outside `build.species` too. The icon
// in `kA8`, the one of 652 and the three stray bytes give no face and no failure.
TEST_F(CriesAndFaces, ThePlainestIconOfASpeciesBecomesItsFace) {
  folder_.Write("gen57_model_numbers.json", std::string_view(R"({"model_number": {"650": "720", "651": 721}})"));
  game_.icons = {icon("zibb_icon_494_00_001", 20),
                 icon("zibb_icon_494_normal_a_001", 100),
                 icon("zibb_icon_494_normal_001", 20),
                 icon("zibb_icon_720_normal_001", 20),
                 icon("zibb_icon_720_f_001", 200),
                 icon("zibb_icon_495_F_001 zibb_icon_721__001", 60),
                 icon("zibb_icon_496_m_001", 0, kA8),
                 icon("zibb_icon_652_m_001", 0, 0x77),
                 {1, 2, 3}};
  EXPECT_THAT(add_faces(begin()), ElementsAre(494, 650, 651));
  for (const auto& [nat, light] : {std::pair{494, 100}, {650, 200}, {651, 60}}) {
    const auto [top, bottom] = greys_of_face(nat);
    EXPECT_NEAR(top, light, 15) << nat;
    EXPECT_LT(bottom, 15) << nat;
  }

  // The same unknown format that did no harm under 652 is a failure once the icon is the one
  // chosen for a species.
  game_.icons = {icon("zibb_icon_494_m_001", 0, 0x77)};
  EXPECT_EQ(failure_of([&] { add_faces(begin()); }), "unknown 3DS picture format");
  game_.icons = {testkit::MakeHandheldTexture("zibb_icon_494_m_001", 8, 4096, kEtc1, {})};
  EXPECT_EQ(failure_of([&] { add_faces(begin()); }), "a box icon is too large");
}

} // namespace
} // namespace n3ds::gen57
