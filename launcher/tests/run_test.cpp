// Scripts drive the whole launcher, without a display, for a game that is made up.
#include "engine/mods/order.h"
#include "launcher/app.h"
#include "launcher/pictures/pictures.h"
#include "launcher/tests/scripted_launcher.h"

#include <gmock/gmock.h>

#include <array>
#include <thread>

namespace launcher {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;
using RunTest = ScriptedLauncher;

TEST_F(RunTest, PlaysADiscAndOutlivesTheGame) {
  const std::string log = Run("disc:/discs/good.iso|wait:disc|play|wait:game|quit");
  EXPECT_THAT(log, testing::ContainsRegex("ready; 5 script steps(.|\n)*started .*game \\(process(.|\n)*"
                                          "the game ended \\(exit code 7\\)(.|\n)*\\[launcher\\] closed\n$"));
  EXPECT_THAT(Settings(), HasSubstr("disc_path = /discs/good.iso"));
}

// The game has a settings page of its own: the launcher, which was open all the time, must not undo what it saved.
TEST_F(RunTest, KeepsWhatTheGameSaved) {
  folder_.Write("data/settings.ini", std::string("format = 1\npreset = original\n[audio]\nmaster_volume = 80\n"));
  MakeGame("sed -i 's/master_volume = 80/master_volume = 30/' '" + (folder_ / "data/settings.ini").string() + "'");
  Run("disc:good.iso|wait:disc|play|wait:game|set:system.launcher_stays_open=on|quit");
  EXPECT_THAT(Settings(), AllOf(HasSubstr("master_volume = 30"), HasSubstr("launcher_stays_open = on")));
}

TEST_F(RunTest, PutsOnlyItsOwnChangesOnTopOfAnotherLaunchers) {
  for (const std::string id : {"a", "b", "c"}) {
    folder_.Write("data/mods/" + id + "/mod.json", R"({"name": "N", "game": "zorv", "id": ")" + id + "\"}");
  }
  App first(info_), second(info_);
  for (App* const app : {&first, &second}) app->LoadSettings(), app->ReloadMods();
  for (const char* step : {"preset:enhanced", "set:audio.master_volume=30", "mod:a=on"}) second.DoStep(step);
  second.mods.Named("other");
  second.SaveMods();
  second.SaveSettingsIfChanged();

  for (const char* step : {"set:system.launcher_stays_open=on", "mod:b=on"}) first.DoStep(step);
  first.SaveSettingsIfChanged();
  EXPECT_THAT(Settings(), AllOf(HasSubstr("\npreset = enhanced"), HasSubstr("\nmaster_volume = 30"),
                                HasSubstr("\nlauncher_stays_open = on")));
  EXPECT_TRUE(first.mods_outdated);
  engine::mods::MoveMod(first.mods.Active(), 2, -1);
  first.SaveMods();
  EXPECT_THAT(folder_.Files()["data/mods.ini"], HasSubstr("a = on\nc = off\nb = on\n\n[profile other]"));

  second.DoStep("preset:original");
  second.SaveSettingsIfChanged();
  EXPECT_THAT(Settings(), AllOf(HasSubstr("\npreset = original"), HasSubstr("\nlauncher_stays_open = on")));
  first.TakeOthersSettings(); // as before it starts the game
  EXPECT_EQ(first.settings.preset, engine::settings::Preset::kOriginal);
}

TEST_F(RunTest, SavesLaterWhatCouldntBeSavedAtOnce) {
  const std::array in_the_way = {folder_ / "data/settings.ini.tmp", folder_ / "data/mods.ini.new"};
  for (const std::filesystem::path& path : in_the_way) std::filesystem::create_directories(path);
  App app(info_);
  app.LoadSettings();
  app.DoStep("set:audio.master_volume=20");
  app.SaveSettingsIfChanged();
  EXPECT_THAT(app.settings_error.Words(), HasSubstr("couldn't be saved"));
  EXPECT_EQ(app.settings_messages.size(), 1U);
  app.mods.Active().entries = {{"a", true}};
  app.SaveMods();
  app.ReloadMods(); // as after a game
  for (const std::filesystem::path& path : in_the_way) std::filesystem::remove(path);
  app.SaveAgain(); // as before it starts the game, and at its end
  EXPECT_THAT(folder_.Files()["data/mods.ini"], HasSubstr("\na = on"));
  EXPECT_THAT(Settings(), HasSubstr("\nmaster_volume = 20"));
  EXPECT_TRUE(app.settings_error.empty());
  EXPECT_TRUE(app.settings_messages.empty());
}

TEST_F(RunTest, StartsAWaitingGameOnlyWithTheDiscThatItWasMeantFor) {
  info_.prepare_shaders = [](const std::string&, const auto&, const GameInfo::Stopped& stop, std::string&) {
    for (int i = 0; i < 30 && !stop(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return true;
  };
  EXPECT_THAT(Run("disc:doubtful.iso|wait:disc|play|wait:game|quit"),
              AllOf(HasSubstr("play: starts once the shaders are prepared"), HasSubstr("the game ended")));
  EXPECT_THAT(Run("disc:good.iso|wait:disc|play|disc:doubtful.iso|wait:game|quit"),
              AllOf(HasSubstr("play: starts once the shaders are prepared"), Not(HasSubstr("the game ended"))));
}

TEST_F(RunTest, ChecksADiscAgainThatHasChangedSinceItsCheck) {
  const std::string disc = folder_.Write("good.iso", std::string("half"));
  info_.read_save = [&, checks = 0](const std::string& checked, const StopFlag&) mutable {
    if (!checked.empty() && checks++ == 0) folder_.Write("good.iso", std::string("the whole"));
    return SaveSummary{};
  };
  EXPECT_THAT(Run("disc:" + disc + "|wait:disc|play|wait:game|quit"),
              AllOf(HasSubstr("so it is checked again first"), HasSubstr("the game ended")));
}

TEST_F(RunTest, TellsOfTheEndsThatTheGameCant) {
  for (const auto& [end, words] : {std::pair("kill -SEGV $$", "The game crashed"),
                                   {"exit 3", "The game crashed"},
                                   {"exit 127", "this PC lacks something"},
                                   {"exit 1", ""}}) {
    MakeGame(end);
    App app(info_);
    Run(app, "disc:good.iso|wait:disc|play|wait:game|quit");
    EXPECT_THAT(app.play_error.Words(), HasSubstr(words)) << end;
    EXPECT_EQ(app.play_error.empty(), std::string_view(words).empty()) << end;
  }
}

TEST_F(RunTest, ClosesOnlyForAGameThatRuns) {
  MakeGame("exit 127");
  App app(info_);
  Text error;
  Play(app, {[&] { app.SelectDisc("good.iso"); }, [&] { app.Play(false); }, [&] { sys::Ended(app.game, 10'000); },
             [&] { error = app.play_error; }});
  EXPECT_FALSE(error.empty()) << "the launcher had closed";

  MakeGame("exec sleep 5 >/dev/null 2>&1");
  EXPECT_THAT(Run("disc:good.iso|wait:disc|play"), AllOf(HasSubstr("started "), Not(HasSubstr("the game ended"))));
}

TEST_F(RunTest, LooksAtTheSavesOfTheOtherEditionAsSoonAsItsDiscIsThere) {
  info_.saves.saves_root = folder_ / "data";
  info_.saves.saves_folder_of = [this](const std::string& edition) { return folder_ / "data" / edition; };
  std::vector<std::string> looked_at;
  info_.saves.save_row_of = [&](const std::filesystem::path& slot) {
    looked_at.push_back(slot.lexically_relative(folder_.path()));
    return GameInfo::SaveRow{};
  };
  Run("disc:tessiv.iso|wait:disc|wait:nothing|quit");
  ASSERT_FALSE(looked_at.empty());
  EXPECT_EQ(looked_at.front(), "data/");
  EXPECT_EQ(looked_at.back(), "data/Tessiv");
}

TEST_F(RunTest, AsksNewPlayersAlone) {
  SetVariable("ZORV_LAUNCHER_ASK_PRESET", "1");
  EXPECT_THAT(Run("quit"), HasSubstr("first start: asking which preset"));
  EXPECT_THAT(Settings(), HasSubstr("preset = enhanced"));
  EXPECT_THAT(Run("quit"), HasSubstr("first start: asking which preset")); // it wasn't answered
  EXPECT_THAT(Run("welcome:original|quit"), HasSubstr("preset chosen in the first window: Original"));
  EXPECT_THAT(Settings(), HasSubstr("preset = original"));
  EXPECT_THAT(Run("quit"), Not(HasSubstr("first start")));

  // Settings that can't be read are those of a player all the same, and are kept.
  folder_.Clear();
  MakeGame("");
  std::filesystem::create_directories(folder_ / "data/settings.ini/not a file");
  EXPECT_THAT(Run("quit"), Not(HasSubstr("first start")));
  EXPECT_TRUE(std::filesystem::exists(folder_ / "data/settings.ini/not a file"));
}

TEST_F(RunTest, AsksAgainForTheFolderThatANewPlayerHasntChosen) {
  for (const char* variable : {"HOME", "XDG_DATA_HOME"}) SetVariable(variable, (folder_ / "home").string());
  SetVariable("ZORV_LAUNCHER_ASK_DATA", "1");
  constexpr char kQuestion[] = "first start: asking where the data is kept";
  EXPECT_THAT(Run("welcome:enhanced|quit"), HasSubstr(kQuestion));
  EXPECT_THAT(Run("quit"), HasSubstr(kQuestion));
  EXPECT_THAT(Run("data:first=user|quit"), HasSubstr(kQuestion));
  EXPECT_THAT(Run("quit"), Not(HasSubstr(kQuestion)));
}

TEST_F(RunTest, SavesACustomPresetThatChangesNothing) {
  Run("preset:enhanced|preset:custom|quit");
  EXPECT_THAT(Settings(), AllOf(HasSubstr("preset = custom"), HasSubstr("based_on = enhanced")));
}

TEST_F(RunTest, LeavesThePlayersFilesAloneInATestRun) {
  info_.player_files_read_only = true;
  info_.read_only_notice = "not saved";
  std::filesystem::create_directories(folder_ / "data/mods/a-mod");
  folder_.Write("data/mods/a-mod/mod.json", std::string(R"({"id": "a-mod", "name": "A mod"})"));
  const auto before = folder_.Files();
  EXPECT_THAT(Run("disc:good.iso|wait:disc|mod:A-MOD=on|welcome:enhanced|play|wait:game|quit"),
              AllOf(HasSubstr("settings: not saved"), HasSubstr("mods: not saved"), HasSubstr("the game ended")));
  EXPECT_EQ(folder_.Files(), before);
}

TEST_F(RunTest, TakesPicturesOfAnySize) {
  Run("size:640x480|shot:" + (folder_ / "new/a.png").string() + "|quit");
  const icon::Image picture = LoadPng(folder_ / "new/a.png");
  EXPECT_EQ(picture.width, 820); // the window's least width
  EXPECT_EQ(picture.height, 560);
}

TEST_F(RunTest, SaysWhatItCantDo) {
  EXPECT_THAT(Run("page:attic|set:system.language|preset:odd|port:5|mod:none|key:a|pad:a+q|size:9x9|dance|:x|quit"),
              AllOf(HasSubstr("no such page: attic"), HasSubstr("refused: system.language"),
                    HasSubstr("no such preset: odd"), HasSubstr("expected port:1..4"),
                    HasSubstr("no such mod in the list: none"), HasSubstr("expected key:<button>=<scancode>"),
                    HasSubstr("no such controller button: q"), HasSubstr("expected size:<width>x<height>"),
                    HasSubstr("unknown step: dance"), HasSubstr("unknown step: :x")));
}

TEST_F(RunTest, LooksForTheGameBeforeItAsksAnything) {
  info_.game_program = folder_ / "missing";
  App app(info_);
  Play(app, {[&] { app.SelectDisc("doubtful.iso"); }, [&] { app.Play(false); }});
  EXPECT_FALSE(app.confirm_play);
  EXPECT_THAT(app.play_error.English(), HasSubstr("missing, No such file or directory"));
}

} // namespace
} // namespace launcher
