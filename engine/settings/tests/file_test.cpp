/*
 * Checks how a registry reads settings.ini, reports what it can't use and writes the file again.
 * The tests work in a temporary folder that the fixture makes and removes; most put raw text
 * there, call Load or Save, and compare values, the report, the caught warnings and the files left
 * behind. A load also leaves marks in the report that a later Save acts on, so the order of the
 * two calls matters.
 */
#include "engine/settings/settings.h"

#include "base/files.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace engine::settings {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;

class SettingsFile : public testing::Test {
protected:
  SettingsFile() {
    std::string name = testing::TempDir() + "settings_XXXXXX";
    folder = mkdtemp(name.data());
    Prepare(registry);
  }
  ~SettingsFile() override { fs::remove_all(folder); }

  // Registers settings that the file shows in different ways: plain, not implemented, a
  // preference, named numbers, testing. The registry is a parameter so that a test can fill a
  // second one; warnings of both end up in the same list.
  void Prepare(Registry& fresh) {
    fresh.warn = [this](const std::string& message) { messages.push_back(message); };
    fresh.Add(Definition::Bool("video.widescreen", Category::kVideo, "Widescreen", "Wider.\nMuch.", false, true));
    fresh.Add(Definition::Float("video.zoom", Category::kVideo, "Zoom", "Size.", 1, 2.5, 1, 1).Implemented(false));
    fresh.Add(Definition::Int("audio.volume", Category::kAudio, "Volume", "Loudness.", 0, 100, 100, 100)
                  .Preference()
                  .FormerIds({"audio.loudness"}));
    fresh.Add(Definition::Enum("video.filter", Category::kVideo, "Filter", "", {{"none", ""}, {"2x", ""}}, "none", "2x")
                  .Implemented(false));
    fresh.Add(Definition::Int("video.scale", Category::kVideo, "Scale", "Pixels.", 0, 8, 1, 0)
                  .IntNames({{1, "Native"}, {0, "Window"}})
                  .Implemented(false));
    fresh.Add(Definition::Bool("system.clock", Category::kSystem, "", "", false, false).Testing());
  }

  // ReplaceFile returns an error code, so false means success. A failed ASSERT leaves this helper
  // but not the test that called it.
  void Put(std::string_view text) { ASSERT_FALSE(base::ReplaceFile(folder / "settings.ini", text)); }
  std::string Content(const char* name) {
    std::error_code error;
    // A failed read gives its message in parentheses, so that a mismatch shows the reason.
    return base::ReadTextFile(folder / name, 1 << 20, error).value_or("(" + error.message() + ")");
  }
  std::vector<std::string> Names() {
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder)) names.push_back(entry.path().filename());
    // The order of directory entries is unspecified, and ElementsAre compares by position.
    std::sort(names.begin(), names.end());
    return names;
  }

  fs::path folder;
  Registry registry;
  std::vector<std::string> messages;
};

// The clock is a testing setting, so neither it nor a [system] section appears. Volume has no
// semicolon because a preference doesn't follow the preset.
TEST_F(SettingsFile, ExplainsItselfAndShowsPresetValuesCommentedOut) {
  ASSERT_TRUE(registry.Save(folder / "new" / "folder"));
  EXPECT_THAT(Content("new/folder/settings.ini"), testing::EndsWith(R"(
format = 1
preset = original

[video]
; Widescreen: Wider. Much. (on/off)
; widescreen = off
; Zoom (does nothing yet): Size. (1 to 2.5)
; zoom = 1
; Filter (does nothing yet):  (none, 2x)
; filter = none
; Scale (does nothing yet): Pixels. (1 = Native, 0 = Window)
; scale = 1

[audio]
; Volume: Loudness. (0 to 100)
volume = 100
)"));
}

TEST_F(SettingsFile, UncommentingALineMakesThePresetCustomAndLosesNothing) {
  // The byte order mark is a literal of its own because the f of "format" would otherwise count as
  // another digit of the last hex escape.
  Put("\xEF\xBB\xBF"
      "format=1\r\npreset = original\r\nfuture=1\r\nvideo.;rays=2\r\nvideo.=3\r\n[ video ]\r\nwidescreen = yes\r\nrays "
      "= a = b ; c\r\n"
      "[later]\r\nx.y = 1\r\n[audio]\r\nloudness = 30\r\n; volume = 7\r\n");
  ASSERT_TRUE(registry.Load(folder));
  EXPECT_THAT(messages, IsEmpty());
  // Lines above the first section have their whole name as id, so "video.;rays" comes from there,
  // while "rays" under [ video ] becomes video.rays.
  EXPECT_THAT(registry.report.unknown_ids, ElementsAre("future", "later.x.y", "video.", "video.;rays", "video.rays"));
  EXPECT_THAT(registry.report.former_ids_found, ElementsAre(Pair("audio.loudness", "audio.volume")));

  ASSERT_TRUE(registry.Save(folder));
  const std::string text = Content("settings.ini");
  // Turning widescreen on departs from original, hence custom with based_on. Two unknown ids stay
  // in the header: "video." has no name after the dot, and ";rays" would read as a comment inside
  // [video].
  EXPECT_THAT(
      text,
      HasSubstr(
          "\nformat = 1\npreset = custom\nbased_on = original\nfuture = 1\nvideo. = 3\nvideo.;rays = 2\n\n[video]\n"));
  EXPECT_THAT(text, HasSubstr("\nwidescreen = on\n"));
  EXPECT_THAT(text, HasSubstr("\nscale = 1\nrays = a = b ; c\n\n[audio]\n"));
  EXPECT_THAT(text, testing::EndsWith("\nvolume = 30\n\n[later]\nx.y = 1\n"));

  Registry again;
  Prepare(again);
  ASSERT_TRUE(again.Load(folder));
  // Reading the written file and writing it once more must give the same text, or repeated saves
  // would alter what the player has.
  EXPECT_EQ(again.FileText(), text);
  EXPECT_THAT(Names(), ElementsAre("settings.ini"));
}

TEST_F(SettingsFile, HeaderKeysDecideWhatValuesStartFrom) {
  // Each case holds the text, the preset and based_on expected from it, and a part of the one
  // warning, or nullptr when there must be none. based_on may stand before preset, and a value
  // that isn't known falls back to original.
  const std::vector<std::tuple<const char*, Preset, Preset, const char*>> cases = {
      {"", Preset::kOriginal, Preset::kOriginal, nullptr},
      {"based_on = enhanced\npreset = custom", Preset::kCustom, Preset::kEnhanced, nullptr},
      {"preset = custom", Preset::kCustom, Preset::kOriginal, nullptr},
      {"preset = original\nbased_on = original", Preset::kOriginal, Preset::kOriginal, nullptr},
      {"preset = enhanced\nbased_on = original", Preset::kEnhanced, Preset::kEnhanced, "based_on is only used with"},
      {"preset = custom\nbased_on = custom", Preset::kCustom, Preset::kOriginal, "line 2: based_on must be original"},
      {"preset = Enhanced", Preset::kOriginal, Preset::kOriginal, "unknown preset \"Enhanced\"; using original"},
      {"format = +1", Preset::kOriginal, Preset::kOriginal, "line 1: format must be a number (1); read as the current"},
      {"format = 0", Preset::kOriginal, Preset::kOriginal, "format must be a number"},
      {"[video]\npreset = enhanced\n", Preset::kOriginal, Preset::kOriginal, nullptr},
  };
  for (const auto& [text, preset, based_on, message] : cases) {
    messages.clear();
    registry.ParseFile(text);
    EXPECT_EQ(registry.preset, preset) << text;
    EXPECT_EQ(registry.based_on, based_on) << text;
    // Widescreen is off in original and on in enhanced, so it shows which defaults the values
    // really started from.
    EXPECT_EQ(registry.Bool("video.widescreen"), based_on == Preset::kEnhanced) << text;
    if (message == nullptr) {
      EXPECT_THAT(messages, IsEmpty()) << text;
    } else {
      EXPECT_THAT(messages, ElementsAre(HasSubstr(message))) << text;
    }
  }
}

TEST_F(SettingsFile, WhatIsWrongInItIsToldByLine) {
  Put("format = 1\n[video\nwidescreen = on\nno equals\n[]\nzoom = 2\n[video]\nscale = 3\nscale = 9\nscale = x\n = 1\n"
      "[system]\nclock = on\n");
  ASSERT_TRUE(registry.Load(folder));
  // Mistakes in the layout come first, and values that can't be used follow. An invalid value
  // leaves the one already read in force, here the 3 of the first scale line.
  EXPECT_THAT(
      registry.report.problems,
      ElementsAre("settings.ini line 2: \"[video\" is not a valid [section]; the lines under it are ignored",
                  "settings.ini line 4: \"no equals\" is not \"name = value\"; ignored",
                  "settings.ini line 5: \"[]\" is not a valid [section]; the lines under it are ignored",
                  "settings.ini line 9: \"video.scale\" appears twice; the last one counts",
                  "settings.ini line 10: \"video.scale\" appears twice; the last one counts",
                  "settings.ini line 10: \"video.scale\" appears twice; the last one counts",
                  "settings.ini line 11: \"= 1\" is not \"name = value\"; ignored",
                  "settings.ini line 9: \"9\" is not a valid value for video.scale; using the default (3)",
                  "settings.ini line 10: \"x\" is not a valid value for video.scale; using the default (3)",
                  "settings.ini line 13: system.clock can only be set for one run (not in settings.ini); ignored"));
  EXPECT_EQ(messages, registry.report.problems);
  EXPECT_EQ(registry.Int("video.scale"), 3);
  // The lines under the two broken section headings are dropped, not kept as unknown values for
  // the next save.
  EXPECT_FALSE(registry.Bool("video.widescreen"));
  EXPECT_THAT(registry.unknown_values, IsEmpty());
}

TEST_F(SettingsFile, WithCountlessMistakesGivesFewMessages) {
  std::string text;
  for (int i = 0; i < 100'000; ++i) text += "a=\n";
  Put(text);
  ASSERT_TRUE(registry.Load(folder));
  // One name repeated 100,000 times gives few messages, and the second round adds as many lines
  // without an equals sign. Both counts are exact, so a change to where reporting stops shows
  // here.
  EXPECT_EQ(messages.size(), 55U);
  for (int i = 0; i < 100'000; ++i) text += "odd\n";
  Put(text);
  ASSERT_TRUE(registry.Load(folder));
  EXPECT_EQ(registry.report.problems.size(), 101U);
  EXPECT_THAT(messages.back(), HasSubstr("there is more"));
}

TEST_F(SettingsFile, OfANewerVersionIsKeptOnce) {
  Put("format = 2\n[video]\nwidescreen = on\n");
  ASSERT_TRUE(registry.Load(folder));
  EXPECT_THAT(messages, ElementsAre(HasSubstr("(format 2, this one knows 1)")));
  EXPECT_TRUE(registry.Bool("video.widescreen"));
  // This path isn't the one that was loaded, so no copy is made.
  ASSERT_TRUE(registry.SaveFile(folder / "elsewhere.ini"));
  EXPECT_THAT(Names(), ElementsAre("elsewhere.ini", "settings.ini"));

  ASSERT_TRUE(registry.Save(folder));
  // The second save finds the copy already there and leaves it, so it still holds the player's
  // format 2 text and not the rewritten file.
  ASSERT_TRUE(registry.Save(folder));
  EXPECT_THAT(Names(), ElementsAre("elsewhere.ini", "settings.ini", "settings.ini.format2.bak"));
  EXPECT_THAT(Content("settings.ini.format2.bak"), testing::StartsWith("format = 2\n"));
  EXPECT_THAT(Content("settings.ini"), HasSubstr("\nformat = 1\n"));
}

TEST_F(SettingsFile, ThatCannotBeReadChangesNothingAndIsKept) {
  EXPECT_FALSE(registry.Load(folder));
  EXPECT_THAT(messages, IsEmpty());
  EXPECT_EQ(registry.report.path, folder / "settings.ini");

  // A folder in the file's place can be opened but neither read nor copied.
  registry.SetInt("audio.volume", 5);
  fs::create_directory(folder / "settings.ini");
  EXPECT_FALSE(registry.Load(folder));
  EXPECT_THAT(registry.report.problems, ElementsAre(HasSubstr("could not read ")));
  EXPECT_EQ(registry.Int("audio.volume"), 5);
  // The failed load marked the file as unreadable, so a copy has to succeed before it may be
  // replaced. Here the copy fails, the save is given up and the mark stays.
  EXPECT_FALSE(registry.Save(folder));
  EXPECT_THAT(messages.back(), HasSubstr("could not keep a copy of "));
  EXPECT_TRUE(fs::is_directory(folder / "settings.ini"));

  // By the time of the save the player's file can be read again.
  fs::remove(folder / "settings.ini");
  Put("mine");
  ASSERT_FALSE(base::ReplaceFile(folder / "settings.ini.unread1.bak", "older"));
  // The name with unread1 is taken, so the copy gets number 2. That success clears the mark, which
  // is why the second save adds no further copy.
  EXPECT_TRUE(registry.Save(folder));
  EXPECT_TRUE(registry.Save(folder));
  EXPECT_EQ(Content("settings.ini.unread2.bak"), "mine");
  EXPECT_THAT(Names(), ElementsAre("settings.ini", "settings.ini.unread1.bak", "settings.ini.unread2.bak"));

  // The length is given because the text holds null characters, at which a plain C string would
  // end.
  const std::string utf16("\xFF\xFE[\0a\0", 6);
  Put(utf16);
  EXPECT_FALSE(registry.Load(folder));
  EXPECT_TRUE(registry.Save(folder));
  EXPECT_EQ(Content("settings.ini.unread3.bak"), utf16);
}

TEST_F(SettingsFile, StaysWholeWhenItCannotBeReplaced) {
  Put("old");
  // A folder with the name of the temporary file makes the write fail before settings.ini is
  // touched.
  fs::create_directory(folder / "settings.ini.tmp");
  EXPECT_FALSE(registry.Save(folder));
  EXPECT_THAT(messages, ElementsAre("could not write " + (folder / "settings.ini.tmp").string()));
  EXPECT_EQ(Content("settings.ini"), "old");
}

TEST_F(SettingsFile, MayBeALinkAndPrivate) {
  Put("old");
  fs::permissions(folder / "settings.ini", fs::perms::owner_read | fs::perms::owner_write);
  fs::create_directory(folder / "synchronised");
  fs::rename(folder / "settings.ini", folder / "synchronised/a.ini");
  // A relative link is resolved from the folder that holds it. The save has to write through the
  // link and keep the permissions of the file behind it.
  fs::create_symlink("synchronised/a.ini", folder / "settings.ini");
  ASSERT_TRUE(registry.Save(folder));
  EXPECT_TRUE(fs::is_symlink(folder / "settings.ini"));
  EXPECT_EQ(Content("synchronised/a.ini"), registry.FileText());
  EXPECT_EQ(fs::status(folder / "synchronised/a.ini").permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

TEST_F(SettingsFile, NeedsSavingAfterAChoiceOfPresetThatChangesNoValue) {
  SavedState saved;
  saved.Remember(registry);
  EXPECT_FALSE(saved.Changed(registry));
  // Custom keeps the values in force, so just the preset itself differs from what was remembered.
  registry.ApplyPreset(Preset::kCustom);
  EXPECT_TRUE(saved.Changed(registry));
  saved.Remember(registry);
  EXPECT_FALSE(saved.Changed(registry));
  registry.SetInt("audio.volume", 1);
  EXPECT_TRUE(saved.Changed(registry));
}

} // namespace
} // namespace engine::settings
