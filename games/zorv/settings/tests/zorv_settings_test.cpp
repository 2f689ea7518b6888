/*
 * Checks the set of registered settings and what a run's variables do to them, on a real registry
 * filled by Register. The fixture collects the registry's warnings in messages and feeds the
 * variables from a map, so the environment of the test process plays no part. The tests compare
 * three results: the returned log lines, the collected warnings and the values that then hold.
 */
#include "games/zorv/settings/zorv_settings.h"

#include <gmock/gmock.h>

#include <map>

namespace zorv_settings {
namespace {

using engine::settings::Preset;
using engine::settings::Registry;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ZorvSettings : public testing::Test {
protected:
  ZorvSettings() {
    // Set before Register, so that complaints about the definitions themselves are caught too; the
    // first test expects none.
    registry.warn = [this](const std::string& message) { messages.push_back(message); };
    Register(registry);
  }

  std::vector<std::string> Apply(const std::map<std::string, std::string>& variables) {
    // Starts each call afresh, so that several calls in one test don't build on each other.
    registry.ClearOverrides();
    messages.clear();
    return ApplyEnvironment(registry, [&](const char* name) {
      const auto found = variables.find(name);
      return found == variables.end() ? nullptr : found->second.c_str();
    });
  }
  std::string Value(const char* id) { return registry.ValueText(registry.Find(id)); }

  Registry registry;
  std::vector<std::string> messages;
};

TEST_F(ZorvSettings, StandInAFixedOrderAndAreAllExplained) {
  EXPECT_THAT(messages, IsEmpty());
  // The sum follows the order of registration: 67 standard settings, 232 for the controls, then 24
  // of this game, which are 11 settings and 13 cheats. A new setting changes the sum and may shift
  // the indices below.
  ASSERT_EQ(registry.entries.size(), 67U + 232U + 24U);
  EXPECT_EQ(registry.entries[67].def.id, "keyboard1.a");
  EXPECT_EQ(registry.entries[67 + 232].def.id, "gameplay.purification_speed");
  EXPECT_EQ(registry.entries.back().def.id, "cheats.win_battles");
  int own = 0;
  for (const Registry::Entry& entry : registry.entries) {
    // Counts the settings that don't apply to a game of another name.
    own += !entry.def.AppliesTo("another");
    EXPECT_TRUE(entry.def.AppliesTo("zorv")) << entry.def.id;
    EXPECT_THAT(entry.def.help, testing::EndsWith(".")) << entry.def.id;
  }
  EXPECT_EQ(own, 24);

  registry.ApplyPreset(Preset::kEnhanced);
  // The language is a preference, so changing it keeps the preset; a cheat isn't one, so it makes
  // the preset custom.
  EXPECT_TRUE(registry.SetEnum("system.language", "ge"));
  EXPECT_EQ(registry.preset, Preset::kEnhanced);
  EXPECT_TRUE(registry.SetBool("cheats.enabled", true));
  EXPECT_EQ(registry.preset, Preset::kCustom);
}

TEST_F(ZorvSettings, FollowTheEnvironmentForOneRun) {
  EXPECT_THAT(Apply({}), IsEmpty());
  EXPECT_EQ(registry.Summary(), "original (preset original)");

  EXPECT_THAT(Apply({{"ZORV_PRESET", "enhanced"},
                     {"ZORV_DISC_TIMING", "gamecube"},
                     {"ZORV_CARD_TIMING", "warp"},
                     {"ZORV_TURBO", "40"},
                     {"ZORV_DEV_MENU", "1"},
                     {"ZORV_CHEATS", "all;money_infinite;nosuch;exp=x5"},
                     {"ZORV_PHOTO_SCRIPT", "shot"},
                     {"ZORV_SETTINGS", "video.widescreen=off;bad"}}),
              ElementsAre("ZORV_PRESET=enhanced -> the enhanced preset for this run",
                          "ZORV_DISC_TIMING=gamecube -> system.disc_timing=gamecube",
                          "ZORV_TURBO=40 -> system.game_speed=16", "ZORV_DEV_MENU=1 -> system.dev_menu=on",
                          "ZORV_CHEATS=all;money_infinite;nosuch;exp=x5 -> cheats.enabled=on, "
                          "cheats.money_infinite=on, cheats.exp=x5",
                          "ZORV_PHOTO_SCRIPT -> video.photo_mode=on",
                          "ZORV_SETTINGS=video.widescreen=off;bad (1 refused, see above)"));
  // The refused values show up here and not as changes in the log lines: "warp" gets no line,
  // "nosuch" is left out of the cheats and "bad" is the one counted as refused.
  EXPECT_THAT(messages, ElementsAre(HasSubstr("system.card_timing=warp"), HasSubstr("cheats.nosuch"),
                                    HasSubstr("\"bad\" is not")));
  // The list is applied after the preset, so its "off" wins, while the text speed still comes from
  // the enhanced preset.
  EXPECT_EQ(Value("video.widescreen"), "off");
  EXPECT_EQ(Value("gameplay.text_speed"), "2x");
  // An override doesn't touch the player's own choice of preset.
  EXPECT_EQ(registry.preset, Preset::kOriginal);

  for (const auto& [text, speed] : std::map<std::string, std::string>{{"0.5", "1"}, {"abc", "1"}, {"3.5", "3.5"}}) {
    EXPECT_THAT(Apply({{"ZORV_TURBO", text}}), ElementsAre("ZORV_TURBO=" + text + " -> system.game_speed=" + speed));
  }
  // The capital makes the preset unknown, and "0" means off for both switches.
  EXPECT_THAT(Apply({{"ZORV_PRESET", "Original"}, {"ZORV_DEV_MENU", "0"}, {"ZORV_CHEATS", "0"}}), IsEmpty());
}

TEST_F(ZorvSettings, KeepAnOriginalRunPure) {
  EXPECT_THAT(
      Apply(
          {{"ZORV_PRESET", "original"}, {"ZORV_DEV_MENU", "1"}, {"ZORV_CHEATS", "all"}, {"ZORV_PHOTO_SCRIPT", "shot"}}),
      ElementsAre("ZORV_PRESET=original -> the original preset for this run",
                  "ZORV_DEV_MENU=1 ignored: ZORV_PRESET=original runs the pure game",
                  "ZORV_CHEATS=all ignored: Original runs the pure game",
                  "ZORV_PHOTO_SCRIPT ignored: ZORV_PRESET=original runs the pure game"));
  EXPECT_TRUE(registry.is_original);
  // ZORV_REQUIRE_ORIGINAL blocks the cheats even when no preset is named.
  EXPECT_THAT(Apply({{"ZORV_REQUIRE_ORIGINAL", "1"}, {"ZORV_CHEATS", "exp=x5"}}),
              ElementsAre("ZORV_CHEATS=exp=x5 ignored: Original runs the pure game"));
  EXPECT_EQ(Value("cheats.exp"), "off");
}

} // namespace
} // namespace zorv_settings
