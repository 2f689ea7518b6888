// The whole Gen 4 pack, from the made-up discs to the mod loader.
#include "base/text.h"
#include "engine/formats/archive_list.h"
#include "engine/formats/cmr/json/json.h"
#include "engine/formats/cmr/pack/archives.h"
#include "engine/formats/cmr/pack/pack.h"
#include "engine/formats/cmr/source/tests/memory_source.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/mods/games.h"
#include "engine/mods/load.h"
#include "games/zorv/converters/zorv_cmr_tables.h"
#include "games/zorv/data/catalog.h"
#include "platform/disc/disc_lease.h"
#include "testkit/converters/discs.h"
#include "testkit/converters/made_up_content.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace cmr {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Key;
using testing::Pair;
using Files = std::map<std::string, std::string>;

// Only a view: the string must live as long as the result is used.
base::ByteView BytesOf(const std::string& file) {
  return {reinterpret_cast<const std::uint8_t*>(file.data()), file.size()};
}

// Builds a pack from the members, which a test fills before it calls Make. All packs of a test go
// to the same folder in out_, so a later Make meets what an earlier one left there.
class Gen4Pack : public testing::Test {
protected:
  // The pack's files by their paths, each of which begins with "pack/".
  Files Make(const DiscSource& source) {
    // A new name for each call, because disc_ still has the image of the call before open while
    // this one is written.
    const std::filesystem::path image = inputs_ / base::Fmt("%d.iso", ++images_);
    EXPECT_FALSE(testkit::MakeDiscImage(game_).Write(image));
    disc_ = open_disc_image(image);
    make_gen4_pack({out_ / "pack/", kGen4PackWork, {}}, source, *disc_, *cmr_make_zorv_tables(*disc_), models_, pairs_,
                   content_, missing_);
    return out_.Files();
  }

  // Makes the pack from a source folder that has the battle disc's tables, and neither cries nor pictures.
  Files MakeFromFolder() {
    for (const testkit::DiscFile& file : testkit::BattleTables()) inputs_.Write("source/" + file.path, file.content);
    // The opened source lives until Make has returned, as it belongs to the same expression.
    return Make(*open_source_folder(inputs_ / "source"));
  }

  // How many rows the pack adds to each table when it is loaded as a mod.
  std::map<std::string, int> AddedRows() {
    // The pack has no mod.json of its own, and the loader needs one. Call this after Make, which
    // opens disc_, and after taking the files to compare.
    out_.Write("pack/mod.json", R"({"id": "pack", "game": "zorv"})");
    // OpenDiscView is given no disc, so the pack's disc has to be the active one before the
    // options are filled.
    disc_->activate();
    engine::mods::LoadOptions options = {.mods_folder = out_.path(),
                                         .list_file =
                                             inputs_.Write("mods.ini", "profile = main\n[profile main]\npack = on\n"),
                                         .disc = engine::mods::OpenDiscView(),
                                         .build_catalog = zorv::data::BuildDataCatalog,
                                         .read_only = true};
    options.disc.game = engine::mods::MakeTarget(options.disc.game, "zorv");
    const engine::mods::LoadResult result = engine::mods::Load(options);
    // A pack that loads with warnings fails here, even if its row counts are right.
    EXPECT_FALSE(result.HasWarnings()) << result.ReportCapped(10);
    std::map<std::string, int> counts;
    for (const engine::mods::AddedRow& row : result.added_rows) ++counts[row.table];
    return counts;
  }

  // Gives the name itself, to be changed before Make writes the image. The disc must have a file
  // of this name.
  std::string& GameFileName(const std::string& name) {
    return std::ranges::find(game_.files, name, &testkit::DiscFile::path)->path;
  }

  // Comes first among the members, so it is given back last, after disc_ is closed.
  const port_disc::DiscLease lease_ = port_disc::DiscLease::Take();
  testkit::ScratchFolder inputs_, out_;
  testkit::Disc game_ = testkit::ConverterGameDisc();
  std::vector<PackModel> models_;
  std::vector<PairRow> pairs_;
  PackContent content_;
  MissingModels missing_;

private:
  std::unique_ptr<DiscSource> disc_;
  int images_ = 0;
};

TEST_F(Gen4Pack, WithAllContentItLoadsAsAModAndIsTheSameFromEitherSource) {
  content_ = parse_pack_content(testkit::MadeUpContent());
  Files from_folder = MakeFromFolder();
  Files from_disc = Make(MemorySource(testkit::BattleDisc()));
  // Counts the pack made last, the one from the disc, since both were written to the same place.
  EXPECT_THAT(AddedRows(),
              ElementsAre(Pair("item_data_prime", 41 + 13), Pair("vorling_data", 105), Pair("waza_data", 113)));

  // Parsing and writing again on one line takes layout out of the comparison. The disc gives 106
  // cries; the folder below has none, and the two name different origins.
  EXPECT_EQ(Json::parse(from_disc["pack/gen4.json"]).dump(-1, true),
            R"({"id": "clash-meridian-gen4", "version": 2, "species": 107, "models": 0, "cries": 106, )"
            R"("game": "GQVE01", "generated_from": "RWNE01"})");
  EXPECT_EQ(Json::parse(from_folder["pack/gen4.json"]).dump(-1, true),
            R"({"id": "nuvo-gen4", "version": 2, "species": 107, "models": 0, "cries": 0, )"
            R"("game": "GQVE01", "generated_from": "CTR-P-H5T"})");
  // These files must not depend on the source. The species file is not among them.
  for (const std::string file : {"data/00_items.json", "data/01_moves.json", "machines.txt", "evolutions.txt",
                                 "randomizer.txt", "optional/spots.json", "optional/spots_tables.txt"}) {
    EXPECT_TRUE(from_disc.at("pack/" + file) == from_folder.at("pack/" + file)) << file;
  }
  EXPECT_THAT(from_disc["pack/evolutions.txt"], HasSubstr("\nevo #100 7 New_Item01 Mon0390\n"));
  EXPECT_THAT(from_disc["pack/data/02_species.json"], HasSubstr(R"("typeName.jp": "JP KIND0493")"));
}

TEST_F(Gen4Pack, TellsWhichModelsItLacks) {
  missing_ = {.count = 1, .log = "== mon387: refused"};
  Files files = MakeFromFolder();
  EXPECT_THAT(files["pack/gen4.json"], HasSubstr("1 could not be converted: see conversion_log.txt"));
  EXPECT_EQ(files["pack/conversion_log.txt"], missing_.log);
}

TEST_F(Gen4Pack, ModelsBringTheRowOfTheirStandIn) {
  // The pack must take over the disc's own spelling of the list, as the expected
  // "pack/files/JNFSYS.TOC" shows.
  GameFileName("Jnfsys.toc") = "JNFSYS.TOC";
  pairs_ = {{.name = "seven:main", .pkx_archive = "pkx_009.fsys", .sdr_archive = "pkx_007.fsys"}};
  models_ = {{387, "paired", "seven", {1, 2, 3}}, {388, "told", "seven", {}, 25}, {389, "../../out", "", {}, 1}};
  Files files = MakeFromFolder();
  // The list is complete, so it also shows that "../../out" got no archive.
  EXPECT_THAT(files,
              ElementsAre(Key("pack/data/00_items.json"), Key("pack/data/01_moves.json"),
                          Key("pack/data/02_species.json"), Key("pack/evolutions.txt"), Key("pack/files/JNFSYS.TOC"),
                          Key("pack/files/pkx_g4_paired.fsys"), Key("pack/files/pkx_g4_told.fsys"),
                          Key("pack/files/stm_se_nakigoe_archive.fsys"), Key("pack/files/zibb_dance.fsys"),
                          Key("pack/files/zibb_face.fsys"), Key("pack/gen4.json"), Key("pack/machines.txt"),
                          Key("pack/randomizer.txt"), Key("pack/tables.txt")));

  Json added = Json::parse(files["pack/data/02_species.json"]).member("add").member("vorling");
  for (const auto& [key, copy, model] : {std::tuple("Mon0387", 7, 419), {"Mon0388", 25, 420}, {"Mon0389", 0, 418}}) {
    EXPECT_EQ(added.member(key).member("copy").integer, copy);
    EXPECT_EQ(added.member(key).member("pkxDataId").integer, model);
  }
  const engine::formats::FsysMember member = {.id = 73216, .type = 15, .name = "paired", .stored = {1, 2, 3}};
  // Archive numbers start at 4000 for the first model, so "told" is 4001 in the list.
  EXPECT_TRUE(
      std::ranges::equal(BytesOf(files["pack/files/pkx_g4_paired.fsys"]), MakeFsys(4000, std::span(&member, 1))));
  engine::formats::toc::Toc list;
  ASSERT_TRUE(Read(BytesOf(files["pack/files/JNFSYS.TOC"]), list));
  EXPECT_EQ(ArchiveName(list, 4001), "pkx_g4_told");
}

TEST_F(Gen4Pack, AFailedBuildLeavesTheEarlierPackAndNothingToTheNext) {
  out_.Write("pack/gen4.json", "earlier");
  models_ = {{387, "left_over"}};
  // No species is called Nobody, so the build fails while the model "left_over" is already among
  // its inputs.
  content_.spots = {{.adds = {{"Nobody"}}}};
  EXPECT_EQ(failure_of([&] { MakeFromFolder(); }),
            "common.fsys: the Gen 4 source folder or the ZORV disc image is damaged (A Zibb Spot species is missing: "
            "Nobody)");
  // The earlier pack is replaced only by a build that succeeds.
  EXPECT_EQ(out_.Files()["pack/gen4.json"], "earlier");

  models_.clear();
  content_ = {};
  // Every path must lie in "pack/", so no work folder stays beside it, and nothing of the failed
  // build may turn up in the new pack.
  for (const auto& [name, content] : MakeFromFolder()) {
    EXPECT_TRUE(name.starts_with("pack/") && name.find("left_over") == std::string::npos) << name;
  }

  // With its name changed, the file is missing from the disc, and the message names the one that
  // was looked for.
  GameFileName("zibb_dance.fsys") = "zibb_other.fsys";
  EXPECT_EQ(failure_of([&] { MakeFromFolder(); }),
            "The ZORV disc has no zibb_dance.fsys. The disc image may be damaged.");
}

} // namespace
} // namespace cmr
