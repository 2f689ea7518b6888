/*
 * Tests the whole build through `make_gen57_data`, from the made-up game and disc to the finished
 * folder. The fixture lays out everything the build reads: the disc image, a small Gen 4 pack, the
 * cached tables, a plan for all 314 species and two spot tables. A test changes these fields,
 * calls `make` and reads the pack back through small helpers. The cases cover a full pack, a
 * limited one with models, unusable species names, and the rules for replacing an output folder.
 */
#include "engine/formats/n3ds/packs/gen57/gen57.h"

#include "base/hash.h"
#include "engine/formats/archive_list.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/n3ds/packs/tests/inputs.h"
#include "engine/formats/n3ds/support/files.h"
#include "testkit/converters/discs.h"
#include "testkit/handheld/creature.h"

#include <gmock/gmock.h>

#include <cinttypes>

namespace n3ds {
namespace {

namespace fs = std::filesystem;
namespace toc = engine::formats::toc;
using cmr::Json;
using namespace testing;

// Species 494 has a name with a space and an accent, and learns a move that no pack adds.
testkit::WholeGame odd_game(const std::u16string& name_of_500 = u"Mon0500") {
  // Replaces only the names that are read as English, with the national number as the index. The
  // other languages keep theirs, so 494 is still "MON0494F" in German, which lets a test tell the
  // key of a row from its text.
  testkit::WholeGame game;
  std::vector<std::u16string> names;
  for (int nat = 0; nat <= 807; ++nat) {
    const std::string name = testkit::HandheldSpeciesName(nat);
    names.emplace_back(name.begin(), name.end());
  }
  names[494] = u"Mr. Flé";
  names[500] = name_of_500;
  game.texts[2][kSpeciesNames] = testkit::MakeTextFile(names);
  // Each pair is a move and its level. Move 400 at level 5 gets the row 420, while 740 at level 36
  // has no row in any pack and ends up among the pending moves.
  game.levelup[494] = base::LittleEndianWriter().U16(740).U16(36).U16(400).U16(5).Take();
  return game;
}

class Gen57Pack : public Test {
protected:
  // The disc spells the list of archives in capitals, as the Gen 4 pack then does.
  Gen57Pack() {
    // The list of archives is renamed before the disc image is made, and the same bytes go into
    // the Gen 4 pack under that name. They are kept in `gen4_toc`, so that a test can work out the
    // hash the pack should record.
    testkit::Disc disc = testkit::ConverterGameDisc({});
    testkit::DiscFile& list = *std::ranges::find(disc.files, "Jnfsys.toc", &testkit::DiscFile::path);
    list.path = "JNFSYS.TOC";
    gen4_toc = list.content;
    testkit::MakeDiscImage(disc).Write(options.zorv_disc);
    folder.Write("gen4/files/JNFSYS.TOC", base::ByteView(gen4_toc));
    folder.Write("gen4/tables.txt", "format 1\n");

    const ZorvTablesCache zorv = plain_zorv_tables();
    // Puts the game's move and machine tables into the work folder in the form in which the build
    // keeps them between runs.
    folder.Write("work/zorv_moves_cache.json", R"({"zorv": )" + line_of(zorv.moves) + "}");
    folder.Write("work/zorv_machines.json", R"({"tm_moves": )" + line_of(jints(zorv.tm_moves)) + R"(, "tutors": )" +
                                                line_of(jints(zorv.tutors)) + "}");
    for (int nat = 494; nat <= 807; ++nat) plan.items.push_back({.pack = "g57", .nat = nat, .zorv_model = 25});
    plan.items.push_back({.pack = "form", .nat = 494, .zorv_model = 1});
    for (const char* table : {"esabavorlingdata_E1", "esabavorlingdata_E2"}) {
      // Five Gen 4 rows for each table, the number our own rows need in front of them. All are
      // made from slot 1 and so have the rate 240.
      content.spots.push_back({.table = table, .adds = {5, {.slot = 1}}, .max_level = 23, .rate = {300, 240, 150}});
    }
  }

  // Reads the fixture's fields at the time of the call, so a test can change them and make the
  // pack again.
  void make() { make_gen57_data(options, plan, results, content); }
  fs::path member(const std::string& name) const { return folder / "pack" / name; }
  std::vector<std::string> lines(const std::string& name) const { return split_lines(read_text(member(name))); }
  // Steps through the "add" member that wraps the rows of a data file.
  Json added(const std::string& name, const char* table) const {
    return jget(jget(read_json(member(name)), "add"), table);
  }

  // Gives an empty text for an id that the list doesn't have, which the tests use to show that an
  // archive is absent.
  std::string archive_name(std::uint32_t id) const {
    toc::Toc list;
    EXPECT_TRUE(toc::Read(read_bytes(member("files/JNFSYS.TOC")), list));
    return toc::ArchiveName(list, id);
  }

  // The order of these members matters: `folder` refers into `game`, and `options` takes its paths
  // from `folder`.
  OpenGame game{odd_game()};
  testkit::ScratchFolder& folder = game.folder;
  std::vector<std::string> log;
  DataOptions options{.rom = folder / "NUVO.3ds",
                      .zorv_disc = folder / "game.iso",
                      .data = folder / "lists",
                      .gen4_pack = folder / "gen4",
                      .out = folder / "pack",
                      .work = folder / "work",
                      .models = folder / "models",
                      .log = [this](const std::string& line) { log.push_back(line); }};
  base::Bytes gen4_toc;
  Plan plan;
  ModelResults results;
  cmr::PackContent content;
};

// Makes the pack with no limits and checks one or two telling entries in each of its files, then
// makes it again without the Gen 4 rows.
TEST_F(Gen57Pack, HasEverySpeciesWithItsTextsLinesAndSpots) {
  make();
  // 807 - 494 + 1 = 314 species. The one pending entry is the move 740 of species 494.
  EXPECT_THAT(log, ElementsAre("pack " + fs::canonical(options.out).string() +
                               " 314 species 0 models 1 pending move entries 109 abilities"));
  EXPECT_THAT(
      line_of(read_json(member("gen57.json"))),
      AllOf(StartsWith(R"({"id": "nuvo-solenne-lunette-gen57", "version": 1, "species": 314, "moves": 261, )"
                       R"("fairy_moves": ["Move0485", "Move0503", )"),
            EndsWith(base::Fmt(R"("abilities": 109, "game": "GQVE01", "generated_from": "CTR-P-H5TA", )"
                               R"("needs": "gen4-rows", "evolution_rule": "levels stand in", "cry_archive": "own", )"
                               R"("cry_rows_reserved": 106, "gen4_toc": "%016)" PRIx64 "\"}",
                               base::Fnv1a(base::kFnvStandardStart, gen4_toc)))));
  EXPECT_EQ(archive_name(4600), "stm_se_nakigoe_gen57");

  const Json german = added("data_ge/02_species.json", "vorling");
  // The key is the English name, although the texts in the row are German.
  ASSERT_THAT(german.members, SizeIs(314));
  EXPECT_THAT(line_of(german, "Mr. Flé"),
              AllOf(StartsWith(R"({"copy": 25, )"),
                    EndsWith(R"("pkxDataId": 525, "text": {"name": "MON0494F", "typeName": "KIND494 VORLINGF"}, )"
                             R"("face": "textures/faces/494.png", "nakigoeId": 495, "voice": 1613})")));
  // Species 807 has neither a face nor a cry, so its row ends with the text. Its model number is
  // 807 + 31 = 838, just as 494 has 525.
  EXPECT_THAT(line_of(added("data/02_species.json", "vorling"), "Mon0807"),
              EndsWith(R"("pkxDataId": 838, "text": {"name": "MON0807", "typeName": "KIND807"}})"));
  // The row has its Japanese text but not the builder's own member "_fairy", which `move_entries`
  // takes out.
  EXPECT_THAT(line_of(added("data_jp/01_moves.json", "moves"), "Move0485"),
              AllOf(HasSubstr("カMove0485"), Not(HasSubstr("_fairy"))));
  EXPECT_THAT(line_of(read_json(member("report.json")).items.at(0)),
              HasSubstr(R"("nat": 494, "name": "Mr. Flé", "row": 520, "standin": 25, "model": null, "cry_wave": 20, )"
                        R"("cry": {"wave": 20, )"));

  const std::vector<std::string> tables = lines("tables.txt");
  // Two lines of head, three lines for each of the 20 cries, and for each species one model line
  // and one species line: 690 in all.
  ASSERT_THAT(tables, SizeIs(2 + 20 * 3 + 2 * 314));
  EXPECT_THAT(std::span(tables).first(3), ElementsAre("format 1", "pkxcount 419", StartsWith("row snd_file 622 ")));
  // The model lines end at index 2 + 60 + 313 = 375, so this pair is the last of them and the
  // first species line.
  EXPECT_THAT(std::span(tables).subspan(375, 2), ElementsAre("pkx 838 0 0", "species 494 520 Mr._Flé"));
  // Row 520 is 494 + 26, and the target 521 is species 495. The moves hold only 420, padded with
  // zeros to 20 places, since the pending move 740 has no place in the row.
  EXPECT_THAT(
      lines("randomizer.txt").at(0),
      MatchesRegex(R"(sp 520 494 1 72 70 68 62 58 64 \| 8 4 \| 31 95 \| 521 0 0 0 0 \| 5( 0){19} \| 420( 0){19})"));
  EXPECT_THAT(lines("randomizer.txt").at(1), StartsWith("sp 521 495 0 "));
  EXPECT_EQ(read_text(member("pending_moves.json")),
            R"([{"species": 494, "level": 36, "nuvo_move": 740, "zorv_row": 760}])");
  // One line more than there are abilities. Of the 109, 108 are marked as without effect, which
  // leaves one that the battle engine has a definition for.
  EXPECT_THAT(lines("abilities.txt"), AllOf(SizeIs(110), Contains(HasSubstr("no effect")).Times(108)));

  // "#3" to "#7" are the Gen 4 rows with the rate of slot 1. Our own rows aren't in this file;
  // they carry their odds in the lines checked next.
  EXPECT_THAT(line_of(read_json(member("optional/spots.json")), "esabavorlingdata_E2"),
              AllOf(StartsWith(R"({"#0": {"prob, rate": [24, 300]}, "#1": {"prob, rate": [16, 240]}, )"
                               R"("#2": {"prob, rate": [5, 150]}, "#3": {"prob, rate": [5, 240]}, )"),
                    EndsWith(R"("#7": {"prob, rate": [5, 240]}})")));
  // The first line and five rows for each of the two tables. Row 8 is the first of ours and has
  // the rate 300 of row 0; row 12 is the last and has the rate 150 of row 2. The rows 530 and 544
  // stand for the species 504 and 518.
  EXPECT_THAT(lines("optional/spots_tables.txt"),
              AllOf(SizeIs(11), Contains("row esabavorlingdata_E1 8 1 0 0:1:10 1:1:23 2:2:530 4:4:6 8:4:300"),
                    Contains("row esabavorlingdata_E2 12 1 2 0:1:10 1:1:23 2:2:544 4:4:6 8:4:150")));

  // Our rows would stand behind a gap.
  for (cmr::SpotTable& spot : content.spots) spot.adds.clear();
  // The second pack replaces the first as a whole, so the "optional" folder of the first must be
  // gone as well.
  make();
  EXPECT_FALSE(fs::exists(member("optional")));
}

// Of the five numbers asked for, 10 isn't in this pack's range, which leaves four species. 651 has
// a result but wasn't asked for, so it must not appear.
TEST_F(Gen57Pack, TakesOnlyTheModelsThatTheGameCanHold) {
  options.only = {10, 494, 495, 496, 650};
  options.cries = false;
  options.crlf = true;
  // The sizes lie on both sides of the cap: 494 is one byte over it, 650 exactly on it.
  results = {.by_nat = {{494, Json::parse(R"({"size": 614401})")},
                        {495, Json::parse(R"({"error": "no bones"})")},
                        {650, Json::parse(R"({"size": 614400})")},
                        {651, Json::parse(R"({"size": 1})")}},
             .models_made = true};
  folder.Write("models/gen57/files/pkx_n3_650.fsys", "model\n");
  make();

  EXPECT_THAT(log, ElementsAre(HasSubstr(" 4 species 1 models ")));
  // Of the 314 model lines only the one of 650 names an archive, so 313 end in zeros. The lines
  // keep their carriage return because `crlf` is set, and the accent is one Latin-1 byte.
  EXPECT_THAT(lines("tables.txt"), AllOf(Contains(EndsWith(" 0 0\r")).Times(313), Contains("pkx 681 4356 73216\r"),
                                         Contains("species 494 520 Mr._Fl\xE9\r")));
  EXPECT_EQ(read_text(member("files/pkx_n3_650.fsys")), "model\n");
  EXPECT_EQ(archive_name(4356), "pkx_n3_650");
  // Archive ids are the national number plus 3706: 4200, 4201 and 4357 would be 494, 495 and 651,
  // none of which has a model in the pack. 4600 would be the cry archive, which is switched off
  // here.
  for (const std::uint32_t id : {4200u, 4201u, 4357u, 4600u}) EXPECT_EQ(archive_name(id), "");
  EXPECT_EQ(read_text(member("reports/494.json")),
            R"({"size": 614401, "left_out": "over the 614400-byte file cap (614401 bytes): stand-in model"})");
  EXPECT_EQ(read_text(member("reports/495.json")), R"({"error": "no bones"})");
  EXPECT_EQ(read_json(member("gen57.json")).find("gen4_toc"), nullptr);
  // Only four of the 314 species are built, and `add_spots` writes its files only for the full
  // set.
  EXPECT_FALSE(fs::exists(member("optional")));

  // The results are still there but no longer count. The folder for the reports is made
  // nevertheless and stays empty, and the model from the run before is gone.
  results.models_made = false;
  make();
  EXPECT_TRUE(fs::is_empty(member("reports")));
  EXPECT_FALSE(fs::exists(member("files/pkx_n3_650.fsys")));
}

// Species 500 gets in turn the name of 499, a name with a line break and one of 256 bytes. The
// names serve as keys and as fields in lines of text, so each of these has to stop the build.
TEST_F(Gen57Pack, IsNotMadeFromDamagedSpeciesNames) {
  const std::pair<std::u16string, const char*> cases[] = {{u"Mon0499", "500 has that of another"},
                                                          {u"Mon\n0500", "500 has two lines"},
                                                          {std::u16string(256, u'a'), "one has 256 bytes"}};
  for (const auto& [name, fault] : cases) {
    // A fresh folder for each case holds only the damaged game; all other input stays that of the
    // fixture.
    const testkit::ScratchFolder damaged;
    odd_game(name).Write(damaged.path());
    options.rom = damaged / "NUVO.3ds";
    EXPECT_THAT(cmr::failure_of([&] { make(); }), EndsWith(fault));
  }
}

TEST_F(Gen57Pack, ReplacesNothingButAnEarlierPackAndOnlyWithAWholeOne) {
  options.only = {500};
  const auto failure = [&] { return cmr::failure_of([&] { make(); }); };
  // A file of the user's in a folder without "gen57.json": the build must refuse and leave the
  // file alone.
  folder.Write("pack/holiday.png", "mine");
  EXPECT_THAT(failure(), HasSubstr("was not made by this program"));
  EXPECT_EQ(read_text(member("holiday.png")), "mine");

  // With this file the folder counts as an earlier pack and may be replaced, the picture included.
  folder.Write("pack/gen57.json", "earlier");
  // Stands for the working folder of a run that was broken off. The next run has to clear it away
  // and not take over what is in it.
  folder.Write("pack.converter-run.tmp/left_over", "");
  options.out += "/./";
  // The plan starts at 494, so index 6 is species 500, the only one asked for. The build now fails
  // after the output folder has been accepted, and the earlier pack must still be there.
  plan.items.erase(plan.items.begin() + 6);
  EXPECT_THAT([&] { make(); }, testing::ThrowsMessage<std::exception>(testing::HasSubstr("species 500, which --only")));
  EXPECT_EQ(read_text(member("gen57.json")), "earlier");

  options.only = {501};
  make();
  EXPECT_EQ(line_of(read_json(member("gen57.json")), "species"), "1");
  // Looks through the whole scratch folder and not just the pack, since working folders lie beside
  // the output.
  for (const fs::path& left : fs::recursive_directory_iterator(folder.path())) {
    EXPECT_THAT(left.filename().string(), Not(ContainsRegex(R"(holiday|left_over|\.tmp|\.old|\.part)")));
  }

  // With the Gen 4 pack inside the output folder, replacing the folder would delete the build's
  // own input, so this has to be refused.
  fs::rename(options.gen4_pack, member("gen4"));
  options.gen4_pack = member("gen4");
  EXPECT_THAT(failure(), HasSubstr("would be removed with the output folder"));
}

} // namespace
} // namespace n3ds
