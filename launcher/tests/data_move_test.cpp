// The player's data is neither moved nor removed while anything else is at work on it.
#include "launcher/app.h"
#include "launcher/tests/scripted_launcher.h"
#include "platform/claim/folder_claim.h"

#include <gmock/gmock.h>

namespace launcher {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;

class DataMoveTest : public ScriptedLauncher {
protected:
  DataMoveTest() {
    info_.name = "Data Move Test"; // the folder of each name is looked up once
    SetVariable("ZORV_DATA_FOLDER", (folder_ / "data").string());
    folder_.Write("data/saves/a.gci", std::string("save"));
  }
};

TEST_F(DataMoveTest, WaitsForOtherWork) {
  App app(info_);
  const auto before = folder_.Files();
  app.remove_state = RemoveState::kAsked; // the update begins after the questions
  app.data_state = DataState::kAsked;
  app.update_job.Start([](const StopFlag&) { return JobStopped{}; });
  for (const auto act : {&App::StartMoveData, &App::RemoveAllData}) {
    app.data_message = {};
    (app.*act)();
    EXPECT_THAT(app.data_message.English(), HasSubstr("still working"));
  }
  EXPECT_FALSE(app.data_job.Running());
  EXPECT_EQ(folder_.Files(), before);

  EXPECT_THAT(Run("data:move=yes|data:remove=yes|quit"),
              AllOf(HasSubstr("data: This run keeps its data in a folder"), HasSubstr("data: This folder was chosen")));
  info_.player_files_read_only = true;
  EXPECT_THAT(Run("data:remove=yes|quit"), HasSubstr("data: Test run on the player's own files"));
  EXPECT_TRUE(fs::exists(folder_ / "data/saves/a.gci"));
}

TEST_F(DataMoveTest, WaitsForTheConverterOfAnotherLauncher) {
  info_.extra.sources = {{.id = "clash"}};
  App app(info_);
  const auto before = folder_.Files();
  port_claim::FolderClaims converter;
  ASSERT_TRUE(converter.Take(folder_ / "data/extra_assets/clash"));
  for (const auto act : {&App::StartMoveData, &App::RemoveAllData}) {
    app.data_message = {};
    (app.*act)();
    EXPECT_THAT(app.data_message.English(), HasSubstr("still working"));
  }
  EXPECT_EQ(folder_.Files(), before);
}

// The other launcher may stand still in the middle of its change. If it stood still before that, and the data has moved
// since, it changes nothing.
TEST_F(DataMoveTest, WaitsForAChangeOfSavesInAnotherLauncher) {
  info_.name = "Data Move Test, saves";
  App app(info_), other(info_);
  Text reason;
  EXPECT_TRUE(other.TakeSaves(reason));
  for (const auto act : {&App::StartMoveData, &App::RemoveAllData}) {
    app.data_message = {};
    (app.*act)();
    EXPECT_THAT(app.data_message.English(), HasSubstr("still working"));
  }
  EXPECT_TRUE(other.TakeSaves(reason)) << "the change goes on";

  other.saves_claim.reset();
  fs::rename(folder_ / "data", folder_ / "moved");
  EXPECT_FALSE(other.TakeSaves(reason));
}

// Other launchers don't change the saves meanwhile either.
TEST_F(DataMoveTest, KeepsGamesAwayUntilItHasEnded) {
  const fs::path folder = PortUser_Folder(info_.name.c_str());
  App app(info_), other(info_);
  Text reason;
  EXPECT_TRUE(other.SlotsLocked().empty());
  app.data_from = folder_ / "data";
  app.data_to = folder_ / "new";
  app.StartMoveData();
  EXPECT_FALSE(PortFolderClaim_IsFree(folder.c_str())) << "which the game asks first";
  EXPECT_FALSE(other.TakeSaves(reason)) << "also right after it was allowed to";
  EXPECT_THAT(reason.English(), HasSubstr("still working on your files"));
  EXPECT_EQ(app.DataLocked().English(), "Your data is being copied.");
  while (app.data_job.Running()) app.TakeMovedData();
  EXPECT_TRUE(app.WhoHasSaves().empty());

  port_claim::FolderClaims game;
  ASSERT_TRUE(game.Take(folder));
  for (const auto act : {&App::StartMoveData, &App::RemoveAllData}) {
    app.data_message = {};
    (app.*act)();
    EXPECT_THAT(app.data_message.English(), HasSubstr("Close the game first"));
  }
}

TEST_F(DataMoveTest, NeedsRoomAndMakesItWhereAnEndedLauncherLeftItsCopy) {
  info_.saves.save_bin_folder = folder_ / "bin";
  App app(info_);
  app.data_from = folder_ / "data";
  app.data_to = folder_ / "new";
  folder_.Write("new/saves/a.gci", std::string("the player's"));
  const auto move = [&] {
    app.StartMoveData();
    while (app.data_job.Running()) app.TakeMovedData();
    return app.data_message.English();
  };
  EXPECT_THAT(move(), HasSubstr("already has something in it"));
  PortUser_MarkAsUnused(folder_ / "new", kPortUserUnusedStart); // the player has put something in since
  EXPECT_THAT(move(), HasSubstr("already has something in it"));
  PortUser_MarkAsUnused(folder_ / "new", kPortUserUnusedCopy);
  EXPECT_THAT(move(), HasSubstr("This run keeps its data in a folder it was given"));
  EXPECT_FALSE(fs::exists(folder_ / "new"));
  EXPECT_EQ(folder_.Files().at("bin/new_1/saves/a.gci"), "the player's");
  EXPECT_THAT(app.data_leftovers.English(), HasSubstr("It went to " + (folder_ / "bin").string()));

  app.data_to = "/proc";
  EXPECT_EQ(move(), "/proc is a whole disk: use a folder on it instead");
  EXPECT_TRUE(app.data_leftovers.empty());
}

} // namespace
} // namespace launcher
