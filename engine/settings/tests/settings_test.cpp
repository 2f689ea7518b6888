/*
 * Tests the registry without a file: which definitions it accepts, how it parses values, and how
 * presets, saved choices and overrides for one run combine into the value in force. The fixture
 * collects warnings in a list, and most tests start from the settings of AddSample. Results are
 * observed through handles, the revision counter and the texts of Summary and ReplayText.
 */
#include "engine/settings/settings.h"

#include <gmock/gmock.h>

#include <thread>

namespace engine::settings {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;

Definition Switch(std::string id) {
  return Definition::Bool(std::move(id), Category::kVideo, "Switch", "Help.", false, false);
}

class Settings : public testing::Test {
protected:
  Settings() {
    registry.warn = [this](const std::string& message) { messages.push_back(message); };
  }

  // Adds a setting of each kind; "wide" and "speed" follow the presets.
  void AddSample() {
    registry.Add(Definition::Bool("video.wide", Category::kVideo, "Wide", "", false, true));
    registry.Add(Definition::Enum("game.speed", Category::kGameplay, "Speed", "",
                                  {{"slow", "Slow"}, {"2x", "2x"}, {"3x", "3x"}}, "slow", "2x"));
    registry.Add(Definition::Int("audio.volume", Category::kAudio, "Volume", "", 0, 100, 100, 0).Preference());
    // This check allows three characters at most. Outer blanks and line breaks are refused
    // separately, even in a text that is short enough, such as " F7".
    registry.Add(Definition::Text("video.key", Category::kVideo, "Key", "", "F8", "", [](std::string_view text) {
                   return text.size() <= 3;
                 }).Preference());
    registry.Add(Definition::Float("system.clock", Category::kSystem, "Clock", "", 1, 16, 1, 1)
                     .Testing()
                     .FormerIds({"system.turbo"}));
  }

  Registry registry;
  std::vector<std::string> messages;
};

TEST_F(Settings, RefusesMalformedDefinitions) {
  ASSERT_TRUE(registry.Add(Switch("video.wide").FormerIds({"video.old_wide"})));
  const auto choices = [](std::vector<Choice> list, const char* original) {
    return Definition::Enum("a.b", Category::kVideo, "", "", std::move(list), original, "x");
  };
  // The flag is set directly because a definition with different defaults is accepted after a call
  // of Preference(), as the volume in AddSample is with 100 and 0.
  Definition uneven = Definition::Bool("a.b", Category::kVideo, "", "", false, true);
  uneven.preference = true;
  const std::vector<std::pair<Definition, const char*>> cases = {
      {Switch("video"), "must look like \"section.name\""},
      {Switch("video..scale"), "must look like"},
      {Switch(".video.x"), "must look like"},
      {Switch("video.x."), "must look like"},
      {Switch("Video.scale"), "must look like"},
      {Switch("video.wide"), "setting \"video.wide\" not registered: the id is already taken"},
      {Switch("video.old_wide"), "the id is already taken"},
      {Switch("a.b").FormerIds({"a.b"}), "former id \"a.b\" is malformed or already taken"},
      {Switch("a.b").FormerIds({"video.old_wide"}), "former id \"video.old_wide\""},
      {choices({{"x", ""}, {"a.b", ""}}, "x"), "choice \"a.b\" has a malformed id"},
      {choices({{"x", ""}, {"x", ""}}, "x"), "choice \"x\" appears twice"},
      {choices({{"x", ""}}, "y"), "a preset default is outside the allowed values"},
      {uneven, "a preference must have the same default in every preset"},
  };
  for (const auto& [definition, reason] : cases) {
    messages.clear();
    // A refused definition must not occupy its id: a.b comes back in several cases and still gets
    // the reason meant for it.
    EXPECT_FALSE(registry.Add(definition));
    EXPECT_THAT(messages, ElementsAre(HasSubstr(reason)));
  }
  EXPECT_EQ(registry.entries.size(), 1U);
  EXPECT_TRUE(registry.Add(Switch("a_1.b_2.c")));
}

TEST_F(Settings, ReadValuesStrictly) {
  AddSample();
  const std::vector<std::tuple<const char*, std::vector<const char*>, std::vector<const char*>>> cases = {
      {"video.wide", {"on", "yes", "1", "true", "off", "no", "0", "false"}, {"Yes", "TRUE", " on", "2", ""}},
      {"audio.volume", {"0", "100", "007"}, {"101", "-1", "+1", " 1", "1.0", "", "99999999999"}},
      {"system.clock", {"1.5", "16", "1e1"}, {"1,5", "+2", "0x10", "nan", "inf", "", "2 ", "16.1"}},
      {"game.speed", {"slow", "3x"}, {"Slow", "4x", ""}},
      {"video.key", {"", "F 7"}, {" F7", "F7\t", "F\n7", "Home"}},
  };
  for (const auto& [id, good, bad] : cases) {
    const Definition& definition = registry.entries[registry.Find(id)].def;
    Value value;
    for (const char* const text : good) EXPECT_TRUE(registry.ParseValue(definition, text, value)) << id << text;
    for (const char* const text : bad) EXPECT_FALSE(registry.ParseValue(definition, text, value)) << id << text;
  }
  const std::size_t clock = registry.Find("system.clock");
  // Numbers are written without needless digits, so 2 has no decimals and 0.1F gives 0.1. An index
  // outside the three choices, such as 7, gives a question mark.
  EXPECT_EQ(registry.TextOf(clock, {.f = 2}), "2");
  EXPECT_EQ(registry.TextOf(clock, {.f = 0.1F}), "0.1");
  EXPECT_EQ(registry.TextOf(registry.Find("game.speed"), {.i = 7}), "?");
}

TEST_F(Settings, HandlesFollowTheValueInForce) {
  AddSample();
  const auto wide = registry.Bool("video.wide");
  const auto speed = registry.Enum("game.speed");
  // The handles were taken before these thousand settings make the registry grow, so they must not
  // depend on entries staying where they were in memory.
  for (int i = 0; i < 1000; ++i) registry.Add(Switch("many.s" + std::to_string(i)));
  EXPECT_FALSE(wide);
  EXPECT_TRUE(registry.SetBool("video.wide", true));
  EXPECT_TRUE(wide);
  EXPECT_TRUE(registry.Override("game.speed", "3x"));
  EXPECT_EQ(speed, registry.ChoiceIndex("game.speed", "3x"));
  // While an override holds, a setter changes just the saved value: speed stays at index 2 (3x)
  // until ClearOverrides brings out index 1 (2x).
  EXPECT_TRUE(registry.SetEnum("game.speed", "2x"));
  EXPECT_EQ(speed, 2);
  registry.ClearOverrides();
  EXPECT_EQ(speed, 1);

  // An unknown id or a wrong type gives a handle that isn't valid, and reading such a setting
  // gives false or an empty text. Setters return false and leave the old value.
  EXPECT_FALSE(registry.Bool("no.such").valid());
  EXPECT_FALSE(registry.Bool("no.such"));
  EXPECT_FALSE(registry.Int("video.wide").valid());
  EXPECT_EQ(registry.Text("audio.volume"), "");
  EXPECT_FALSE(registry.SetInt("video.wide", 1));
  EXPECT_FALSE(registry.SetEnum("game.speed", "4x"));
  EXPECT_FALSE(registry.SetText("video.key", "long"));
  EXPECT_EQ(registry.Text("video.key"), "F8");
}

TEST_F(Settings, LeavingAPresetMakesItCustom) {
  AddSample();
  registry.ApplyPreset(Preset::kEnhanced);
  EXPECT_TRUE(registry.Bool("video.wide"));
  EXPECT_FALSE(registry.is_original);

  const int revision = registry.revision;
  // Setting the same value again succeeds but is no change, so the revision stays. The volume does
  // change and raises it by one, yet as a preference it leaves the preset at enhanced.
  EXPECT_TRUE(registry.SetBool("video.wide", true));
  EXPECT_EQ(registry.revision, revision);
  EXPECT_TRUE(registry.SetInt("audio.volume", 5));
  EXPECT_EQ(registry.revision, revision + 1);
  EXPECT_EQ(registry.preset, Preset::kEnhanced);

  // Wide follows the preset, so changing it makes the preset custom, based on enhanced. Choosing
  // custom keeps that base, and a setting registered later starts from it too: video.late is on.
  EXPECT_TRUE(registry.SetBool("video.wide", false));
  EXPECT_EQ(registry.preset, Preset::kCustom);
  EXPECT_EQ(registry.based_on, Preset::kEnhanced);
  registry.ApplyPreset(Preset::kCustom);
  EXPECT_EQ(registry.based_on, Preset::kEnhanced);
  registry.Add(Definition::Bool("video.late", Category::kVideo, "", "", false, true));
  EXPECT_TRUE(registry.Bool("video.late"));

  registry.ApplyPreset(Preset::kOriginal);
  // The volume of 5 survives the change of preset and doesn't count against being original.
  EXPECT_TRUE(registry.is_original);
  EXPECT_EQ(registry.Int("audio.volume"), 5);
}

TEST_F(Settings, OverridesHoldForThisRunOnly) {
  AddSample();
  EXPECT_EQ(registry.Summary(), "original (preset original)");
  EXPECT_EQ(registry.ReplayText(), "preset=original");

  // A testing setting refuses the normal setter; an override is how it gets a value.
  EXPECT_FALSE(registry.SetFloat("system.clock", 4));
  // Blanks, empty parts and the former id system.turbo are accepted, and the result counts the
  // refused parts. The preset puts overrides on wide (on) and speed (2x), then game.speed=3x
  // replaces the latter, while the saved preset and values stay original.
  EXPECT_EQ(registry.ApplyOverrides(" preset = enhanced ;\t; game.speed=3x;system.turbo = 4\r\n"), 0U);
  EXPECT_EQ(registry.preset, Preset::kOriginal);
  EXPECT_FALSE(registry.SavedValueOf(registry.Find("video.wide")).i);
  EXPECT_EQ(registry.Summary(), "not original (preset original): video.wide=on, game.speed=3x"
                                "; for this run: video.wide=on, game.speed=3x, system.clock=4");
  EXPECT_EQ(registry.ReplayText(), "preset=original;video.wide=on;game.speed=3x");

  // Custom stands for the saved values here: the overrides of wide and speed go, and that of the
  // clock stays.
  EXPECT_EQ(registry.ApplyOverrides("preset=custom"), 0U);
  EXPECT_EQ(registry.Summary(), "original (preset original); for this run: system.clock=4");
  const int revision = registry.revision;
  registry.ClearOverride(registry.Find("system.clock"));
  // Clearing an override that is already gone, or npos, changes nothing, so the three calls raise
  // the revision once.
  registry.ClearOverride(registry.Find("system.clock"));
  registry.ClearOverride(npos);
  EXPECT_EQ(registry.revision, revision + 1);

  // Five parts, five refusals. The last one is split at its first equals sign, so the value tried
  // for video.wide is "a=b".
  EXPECT_EQ(registry.ApplyOverrides("video.wide;=on;preset=fast;no.such=1;video.wide=a=b"), 5U);
  EXPECT_THAT(messages,
              ElementsAre("override \"video.wide\" is not \"id=value\"; ignored",
                          "override \"=on\" is not \"id=value\"; ignored", "override: unknown preset \"fast\"; ignored",
                          "override \"no.such\": no such setting; ignored",
                          "override \"video.wide=a=b\": not a valid value; ignored"));
}

TEST_F(Settings, TakeOverWhatTheFileHeldForThem) {
  // These stand for values that a load kept for settings not registered yet. Add removes them
  // whether it can use them or not, and for video.wide the value under the former id wins, on over
  // off.
  registry.unknown_values = {{"video.old", "on"}, {"video.wide", "off"}, {"a.bad", "maybe"}, {"a.test", "on"}};
  registry.Add(Switch("video.wide").FormerIds({"video.old"}));
  registry.Add(Switch("a.bad"));
  registry.Add(Switch("a.test").Testing());
  EXPECT_TRUE(registry.Bool("video.wide"));
  EXPECT_THAT(registry.unknown_values, IsEmpty());
  EXPECT_THAT(registry.report.former_ids_found, ElementsAre(Pair("video.old", "video.wide")));
  EXPECT_THAT(messages,
              ElementsAre("settings.ini: \"a.bad = maybe\" is not a valid value; using the default",
                          "settings.ini: \"a.test\" can only be set for one run (not in settings.ini); ignored"));
}

TEST_F(Settings, TextsAreReadWhileTheyChange) {
  AddSample();
  // The jthread stops and joins its reader when the test ends, while the fixture's registry still
  // exists. Until then the reader must see a whole text, F8 or abc, although SetText keeps
  // replacing it and 100 settings are added meanwhile.
  std::jthread reader([this](const std::stop_token& stop) {
    while (!stop.stop_requested()) EXPECT_THAT(registry.Text("video.key"), testing::AnyOf("F8", "abc"));
  });
  for (int i = 0; i < 2000; ++i) {
    registry.SetText("video.key", i % 2 != 0 ? "F8" : "abc");
    if (i % 20 == 0) registry.Add(Switch("more.s" + std::to_string(i)));
  }
}

} // namespace
} // namespace engine::settings
