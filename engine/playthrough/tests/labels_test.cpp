/*
 * Tests the lines for English and for display, and the rule for a failed run. One richly filled
 * Setup is put through both functions, which shows what each leaves out and in which order the
 * pieces stand. Translations are loaded only for as long as one test needs them.
 */
#include "engine/playthrough/labels.h"

#include "engine/i18n/i18n.h"

#include <gmock/gmock.h>

namespace engine::playthrough {
namespace {

TEST(Label, NamesWhatMakesThePlaythrough) {
  EXPECT_EQ(Label({}), "Faithful · Vanilla");
  playthrough::Setup setup;
  setup.engine = Engine::enhanced;
  setup.options = {"starter_two=on"};
  // The option isn't shown but still keeps "Vanilla" away, so the engine stands alone.
  EXPECT_EQ(Label(setup), "Enhanced");

  setup.randomizer = {"R", "2", ""};
  setup.challenges = {"no_items_in_battle", "solo"};
  setup.more_shadows = "many:42";
  setup.options = {"starter=12:Alpha", "hard_mode", "starter2=7:Beta", "starter=12:"};
  setup.rule_set_started = "classic";
  setup.rule_set_changed = {"x"};
  // "b" applies on restart and so is missing from the lines, and "c" has no version to show.
  setup.mods = {{"a", "", "1"}, {"b", "", "", mods::Applies::Restart}, {"c", "", ""}};
  setup.engine_changed = setup.cheats_used = setup.setup_changed = {"x"};
  // Only the second entry counts as a failure, through ": failed".
  setup.challenge_log = {"not failed yet", "level cap: failed"};
  EXPECT_EQ(Label(setup),
            "Enhanced · Randomizer R 2 · Challenge: no items in battle, solo · More Shadow Vorling: many "
            "· Starters: Alpha + Beta · Options: hard_mode, starter=12: · rules were classic · Mods: a 1, "
            "c · was Faithful · cheats used · setup changed · run failed");
  setup.randomizer.seed = "abc";
  EXPECT_EQ(DisplayLabel(setup),
            "Enhanced · Randomizer abc · Challenge: no items in battle, solo · Mods: a 1, c · More "
            "Shadow Vorling: many · rules were classic · was Faithful · cheats used · setup "
            "changed · run failed");
  EXPECT_THAT(WorldModIds(setup), testing::ElementsAre("a", "c"));
}

TEST(Label, IsTranslatedOnlyForDisplay) {
  i18n::ParseForTest("= Faithful\n> Treu\n= Randomizer %s\n> Zufall %s\n");
  playthrough::Setup setup;
  setup.randomizer = {"R", "", ""};
  const std::string label = Label(setup), shown = DisplayLabel(setup);
  // Both lines are already built, so clearing the translations here keeps them from later tests.
  i18n::ParseForTest("");
  EXPECT_EQ(label, "Faithful · Randomizer R");
  EXPECT_EQ(shown, "Treu · Zufall R");
  EXPECT_EQ(UnknownLabel(), "Faithful · Vanilla (unknown history: no setup file)");
}

TEST(ChallengeRun, FailsWithACertainEntry) {
  // Neither a capital letter nor a shortened word counts.
  for (const auto& [entry, failed] : {std::pair("failed (fainted)", true), std::pair("level cap: failed", true),
                                      std::pair("Failed", false), std::pair("fail", false)}) {
    playthrough::Setup setup;
    setup.challenge_log = {entry};
    EXPECT_EQ(setup.Failed(), failed) << entry;
  }
}

} // namespace
} // namespace engine::playthrough
