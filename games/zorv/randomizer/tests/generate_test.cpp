/*
 * Runs the randomizer against a made-up disc and checks its results, its refusals and the mod it
 * writes. Most tests set switches through the fixture, let Generate fill result_ and look up
 * changes or spoiler lines there. Others go straight to one step, such as Verify, FitLines or
 * LoadSpeciesFile, with input that a normal run wouldn't give it. The longest way round loads the
 * generated file as a mod and reads the patched game back.
 */
#include "base/environment.h"
#include "engine/mods/load.h"
#include "games/zorv/data/catalog.h"
#include "games/zorv/randomizer/passes/run.h"
#include "games/zorv/randomizer/tests/game.h"
#include "testkit/game_rules.h"

namespace zorv::randomizer {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;
using Generating = Game;

// ZORV_TEST_CODES asks for more codes.
TEST_F(Generating, RandomCodesPassTheCheckOrLackAPack) {
  // A disc may also have two rows for one Shadow, twins that stay, and key items under other numbers.
  game_.Set(kShadowTable, 2, "deckVorlingID", testkit::kFirstShadowBattleRow);
  game_.Set(kShadowList, 2, "vorlingID", 11);
  game_.Set(kTeamTable, testkit::kFirstShadowBattleRow + 4, "vorlingID", 249);
  game_.Set(kShadowList, 5, "vorlingID", 249);
  game_.Set("item_data_index", 9, "value", 148);
  game_.Set("item_data_index", 11, "value", 149);

  // Text that is no number counts as 0, so at least 60 codes are tried.
  const int codes = std::max(60, std::atoi(base::Environment("ZORV_TEST_CODES").c_str()));
  // The second base has what HasSecond asks for, two starters and a second species; its three
  // unnamed moves are 0.
  const StarterBase one, two = {.starters = 2, .secondSpecies = 196, .secondLevel = 25, .secondMoves = {1}};
  // The fixed seed gives the same codes in each run, so a failure can be repeated.
  Rng rng(1);
  for (int i = 0; i < codes; ++i) {
    // The first third runs without packs: with 60 codes, those from 0 to 19.
    if (i == codes / 3) LoadPacks();
    engine::randomizer::Settings settings = {.seed = rng.Next()};
    // Pushes one value per switch in the schema's order, each within that switch's choices.
    for (const auto& each : GetSchema().switches) settings.values.push_back(rng.Below(each.choices.size()));
    const std::string refusal = Refusal(settings, std::array<const StarterBase*, 3>{nullptr, &one, &two}[rng.Below(3)]);
    // Must come after Refusal, which fills result_.code. Without packs, a code that asks for their
    // species has to be refused with the expected reason; any other code must succeed.
    const bool lacks_pack = i < codes / 3 && CodeIncludesGen4(result_.code);
    EXPECT_TRUE(lacks_pack ? refusal.find("are not made") != std::string::npos : refusal.empty())
        << result_.code << ": " << refusal;
  }
}

TEST_F(Generating, EachPassKeepsToItself) {
  // With no switch on, nothing may be changed and nothing told.
  EXPECT_EQ(Randomize({}).Count() + result_.spoiler.size(), 0U);
  // A copy, because the later call to Randomize replaces result_.
  const Result alone = Randomize({{"shadow", 1}, {"shadow.keep_aerolith", 1}, {"legendaries", 1}});
  EXPECT_FALSE(alone.Find(kShadowList, testkit::kShadows, "vorlingID"));
  // A row without a recorded change counts as 248, which passes. A recorded one must be 240 or
  // more, since this setting keeps legendaries where the disc had them.
  EXPECT_GE(alone.Find(kShadowList, testkit::kShadows - 1, "vorlingID").value_or(248), 240U);
  Randomize(
      {{"shadow", 1}, {"shadow.keep_aerolith", 1}, {"legendaries", 1}, {"wild", 1}, {"trainers", 1}, {"shops", 1}});
  // The seed is the same in both runs, so passes that are added must not shift the draws of the
  // Shadow pass.
  EXPECT_EQ(result_.tables.at(kShadowList), alone.tables.at(kShadowList));
}

TEST_F(Generating, TellsWhatItDecided) {
  Randomize({{"wild", 1}, {"wild.scope", 1}, {"wild_levels", 1}, {"trainer_items", 2}, {"trainer_levels", 4}});
  EXPECT_EQ(result_.Find(kSpotTables[0], 1, "id"), result_.Find(kSpotTables[1], 0, "id")); // one species on the disc
  // Adding 10% to 12 gives 13.2, told as 13; 96 would become 105.6 and stops at 100.
  EXPECT_THAT(result_.spoiler, Contains(testing::EndsWith("): levels 12-96 -> 13-100")));
  // Choice 4 adds 50%, and 7.5 is told as 8.
  EXPECT_THAT(result_.spoiler, Contains("Trainer M1_rowan_00: Mr. Quill level 5 -> 8"));
  EXPECT_THAT(result_.spoiler, Contains("Trainer M1_rowan_00: Wildling 22 holds nothing (was Item 21)"));

  Randomize({{"starter", 1}, {"starter.choice", 2}, {"starter.moves", 1}});
  // The dots stand for the parentheses, which have a meaning of their own in a pattern. The moves
  // are those of StarterBase, because "starter.moves" at 1 keeps them.
  EXPECT_THAT(result_.spoiler,
              ElementsAre(testing::MatchesRegex(
                  "Starter: Wildling 133 -> Wildling 13[345] .level 10; moves Move 33, Move 39, Move 44, Move 28.")));
}

TEST_F(Generating, ShufflingKeepsEveryItem) {
  Randomize({{"items.ground", 2}, {"shops", 1}});
  const Tables tables(game_.catalog(), game_.Reader(), Packs::kNone);
  for (const auto& [table, field] : {std::pair{kBoxTable, "item"}, {kGoodsTable, "value"}}) {
    Numbers before, after;
    for (std::uint32_t row = 0; row < tables.Count(table); ++row) {
      before.push_back(tables.Get(table, row, field));
      // Current falls back to the disc's value where the result has no change, so unmoved items
      // are counted too.
      after.push_back(tables.Current(result_, table, row, field));
    }
    EXPECT_NE(before, after);
    // Comparing without regard to order catches an item that is lost or doubled, while the line
    // above makes sure that something moved.
    EXPECT_THAT(after, testing::UnorderedElementsAreArray(before));
  }
}

TEST_F(Generating, TheCheckFindsWhatNoPassMayDo) {
  // Each case is a table, a row, a key, a forbidden value and the start of the expected reason.
  const std::tuple<const char*, std::uint32_t, const char*, std::uint32_t, const char*> cases[] = {
      {kTeamTable, testkit::kFirstShadowBattleRow, "vorlingID", 251, "Shadow #1 got a species outside the pool"},
      {kTeamTable, testkit::kFirstShadowBattleRow, "vorlingID", 22, "two Shadows of the same species"},
      {kTeamTable, testkit::kFirstShadowBattleRow, "vorlingID", 1, "Shadow #1's species in the Shadow list differs"},
      {kTeamTable, testkit::kFirstShadowBattleRow, "level", 9, "story_vorling #181: level changed outside"},
      {kTeamTable, 1, "holdItem", 2, "a held item outside the pool"},
      {kMachineTable, 0, "wazaID", testkit::kNamelessMove, "TM01 got a move that can't be used"},
      {kMachineTable, 0, "wazaID", 200, "TM01's description is not its new move's"},
      {kMachineTable, 57, "wazaID", 200, "a machine that is no TM changed"},
      {kGoodsTable, 0, "value", 5, "shopGoods #0 is not a Mart's ordinary item"},
      {kTutorTable, 0, "id", 2, "a tutor move that a TM teaches"},
      {kSpotTables[2], 0, "id", 240, "a legendary in a Zibb Spot"},
      {kSpeciesTable, 1, "tokuseiDataId[1]", 59, "a banned ability"},
      {kBoxTable, 1, "item", 5, "a key item moved"},
  };
  const Tables tables(game_.catalog(), game_.Reader(), Packs::kNone);
  Species species;
  std::string error;
  ASSERT_TRUE(ReadSpecies(tables, species, error));
  for (const auto& [table, row, key, value, reason] : cases) {
    // Every case starts from an empty result, so its single change is the only thing that the
    // check can object to.
    Result wrong;
    wrong.Set(table, row, key, value);
    EXPECT_FALSE(Verify({tables, species, ReadStoryTeams(tables), {}, wrong}, error));
    EXPECT_THAT(error, StartsWith(std::string("generator check failed: ") + reason));
  }
}

TEST_F(Generating, RefusesADiscThatItCantUse) {
  std::string error;
  // This reader fails for every file, so the first table asked for is already missing.
  EXPECT_FALSE(Generate(
      game_.catalog(), [](auto&...) { return false; }, {}, result_, error));
  EXPECT_EQ(error, "table vorling_data not found on the disc");
  // Six of the items that could be held become important ones, which leaves 4.
  for (std::uint32_t i = 0; i < 6; ++i) game_.Set(kItemTable, testkit::kFirstHeldItem + i, "important", 1);
  EXPECT_EQ(Refusal(SettingsOf({{"trainer_items", 1}})), "too few held items found on the disc (4)");
  // The pool takes one row for each national number. Rows 100 to 250 now repeat number 1, so 99
  // species remain, one fewer than needed.
  for (std::uint32_t row = 100; row <= 250; ++row) game_.Set(kSpeciesTable, row, "numZukan", 1);
  EXPECT_EQ(Refusal({}), "too few species found on the disc (99)");
}

TEST_F(Generating, NaturalMovesAreTheLastFourLearned) {
  for (std::uint32_t i = 0; const std::uint32_t move : {1, 2, 3, 1, 4, 5})
    game_.Set(kSpeciesTable, 1, "waza.dataId", move, i++);
  const Tables tables(game_.catalog(), game_.Reader(), Packs::kNone);
  // At level 0 nothing is known yet. At 12 the first four entries are learned, but the repeated
  // move 1 counts once, which leaves the last place 0.
  EXPECT_THAT((std::array{NaturalMoves(tables, 1, 0), NaturalMoves(tables, 1, 12), NaturalMoves(tables, 1, 100)}),
              ElementsAre(Moves{}, Moves{2, 3, 1}, Moves{3, 1, 4, 5}));
}

// The cases show that spaces are merged, an existing {00} break is kept and words are shortened to
// fit. Text that still runs over stays on the third line, and a long word stays whole. The umlauts
// fill 19 characters but 37 bytes in UTF-8, so width can't go by bytes. Another control code, or
// text without words, gives an empty result.
TEST(FitLines, LaysADescriptionOutForAMachine) {
  const std::pair<const char*, const char*> cases[] = {
      {"The foe takes  what{00}more the third turns will not",
       "The foe takes what{00}more the third{00}turns will not"},
      {"Sharply raises the DEFENSE, then lowers the ATTACK and resistance.",
       "Sharply raises the{00}DEFENSE, then lowers{00}the ATK and resist."},
      {"aaaaaaaaaaaa bbbbbbbbbbbb cccccccccccc dddddddddddd",
       "aaaaaaaaaaaa{00}bbbbbbbbbbbb{00}cccccccccccc dddddddddddd"},
      {"äöüäöüäöü äöüäöüäöü", "äöüäöüäöü äöüäöüäöü"},
      {"A-word-that-is-longer-than-a-line", "A-word-that-is-longer-than-a-line"},
      {"Pause{02} here", ""},
      {" {00} ", ""},
  };
  for (const auto& [description, lines] : cases) EXPECT_EQ(FitLines(description), lines);
}

TEST_F(Generating, WithTheGamesFileEachMachineDescribesItsNewMove) {
  Randomize({{"tm_moves", 1}});
  // Without a changed description the rest of the test would prove little.
  ASSERT_FALSE(result_.textItems.empty());
  const testkit::Disc disc = testkit::GameDisc();
  engine::mods::LoadOptions options = {.mods_folder = folder_.path(), .list_file = folder_ / "mods.ini"};
  options.disc.game = "GQVE01";
  for (const testkit::DiscFile& file : disc.files) options.disc.files.push_back(file.path);
  // The lambdas hold references to disc, which therefore has to outlive the call to Load.
  options.disc.read = [&](const std::string& name, base::Bytes& out) {
    out = std::ranges::find(disc.files, name, &testkit::DiscFile::path)->content;
    return true;
  };
  options.disc.read_program = [&](base::Bytes& out) { return out = disc.main_dol, true; };
  options.build_catalog = data::BuildDataCatalog;
  options.generate = [&](auto&, auto&, std::vector<engine::mods::DataModFile>& files, std::string&) {
    // GameJson is used here because its data carries the new descriptions along with the changes.
    files.push_back({.mod = "randomizer", .name = "game.json", .text = result_.GameJson("test"), .generated = true});
    return true;
  };
  const engine::mods::LoadResult loaded = Load(options);
  ASSERT_FALSE(loaded.HasWarnings()) << loaded.Report();

  // The patches go into a copy, so that the tables below are read from the game as it would be
  // played.
  testkit::Disc changed = disc;
  changed.main_dol = loaded.program;
  for (const auto& made : loaded.replacements) {
    std::ranges::find(changed.files, made.name, &testkit::DiscFile::path)->content = made.bytes;
  }
  testkit::GameTables played(changed);
  const Tables tables(played.catalog(), played.Reader(), Packs::kNone);
  for (std::uint32_t machine = 0; machine < testkit::kMachines; ++machine) {
    const std::uint32_t move = tables.Get(kMachineTable, machine, "wazaID");
    // Machines on the made-up disc teach their row plus 2, so machine 0 teaches move 2 unless the
    // result changes it.
    EXPECT_EQ(move, result_.Find(kMachineTable, machine, "wazaID").value_or(machine + 2));
    // The space behind the number keeps move 2 from matching the text of move 20.
    EXPECT_THAT(tables.Text(tables.Get(kItemTable, testkit::kFirstMachineItem + machine, "doc")),
                HasSubstr("move " + std::to_string(move) + " "));
  }
}

TEST_F(Generating, AModTakesThePlaceOfAnEarlierOne) {
  std::string error;
  ASSERT_TRUE(WriteMod(Randomize({{"tm_moves", 1}}), SettingsOf({{"tm_moves", 1}}), folder_.path(), error));
  EXPECT_TRUE(folder_.Files().contains("game.json"));
  ASSERT_TRUE(WriteMod(Randomize({}), SettingsOf({}), folder_.path(), error));
  // The second run changes nothing and has no data file of its own; the first one's would
  // otherwise stay in effect.
  EXPECT_FALSE(folder_.Files().contains("game.json"));
  EXPECT_THAT(folder_.Files()["spoiler.txt"], testing::EndsWith("\n  Legendaries allowed: never\n\n"));
  // mod.json is a file from the runs above, so no folder can be made under that path.
  EXPECT_FALSE(WriteMod(result_, {}, folder_ / "mod.json", error));
  EXPECT_THAT(error, StartsWith("can't make the folder "));
}

TEST_F(Generating, ReadsAPackWholeOrNotAtAll) {
  std::string error;
  std::vector<Gen4Species> list;
  const std::filesystem::path file = WritePack(testkit::kGen4Species);
  // The literal is split after the escape because "fe" would be read as more hex digits. The byte
  // E4 is ä in Latin-1 and must come out as UTF-8, and both kinds of line end are accepted.
  folder_.Write("tables.txt", std::string_view("species 1 415 mr_x\r\nspecies 1 416 K\xE4"
                                               "fer\nspecies 1 417 #3\n"));
  ASSERT_TRUE(LoadSpeciesFile(file, list, 105, error));
  // The third name is only a number, so it is replaced by one made from the national number: 387
  // plus 2 is 389.
  EXPECT_THAT((std::array{list[0].name, list[1].name, list[2].name}), ElementsAre("MR X", "KäFER", "Gen4#389"));

  // The first case starts at the highest 32-bit slot, where the 1 that Tables::Count adds would
  // wrap round to 0. The last has 99 species where 100 are asked for.
  const std::pair<std::string, const char*> cases[] = {
      {testkit::PackSpecies{4294967295, 387, 1}.RandomizerTxt(), "is not as expected"},
      {testkit::kGen4Species.RandomizerTxt() + "sp 1 2 | 3\n", "is not as expected"},
      {testkit::PackSpecies{415, 387, 99}.RandomizerTxt(), "lists too few species"}};
  for (const auto& [text, reason] : cases) {
    EXPECT_FALSE(LoadSpeciesFile(folder_.Write("randomizer.txt", std::string_view(text)), list, 100, error));
    EXPECT_THAT(error, HasSubstr(reason));
    // The 105 species of the good file must still be there after each refusal.
    EXPECT_EQ(list.size(), 105U);
  }
}

} // namespace
} // namespace zorv::randomizer
