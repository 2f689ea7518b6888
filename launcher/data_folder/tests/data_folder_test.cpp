// Copies of the player's data are complete or not there at all.
#include "launcher/data_folder/data_folder.h"

#include "testkit/flushes.h"
#include "testkit/interrupt.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <csignal>
#include <sys/fsuid.h>
#include <sys/resource.h>

namespace launcher::datafolder {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

// A stop flag that is never set, for copies that should run to their end.
constexpr std::atomic<bool> kGoOn{false};

class DataFolderTest : public testing::Test {
protected:
  // The data folder holds 45 files for `Measure`: 41 saves, the settings, the picture, the log and
  // `link.json`. The linked folders `mods` and `current` add nothing to that number. One link is
  // relative and leads out of the data, the other is absolute and leads back into it, so a copy
  // has to deal with both kinds.
  DataFolderTest() {
    for (int i = 0; i < 41; ++i) folder_.Write("data/saves/" + std::to_string(i) + ".gci", std::string("save"));
    folder_.Write("data/SETTINGS.JSON", std::string("{}"));
    folder_.Write("data/picture.png", std::string("picture"));
    folder_.Write("data/logs/now.log", std::string("one line\n"));
    folder_.Write("elsewhere/mod/mod.json", std::string("{}"));
    fs::create_symlink("SETTINGS.JSON", from_ / "link.json");
    fs::create_directory_symlink("../elsewhere", from_ / "mods");
    fs::create_directory_symlink(from_ / "saves", from_ / "current");
    // An old time, since a copy that forgot to carry the times over would bear the present one.
    fs::last_write_time(from_ / "picture.png", time_);
  }

  bool Copy(const fs::path& to) { return datafolder::Copy(from_, to, kGoOn, nullptr, error_); }
  // Names the logs folder, so this is the lenient check, for a source that is still in use.
  bool Verify() { return datafolder::Verify(from_, to_, from_ / "logs", error_); }

  testkit::ScratchFolder folder_;
  // Both paths are built from `folder_`, which therefore has to be declared before them.
  const fs::path from_ = folder_ / "data", to_ = folder_ / "new/place";
  const fs::file_time_type time_ = fs::file_time_type::clock::now() - std::chrono::hours(100);
  std::string error_;
};

// Takes away the test's rights to everything during its lifetime, but for the folders `own`.
struct OrdinaryUser {
  explicit OrdinaryUser(std::initializer_list<fs::path> own) {
    // The rights have to be opened first: once the user is changed, the folders belong to somebody
    // else and can't be altered.
    for (const fs::path& folder : own) fs::permissions(folder, fs::perms::all);
    // Changes only the user that file access is checked against, and only for this thread. The
    // process stays root, which is why the destructor can go back to 0. It works for root alone,
    // so the tests look at `geteuid` before they use it.
    setfsuid(65534);
  }
  ~OrdinaryUser() { setfsuid(0); }
};

TEST_F(DataFolderTest, CopiesEverything) {
  std::vector<std::uint64_t> told;
  const testkit::FlushWatch flushes;
  ASSERT_TRUE(datafolder::Copy(
      from_, to_, kGoOn, [&](auto files, auto) { told.push_back(files); }, error_))
      << error_;
  EXPECT_TRUE(flushes.Saw(to_)) << "the old folder goes next";
  // Progress comes after every 20 files and once more at the end: 20, 40, then the remaining 5
  // make 45.
  EXPECT_THAT(told, ElementsAre(20, 40, 45));
  EXPECT_EQ(Measure(from_).files, 45U);
  EXPECT_TRUE(Verify()) << error_;
  EXPECT_EQ(fs::last_write_time(to_ / "picture.png"), time_);
  // Folders that are only linked are still there, too, once the old place is gone.
  fs::remove_all(from_);
  // The link said `../elsewhere`, which from `new/place` would lead to `new/elsewhere`. It only
  // resolves here if the copy doesn't keep that text as it was.
  EXPECT_TRUE(fs::exists(to_ / "mods/mod/mod.json"));
  // This link pointed into the folder that has just been removed, so it has to lead to saves
  // outside the old place.
  EXPECT_TRUE(fs::exists(to_ / "current/7.gci"));
  // `symlink_status` doesn't follow links, so this proves that a linked file was copied as a file
  // of its own.
  EXPECT_TRUE(fs::is_regular_file(fs::symlink_status(to_ / "link.json")));
}

TEST_F(DataFolderTest, NoticesBadCopies) {
  ASSERT_TRUE(Copy(to_));
  folder_.Write("data/logs/now.log", std::string("one line\nanother\n")); // the log goes on
  folder_.Write("data/logs/new.log", std::string("another launcher's\n"));
  // "Picture" is as long as "picture", so the sizes agree, and `Verify` accepts the copy without
  // comparing the contents.
  folder_.Write("new/place/picture.png", std::string("Picture")); // too many to read again
  EXPECT_TRUE(Verify()) << error_;
  // "[]" has two bytes like "{}", so only reading the contents can tell them apart. Removing the
  // file afterwards leads to the other sentence.
  folder_.Write("new/place/SETTINGS.JSON", std::string("[]"));
  EXPECT_FALSE(Verify());
  EXPECT_EQ(error_, "The copy of " + (from_ / "SETTINGS.JSON").string() + " is not the same as the original.");
  fs::remove(to_ / "SETTINGS.JSON");
  EXPECT_FALSE(Verify());
  EXPECT_EQ(error_, "The copy of " + (from_ / "SETTINGS.JSON").string() + " is missing or a different size.");
}

TEST_F(DataFolderTest, BringsTheSettingsThatWereSavedLast) {
  for (const char* name : {"early.ini", "changed.ini", "newer_there.ini"}) {
    folder_.Write(fs::path("data") / name, std::string("copied"));
    // `Copy` keeps the times, so each copy starts out exactly as old as its original.
    fs::last_write_time(from_ / name, time_);
  }
  ASSERT_TRUE(Copy(to_));
  for (const char* name : {"changed.ini", "new.ini", "newer_there.ini"}) {
    folder_.Write(fs::path("data") / name, std::string("late"));
    // One hour newer than the copies, but still 99 hours in the past. Whatever is written to the
    // new place below is therefore newer than these.
    fs::last_write_time(from_ / name, time_ + std::chrono::hours(1));
  }
  folder_.Write("data/changed.ini.tmp", std::string("half of i"));
  EXPECT_TRUE(Verify()) << error_;
  // With an empty `logs` path the check is strict, and the settings that changed since the copy
  // make it fail.
  EXPECT_FALSE(datafolder::Verify(from_, to_, {}, error_)) << "nobody is at work there";
  folder_.Write("new/place/early.ini", std::string("by the next launcher"));
  folder_.Write("new/place/newer_there.ini", std::string("by the next launcher"));

  // An `error_code` is false when nothing failed. `changed.ini` is newer in the old place and
  // `new.ini` has no copy, so both are brought; the other two are newer in the new place and must
  // survive.
  EXPECT_FALSE(CopyLateSettings(from_, to_));
  const auto files = folder_.Files();
  EXPECT_EQ(files.at("new/place/changed.ini"), "late");
  EXPECT_EQ(files.at("new/place/new.ini"), "late");
  EXPECT_EQ(files.at("new/place/early.ini"), "by the next launcher");
  EXPECT_EQ(files.at("new/place/newer_there.ini"), "by the next launcher");
}

TEST_F(DataFolderTest, RefusesPlacesThatDontSuit) {
  folder_.Write("full/.hidden", std::string());
  const auto before = folder_.Files();
  // `mods` leads to `elsewhere`, so `mods/..` is the scratch folder and the fourth path is the
  // data folder itself under another name.
  const std::pair<fs::path, const char*> cases[] = {{from_ / "saves/new", "inside each other"},
                                                    {folder_.path(), "inside each other"},
                                                    {from_, "inside each other"},
                                                    {from_ / "mods/../data", "inside each other"},
                                                    {folder_ / "full", "already has something in it"}};
  for (const auto& [to, reason] : cases) {
    EXPECT_FALSE(Copy(to)) << to;
    EXPECT_THAT(error_, HasSubstr(reason));
  }
  EXPECT_FALSE(datafolder::Copy(folder_ / "gone", to_, kGoOn, nullptr, error_));
  // A refusal comes before anything is written, so not a single file may differ.
  EXPECT_EQ(folder_.Files(), before);
}

TEST_F(DataFolderTest, LeavesNothingBehindWhenItFails) {
  const auto expect_failure = [&](const char* reason, const std::atomic<bool>& stop) {
    EXPECT_FALSE(datafolder::Copy(from_, to_, stop, nullptr, error_));
    EXPECT_THAT(error_, HasSubstr(reason));
    EXPECT_FALSE(fs::exists(to_));
  };
  expect_failure("Stopped. Nothing was moved", true);

  // Writing fails after five bytes, as on a full disk.
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit limit{};
  getrlimit(RLIMIT_FSIZE, &limit);
  // The saves have four bytes and still fit, while the picture and the log don't, so the copy
  // fails after it could begin. The hard limit stays as it is, or the old limit could not be
  // restored without privileges.
  const rlimit small{.rlim_cur = 5, .rlim_max = limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  expect_failure("(File too large). Nothing was moved", kGoOn);
  // The limit holds for the whole process, so it has to be lifted before anything else writes.
  setrlimit(RLIMIT_FSIZE, &limit);

  if (geteuid() != 0) return;
  fs::create_directories(from_ / "locked");
  fs::permissions(from_ / "locked", fs::perms::none);
  // `fs::permissions` throws for a missing path, so this counts on `new` being there from the
  // copies above. With both folders open to the user, only `locked` stands in the way.
  const OrdinaryUser user({folder_.path(), folder_ / "new"});
  expect_failure("Couldn't read", kGoOn);
}

TEST_F(DataFolderTest, MovesWholeThingsOntoAnotherDisk) {
  const fs::path disk = "/dev/shm" / folder_.path().filename();
  std::error_code error;
  if (!fs::create_directory(disk, error)) GTEST_SKIP() << "no second file system";
  // Taken before `file` is written: the comparison below holds only if `file` has left and the
  // data came back complete.
  const auto before = folder_.Files();
  folder_.Write("file", std::string("file"));
  engine::i18n::Text reason;
  EXPECT_FALSE(MoveToFreeName(folder_ / "file", disk / "moved file", reason));
  EXPECT_FALSE(MoveToFreeName(from_, disk / "moved", reason)) << reason.English();
  EXPECT_FALSE(fs::exists(from_));
  // The name is taken, so the item must stay where it is; the count of entries on the disk still
  // includes it.
  EXPECT_EQ(MoveToFreeName(disk / "moved file", disk / "moved", reason), std::errc::file_exists);
  EXPECT_FALSE(MoveToFreeName(disk / "moved", from_, reason)) << reason.English();
  EXPECT_EQ(folder_.Files(), before);
  // Just `moved file` is left, so the moves there and back leave no temporary items.
  EXPECT_EQ(std::distance(fs::directory_iterator(disk), {}), 1);

  if (geteuid() == 0) { // what can't be removed isn't copied
    // The user may write to the disk but not to the data folder, so the picture could be copied
    // but not removed.
    const OrdinaryUser user({disk});
    EXPECT_TRUE(MoveToFreeName(from_ / "picture.png", disk / "picture.png", reason));
    EXPECT_EQ(reason.English(), "Permission denied");
  }
  EXPECT_EQ(std::distance(fs::directory_iterator(disk), {}), 1);
  fs::remove_all(disk);
}

TEST_F(DataFolderTest, WhatIsMovedIsWholeInOneOfThePlacesWhateverHappens) {
  const fs::path slot = folder_ / "slot", disk = "/dev/shm" / folder_.path().filename();
  std::error_code error;
  if (!fs::create_directory(disk, error)) GTEST_SKIP() << "no second file system";
  // Puts everything back to the start, since an interrupted move may have removed some of the
  // originals.
  const auto before = [&] {
    fs::remove_all(disk / "moved");
    for (const char* save : {"slot/USA/a.gci", "slot/USA/b.gci", "slot/note"}) folder_.Write(save, std::string("save"));
  };
  const auto after = [&] {
    // Once the new name exists, the copy has to be complete, even if the old folder is already
    // partly gone. Without it, the old folder must still have everything.
    const fs::path whole = fs::exists(disk / "moved") ? disk / "moved" : slot;
    for (const char* save : {"USA/a.gci", "USA/b.gci", "note"}) EXPECT_EQ(fs::file_size(whole / save), 4U) << whole;
  };
  for (const auto interruption : {testkit::Interruption::kKilled, testkit::Interruption::kDiskFull}) {
    engine::i18n::Text unused;
    const auto move = [&] { MoveToFreeName(slot, disk / "moved", unused); };
    if (testkit::InterruptAtEveryStep(interruption, before, move, after) < 0) break;
  }
  fs::remove_all(disk);
}

TEST_F(DataFolderTest, RemovesWhatItCan) {
  std::vector<fs::path> leftovers;
  if (geteuid() == 0) {
    // `saves` and `logs` aren't opened to the user, so their 41 + 1 files stay, while those
    // directly in the data folder can go.
    const OrdinaryUser user({folder_.path(), from_});
    EXPECT_FALSE(RemoveContents(from_, leftovers, error_));
    EXPECT_THAT(error_, testing::StartsWith("42 file(s) could not be removed (in use?), first: "));
    EXPECT_FALSE(fs::exists(from_ / "picture.png"));
  }
  EXPECT_TRUE(RemoveContents(from_, leftovers, error_));
  EXPECT_TRUE(IsEmpty(from_));
  // The link `mods` was removed, but not what it leads to.
  EXPECT_TRUE(fs::exists(folder_ / "elsewhere/mod/mod.json"));
}

} // namespace
} // namespace launcher::datafolder
