// Tests the preset page and the settings pages.
#include "engine/settings/standard_settings.h"
#include "engine/settings_ui/settings_ui.h"
#include "engine/settings_ui/tests/screen.h"

#include <gmock/gmock.h>

namespace engine::settings_ui {
namespace {

using settings::Category;
using settings::Definition;
using settings::Preset;

class Pages : public testing::Test {
protected:
  Pages() { settings::RegisterStandardSettings(registry_); }

  // Gives the current value as the pages show it. ValueForPeople() takes the value separately, so
  // it can also be asked about one that isn't stored.
  std::string Shown(const char* id) const {
    const std::size_t i = registry_.Find(id);
    return ValueForPeople(registry_, i, registry_.ValueOf(i));
  }

  settings::Registry registry_;
  Options options_;
};

TEST_F(Pages, ValuesReadAsAPersonWouldSayThem) {
  EXPECT_EQ(Shown("video.widescreen"), "Off");
  EXPECT_EQ(Shown("video.resolution_scale"), "Native (640x480)");
  EXPECT_EQ(Shown("video.frame_rate"), "30 (original)");
  EXPECT_EQ(Shown("system.disc_path"), "(empty)");
  // 7 can be stored but has no words of its own, so the bare number is shown.
  ASSERT_TRUE(registry_.SetInt("video.resolution_scale", 7));
  EXPECT_EQ(Shown("video.resolution_scale"), "7");
  // No choice has the value -1. It is passed directly and the registry doesn't change.
  EXPECT_EQ(ValueForPeople(registry_, registry_.Find("video.frame_rate"), {.i = -1}), "?");
}

TEST_F(Pages, ShowOnlyWhatBelongsThere) {
  // This one belongs to another game than "zorv", so it isn't among the 21.
  registry_.Add(Definition::Bool("video.other_game", Category::kVideo, "Other", "", false, false).ForGames({"other"}));
  options_.game = "zorv";
  const std::size_t all = VisibleSettings(registry_, Category::kVideo, options_).size();
  EXPECT_EQ(all, 21U);
  // The two lists together take away five of the 21. A new video setting changes the 21, and one
  // that begins with "video.speedrun" changes the five too.
  options_.hidden_ids = {"video.fullscreen", "video.full"};
  options_.hidden_prefixes = {"video.speedrun"};
  EXPECT_EQ(VisibleSettings(registry_, Category::kVideo, options_).size(), all - 5);
  for (const std::size_t i : VisibleSettings(registry_, Category::kSystem, options_)) {
    EXPECT_FALSE(registry_.entries[i].def.testing);
  }
}

TEST_F(Pages, LookPresetsTellHowManySettingsTheyChanged) {
  // A fresh registry already agrees with this look, so nothing changes. The same goes for applying
  // the other look a second time.
  EXPECT_EQ(ApplyLookPreset(registry_, LookPreset::kSmooth), 0);
  EXPECT_EQ(ApplyLookPreset(registry_, LookPreset::kBestLooks), 4);
  EXPECT_EQ(ApplyLookPreset(registry_, LookPreset::kBestLooks), 0);
  EXPECT_EQ(registry_.preset, Preset::kCustom);
}

TEST_F(Pages, OnlyACustomSetIsAskedAbout) {
  Screen screen([&] { DrawPresetChooser(registry_, options_); });
  screen.Click({"###enhanced"});
  EXPECT_EQ(registry_.preset, Preset::kEnhanced);
  screen.Click({"###custom"});
  EXPECT_EQ(registry_.preset, Preset::kCustom);

  // Leaving a custom set would lose it, so a popup asks first. The clicks above switched without
  // one.
  screen.Click({"###original"});
  ASSERT_TRUE(Screen::HasPopup());
  screen.Click({"###Keep my settings"});
  EXPECT_FALSE(Screen::HasPopup());
  EXPECT_EQ(registry_.preset, Preset::kCustom);

  screen.Click({"###original"});
  screen.Click({"###Switch"});
  EXPECT_FALSE(Screen::HasPopup());
  EXPECT_EQ(registry_.preset, Preset::kOriginal);
}

TEST_F(Pages, ControlsStoreAndTheResetLeavesCustom) {
  Screen screen([&] { DrawCategory(registry_, Category::kVideo, options_); });
  screen.Click({"video", "video.widescreen", "###v"});
  EXPECT_TRUE(registry_.Bool("video.widescreen"));
  // Opens the list. The next click looks for its entry in that popup.
  screen.Click({"video", "video.frame_rate", "##v"});
  screen.Click({"###60"});
  EXPECT_EQ(registry_.ValueText(registry_.Find("video.frame_rate")), "60");

  // Now a setting in each of two categories differs from the preset. Resetting the video page
  // leaves this one changed, so the set stays custom until the gameplay page is reset too.
  ASSERT_TRUE(registry_.SetEnum("gameplay.text_speed", "2x"));
  ResetCategory(registry_, Category::kVideo, options_);
  EXPECT_EQ(registry_.preset, Preset::kCustom);
  ResetCategory(registry_, Category::kGameplay, options_);
  EXPECT_EQ(registry_.preset, Preset::kOriginal);

  registry_.ApplyPreset(Preset::kEnhanced);
  // This makes the set differ from Enhanced. The reset has to return to Enhanced, from which the
  // set came, and not to Original.
  ASSERT_TRUE(registry_.SetEnum("gameplay.text_speed", "original"));
  ResetToPreset(registry_);
  EXPECT_EQ(registry_.preset, Preset::kEnhanced);
}

TEST_F(Pages, ARefusedTextStaysInItsFieldToBeCorrected) {
  Screen screen([&] { DrawCategory(registry_, Category::kVideo, options_); });
  // Typing appends to what the field holds: "F8" and "x" give "F8x".
  const auto type = [&](const char* text) {
    screen.Click({"video", "video.photo_mode_key", "##v"});
    screen.Type(text);
  };
  type("x");
  EXPECT_EQ(registry_.Text("video.photo_mode_key"), "F8x");
  ASSERT_TRUE(registry_.SetText("video.photo_mode_key", "F8"));
  type("a key with much too long a name");
  EXPECT_EQ(registry_.Text("video.photo_mode_key"), "F8");
  // Had the field gone back to "F8", this would store "F8x". That the setting keeps "F8" shows
  // that the long text is still in the field.
  type("x"); // adds to what is still there
  EXPECT_EQ(registry_.Text("video.photo_mode_key"), "F8");
}

} // namespace
} // namespace engine::settings_ui
