/*
 * Checks the plan text by itself, then the generator on the game fixture. The plan test needs no
 * game. The others call GenerateMoreShadows with the fixture's catalog and reader, gather rows in
 * a ModOutput, and compare them with the tables already in force, both with and without an earlier
 * randomizer result beneath them.
 */
#include "games/zorv/randomizer/more_shadows.h"

#include "games/zorv/randomizer/tables.h"
#include "games/zorv/randomizer/tests/game.h"
#include "testkit/game_rules.h"

namespace zorv::randomizer {
namespace {

using MoreShadows = Game;

TEST(MoreShadowsPlan, ReadsBackWhatItWrites) {
  MoreShadowsPlan plan;
  ASSERT_TRUE(ParseMoreShadows(MoreShadowsText(2, UINT64_MAX), plan));
  EXPECT_EQ(std::pair(plan.amount, plan.seed), std::pair(2, UINT64_MAX));
  // The last text is UINT64_MAX + 1, so it must be refused and not wrap round to seed 0.
  for (const char* text : {"", ":1", "few", "few:", "Few:1", "few:1:2", "few:-1", "all:18446744073709551616"}) {
    EXPECT_FALSE(ParseMoreShadows(text, plan)) << text;
    // The first parse left UINT64_MAX here, so a failed parse has to clear the plan.
    EXPECT_EQ(plan.seed, 0U);
  }
}

TEST_F(MoreShadows, NoneHasTheSpeciesOfAnother) {
  Randomize({{"shadow", 1}, {"trainers", 1}});
  const Tables tables(game_.catalog(), game_.Reader(), Packs::kNone);
  // Null stands for the tables as the game has them; the other run builds on the result of
  // Randomize.
  for (const Result* const randomized : std::array<const Result*, 2>{nullptr, &result_}) {
    for (const auto& [amount, made] : {std::pair{1, 15U}, {2, 20U}, {3, 20U}}) {
      engine::randomizer::ModOutput out;
      std::string error;
      ASSERT_TRUE(GenerateMoreShadows(game_.catalog(), game_.Reader(), {amount, 1}, randomized, false, out, error))
          << error;
      EXPECT_THAT(out.spoiler.front(),
                  testing::EndsWith(":1: " + std::to_string(made) + " of 39 eligible trainers got one"));

      std::set<std::uint32_t> species;
      for (std::uint32_t row = 1; row <= testkit::kShadows + made; ++row) {
        const std::uint32_t old = tables.Current(randomized ? *randomized : Result{}, kShadowList, row, "vorlingID");
        // A row that the output doesn't write keeps its current species, so old and new rows go
        // into one set. Its size reaches the row count only when no two rows share a species.
        species.insert(out.Find(kShadowList, row, "vorlingID").value_or(old));
      }
      EXPECT_EQ(species.size(), testkit::kShadows + made);
      for (const auto& [trainer, fields] : out.tables.at(kTrainerTable)) {
        const std::uint32_t row = fields.at("vorlingDataID[2]"); // the last of equal levels
        EXPECT_EQ(fields.at("darkVorlingFlags"), 4U);
        // Trainer, shadow and team records must point at each other: for trainer 5 the shadow row
        // names team row 15, and that team row has the species of the shadow list.
        EXPECT_EQ(out.Find(kShadowTable, row, "deckVorlingID"), 3 * trainer);
        EXPECT_EQ(out.Find(kTeamTable, 3 * trainer, "vorlingID"), out.Find(kShadowList, row, "vorlingID"));
      }
    }
  }
}

TEST_F(MoreShadows, NeedsThePackThatItIsToldOf) {
  engine::randomizer::ModOutput out;
  std::string error;
  EXPECT_FALSE(GenerateMoreShadows(game_.catalog(), game_.Reader(), {1, 1}, nullptr, true, out, error));
  EXPECT_THAT(error, testing::EndsWith("the Gen 4 files are not made"));
  LoadPacks();
  ASSERT_TRUE(GenerateMoreShadows(game_.catalog(), game_.Reader(), {3, 1}, nullptr, true, out, error, true));
  EXPECT_THAT(out.spoiler, testing::Contains(testing::HasSubstr(" MON 0")));
}

} // namespace
} // namespace zorv::randomizer
