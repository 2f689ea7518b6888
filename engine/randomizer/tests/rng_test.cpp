/*
 * Pins exact random numbers, picks and scaled levels, so a change that would give players of a
 * shared seed other results fails here. The last test covers the data file's text.
 */
#include "engine/randomizer/rng.h"

#include "engine/randomizer/mod_output.h"

#include <gmock/gmock.h>

namespace engine::randomizer {
namespace {

using testing::ElementsAre;

TEST(Rng, KeepsItsKnownNumbers) {
  Rng rng(0);
  EXPECT_EQ(rng.Below(0) + rng.Below(1), 0U); // these draw nothing
  EXPECT_EQ(rng.Next(), 0x99EC5F36CB75F2B4);
  // Takes the second number of the stream even at 0 percent, so the next line sees the third.
  EXPECT_FALSE(rng.Chance(0)); // this does
  EXPECT_EQ(rng.Next(), 0x1A5F849D4933E6E0U);
  EXPECT_EQ(Rng::Stream(0, "abc").Next(), 0x9842B8725DA60BF8);
}

TEST(Rng, PicksTheNearestSpeciesThatIsLeft) {
  // Index 0 is no species of the pool. Species 2 has strength 135 and first fits target 100 at
  // width 40, which is 60 to 140. With both marked only 50000 is left, beyond even the widest
  // window's 1110, so the marked species 1 is taken.
  const std::vector<std::uint32_t> pool = {1, 2, 3}, strength = {0, 100, 135, 50000};
  const std::vector<bool> first = {false, true}, both = {false, true, true};
  Rng rng(1);
  EXPECT_THAT(
      (std::array{PickSimilar(rng, pool, strength, 100, 10, nullptr), PickSimilar(rng, pool, strength, 100, 10, &first),
                  PickSimilar(rng, pool, strength, 100, 10, &both)}),
      ElementsAre(1, 2, 1));
  // Each pick had a single candidate, so nothing was drawn.
  EXPECT_EQ(rng.Next(), Rng(1).Next());
}

TEST(Rng, ScalesLevels) {
  // In turn: plain rounding, the raise by at least one, the cap, level 0, and a level already
  // above the cap.
  EXPECT_THAT((std::array{ScaleLevel(10, 10, 100), ScaleLevel(3, 10, 100), ScaleLevel(99, 50, 100),
                          ScaleLevel(0, 50, 100), ScaleLevel(120, 50, 100)}),
              ElementsAre(11, 4, 100, 0, 120));
  EXPECT_THAT((std::array{LevelForStrength(40, 300, 600, 100), LevelForStrength(40, 600, 300, 100),
                          LevelForStrength(40, 300, 320, 100), LevelForStrength(90, 600, 300, 100)}),
              ElementsAre(30, 50, 38, 100));
}

TEST(ModOutput, WritesADataFile) {
  ModOutput output;
  output.Set("spots", 12, "id", 1);
  output.Set("spots", 12, "id", 57);
  output.Set("spots", 3, "min", 25);
  output.Set("spots", 3, "max", 30);
  // Erasing its only value must remove the whole table from the output.
  output.Set("gone", 1, "id", 1);
  output.Erase("gone", 1, "id");
  EXPECT_EQ(output.Count(), 3U);
  EXPECT_EQ(output.ToJson("a\\", {{7, "\"x\""}}), R"({
  "_note": "a\\",
  "spots": {
    "#3": { "max": 30, "min": 25 },
    "#12": { "id": 57 }
  },
  "text": {
    "#7": "\"x\""
  }
}
)");
}

} // namespace
} // namespace engine::randomizer
