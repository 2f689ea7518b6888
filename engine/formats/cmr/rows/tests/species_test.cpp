#include "engine/formats/cmr/rows/tests/games.h"
#include "engine/formats/cmr/tests/failure.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::FieldsAre;

const SpeciesRec& rec_of(const SpeciesSet& set, int species) {
  return *std::ranges::find(set.rows, species, &SpeciesRec::species);
}

std::vector<int> bytes_at(const SpeciesRec& rec, int offset, int count) {
  return {rec.personal.begin() + offset, rec.personal.begin() + offset + count};
}

std::vector<int> words_at(const SpeciesRec& rec, unsigned offset, unsigned count) {
  std::vector<int> words;
  for (unsigned i = 0; i < count; ++i) words.push_back(base::BigEndian(rec.personal).U16(offset + 2 * i));
  return words;
}

struct Gen4Species : testing::Test, Games {
  std::string failure() {
    return failure_of([&] { species(); });
  }
};

TEST_F(Gen4Species, TakeTheTwoRowsOfTheDiscAndThenNewOnes) {
  const SpeciesSet set = species();
  ASSERT_EQ(set.rows.size(), 107U);
  for (int row = 413; const SpeciesRec& rec : set.rows) EXPECT_EQ(rec.row, row++);
  for (const auto& [national, row] : {std::pair(438, 413), {446, 414}, {387, 415}, {439, 466}, {493, 519}}) {
    EXPECT_EQ(rec_of(set, national).row, row);
  }
  EXPECT_EQ(base::BigEndian(set.flag_bytes).U16(142), 45);
}

TEST_F(Gen4Species, BorrowFromTheirOwnRowOrFromTheirTemplate) {
  for (const int row : {300, 413, 414}) {
    put_words(module, own_row(row) + 12, {row, 9, row + 1, row == 300 ? 252 : 0, 9, 9, 0, row + 2, 0, row + 3, 0, 9});
    put_words(module, own_row(row) + 46, {row + 4});
    put_words(module, own_row(row) + 290, {row + 5});
  }
  const SpeciesSet set = species({{387, {"a", 252}}, {446, {"b", 252}}, {388, {"c", 0}}, {389, {"d", 300}}});
  // The words are voice, cry, shout, two numbers, a gap; name, category, description, two flags and model in two words
  // each.
  const auto numbers = [&](int national) { return words_at(rec_of(set, national), 12, 18); };
  EXPECT_THAT(numbers(387), ElementsAre(300, 387, 301, 387, 387, 0, 0, 1391, 0, 303, 0, 0, 0, 2324, 0, 2431, 0, 419));
  EXPECT_THAT(numbers(438), ElementsAre(413, 438, 414, 438, 438, 0, 0, 415, 0, 0, 0, 0, 0, 2375, 0, 2482, 0, 417));
  EXPECT_THAT(numbers(446), ElementsAre(414, 446, 415, 446, 446, 0, 0, 416, 0, 303, 0, 0, 0, 2383, 0, 2490, 0, 477));
  EXPECT_THAT(numbers(493), ElementsAre(0, 493, 0, 493, 493, 0, 0, 1495, 0, 0, 0, 0, 0, 2430, 0, 2537, 0, 524));
  EXPECT_THAT(words_at(rec_of(set, 387), 290, 1), ElementsAre(305));
  EXPECT_THAT(words_at(rec_of(set, 446), 290, 1), ElementsAre(419));
  EXPECT_THAT(rec_of(set, 387), FieldsAre(387, 415, "MON0387", true, "a", 300, testing::SizeIs(292), 2324, 2431, ""));
  for (const int without_template : {388, 389}) {
    EXPECT_TRUE(rec_of(set, without_template).has_model);
    EXPECT_EQ(rec_of(set, without_template).copy_of, 0);
  }
  EXPECT_FALSE(rec_of(set, 390).has_model);
}

TEST_F(Gen4Species, HaveTheBattleGamesValuesInTheGamesOrder) {
  put_words(data.personal_table, personal(387) + 16, {7, 200, 11, 900});
  put_bytes(data.personal_table, personal(387) + 30,
            {1, 2, 3, 4, 5, 6, 12, 13, 45, 250, 0b01000011, 0b10010000, 31, 20, 70, 5, 0, 0, 123, 124});
  put_bytes(data.personal_table, personal(388) + 45, {6, 0, 0, 80, 80});
  const SpeciesSet set = species();
  const SpeciesRec& rec = rec_of(set, 387);
  EXPECT_THAT(bytes_at(rec, 0, 4), ElementsAre(5, 45, 31, 0));
  EXPECT_THAT(words_at(rec, 4, 4), ElementsAre(250, 70, 11, 900));
  EXPECT_THAT(bytes_at(rec, 48, 4), ElementsAre(12, 13, 123, 0));
  EXPECT_THAT(words_at(rec, 122, 2), ElementsAre(107, 0));
  EXPECT_THAT(words_at(rec, 142, 12), ElementsAre(1, 2, 3, 5, 6, 4, 1, 0, 0, 2, 1, 3));
  EXPECT_THAT(bytes_at(rec_of(set, 388), 0, 1), ElementsAre(0));
  EXPECT_THAT(bytes_at(rec_of(set, 388), 50, 2), ElementsAre(80, 0));
}

TEST_F(Gen4Species, LearnEachMoveOnceByLevelOrItsSubstitute) {
  tables.lists["move"].erase(8);
  put_words(data.learnset_table, learnset(387),
            {9, 9 << 8, 400, 5 << 8, 401, 1 << 8, 8, 1 << 8, 402, 5 << 8, 403, 2 << 8, 3, 5 << 8, 0, 0xD0});
  const auto learnt = [&] { return words_at(rec_of(species({}, {"Move0400"}), 387), 196, 10); };
  EXPECT_THAT(learnt(), ElementsAre(5 << 8, 420, 5 << 8, 3, 9 << 8, 9, 0, 0, 0, 0));

  content.moves.substitutes = {{"MOVE0401", "move-0009"}, {"MOVE0402", "Move0002"}};
  EXPECT_EQ(failure(), "no substitute rule for Gen 4 move 355 Move0355");
  for (int number = 355; number <= 467; ++number) content.moves.substitutes[base::Fmt("MOVE%04d", number)];
  EXPECT_THAT(learnt(), ElementsAre(5 << 8, 420, 5 << 8, 2, 5 << 8, 3, 9 << 8, 9, 0, 0));
  content.moves.substitutes["MOVE0402"] = "Move0008";
  EXPECT_EQ(failure(), "no ZORV move named Move0008");
}

TEST_F(Gen4Species, LearnMachinesAsInTheBattleGameAndTheRestByLevel) {
  tables.rows["tm_moves"][3]["wazaID"] = 3; // on no machine of the battle game
  put_words(data.personal_table, personal(387), {0, 0b00101});
  put_words(data.learnset_table, learnset(387), {4, 1 << 8, 3, 1 << 8, 0, 0xD0});
  SpeciesRec rec = rec_of(species(), 387);
  EXPECT_THAT(bytes_at(rec, 52, 5), ElementsAre(1, 0, 1, 1, 0));
  EXPECT_THAT(bytes_at(rec, 110 + 2, 6), ElementsAre(1, 1, 0, 0, 1, 0));

  tables.rows["tm_moves"].erase(57);
  EXPECT_EQ(failure(), "ZORV has no tm_moves entry 57");
  tables.rows.erase("tm_moves");
  for (const int row : {7, 414}) put_bytes(module, own_row(row) + 52 + 56, {0, 1});
  const SpeciesSet set = species({{387, {"a", 7}}});
  EXPECT_THAT(bytes_at(rec_of(set, 387), 52, 58), Each(0));
  EXPECT_THAT(bytes_at(rec_of(set, 446), 52 + 56, 2), ElementsAre(0, 1)) << "the disc's own row forgets none";
  EXPECT_TRUE(set.machines.empty());
}

TEST_F(Gen4Species, EvolveInTheNearestWayThatTheGameHas) {
  const struct {
    int source, method, param, kind, written;
  } cases[] = {{387, 3, 9, 1, 0},    {388, 4, 16, 4, 16},  {389, 5, 9, 5, 0},    {390, 6, 7, 6, 107},
               {391, 7, 200, 4, 40}, {392, 7, 200, 4, 20}, {393, 8, 20, 8, 20},  {394, 13, 20, 4, 20},
               {395, 15, 7, 15, 7},  {396, 16, 7, 4, 40},  {397, 22, 7, 12, 7},  {412, 23, 20, 11, 20},
               {398, 23, 21, 4, 21}, {399, 24, 7, 4, 40},  {400, 7, 900, 4, 40}, {401, 21, 7, 4, 40}};
  content.babies = {"MON0392"};
  for (const auto& row : cases) put_words(data.evolution_table, evolutions(row.source), {row.method, row.param, 446});
  put_words(data.evolution_table, evolutions(402), {4, 1, 1, 4, 2, 494, 4, 3, 3, 4, 4, 4, 4, 5, 5, 4, 6, 6, 4, 7, 7});
  const SpeciesSet set = species();
  for (const auto& row : cases) {
    EXPECT_THAT(words_at(rec_of(set, row.source), 166, 3), ElementsAre(row.kind << 8, row.written, 414)) << row.source;
  }
  EXPECT_THAT(words_at(rec_of(set, 402), 166 + 6, 3), ElementsAre(4 << 8, 3, 3));
  EXPECT_THAT(words_at(rec_of(set, 402), 166 + 24, 3), ElementsAre(4 << 8, 6, 6));
}

TEST_F(Gen4Species, OlderSpeciesGainEvolutionsAndMachines) {
  put_words(module, own_row(100) + 166, {4 << 8, 0, 0, 0, 0, 5});
  for (int slot = 0; slot < 5; ++slot) put_bytes(module, own_row(101) + 166 + 6 * slot, {4});
  put_words(data.personal_table, personal(2), {0, 0b1011, 0, 0});
  put_bytes(module, own_row(2) + 52, {0, 1});
  const SpeciesSet set = species();
  EXPECT_THAT(set.patches, ElementsAre(ExistingPatch{100, 100, 2, 7, 180, 390, "MON0390"},
                                       ExistingPatch{101, 101, -1, 0, 0, 391, "MON0391"}));
  EXPECT_THAT(set.machines, Contains(FieldsAre(2, ElementsAre(0, 3))));
}

TEST_F(Gen4Species, NeedTheWholeTableWhereItsStatsSay) {
  module.pop_back();
  EXPECT_EQ(failure(), "vorling_data is not where expected in common_rel: the ZORV disc image is damaged");
  module.push_back(0);
  put_words(module, own_row(1) + 142, {44});
  EXPECT_THROW(species(), DamagedSource) << "no other source is suspected";
  EXPECT_EQ(failure(), "vorling_data is not where expected in common_rel: the ZORV disc image is damaged");
  put_words(module, 7000, {35, 55, 30, 50, 40, 90});
  EXPECT_EQ(failure(), "common.fsys: the ZORV disc image is damaged (species table not found in common_rel)");
  module.clear();
  EXPECT_EQ(failure(), "common.fsys: the ZORV disc image is damaged (species table not found in common_rel)");
}

} // namespace
} // namespace cmr
