/*
 * Checks that the two ways of storing a playthrough's rules, the old option ids and the newer
 * choice, turn into one another without loss of meaning. The cases go from ids to a choice and
 * back, then through a whole record, where Stamp, Apply and Resolve are called in turn on one
 * setup. Others cover the defaults for a new playthrough, the environment of a test run, the
 * ranking of models, and fixed number ranges and format texts. Settings and environment variables
 * belong to the whole process, so the steps in those tests depend on their order.
 */
#include "games/zorv/rulesets/rulesets.h"

#include "engine/settings/settings.h"
#include "games/zorv/rulesets/formats.h"

#include <gmock/gmock.h>

namespace zorv::rulesets {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Ids = std::vector<std::string>;

// A round trip may add ids. With "gen6_rules" alone, the choice has generations 3 and 4, so
// "gen4_vorling" comes back too, together with the ids of the rule sets and switches that it
// implies.
TEST(OptionIds, ExpressTheSameChoice) {
  struct Case {
    Ids ids;
    std::string choice; // in its one-line form
    Ids back;
  };
  // The order of `back` counts, as whole vectors are compared. "gen4_spots" survives beside
  // "gen4_vorling" but is dropped without it, and of two model ids "models_nuvo" wins.
  const Case cases[] = {
      {{}, "rs=zorv;gens=3", {}},
      {{"gen4_rules"}, "rs=gen4;gens=3,4;mech=numbers:off,split:player", {"gen4_vorling", "gen4_rules"}},
      {{"gen_numbers", "gen4_rules"},
       "rs=gen4;gens=3,4;mech=split:player",
       {"gen4_vorling", "gen4_rules", "gen_numbers"}},
      {{"gen6_rules"},
       "rs=gen6;gens=3,4;mech=split:player",
       {"gen4_vorling", "gen4_rules", "gen_numbers", "gen6_rules", "modern_types"}},
      {{"gen57_vorling"}, "rs=zorv;gens=3,4,5,6,7", {"gen4_vorling", "gen57_vorling"}},
      {{"gen4_spots"}, "rs=zorv;gens=3", {}},
      {{"gen4_vorling", "gen4_spots"}, "rs=zorv;gens=3,4", {"gen4_vorling", "gen4_spots"}},
      {{"models_cm"}, "rs=zorv;gens=3", {"models_cm"}},
      {{"models_cm", "models_nuvo"}, "rs=zorv;gens=3", {"models_nuvo"}},
  };
  for (const Case& test : cases) {
    const Choice choice = FromLegacy(test.ids);
    EXPECT_FALSE(choice.chosen);
    // A prefix is enough here, so whatever the one-line form has after the mechanics isn't
    // checked.
    EXPECT_THAT(choice.Canonical(), testing::StartsWith(test.choice));
    EXPECT_EQ(LegacyIds(choice), test.back) << test.choice;
  }
  EXPECT_EQ(FromLegacy({"gen5_rules", "gen7_rules"}).rule_set, "gen7");
  EXPECT_EQ(FromLegacy({"models_cm"}).looks.style, "cm_first");
}

TEST(Record, KeepsIdsAndChoiceInStep) {
  engine::playthrough::Setup setup;
  setup.options = {"gen4_rules", "no_shops", "gen4_vorling"};
  // The record has no choice yet, so Resolve has nothing to bring the ids in line with and must
  // leave them alone.
  EXPECT_FALSE(Resolve(setup));
  EXPECT_FALSE(setup.rule_set.chosen);
  Stamp(setup);
  EXPECT_FALSE(Resolve(setup)); // only the order would change
  EXPECT_THAT(setup.options, ElementsAre("gen4_rules", "no_shops", "gen4_vorling"));

  Choice choice = setup.rule_set;
  // Without its mechanics the choice falls back to what gen4 has by itself: "numbers:off" is gone,
  // so "gen_numbers" appears, and the split is no longer the player's but "on". Ids that belong to
  // no choice, such as "no_shops", move behind the others.
  choice.mechanics.clear();
  Apply(setup, choice);
  EXPECT_EQ(setup.physical_special_split, "on");
  EXPECT_THAT(setup.options, ElementsAre("gen4_vorling", "gen4_rules", "gen_numbers", "no_shops"));

  // Setting the field directly leaves the ids stale, which is the state that Resolve must repair
  // and report with true.
  setup.rule_set = engine::rulesets::Default(Registry());
  EXPECT_TRUE(Resolve(setup));
  EXPECT_THAT(setup.options, ElementsAre("no_shops"));
  Apply(setup, setup.rule_set);
  EXPECT_EQ(setup.physical_special_split, "on"); // the player decides
}

TEST(NewPlaythrough, StartsAsThePlayerSet) {
  using engine::settings::Category;
  using engine::settings::Definition;
  // LauncherDefaults takes no registry, so the definitions must be in the global one before the
  // first call.
  engine::settings::Registry& settings = engine::settings::Global();
  settings.Add(Definition::Enum("playthrough.new_rule_set", Category::kSystem, "", "", {{"zorv", ""}, {"gen4", ""}},
                                "zorv", "zorv"));
  settings.Add(Definition::Bool("video.clash_meridian_models", Category::kVideo, "", "", false, false));
  EXPECT_EQ(LauncherDefaults(true).looks.style, "original_zorv");
  settings.SetEnum("playthrough.new_rule_set", "gen4");
  settings.SetBool("video.clash_meridian_models", true);
  // Where gen4 isn't allowed, the rule set falls back to "zorv", while the looks still follow the
  // player's setting.
  EXPECT_EQ(LauncherDefaults(false).rule_set, "zorv");
  EXPECT_EQ(LauncherDefaults(false).looks.style, "cm_first");
  EXPECT_EQ(LauncherDefaults(true).rule_set, "gen4");
  EXPECT_THAT(LauncherDefaults(true).gens, ElementsAre(3, 4));
}

TEST(TestRun, ChoosesByTheEnvironment) {
  // The qualified name is needed: inside a TEST body, plain `Test` finds the base class
  // testing::Test.
  EXPECT_FALSE(rulesets::Test().set_any);
  const std::pair<const char*, const char*> variables[] = {
      {"ZORV_RULESET", "gen9"}, {"ZORV_VORLING", "5"}, {"ZORV_LOOKS", "CM,plaster"}, {"ZORV_LOOKS_PINS", "25:nuvo,x"}};
  for (const auto& [name, value] : variables) setenv(name, value, 1);
  testing::internal::CaptureStderr();
  const TestChoice test = rulesets::Test();
  // An unknown name costs a message and that one entry, and the rest of the variable still counts:
  // "CM,plaster" gives "cm". The broken pin "x" is dropped without a message.
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "[rulesets] ZORV_RULESET: no rule set \"gen9\"; left out\n"
                                                    "[rulesets] ZORV_LOOKS: no model source \"plaster\"; left out\n");
  EXPECT_FALSE(test.set_rules);
  // The choice isn't normalised, so generation 5 stands alone here, while the ids below name
  // generation 4 as well.
  EXPECT_THAT(test.choice.gens, ElementsAre(5));
  EXPECT_THAT(test.choice.looks.sources, ElementsAre("cm"));
  EXPECT_THAT(test.choice.looks.pins, ElementsAre(std::pair(25, std::string("nuvo"))));
  EXPECT_THAT(TestLegacyIds(), ElementsAre("gen4_vorling", "gen57_vorling"));
  setenv("ZORV_REQUIRE_ORIGINAL", "1", 1);
  EXPECT_THAT(TestLegacyIds(), IsEmpty());
  unsetenv("ZORV_REQUIRE_ORIGINAL");
  for (const auto& [name, value] : variables) unsetenv(name);
}

TEST(Looks, AreRankedAndNamed) {
  EXPECT_EQ(RankedText({}, false), "zorv");
  EXPECT_EQ(RankedText({}, true), "cm > zorv");
  // Sources are ranked best first, but the layers come out in reverse, and "zorv" drops out
  // because the game's own models have no layer.
  EXPECT_THAT(LayerOrderOf({.sources = {"nuvo", "cm", "zorv"}}, false), ElementsAre("cm", "nuvo"));
  EXPECT_STREQ(SourceLayer("cm")->folder, "cmr");
  EXPECT_EQ(SourceLayer("zorv"), nullptr);
  EXPECT_EQ(text::StyleName("most_modern").English(), "Most modern");
  EXPECT_EQ(text::StyleName("").English(), "Custom...");
}

TEST(NationalNumbers, HaveAGeneration) {
  // The pairs sit at the edges of the generations: 151 is still in the first and 152 in the
  // second, while 0 and 494 lie just outside.
  const std::pair<int, int> cases[] = {{-1, 0},  {0, 0},   {1, 1},   {151, 1}, {152, 2},
                                       {251, 2}, {386, 3}, {493, 4}, {494, 0}};
  for (const auto& [number, generation] : cases) EXPECT_EQ(GenerationOfNational(number), generation) << number;
  const engine::rulesets::ClauseData data = ClauseDataFor();
  EXPECT_EQ(data.categories.at("legendary").size(), 26);
  EXPECT_THAT(data.categories.at("mythical"), ElementsAre(151, 251, 385, 386, 489, 490, 491, 492, 493));
}

// Players with older versions compare these.
TEST(Formats, KeepTheirDigests) {
  EXPECT_EQ(FindFormat("gen4"), nullptr);
  EXPECT_EQ(
      FindFormat("level50_singles")->ToText(),
      "id=level50_singles;rs=zorv;gens=3;level=all:50;clauses=evasion,item,ohko,sleep,species;bsp=;bit=;bmv=;bab=;"
      "cat=;style=single;det=split:on;team=1-6;preview=1;pick=3;tp=90;tc=60;tb=420");
  EXPECT_THAT(FindFormat("gen4_doubles")->clauses, ElementsAre("item", "species"));
  // A set drops duplicates, so a size of 6 means six different digests.
  std::set<std::string> digests;
  for (const engine::rulesets::Format& format : Formats()) digests.insert(FormatDigest(format));
  EXPECT_EQ(digests.size(), 6);
}

} // namespace
} // namespace zorv::rulesets
