// The work on discs and saves in the background, for a game that is made up.
#include "engine/settings/standard_settings.h"
#include "launcher/app.h"
#include "platform/claim/folder_claim.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <thread>

namespace launcher {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

icon::Image Square(int size) {
  return {size, size, base::Bytes(static_cast<std::size_t>(size) * static_cast<std::size_t>(size) * 4, 200)};
}

class JobsTest : public testing::Test {
protected:
  JobsTest() {
    info_.settings_folder = folder_ / "data";
    info_.icons_folder = folder_ / "data/icons";
    info_.backgrounds_folder = folder_ / "data/backgrounds";
    info_.register_settings = engine::settings::RegisterStandardSettings;
    info_.check_disc = [](const std::string& disc, const auto&) {
      DiscVerdict verdict;
      verdict.disc_id = "GQVE01";
      if (disc != "bad.iso") verdict.type = DiscVerdict::kGood;
      if (disc == "tessiv.iso") verdict.edition = "Tessiv";
      return verdict;
    };
    info_.read_save = [this](const std::string& disc, const StopFlag&) {
      reads_.push_back("active with " + disc);
      return SaveSummary{.state = SaveSummary::kRead};
    };
    app_.settings.warn = [](const std::string&) {};
    info_.register_settings(app_.settings);
  }

  void Work(const std::string& disc) {
    app_.settings.SetText("system.disc_path", disc);
    app_.StartWorker(disc);
    Finish();
  }
  void Finish() {
    const Background& work = app_.background;
    while (work.check.Running() || work.save.Running() || work.work.Running() || app_.summary_job.Running()) {
      std::this_thread::yield();
      app_.TakeWorkerEnd();
      SaveSummary unused;
      if (app_.summary_job.Running()) app_.OpenSummary(unused);
    }
  }

  std::vector<std::string> TakeReads() { return std::exchange(reads_, {}); }

  testkit::ScratchFolder folder_;
  GameInfo info_;
  std::vector<std::string> reads_;
  App app_{info_};
};

TEST_F(JobsTest, JudgeTheDiscBeforeTheSaveIsRead) {
  std::string reason;
  info_.saves.use_saves_of = [own = std::this_thread::get_id()](const std::string&) {
    EXPECT_EQ(std::this_thread::get_id(), own) << "an action on the saves may be under way";
  };
  Work("");
  EXPECT_FALSE(app_.background.verdict_ready);
  EXPECT_TRUE(app_.background.summary_of);
  Work("plain.iso");
  EXPECT_TRUE(app_.DiscPlayable(reason));
  EXPECT_EQ(app_.RememberedPlainDisc(), "plain.iso");
  Work("tessiv.iso");
  EXPECT_EQ(app_.slots_key, "Tessiv");
  Work("bad.iso");
  EXPECT_EQ(app_.slots_key, "Tessiv");
  EXPECT_EQ(app_.RememberedPlainDisc(), "plain.iso");
  EXPECT_FALSE(app_.DiscPlayable(reason));
  EXPECT_EQ(reason, "This disc image can't be used (see the Disc page).");
  EXPECT_EQ(app_.NamesDisc(), "");
  EXPECT_THAT(TakeReads(),
              ElementsAre("active with ", "active with plain.iso", "active with tessiv.iso", "active with "));
  app_.settings.SetText("system.disc_path", "other.iso");
  EXPECT_FALSE(app_.DiscPlayable(reason));
  EXPECT_EQ(reason, "The disc is being checked...");
}

TEST_F(JobsTest, ThatThrowEndInASentence) {
  const std::string sentence = "The launcher couldn't finish this (std::bad_alloc).";
  info_.check_disc = [](const auto&...) -> DiscVerdict { throw std::bad_alloc(); };
  info_.read_save = [](const auto&...) -> SaveSummary { throw std::bad_alloc(); };
  Work("plain.iso");
  ASSERT_NE(app_.Verdict(), nullptr);
  EXPECT_EQ(app_.Verdict()->type, DiscVerdict::kUnusable);
  EXPECT_EQ(app_.Verdict()->message.Words(), sentence);
  SaveSummary summary;
  EXPECT_TRUE(app_.OpenSummary(summary));
  EXPECT_EQ(summary.message.Words(), sentence);
  EXPECT_NE(app_.background.phase, DiscPhase::kReading);
}

TEST_F(JobsTest, ReadTheSaveAnewWhilePicturesAreDrawn) {
  std::atomic<int> runs = 0;
  std::atomic<bool> drawn = false;
  info_.render_pictures = [&](const auto&, const auto&, const auto&, const auto& stopped, auto&) {
    for (++runs; !drawn && !stopped();) std::this_thread::yield();
    return true;
  };
  app_.settings.SetText("system.disc_path", "plain.iso");
  app_.StartWorker("plain.iso");
  while (runs == 0) app_.TakeWorkerEnd();
  app_.RereadSave();
  while (app_.background.save.Running()) app_.TakeWorkerEnd();
  EXPECT_EQ(app_.background.phase, DiscPhase::kPictures);
  drawn = true;
  Finish();
  EXPECT_EQ(runs, 1);
  EXPECT_THAT(TakeReads(), ElementsAre("active with plain.iso", "active with plain.iso"));
}

TEST_F(JobsTest, BeginAnewWhenTheyWereStoppedHalfWay) {
  std::atomic<int> runs = 0;
  info_.render_pictures = [&](const auto&...) { return ++runs > 0; };
  app_.settings.SetText("system.disc_path", "plain.iso");
  app_.StartWorker("plain.iso");
  while (app_.Verdict() == nullptr) app_.TakeWorkerEnd();
  app_.StopWorker();
  app_.RereadSave();
  Finish();
  EXPECT_EQ(runs, 1);
}

TEST_F(JobsTest, InstallAnUpdateOnlyWhereAndWhileTheyCan) {
  info_.updates.state_folder = folder_ / "updates";
  info_.updates.program_files = {"launcher"};
  app_.update_manifest.url = "file:///missing";
  const auto refusal = [&](const std::string& new_folder) {
    app_.update_state = UpdateState::kOffered;
    app_.update_folder = folder_ / new_folder;
    app_.StartUpdateInstall(true);
    while (app_.update_job.Running()) app_.TakeUpdateResults();
    return app_.update_message.English();
  };
  const std::filesystem::path package = folder_.Write("updates/update.zip", std::string("on its way"));
  port_claim::FolderClaims other_launcher;
  EXPECT_TRUE(other_launcher.Take(info_.updates.state_folder));
  EXPECT_THAT(refusal("new/game"), HasSubstr("another launcher is installing an update"));
  EXPECT_TRUE(std::filesystem::exists(package));
  other_launcher.GiveBack(info_.updates.state_folder);
  EXPECT_THAT(refusal("updates/update.zip/game"), HasSubstr("update.zip, Not a directory"));
  EXPECT_THAT(refusal("new/game"), HasSubstr("the file isn't there: /missing"));
}

TEST_F(JobsTest, MakePicturesOnce) {
  int reads = 0;
  info_.read_disc_pictures = [&](const std::string&, std::vector<GameInfo::DiscPicture>& pictures, icon::Image&,
                                 const StopFlag&, std::string&) {
    ++reads;
    pictures = {{"a/b", "An icon", Square(32), {}, false}, {"ground", "A background", Square(64), {}, true}};
    return true;
  };
  Work("plain.iso");
  Work("plain.iso");
  EXPECT_EQ(reads, 1);
  ASSERT_EQ(app_.background.icon_choices.size(), 1);
  EXPECT_EQ(app_.background.icon_choices[0].file, folder_ / "data/icons/GQVE01_ab.ico");
  EXPECT_EQ(app_.background.icon_choices[0].label.Words(), "An icon");
  EXPECT_EQ(app_.ResolvedIconId(), "ab");

  std::filesystem::create_directories(folder_ / "data/backgrounds/rendered");
  SavePng(Square(16), folder_ / "data/backgrounds/rendered/hall.png");
  std::filesystem::remove(app_.background.icon_choices[0].file);
  Work("plain.iso");
  EXPECT_EQ(reads, 2);
  folder_.Write("whole.iso", "the disc, copied once more");
  Work(folder_ / "whole.iso");
  EXPECT_EQ(reads, 3);
  ASSERT_EQ(app_.background.ground_choices.size(), 2);
  EXPECT_EQ(app_.background.ground_choices[0].id, "rendered_hall");
}

TEST_F(JobsTest, ReadTheSaveOfAnotherSlotOnceAsked) {
  info_.saves.saves_root = folder_.path();
  info_.saves.read_save_of = [this](const std::filesystem::path& slot, const std::string& disc, const StopFlag&) {
    reads_.push_back(slot.filename().string() + " with " + disc);
    return SaveSummary{.state = SaveSummary::kRead, .message = disc};
  };
  app_.slots = {"s1", {{"s1", "First"}, {"s2", "Second"}}};
  Work("plain.iso");
  TakeReads();

  SaveSummary summary;
  app_.open_slot = "s1";
  EXPECT_TRUE(app_.OpenSummary(summary));
  app_.open_slot = "s2";
  EXPECT_FALSE(app_.OpenSummary(summary));
  Finish();
  EXPECT_TRUE(app_.OpenSummary(summary));
  EXPECT_EQ(summary.message.Words(), "plain.iso");
  EXPECT_THAT(TakeReads(), ElementsAre("s2 with plain.iso"));

  app_.open_summary_stale = true;
  EXPECT_TRUE(app_.OpenSummary(summary)); // the old one until the new one is there
  Finish();
  EXPECT_THAT(TakeReads(), ElementsAre("s2 with plain.iso"));

  app_.StartWorker("plain.iso"); // as at the game's end
  app_.open_slot = "s1";
  EXPECT_TRUE(app_.OpenSummary(summary));
  app_.slots.active = app_.open_slot = "s2";
  EXPECT_FALSE(app_.OpenSummary(summary)) << "it is the other save's";
  Finish();
  EXPECT_THAT(TakeReads(), ElementsAre("active with plain.iso"));
}

} // namespace
} // namespace launcher
