// The folder is read back as the battle converter reads it.
#include "engine/formats/n3ds/packs/gen4/gen4_source.h"

#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/cmr/source/disc_source.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/n3ds/packs/files.h"
#include "testkit/handheld/whole_game.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using cmr::CmrEvo;
using cmr::failure_of;
using cmr::LevelMove;
using testing::ElementsAre;
using testing::FieldsAre;
using Writer = base::LittleEndianWriter;

// Each test edits `game` and `options`, then calls write(), which runs the converter on them and
// opens the result. The folders last for the whole test, so a second write() meets what the first
// one left in `out`.
class Gen4Source : public testing::Test {
protected:
  // `changes` replaces members of "gen4_tables.json".
  cmr::CmrData write(std::string_view changes = "{}") {
    // This must come first, as the list file that is read next lies in the folder written here.
    game.Write(folder.path());
    cmr::Json lists = read_json(folder / "lists/gen4_tables.json");
    for (const auto& [key, value] : cmr::Json::parse(changes).members) lists.set(key, value);
    folder.Write("lists/gen4_tables.json", lists.dump(1, false));
    write_gen4_source(options, [&](const std::string& line) { log.push_back(line); });
    return cmr::CmrData(*cmr::open_source_folder(out.path()));
  }

  testkit::WholeGame game;
  testkit::ScratchFolder folder, out;
  // Members are set up in the order they stand, so `folder` and `out` must come before the options
  // that take their paths.
  Gen4SourceOptions options{
      .dump_path = folder / "NUVO.3ds", .lists_folder = folder / "lists", .out_folder = out.path()};
  std::vector<std::string> log;
};

TEST_F(Gen4Source, HasItsMarkerPlanCriesAndNames) {
  game.product_code = "CTR-P-K8NA";
  options.model_lines = {"387\tg4a\t1", "390\tg4b\t25"};
  const cmr::CmrData data = write();
  auto files = out.Files();
  EXPECT_EQ(files["gen4src.txt"], "nuvo_gen4 source: Vorling Lunette, gen4 values on\n");
  EXPECT_EQ(files["plan.tsv"], "387\tg4a\t1\n390\tg4b\t25\n");
  EXPECT_TRUE(files.contains("cries/387.hdr") && files.contains("cries/406.body"));
  // Cries 387 to 406 make 20, and species 387 to 493 make 107.
  EXPECT_THAT(log, ElementsAre("gen4 source: 20 cries of the dump", "gen4 source: 107 species, 467 moves"));
  EXPECT_EQ(data.species_name(493), "MON0493");
  EXPECT_EQ(data.move_name(1), "Move0001");
  EXPECT_EQ(data.messages.at(2949), "Item0959");
  EXPECT_EQ(data.messages.at(3112), "Ability123");
  EXPECT_EQ(data.machine_moves.front(), 1);
  EXPECT_EQ(data.machine_moves.at(99), 291);
}

TEST_F(Gen4Source, CarriesTheDumpsOwnValues) {
  options.gen4_values = false;
  // These are pairs of move and level. Move 500 is past the last move, 467, and is dropped; level
  // 0 becomes 1; the later pair for move 9 doesn't replace the first. 0x8000 ends the list, so
  // move 7 behind it isn't learnt. Sorted by level, {1, 8} and {5, 9} are left.
  game.levelup[387] = Writer().U16(9).U16(5).U16(500).U16(1).U16(8).U16(0).U16(9).U16(2).U32(0x8000).U32(7).Take();
  game.personal[387][0x28] = 0b10;
  const cmr::CmrData data = write(R"({"tm": [7, 9, 0, 400, 401], "tm7": ["Move0400", "Move0401"]})");
  EXPECT_THAT(data.personal(387).values, ElementsAre(111, 75, 39, 57, 111, 39, 10, 10, 232, 127, 3, 0, 0, 2, 1, 0, 127,
                                                     20, 70, 3, 1, 2, 156, 88, 2, 2, 3, 397));
  // Machines count from 0 here. Bit 1 of byte 0x28 stands for the second name of "tm7", Move0401,
  // which is machine 4 of "tm". Machine 1 has no name in "tm7", but its move 9 is in the level-up
  // list.
  EXPECT_THAT(data.personal(387).machines, ElementsAre(1, 4));
  EXPECT_EQ(data.personal(299).values[cmr::PersonalRow::kExperience], 255);
  EXPECT_EQ(data.personal(17).values[cmr::PersonalRow::kTypes], 0);
  EXPECT_THAT(data.learnset(387), ElementsAre(LevelMove{1, 8}, LevelMove{5, 9}));
  EXPECT_THAT(data.learnset(494), ElementsAre());
  EXPECT_THAT(data.move(45), FieldsAre("Move0045", 45, cmr::CmrMove::kSpecial, 30, 10, 0, 20, 0, 0, 0b1100));
  EXPECT_THAT(data.move(10), FieldsAre("Move0010", 10, cmr::CmrMove::kPhysical, 120, 11, 90, 20, 100, 1, 0b101));
  EXPECT_EQ(data.move(3).chance, 0) << "that of a trapping move isn't one";
  EXPECT_EQ(data.move(60).chance, 30);
}

TEST_F(Gen4Source, TakesTheListedValuesFirst) {
  cmr::Json many = cmr::Json::array();
  // The moves are listed from 25 down to 1, each at half its number. Sorting by level keeps the
  // listed order within a level, so moves 1 to 5 come first; they are the ones cut to get from 25
  // to 20, and {3, 7} leads.
  for (int move = 25; move >= 1; --move) many.items.push_back(jints({move / 2, move}));
  const cmr::CmrData data = write(R"({"levelup": {"387": )" + many.dump(-1, true) + "}}");
  const cmr::PersonalRow listed = data.personal(387);
  EXPECT_THAT((std::array{listed.values[0], listed.values[1], listed.values[9], listed.values[24]}),
              ElementsAre(55, 75, 255, 1));
  EXPECT_THAT(listed.machines, ElementsAre(1, 51));
  EXPECT_THAT(data.personal(388).machines, ElementsAre());
  ASSERT_EQ(data.learnset(387).size(), 20);
  EXPECT_EQ(data.learnset(387).front(), (LevelMove{3, 7}));
  EXPECT_EQ(data.learnset(1).front(), (LevelMove{1, 14}));
  EXPECT_EQ(data.move(360).power, 60);
  EXPECT_EQ(data.move(360).flags, 0b1011);
  EXPECT_EQ(data.move(362).flags & 0x20, 0x20);
  EXPECT_EQ(data.move(411).effect, 62);
  EXPECT_EQ(data.move(412).effect, 1412);
}

TEST_F(Gen4Source, KeepsTheEvolutionsThatTheBattleGameCanExpress) {
  Writer entries;
  for (const auto& [method, argument, species, form] :
       std::initializer_list<std::array<std::uint16_t, 4>>{{7, 1, 2, 0},
                                                           {28, 1, 2, 0},
                                                           {4, 1, 494, 0},
                                                           {4, 1, 2, 1},
                                                           {4, 1, 2, 255},
                                                           {8, 80, 3, 0},
                                                           {12, 0, 4, 0},
                                                           {12, 5, 5, 0}}) {
    // The last field packs two values: the form in the low byte and level 30 in the high one.
    entries.U16(method).U16(argument).U16(species).U16(form | 30 << 8);
  }
  game.evolutions[1] = entries.Take();
  for (int i = 0; i < 8; ++i) entries.U64(0x3'0000'0001);
  game.evolutions[2] = entries.Take();
  const cmr::CmrData data = write();
  // Just one of the four entries into species 2 is left, and none into 494, which is past the last
  // species. Method 4 takes its level from the high byte, not from the argument. Methods 8 and 12
  // become 7 and 11, and an argument of 0 gives way to the level: {12, 0, 4} becomes {11, 30, 4}.
  EXPECT_THAT(data.evolutions(1), ElementsAre(CmrEvo{4, 30, 2}, CmrEvo{7, 80, 3}, CmrEvo{11, 30, 4}, CmrEvo{11, 5, 5}));
  EXPECT_EQ(data.evolutions(2).size(), 7);
  EXPECT_THAT(data.evolutions(3), ElementsAre());
}

TEST_F(Gen4Source, FindsDonorsItselfWhenTheListsHaveNoRows) {
  // Moves 20 and 200 are now alike, and the lower one is expected as the donor. A change in byte 3
  // doesn't stop move 400 from matching, but one in byte 0x11 leaves move 401 without a donor, so
  // its effect is 1000 plus its number.
  game.moves[400] = game.moves[200] = game.moves[20];
  game.moves[400][3] = 250;
  game.moves[401][0x11] = 9;
  const cmr::CmrData data = write(R"({"tm": [], "tm7": [], "donor_of": {}})");
  EXPECT_EQ(data.move(400).effect, 20);
  EXPECT_EQ(data.move(401).effect, 1401);
  EXPECT_EQ(data.machine_moves, std::vector<int>(100));
}

TEST_F(Gen4Source, KeepsNoCryOfAnEarlierRun) {
  write();
  // Only the cry of species 387 is left.
  game.cries.resize(1);
  write();
  EXPECT_TRUE(out.Files().contains("cries/387.hdr"));
  EXPECT_FALSE(out.Files().contains("cries/388.hdr"));
}

TEST_F(Gen4Source, IsNoSourceAfterAFailure) {
  // A good run comes first, so that there is a marker for the failing ones to take away.
  write();
  const std::string too_many_machines = jints(std::vector<int>(129, 4)).dump(-1, true);
  for (const std::string& changes :
       {std::string(R"({"held_items": {"1": [5]}})"), std::string(R"({"species": {"1": {"luck": 1}}})"),
        std::string(R"({"tm": [-1]})"), R"({"tm": )" + too_many_machines + "}"}) {
    EXPECT_THROW(write(changes), std::out_of_range) << changes;
  }
  game.cries[19] = {'R', 'I', 'F', 'F'};
  EXPECT_EQ(failure_of([&] { write(); }),
            "cannot read cry 19 of this dump, which may be damaged (a cry archive is not a CWAR)");
  EXPECT_FALSE(out.Files().contains("gen4src.txt"));
  game.texts[2][118].clear();
  game.texts[2][40] = testkit::MakeTextFile({u"too", u"few"});
  // The damaged cry is still in the game, so this message also shows that the texts are looked for
  // before the cries are read.
  EXPECT_EQ(failure_of([&] { write(); }),
            "3DS dump: the English text for moves, items was not found; it may be damaged");
}

} // namespace
} // namespace n3ds
