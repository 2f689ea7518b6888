/*
 * Tests that an engine takes hold of certain settings for the run while the saved values stay, and
 * that a switch is written to the record. The fixture's six settings differ in category and flags,
 * so the texts from ApplyEngine show which of them an engine governs. The steps of the first test
 * build on each other.
 */
#include "engine/playthrough/engine_choice.h"

#include <gmock/gmock.h>

namespace engine::playthrough {
namespace {

using settings::Category;
using settings::Definition;
using testing::ElementsAre;

class EngineChoice : public testing::Test {
protected:
  EngineChoice() {
    const auto add = [&](const char* id, Category category) {
      return Definition::Bool(id, category, id, "", false, true);
    };
    registry_.Add(add("gameplay.fast", Category::kGameplay));
    registry_.Add(add("gameplay.planned", Category::kGameplay).Implemented(false));
    registry_.Add(add("gameplay.other", Category::kGameplay));
    registry_.Add(add("gameplay.taste", Category::kGameplay).Preference());
    registry_.Add(add("system.disc_timing", Category::kSystem));
    registry_.Add(add("system.window", Category::kSystem));
  }
  // The body runs before registry_ is destroyed, so the call still has a whole registry.
  ~EngineChoice() override { ApplyEngine(registry_, Engine::enhanced); }

  settings::Registry registry_;
};

TEST_F(EngineChoice, HoldsForThisRunAlone) {
  EXPECT_EQ(DefaultEngine(registry_), Engine::faithful);
  EXPECT_EQ(ApplyEngine(registry_, Engine::faithful), "");
  for (const auto& entry : std::vector(registry_.entries.begin(), registry_.entries.end())) {
    registry_.SetBool(entry.def.id, true);
  }
  registry_.Override("gameplay.other", "on");
  EXPECT_EQ(DefaultEngine(registry_), Engine::enhanced);
  // "other" is missing because of its override, "taste" because it is a preference, and "window"
  // although it shares the category of "disc_timing".
  EXPECT_EQ(ApplyEngine(registry_, Engine::faithful), "gameplay.fast=off;gameplay.planned=off;system.disc_timing=off");
  EXPECT_EQ(ApplyEngine(registry_, Engine::faithful), "");
  // Entry 0 is "gameplay.fast", which the engine holds at off while the saved value is still on.
  EXPECT_EQ(registry_.TextOf(0, registry_.SavedValueOf(0)), "on");
  EXPECT_EQ(ApplyEngine(registry_, Engine::enhanced), "gameplay.fast=on;gameplay.planned=on;system.disc_timing=on");
  EXPECT_EQ(ApplyEngine(registry_, Engine::enhanced), "");
  EXPECT_TRUE(registry_.entries[2].override);
  // "planned" isn't implemented and so isn't named, though ApplyEngine did change it.
  EXPECT_THAT(EngineSettingNames(registry_), ElementsAre("gameplay.fast", "gameplay.other", "system.disc_timing"));
}

TEST(Engines, AreSwitchedOnRecord) {
  playthrough::Setup setup;
  // A switch to the engine already in use leaves no entry, as the list below begins with Monday.
  SwitchEngine(setup, Engine::faithful, "x");
  EXPECT_FALSE(EngineQuestionDue(setup, Engine::faithful));
  SwitchEngine(setup, Engine::enhanced, "Monday");
  SwitchEngine(setup, Engine::faithful, "Tuesday");
  EXPECT_EQ(setup.engine_started, Engine::faithful);
  EXPECT_THAT(setup.engine_changed, ElementsAre("Monday: switched from Faithful to Enhanced at Continue",
                                                "Tuesday: switched from Enhanced to Faithful at Continue"));
  Engine engine = Engine::faithful;
  EXPECT_FALSE(ParseEngine("Enhanced", engine));
  EXPECT_TRUE(ParseEngine("enhanced", engine));
  EXPECT_EQ(engine, Engine::enhanced);
}

} // namespace
} // namespace engine::playthrough
