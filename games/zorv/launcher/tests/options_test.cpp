#include "games/zorv/launcher/command_line.h"
#include "games/zorv/launcher/run_mode.h"
#include "games/zorv/launcher/tests/player_data.h"
#include "games/zorv/launcher/updates.h"

#include <gmock/gmock.h>

namespace zorv {
namespace {

using testing::ElementsAre;
using testing::Pair;

cli::Options Parse(std::vector<const char*> arguments) {
  arguments.insert(arguments.begin(), "zorv_launcher");
  return cli::Parse(static_cast<int>(arguments.size()), arguments.data());
}

TEST(CommandLine, HoldsTheOptionsOfOneRun) {
  const cli::Options options =
      Parse({"--disc=a=b.iso", "--preset", "ENHANCED", "--windowed", "-psn_0_1", "--save", "My Save", "", "--turn=12"});
  EXPECT_EQ(options.error, "");
  EXPECT_EQ(options.disc, "a=b.iso");
  EXPECT_THAT(cli::EnvFor(options, "a=1"),
              ElementsAre(Pair("ZORV_PRESET", "enhanced"), Pair("ZORV_SAVE_NAME", "My Save"),
                          Pair("ZORV_BATTLE_REPLAY_TURN", "12"), Pair("ZORV_SETTINGS", "a=1;video.fullscreen=off")));
  EXPECT_THAT(cli::EnvFor(Parse({"--fullscreen"}), "video.fullscreen=on"),
              ElementsAre(Pair("ZORV_SETTINGS", "video.fullscreen=on")));
}

TEST(CommandLine, TakesNamesOfDiscs) {
  EXPECT_EQ(Parse({"--disc", "--fullscreen"}).disc, "--fullscreen");
  EXPECT_EQ(Parse({"--", "-psn_0_1"}).disc, "-psn_0_1");
  const cli::Options options = Parse({"game.iso", "other.iso", "-"});
  EXPECT_EQ(options.disc, "game.iso");
  EXPECT_THAT(options.notes, ElementsAre("extra argument left out: other.iso", "extra argument left out: -"));
}

TEST(CommandLine, TellsTheFirstMistake) {
  const std::pair<std::vector<const char*>, const char*> cases[] = {
      {{"--disc"}, "The option --disc needs a value after it."},
      {{"--disc="}, "The option --disc needs a value after it."},
      {{"--preset", "Fast"}, "--preset must be \"original\" or \"enhanced\" (not \"Fast\")."},
      {{"--turn", "3a"}, "--turn needs a turn number (not \"3a\")."},
      {{"--fullscreen", "--windowed"}, "--fullscreen and --windowed can't be used together."},
      {{"--fullscreen=yes"}, "The option --fullscreen takes no value."},
      {{"--Help=x", "-x"}, "Unknown option --Help=x (--help lists the options)."},
  };
  for (const auto& [arguments, error] : cases) EXPECT_EQ(Parse(arguments).error, error);
  EXPECT_TRUE(Parse({"-x", "--help=me"}).help);
  EXPECT_TRUE(Parse({"/?"}).help);
  EXPECT_TRUE(Parse({"-v"}).version);
}

// The game runs in another folder, and the disc is remembered.
TEST(CommandLine, NamesFilesForEveryFolder) {
  const testkit::ScratchFolder folder;
  const std::filesystem::path before = std::filesystem::current_path();
  std::filesystem::current_path(folder.path());
  const Variable settings("ZORV_SETTINGS_DIR", "settings"), card("ZORV_CARD_DIR", "card");
  cli::Options options = Parse({"./game.iso", "--replay", "battle"});
  EXPECT_EQ(cli::Apply(options), "");
  EXPECT_EQ(std::getenv("ZORV_SETTINGS_DIR"), folder / "settings");
  EXPECT_EQ(std::getenv("ZORV_CARD_DIR"), folder / "card");
  std::filesystem::current_path(before);
  EXPECT_EQ(options.disc, folder / "game.iso");
  EXPECT_EQ(std::getenv("ZORV_BATTLE_REPLAY"), folder / "battle");
  unsetenv("ZORV_BATTLE_REPLAY");

  folder.Write("file", std::string());
  options.data_folder = folder / "file/data";
  EXPECT_THAT(cli::Apply(options), testing::EndsWith("can't be made or isn't a folder."));
}

TEST(RunMode, LeavesThePlayersFilesAloneInTests) {
  EXPECT_FALSE(PlayerFilesReadOnly());
  EXPECT_TRUE(presence_info::Allowed());
  const Variable no_switch("ZORV_TEST_RUN", "yes");
  EXPECT_FALSE(PlayerFilesReadOnly());
  const Variable script("ZORV_LAUNCHER_SCRIPT", "quit");
  EXPECT_TRUE(PlayerFilesReadOnly());
  EXPECT_FALSE(presence_info::Allowed());
  const Variable endpoint("ZORV_DISCORD_TEST", "/tmp/socket");
  EXPECT_TRUE(presence_info::Allowed());
  const Variable folder("ZORV_SETTINGS_DIR", "/somewhere/");
  EXPECT_FALSE(PlayerFilesReadOnly());
  EXPECT_EQ(SettingsFolder(), "/somewhere");
}

TEST(Updates, AreTestedOnThisComputerOnly) {
  PlayerData();
  const std::pair<const char*, bool> feeds[] = {
      {"file:///tmp/update.json", true},          {"http://127.0.0.1:8000/a@b.json", true},
      {"http://localhost/update.json", true},     {"", false},
      {"HTTP://localhost/update.json", false},    {"http://127.0.0.2/update.json", false},
      {"http://127.0.0.1:80@other.host/", false}, {"http://127.0.0.1:80?@other.host/", false},
  };
  const Variable key("ZORV_UPDATE_KEY", "a key");
  for (const auto& [address, taken] : feeds) {
    const Variable feed("ZORV_UPDATE_FEED", address);
    launcher::GameInfo::Updates updates;
    SetUpUpdates(updates, "/nowhere");
    EXPECT_EQ(updates.feed == address && updates.public_key == "a key", taken) << address;
    EXPECT_EQ(updates.version, kThisVersion);
  }
}

} // namespace
} // namespace zorv
