/*
 * Tests the legality check on one well-formed creature and on copies with a single change each.
 * Trained's stats fit the test rules exactly, so raising a value by one is enough to show a limit.
 * The rules come from the testkit, and the last case alters its own copy of them.
 */
#include "games/zorv/legality/legality.h"

#include "testkit/trades.h"

#include <gmock/gmock.h>

namespace zorv::legality {
namespace {

// Its species has the base stats 57, 68, 79, 50, 61 and 72, and its nature raises the attack.
save::Vorling Trained() {
  // The individual value 200 and the effort 9999 are too high on purpose. HP of 164 fits 31 and 63
  // in their place: 2 * 57 + 31 + 63 = 208, half of it at level 50 is 104, and 60 more make 164.
  return {.species = 2,
          .hp = 130,
          .level = 50,
          .personality = 25,
          .moves = {{{0}, {1}}},
          .stats = {164, 130, 99, 55, 66, 77},
          .effort = {9999, 248},
          .individual = {200, 31, 31}};
}

TEST(Legality, ComputesStatsFromNoMoreThanTheHighestValues) {
  Stats stats;
  ASSERT_TRUE(ExpectedStats(testkit::TradeRules(), Trained(), stats));
  EXPECT_EQ(stats, Trained().stats);
}

TEST(Legality, NamesWhatIsWrong) {
  const std::pair<void (*)(save::Vorling&), const char*> cases[] = {
      {[](save::Vorling&) {}, ""},
      {[](save::Vorling& v) { v.species = 415, v.item = 999, v.moves[3].id = 375; },
       "This game doesn't know its species #415, item #999, move #375."},
      {[](save::Vorling& v) { v.species = 300; }, "This game has no species #300."},
      {[](save::Vorling& v) { v.moves = {}; }, "It knows no move."},
      {[](save::Vorling& v) { v.level = 101; }, "Its level, 101, isn't 1 to 100."},
      {[](save::Vorling& v) { v.nickname = v.first_trainer = u"ELEVENUNITS"; },
       "Its nickname is too long.|Its first trainer's name is too long."},
      {[](save::Vorling& v) { v.hp = 165; }, "It has more HP than its maximum."},
      {[](save::Vorling& v) { ++v.stats[5]; }, "Its stats are higher than they can be."},
  };
  for (const auto& [change, text] : cases) {
    // Starts afresh for each case, so no change carries over to the next.
    save::Vorling vorling = Trained();
    change(vorling);
    EXPECT_EQ(Check(vorling, testkit::TradeRules()).Text("|"), text);
  }
  Rules without_natures = testkit::TradeRules();
  // Personality 25 picks nature 0 here, and one zero among its rates is enough to make the nature
  // unknown.
  without_natures.natures[0][2].over = 0;
  EXPECT_EQ(Check(Trained(), without_natures).Text("|"), "This game doesn't know its nature.");
}

} // namespace
} // namespace zorv::legality
