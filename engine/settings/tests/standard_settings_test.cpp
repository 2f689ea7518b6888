/*
 * Checks the standard settings as a set, and the C functions that hand out addresses and texts
 * from the global registry. The fixture fills a registry of its own for each test, so changes
 * there don't carry over. The test of the C functions works on Global() instead, whose changes
 * last for the rest of the process.
 */
#include "engine/settings/standard_settings.h"

#include "engine/settings/c_interface.h"

#include <gmock/gmock.h>

#include <set>

namespace engine::settings {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class StandardSettings : public testing::Test {
protected:
  StandardSettings() {
    // Has to be set before registering, or the warning about a refused definition would be missed.
    registry.warn = [this](const std::string& message) { messages.push_back(message); };
    RegisterStandardSettings(registry);
  }

  Registry registry;
  std::vector<std::string> messages;
};

TEST_F(StandardSettings, AreAllAcceptedAndExplained) {
  EXPECT_THAT(messages, IsEmpty());
  // A new setting has to raise this count and, if it is registered last, change the id below.
  ASSERT_EQ(registry.entries.size(), 67U);
  EXPECT_EQ(registry.entries.back().def.id, "audio.menu_music");
  std::set<std::string> names;
  for (const Registry::Entry& entry : registry.entries) {
    EXPECT_TRUE(names.insert(entry.def.name).second) << entry.def.name;
    EXPECT_THAT(entry.def.help, testing::EndsWith(".")) << entry.def.id;
  }
}

TEST_F(StandardSettings, EnhancedImprovesTheseAndLeavesTheRulesAlone) {
  EXPECT_EQ(registry.ReplayText(), "preset=original");
  registry.ApplyPreset(Preset::kEnhanced);
  // ReplayText lists what differs from original, so after ApplyPreset it shows what enhanced
  // changes. A new default for enhanced has to be added here.
  EXPECT_EQ(registry.ReplayText(),
            "preset=original;video.resolution_scale=0;video.widescreen=on;video.frame_pacing=auto;video.photo_mode=on;"
            "system.pause_on_focus_loss=on;system.disc_timing=fast;system.card_timing=instant;system.newgame_setup=on;"
            "gameplay.text_speed=2x;gameplay.tm_move_names=on;gameplay.zibbdex=on;gameplay.fast_forward=on;"
            "gameplay.run_toggle=on;controls.button_icons=auto");
}

TEST_F(StandardSettings, TakeTheirFormerNamesAndCheckedTexts) {
  registry.ParseFile("[gameplay]\nskip_animations = on\n[system]\ngame_speed = 4\n");
  EXPECT_TRUE(registry.Bool("gameplay.fast_battle_animations"));
  EXPECT_THAT(messages, ElementsAre(HasSubstr("system.game_speed can only be set for one run")));
  EXPECT_FALSE(registry.SetText("video.photo_mode_key", ""));
  EXPECT_FALSE(registry.SetText("video.photo_mode_key", std::string(25, 'x')));
  EXPECT_TRUE(registry.SetText("video.photo_mode_key", std::string(24, 'x')));
}

TEST(SettingsForC, AreAddressesAndTexts) {
  EXPECT_EQ(EngineSettings_IntSlot("video.widescreen"), nullptr);
  // Nothing is registered yet, so the text is just "preset=original", whose 15 characters are
  // counted without a buffer.
  EXPECT_EQ(EngineSettings_ReplayText(nullptr, 0), 15U);
  RegisterStandardSettings(Global());
  // The slots are addresses of the values in force, so the reads below see a later change or
  // override without another lookup.
  const std::int32_t* const widescreen = EngineSettings_IntSlot("video.widescreen");
  const float* const speed = EngineSettings_FloatSlot("system.game_speed");
  ASSERT_TRUE(widescreen != nullptr && speed != nullptr);
  EXPECT_EQ(*widescreen, 0);
  EXPECT_EQ(EngineSettings_IsOriginal(), 1);
  Global().SetBool("video.widescreen", true);
  Global().Override("system.game_speed", "2.5");
  EXPECT_EQ(*widescreen, 1);
  EXPECT_EQ(*speed, 2.5F);
  EXPECT_EQ(EngineSettings_IsOriginal(), 0);

  // A number with decimals, a text and a former id have no integer slot.
  for (const char* const id : {"system.game_speed", "system.disc_path", "gameplay.skip_animations"}) {
    EXPECT_EQ(EngineSettings_IntSlot(id), nullptr) << id;
  }
  EXPECT_EQ(EngineSettings_FloatSlot("video.widescreen"), nullptr);
  EXPECT_EQ(EngineSettings_ChoiceIndex("system.disc_timing", "fast"), 1);
  EXPECT_EQ(EngineSettings_ChoiceIndex("video.widescreen", "on"), -1);

  char text[8];
  // The result is the full length, while the 8 bytes take 7 characters and the closing null.
  EXPECT_EQ(EngineSettings_Summary(text, sizeof text), Global().Summary().size());
  EXPECT_STREQ(text, "not ori");
}

} // namespace
} // namespace engine::settings
