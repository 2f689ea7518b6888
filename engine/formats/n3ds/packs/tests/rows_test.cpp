/*
 * Checks species rows and abilities against a made-up game whose records are changed byte by byte
 * before OpenGame writes it out and opens it. The values therefore pass through the real reader,
 * and the results are mostly compared as JSON text, which also fixes the order of the keys.
 * Changes to the WholeGame must come before the OpenGame is made from it.
 */
#include "engine/formats/n3ds/packs/abilities.h"
#include "engine/formats/n3ds/packs/species_row.h"
#include "engine/formats/n3ds/packs/tests/inputs.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using cmr::Json;
using namespace testing;

// Offsets in a personal record.
constexpr std::size_t kType1 = 6, kType2 = 7, kAbility1 = 0x18, kAbility2 = 0x19, kHidden = 0x1A, kHeight = 0x24;

// Packs the values as little-endian 16-bit numbers; the cast keeps only the low 16 bits of a
// larger one.
base::Bytes halves(const std::vector<int>& values) {
  base::LittleEndianWriter out;
  for (const int value : values) out.U16(static_cast<std::uint16_t>(value));
  return out.Take();
}

base::Bytes evolutions(const std::vector<EvoRec>& records) {
  std::vector<int> values;
  // Each record takes four halves, or eight bytes. The level sits in the high byte of the last
  // one, so 33 is stored as 0x2100, and the low byte stays 0.
  for (const EvoRec& r : records) values.insert(values.end(), {r.method, r.param, r.species, r.level << 8});
  return halves(values);
}

// Fills up with zeros to `size`, or cuts a longer list, and gives the JSON text that a row holds
// for it.
std::string padded(std::vector<int> numbers, std::size_t size) {
  numbers.resize(size);
  return line_of(jints(numbers));
}

TEST(SpeciesRow, TakesEveryFieldFromTheRecord) {
  testkit::WholeGame game;
  // The record is 808 while the national number is 600, which shows that the values come from
  // `src` and only the numbering from `nat`. The bytes 0x54 and 1 make a base_exp of 340, which
  // the row limits to 255.
  game.personal[808] = {1, 2, 3, 4, 5,  6,  9,    8, 45, 0, 0b00'11'10'01, 0b10'01, 0, 0,
                        0, 0, 0, 0, 31, 20, 70,   3, 0,  0, 130,           7,       9, 0,
                        0, 0, 0, 0, 1,  0,  0x54, 1, 15, 0, 0x10,          2};
  // Pairs of move and level. 355 becomes 375 and keeps its first level, 30; 2 is raised from level
  // 0 to 1; 728 becomes 748; 729 has no counterpart and goes to `pending`; move 0 vanishes. At
  // level 7 the lower number, 101, comes first.
  game.levelup[808] = halves({355, 30, 2, 0, 728, 7, 355, 1, 729, 0, 0, 5, 101, 7});
  game.evolutions[808] = evolutions({{.method = 4, .species = 601, .level = 33}});
  OpenGame open(game);

  std::vector<PendingMove> pending;
  const RowBridge made = build_row({open.dump, plain_zorv_tables(), {}}, 600, 25, 808, 631, &pending);
  EXPECT_EQ(line_of(made.row),
            R"({"copy": 25, "growDataId": 3, "get": 45, "sexRatio": 31, "giveExp": 255, "initFriend": 70, )"
            R"("height": 2, "weight": 528, "numVorling": 600, "numZukan": 600, "zokuseiDataId": [10, 8], )"
            R"("tokuseiDataId": [130, 7], "wazaMcn": )" +
                padded({0, 1}, 58) + R"(, "teachWaza": )" + padded({1}, 12) +
                R"(, "itemDataId": [0, 0], "basisStatus": [1, 2, 3, 5, 6, 4, 1, 2, 3, 1, 2, 0], )"
                R"("sinka.kind": [4, 0, 0, 0, 0], "sinka.buff": [33, 0, 0, 0, 0], )"
                R"("sinka.vorlingDataId": ["Mon0601", 0, 0, 0, 0], "waza.level": )" +
                padded({1, 7, 7, 30}, 20) + R"(, "waza.dataId": )" + padded({2, 101, 748, 375}, 20) +
                R"(, "pkxDataId": 631})");
  // The summary keeps type 9 where the row has 10, and its moves have no padding.
  EXPECT_EQ(line_of(made.summary), R"({"types": [9, 8], "abilities": [130, 7, 9], "mapped": [130, 7], "bst": 21, )"
                                   R"("moves": [[1, 2], [7, 101], [7, 748], [30, 375]]})");
  EXPECT_THAT(made.notes, IsEmpty());
  EXPECT_THAT(pending, ElementsAre(FieldsAre(600, 1, 729)));
  // The same creature through the other function, whose arguments are ordered nat, src, pkx, copy.
  EXPECT_EQ(line_of(build_row_bridge(open.dump, plain_zorv_tables(), {}, 600, 808, 631, 25).row), line_of(made.row));
}

TEST(SpeciesRow, FoldsWhatTheGameLacks) {
  const struct {
    std::uint8_t type1, type2, height;
    const char *types, *rounded_height;
    std::size_t notes;
  } cases[] = {{17, 17, 4, "[0, 0]", "1", 1}, {17, 9, 25, "[10, 10]", "2", 1}, {16, 17, 35, "[17, 17]", "4", 0}};
  testkit::WholeGame game;
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    game.personal[i][kType1] = cases[i].type1;
    game.personal[i][kType2] = cases[i].type2;
    game.personal[i][kHeight] = cases[i].height;
    // An all-zero evolution record yields no evolution and so no note, which leaves just the notes
    // on types to count.
    game.evolutions[i] = base::Bytes(8);
  }
  // Six evolutions for five slots: the last, by level, must disappear. The fourth has no level and
  // gets 20, while the fifth keeps its 7.
  game.evolutions[10] = evolutions({{2, 9, 1}, {5, 9, 1}, {10, 9, 1}, {12, 9, 1}, {13, 9, 1, 0, 7}, {4, 9, 1}});
  // Neither method has a kind here. The first record has no level, the second has 30, and the
  // first also makes 12 an evolved species for the check below.
  game.evolutions[11] = evolutions({{6, 80, 12}, {30, 0, 13, 0, 30}});
  std::vector<int> falling;
  // The levels fall from 49 to 25 as the move numbers rise, so sorting reverses the list and the
  // cut to 20 loses moves 1 to 5.
  for (int move = 1; move <= 25; ++move) falling.insert(falling.end(), {move, 50 - move});
  game.levelup[11] = halves(falling);
  OpenGame open(game);
  const ZorvTablesCache zorv = plain_zorv_tables();
  const std::set<int> evolved = evolved_species(open.dump);
  const auto row = [&](int nat, int src) { return build_row_bridge(open.dump, zorv, evolved, nat, src, 0, 0); };

  for (int i = 0; i < std::ssize(cases); ++i) {
    EXPECT_EQ(line_of(row(i, i).row, "zokuseiDataId"), cases[i].types);
    EXPECT_EQ(line_of(row(i, i).row, "height"), cases[i].rounded_height);
    EXPECT_THAT(row(i, i).notes, AllOf(SizeIs(cases[i].notes), Each(StartsWith("Fairy type: "))));
  }
  EXPECT_EQ(line_of(row(10, 10).row, "sinka.kind"), "[1, 5, 9, 11, 12]");
  EXPECT_EQ(line_of(row(10, 10).row, "sinka.buff"), "[0, 0, 9, 20, 7]");
  EXPECT_THAT(row(4, 11).notes, ElementsAre("evolution to Mon0012: NUVO method 6 (80) has no ZORV kind -> level 22",
                                            EndsWith("method 30 (0) has no ZORV kind -> level 30")));
  // The same record 11 under number 12, which is in `evolved`: the missing level becomes 40
  // instead of 22, and the level 30 stays.
  const Json of_an_evolved_one = row(12, 11).row;
  EXPECT_EQ(line_of(of_an_evolved_one, "sinka.buff"), "[40, 30, 0, 0, 0]");
  EXPECT_THAT(line_of(of_an_evolved_one, "waza.dataId"), AllOf(StartsWith("[25, 24, "), EndsWith(", 7, 6]")));
  // The machines teach moves from 1 upwards. The first five flags are 0 because those moves were
  // cut, and the sixth belongs to move 6.
  EXPECT_THAT(line_of(of_an_evolved_one, "wazaMcn"), StartsWith("[0, 0, 0, 0, 0, 1, "));
}

TEST(Abilities, GetDefinitionsReportsAndTexts) {
  OpenGame open;
  Json definitions, report;
  build_all_abilities(open.dump, open.tables, definitions, report);
  EXPECT_EQ(line_of(definitions), R"({"boast": {"id": 124, "text": "Boasts."}})");
  // One entry for each ability from 124 to 232; the first three are enough to compare in full.
  ASSERT_THAT(report.items, SizeIs(109));
  report.items.resize(3);
  EXPECT_EQ(line_of(report),
            R"([{"id": 124, "name": "Ability124", "status": "full", "note": "done"}, )"
            R"({"id": 125, "name": "Ability125", "status": "none", "note": "needs terrain"}, )"
            R"({"id": 126, "name": "Ability126", "status": "none", "note": "not built", "form_trigger": "half hp"}])");

  // The lines follow the order of the list, not of the numbers. An ability absent from the last
  // argument is marked as having no effect in its texts.
  EXPECT_THAT(split_lines(ability_lines(open.dump, open.tables, {125, 124}, {124})),
              ElementsAre("format 1",
                          AllOf(StartsWith("125\tABILITY125\tAbility text{00}125.{00}(no effect) en\tABILITY125F\t"),
                                EndsWith("\tカAbility125\tカAbility text{00}125.{00}(no effect) ja")),
                          AllOf(StartsWith("124\t"), Not(HasSubstr("no effect")))));

  // An entry in the table that is one item short must throw instead of giving a partial
  // definition.
  open.tables.member("abilities").member("table").member("124").items.pop_back();
  EXPECT_THROW(build_all_abilities(open.dump, open.tables, definitions, report), std::out_of_range);
}

TEST(Abilities, AHiddenOneIsListedWhenItIsAThirdOne) {
  testkit::WholeGame game;
  // Numbers 1 to 4 must all be left out: no hidden ability, one equal to the first, one equal to
  // the second, and 233, which is just past the last ability. 232 is still accepted.
  game.personal[1][kHidden] = 0;
  game.personal[2][kHidden] = game.personal[2][kAbility1];
  game.personal[3][kHidden] = game.personal[3][kAbility2] = 77;
  game.personal[4][kHidden] = 233;
  game.personal[5][kHidden] = 232;
  // 718 is listed with 211 although its record has no hidden ability.
  game.personal[718][kHidden] = 0;
  OpenGame open(game);
  EXPECT_THAT(build_hidden(open.dump, 5), ElementsAre(Pair(5, 232)));
  const auto all = build_hidden(open.dump, 807);
  EXPECT_THAT(all, Contains(Pair(718, 211)));
  EXPECT_TRUE(std::ranges::is_sorted(all));
}

} // namespace
} // namespace n3ds
