/*
 * Checks the table of body plans, the measuring and scoring of models, a whole run and the choice
 * between the two compensation rules. The models are built in memory by the testkit and go through
 * the same public functions that a converter calls. Where a score is expected, the number follows
 * from the weights in `gen4_score`, so changing a weight means working these out anew.
 */
#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/cmr/standins/body_plans.h"
#include "engine/formats/cmr/standins/gen4_run.h"
#include "engine/formats/cmr/standins/likeness.h"
#include "testkit/models/models.h"

#include <gmock/gmock.h>

#include <cmath>

namespace cmr {
namespace {

using namespace testing;
using testkit::BattleModel;
using testkit::ModelDamage;

TEST(BodyPlans, EveryGen4CreatureButOneHasCandidatesInTheirOrder) {
  std::map<std::size_t, int> creatures_by_candidates;
  // The range reaches past both ends of Gen 4, which is 387 to 493. The 13 numbers outside it and
  // 438 make up the 14 without candidates, and all the counts add up to the 120 numbers tried.
  for (int number = 380; number < 500; ++number) ++creatures_by_candidates[standin_candidates(number).size()];
  EXPECT_THAT(creatures_by_candidates, ElementsAre(Pair(0, 14), Pair(8, 1), Pair(17, 2), Pair(23, 17),
                                                   Pair(30, 24 + 12 + 5), Pair(40, 8), Pair(41, 37)));
  EXPECT_TRUE(standin_candidates(438).empty());
  const std::span<const int> flyers = standin_candidates(397);
  // `ElementsAre` compares the order too, so moving a candidate within the end of this list fails
  // the test.
  EXPECT_THAT(std::vector(flyers.end() - 5, flyers.end()), ElementsAre(227, 249, 250, 373, 330));
}

TEST(Likeness, TokensHaveNoSideAndNoNumber) {
  // "ear_l1" keeps its "_l" because sides are cut before digits, when the name still ends in "1".
  // "leg" shows that a first "l" is taken for a side.
  for (const auto& [name, token] : std::map<std::string, std::string>{{"R_Hand01", "hand"},
                                                                      {"arm_left", "arm"},
                                                                      {"LeftLeg2_r", "leg"},
                                                                      {"leg", "eg"},
                                                                      {"ear_l1", "ear_l"},
                                                                      {"", ""}}) {
    EXPECT_EQ(gen4_tokens(name), token);
  }
}

TEST(Likeness, MeasuresAndScores) {
  const Gen4Features usual = gen4_features(BattleModel{}.Make());
  EXPECT_THAT(usual,
              FieldsAre(true, ElementsAre("ef_head"), IsSupersetOf({"head", "hips"}),
                        ElementsAre("wait", "damage", "tackle", "kime", "down"), Gt(0), DoubleNear(2.4, 0.2), _));
  // Exact equality holds because each logarithm differs from itself by 0 and each share of names
  // is exactly 1.
  EXPECT_EQ(gen4_score(usual, usual), 7);
  // Doubling leaves the proportions alone, so only the size term counts: about 5.96.
  EXPECT_NEAR(gen4_score(usual, gen4_features(BattleModel{.size = 2}.Make())), 7 - 1.5 * std::log(2), 1e-5);

  // Absent extents are raised to the same floor on both sides and cancel out. The double "wait"
  // counts once, so the actions share 1 of 2: 2 * 0.5 + 2 + 3 = 6, less 1.5 because only one of
  // them is airborne.
  EXPECT_EQ(gen4_score({.actions = {"wait", "wait", "kuchu_wait"}}, {.actions = {"wait"}}), 4.5);
  // Nothing shared among the effect joints loses their whole weight of 3.
  EXPECT_EQ(gen4_score({.effect_joints = {"a"}}, {.effect_joints = {"b"}}), 4);
  // The shares are 1/2, 1/4, 1/4 against 1/4, 1/2, 1/4, so two axes differ by ln 2 each. Both
  // largest extents are 2, which leaves no size term.
  EXPECT_NEAR(gen4_score({.extent_x = 2, .extent_y = 1, .extent_z = 1}, {.extent_x = 1, .extent_y = 2, .extent_z = 1}),
              7 - 2 * std::log(2), 1e-12);
}

// A null `pkx` marks a creature that the game lacks. Otherwise the game's model gets the same size
// as the battle model.
Gen4Source source(int number, const BattleModel& battle, bool has_pkx) {
  return {.archive = base::Fmt("pkx_%03d.fsys", number),
          .label = battle.name,
          .sdr = std::make_shared<base::Bytes>(battle.Make()),
          .pkx = has_pkx ? std::make_shared<base::Bytes>(testkit::GameModel{.size = battle.size}.Make()) : nullptr};
}

// "twin" is built like "small" but for its name, so the expected "small" settles how a tie falls.
// "biped" has the very size of "b", yet "b" gets "big": likeness is weighed only within a body
// plan. "../d" and "without_plan" give no result at all, whereas "damaged" and "flyer" give
// refused ones.
TEST(Gen4Run, EachCreatureGetsTheMostAlikeOfItsBodyPlanOrIsRefused) {
  const std::vector<Gen4Source> sources = {
      source(0, {.name = "small:other"}, false), // the first of its key, and no template
      source(1, {.name = "big", .size = 3}, true),
      source(2, {.name = "unconverted"}, true),
      source(58, {.name = "small:main"}, true),
      source(59, {.name = "twin"}, true),
      source(7, {.name = "biped", .size = 5}, true),
      source(387, {.name = "a:main"}, false),
      source(388, {.name = "b", .size = 5}, false),
      source(389, {.name = "damaged", .damage = ModelDamage::kCutShort}, false),
      source(390, {.name = "c"}, false),
      source(391, {.name = "../d"}, false),
      source(396, {.name = "flyer"}, false),
      source(438, {.name = "without_plan"}, false)};
  std::vector<int> counts;
  // The workers call this one at a time, so the plain vector needs no lock. 15 stands for 1
  // finished of 5; refused creatures count as finished too.
  const auto progress = [&](int finished, int total, const std::string&) { counts.push_back(finished * 10 + total); };
  const std::vector<Gen4Result> results = gen4_run(sources, {"big", "small", "twin", "biped"}, 3, progress);

  ASSERT_THAT(results,
              ElementsAre(FieldsAre("a", "converted", "small", _, Contains("stand-in: small"), _),
                          FieldsAre("b", "converted", "big", _, _, _),
                          FieldsAre("damaged", "refused", "none", IsEmpty(), Contains(HasSubstr("pkx_389.fsys")), _),
                          FieldsAre("c", "converted", "biped", _, _, _),
                          FieldsAre("flyer", "refused", "none", IsEmpty(), Contains(HasSubstr("stand-in")), _)));
  EXPECT_THAT(counts, ElementsAre(15, 25, 35, 45, 55));
  EXPECT_THAT(hsd_read_pkx(results[0].bytes, true).model.joints, Not(IsEmpty()));
}

TEST(Gen4Run, AVisiblePoseErrorIsTriedWithTheOtherRule) {
  struct Case {
    std::string first, second; // pose errors; "" logs none, "!" throws after a good one
    bool second_is_kept;
    std::string last_line;
  };
  const std::string kept = "NOTE: pose error 3.01 %; the other compensation rule gave ";
  // An error of 3.00 is still accepted, although the second rule would do better. From 3.01 on the
  // other rule is tried, and it has to be strictly better: an equal error, none logged or a throw
  // after a good one all keep the first.
  for (const Case& c : std::vector<Case>{
           {"3.00", "1.00", false, "CHECK: converted pose against the source, largest distance 3.00 %"},
           {"3.01", "1.50", true, "INFO: scale compensation on translations too: pose error 1.50 % (was 3.01 %)"},
           {"3.01", "3.01", false, kept + "3.010000: kept"},
           {"3.01", "", false, kept + "None: kept"},
           {"3.01", "0.10!", false, kept + "None: kept"}}) {
    const auto attempt = [&](bool translations_too, const Log& log) {
      const std::string& error = translations_too ? c.second : c.first;
      if (!error.empty()) log("CHECK: converted pose against the source, largest distance " + error + " %");
      if (error.ends_with('!')) fail("too large");
      // The single byte tells which rule made the result: 1 with translations too, 0 without.
      return base::Bytes{translations_too};
    };
    std::vector<std::string> lines = {"stand-in"};
    EXPECT_THAT(convert_by_better_rule(attempt, lines), ElementsAre(c.second_is_kept));
    EXPECT_EQ(lines.back(), c.last_line);
    // A line that was there beforehand stays in front only when the first attempt is kept.
    EXPECT_EQ(lines.front() == "stand-in", !c.second_is_kept);
  }
}

} // namespace
} // namespace cmr
