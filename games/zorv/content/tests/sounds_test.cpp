#include "games/zorv/content/tests/loaded_mods.h"

#include "base/files.h"
#include "engine/audio/sfx.h"
#include "engine/formats/fsys_write.h"
#include "games/zorv/content/sounds.h"
#include "testkit/script.h"
#include "testkit/sound.h"

namespace zorv::content {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ModSounds : public LoadedMods {
protected:
  void WriteEffects(const std::string& mod, const std::string& entries) {
    Write(mod + "/sounds/effects.json", "{'effects': [" + entries + "]}");
    Write(mod + "/sounds/blip.wav", testkit::WavFile{.data = base::Bytes(600, 9)}.Make());
  }
};

TEST_F(ModSounds, ReplaceTheSamplesThatTheyMean) {
  // Effect 11 starts one sample, 10 two, 20 none.
  WriteEffects("one", "{'fx': 11.9, 'file': 'blip.wav', 'note': 1, 'comment': 2},"
                      "{'fx': 10, 'all': true, 'file': 'sounds/blip.wav', 'loop': 'keep'},"
                      "{'sample': 5, 'bank': 'battle', 'file': 'blip.wav', 'loop': false, 'volume': 8}");
  Load({"one"});
  EXPECT_THAT(Told("Sound effects"), ElementsAre(HasSubstr("line 1: \"comment\" is not a key of an effect; ignored."),
                                                 "Sound effects of mods: 4 replaced."));
  EXPECT_NE(File("Sound/SND_SE.samp"), nullptr);
  EXPECT_NE(File("Sound/SND_SE_BATTLE.samp"), nullptr);
  EXPECT_EQ(File("Sound/SND_MUSIC_ATMOS.samp"), nullptr);
}

TEST_F(ModSounds, KeepTheGamesEffectForAnEntryThatIsNoGood) {
  const std::pair<const char*, const char*> cases[] = {
      {"5", "each entry must be an object"},
      {"{'fx': 11}", "\"file\" (a WAV or OGG of the mod) is missing"},
      {"{'fx': 11, 'file': '../blip.wav'}", "there is no file \"../blip.wav\" in the mod"},
      {"{'fx': 11, 'sample': 5, 'file': 'blip.wav'}", "give exactly one of"},
      {"{'fx': '11', 'file': 'blip.wav'}", "\"fx\" must be a whole number"},
      {"{'fx': 1e300, 'file': 'blip.wav'}", "this disc has no effect 9000000000000000000"},
      {"{'fx': 20, 'file': 'blip.wav'}", "effect 20 does not start a sample itself"},
      {"{'fx': 10, 'file': 'blip.wav'}", "effect 10 plays 2 different samples"},
      // The next entry fails whatever other entries have read before.
      {"{'fx': 11, 'bank': 'battle', 'file': 'blip.wav'}", "this disc has no effect 11"},
      {"{'sample': 6, 'file': 'blip.wav'}", "sample 6 is in more than one bank"},
      {"{'sample': 9, 'bank': 'menu', 'file': 'blip.wav'}", "this disc has no sample 9 in the bank \"menu\""},
      {"{'fx': 11, 'file': 'effects.json'}", "\"effects.json\" can't be used ("},
      {"{'fx': 11, 'volume': 0, 'file': 'blip.wav'}", "\"volume\" must be a number above 0"},
      {"{'fx': 11, 'loop': 'yes', 'file': 'blip.wav'}", "\"loop\" is true, false or \"keep\""},
  };
  std::string entries;
  std::vector<testing::Matcher<std::string>> expected;
  for (const auto& [entry, problem] : cases) {
    entries += (entries.empty() ? "" : ",") + std::string(entry);
    expected.push_back(testing::AllOf(HasSubstr(problem), testing::EndsWith(" That effect keeps the game's sound.")));
  }
  WriteEffects("one", entries);
  Write("two/sounds/effects.json", "[]");
  Write("three/sounds/effects.json", "{'effects': {}}");
  Load({"one", "two", "three"});
  std::vector<std::string> told = Told();
  ASSERT_GE(told.size(), 2U);
  EXPECT_THAT(told[0], HasSubstr("sounds/effects.json needs \"effects\": [ ... ]; it is not used."));
  EXPECT_THAT(told[1], HasSubstr("sounds/effects.json is not valid JSON (); it is not used."));
  told.erase(told.begin(), told.begin() + 2);
  EXPECT_THAT(told, testing::ElementsAreArray(expected));
  EXPECT_THAT(result_.replacements, IsEmpty());
}

TEST_F(ModSounds, AddSongsThatScriptsNameBeforeTheyHaveNumbers) {
  const auto [load, song] = testkit::LoadInteger(Rudo_SongPlaceholder("tune"));
  testkit::Script script = testkit::SmallScript();
  script.code = {load, song, 0x08000000};
  for (const std::string mod : {"one", "two"}) {
    Write(mod + "/sounds/songs.json",
          "{'songs': [{'name': 'tune', 'file': 'tune.ogg', 'volume': 90.7}, {'name': 'tune', 'file': 'tune.ogg'},"
          "{'name': 'bad name', 'file': 'tune.ogg'}, {'name': 'mute', 'file': 'songs.json'}]}");
    Write(mod + "/sounds/tune.ogg", testkit::SmallOgg());
  }
  Write("two/fsys/common.fsys/common", testkit::MakeScript(script));
  Load({"one", "two"});
  EXPECT_THAT(Told(), Contains(HasSubstr("the song \"tune\": another song of this mod has the same name.")).Times(2));
  EXPECT_THAT(Told(), Contains(HasSubstr("a song needs a \"name\"")).Times(2));
  EXPECT_THAT(Told(), Contains(HasSubstr("the song \"mute\": the file can't be used (")).Times(2));
  EXPECT_THAT(RowNames("snd_data"), ElementsAre("1507 song:tune", "1508 song:tune"));
  EXPECT_EQ(Rows("snd_data")[0]->bytes[1], 90);
  EXPECT_EQ(sound::SongNumber("two:tune"), 1508);
  EXPECT_EQ(sound::SongNumber("tune"), -1) << "two mods have one";

  script.code[1] = 1508;
  EXPECT_EQ(Entry("common.fsys", "common"), testkit::MakeScript(script));
  EXPECT_EQ(File("common.fsys")->mods, "two");
}

TEST_F(ModSounds, KeepSongsForTheNextLoad) {
  const auto load = [&](const std::string& loop) {
    Write("one/sounds/songs.json", "{'songs': [{'name': 'tune', 'file': 'tune.ogg'" + loop + "}]}");
    Load({"one"});
    const engine::mods::Replacement* const song = File("stm_modsong5001.fsys");
    return song == nullptr ? std::filesystem::path() : song->file;
  };
  Write("one/sounds/tune.ogg", testkit::SmallOgg());
  const std::filesystem::path made = load("");
  const std::vector<std::string> told = Told("The song");
  EXPECT_THAT(told, testing::Not(IsEmpty()));
  std::error_code error;
  const std::uintmax_t size = std::filesystem::file_size(made);
  const std::string kept(size, 'k');
  ASSERT_FALSE(base::ReplaceFile(made, kept));
  EXPECT_EQ(load(""), made);
  EXPECT_EQ(base::ReadTextFile(made, size, error), kept);
  EXPECT_EQ(Told("The song"), told);

  Write("anthem/sounds/songs.json", "{'songs': [{'name': 'anthem', 'file': 'tune.ogg', 'loop': false}]}");
  Write("anthem/sounds/tune.ogg", testkit::SmallOgg());
  Load({"anthem", "one"});
  const engine::mods::Replacement* const moved = File("stm_modsong5002.fsys");
  ASSERT_NE(moved, nullptr);
  EXPECT_EQ(moved->file, made);
  EXPECT_EQ(base::BigEndian(moved->bytes).U32(8), 5002U) << "another mod's song has taken its number";

  std::filesystem::resize_file(made, 1000);
  EXPECT_EQ(load(""), made);
  EXPECT_EQ(std::filesystem::file_size(made), size) << "half an archive is no song";

  std::filesystem::last_write_time(made, std::filesystem::file_time_type::clock::now() - std::chrono::days(31));
  EXPECT_NE(load(", 'loop': false"), made);
  EXPECT_FALSE(std::filesystem::exists(made)) << "nobody has used it for a month";
}

TEST_F(ModSounds, SayWhichSongsAreTooMany) {
  std::string songs;
  for (int i = 0; i < 64; ++i) songs += "{'name': 'tune', 'file': 'tune.ogg'},";
  Write("one/sounds/songs.json", "{'songs': [" + songs + "{'name': 'last', 'file': 'tune.ogg'}]}");
  Write("one/sounds/tune.ogg", testkit::SmallOgg());
  Load({"one"});
  EXPECT_THAT(Told(), Contains(HasSubstr("the song \"last\" and all behind it are not added")));
}

TEST_F(ModSounds, NumberSongsInAnArchiveThatLiesInAFolder) {
  const auto [load, song] = testkit::LoadInteger(Rudo_SongPlaceholder("tune"));
  testkit::Script script = testkit::SmallScript();
  script.code = {load, song, 0x08000000};
  const engine::formats::FsysMember members[] = {{.id = 1 << 16, .type = 7, .name = "story", .stored = {1}}};
  Write("one/files/rooms/far.fsys", engine::formats::MakeFsys(1, members));
  Write("one/fsys/rooms/far.fsys/story", testkit::MakeScript(script));
  Write("one/sounds/songs.json", "{'songs': [{'name': 'tune', 'file': 'tune.ogg'}]}");
  Write("one/sounds/tune.ogg", testkit::SmallOgg());
  Load({"one"});
  script.code[1] = 1507;
  EXPECT_EQ(Entry("rooms/far.fsys", "story"), testkit::MakeScript(script));
}

} // namespace
} // namespace zorv::content
