/*
 * Drives the output folder through whole runs on real scratch folders and checks that an earlier
 * result is replaced completely or not at all. Several tests use `make`, which goes from the
 * constructor through `begin` and the writes to `commit`. They then compare the files of the
 * scratch folder with an expected map, so a leftover work folder fails them just as a lost file
 * does. The remaining tests cover claims between runs and the job runner.
 */
#include "base/folders.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/support/output_claims.h"
#include "engine/formats/cmr/support/output_folder.h"
#include "engine/formats/cmr/support/workers.h"
#include "engine/formats/cmr/tests/failure.h"
#include "testkit/interrupt.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <atomic>

namespace cmr {
namespace {

namespace fs = std::filesystem;
using namespace testing;
using Files = std::map<std::string, std::string>;

constexpr OwnWork kMark = {"mod.json", "ours"};

// The new files go into the folder that `begin` gives, and nothing written there counts as output
// before `commit`.
void make(const fs::path& named) {
  const OutputFolder out(named, kMark, {});
  const fs::path work = out.begin();
  write_file(work / "fsys/b", "new");
  write_file(work / "mod.json", "ours, new");
  out.commit();
}

// Each map has a file that the other lacks, and the marks differ in text, so a mixture of both
// equals neither.
const Files kOld = {{"models/fsys/a", "old"}, {"models/mod.json", "ours, old"}};
const Files kNew = {{"models/fsys/b", "new"}, {"models/mod.json", "ours, new"}};

TEST(OutputFolder, TheEarlierOrTheNewFolderIsWholeWhereverARunEnds) {
  using testkit::Interruption;
  testkit::ScratchFolder home;
  // Every interrupted run must start from the same complete earlier folder.
  const auto before = [&] {
    home.Clear();
    for (const auto& [file, text] : kOld) home.Write(file, text);
  };
  // The order matters: constructing the next run may put `.old` back as the output, so `.old` can
  // be the last whole copy and is removed only after that.
  const auto after = [&] {
    fs::remove_all(home / "models.converter-run.tmp"); // as the launcher does
    const OutputFolder next_run(home / "models", kMark, {});
    fs::remove_all(home / "models.converter-run.old");
    EXPECT_THAT(home.Files(), AnyOf(kOld, kNew));
  };
  for (const Interruption interruption : {Interruption::kKilled, Interruption::kDiskFull}) {
    // The second pair stands inside the output folder and names it ".", so the folder being
    // replaced is also the current one.
    for (const auto& [current, named] : {std::pair{"", "models/"}, std::pair{"models", "."}}) {
      const auto work = [&, from = home / current, folder = named] {
        fs::current_path(from);
        failure_of([&] { make(folder); });
      };
      const int runs = testkit::InterruptAtEveryStep(interruption, before, work, after);
      if (runs < 0) GTEST_SKIP() << "no process can be traced here";
      // Guards against passing without having interrupted the real steps.
      EXPECT_GT(runs, 5);
      EXPECT_EQ(home.Files(), kNew);
    }
  }
}

TEST(OutputFolder, WhatAKilledRunLeftIsPutBackOrRemoved) {
  const testkit::ScratchFolder home;
  home.Write("models.converter-run.old/mod.json", "ours, old");
  home.Write("models.converter-run.tmp/stale", "x");
  // Only `.old` holds a marked folder here, so the constructor has to move it back, even for a
  // name that ends in "/./".
  const OutputFolder out(home / "models/./", kMark, {});
  EXPECT_TRUE(fs::exists(home / "models/mod.json"));
  // A failed replacement must leave the earlier folder in place.
  EXPECT_THROW(out.replace_with(home / "missing"), std::runtime_error);
  EXPECT_TRUE(fs::exists(home / "models/mod.json"));

  // Now both the output and an `.old` exist. The output wins, and neither `.old` nor the stale
  // `.tmp` may remain.
  home.Write("models.converter-run.old/mod.json", "ours, older");
  make(home / "models");
  EXPECT_EQ(home.Files(), kNew);
}

TEST(OutputFolder, IsMadeAmongThePlayersOwnFoldersAlsoWhereALinkLeads) {
  const testkit::ScratchFolder home;
  Files expected = kNew;
  // These names resemble the work folders but lack the `.converter-run` part, so they belong to
  // the player.
  for (const char* file : {"models.tmp/mine", "models.old/mine", "models.work/mine"}) {
    expected[file] = "mine";
    home.Write(file, "mine");
  }
  fs::create_directory_symlink("models", home / "link");
  fs::create_directories(home / "far/away");
  fs::create_directory_symlink("far/away", home / "away");
  // Through the link, "away/../.." climbs from far/away to the scratch folder. Shortening the text
  // alone would give "../link", which lies outside it.
  for (const char* named : {"models", "link", "link/", "./link/.", "away/../../link"}) {
    make(home / named);
    EXPECT_TRUE(fs::is_symlink(home / "link"));
    EXPECT_EQ(home.Files(), expected) << named;
  }
}

TEST(OutputFolder, RefusesToTakeThePlayersDataWithIt) {
  const testkit::ScratchFolder home;
  home.Write("models/mod.json", "ours");
  for (const char* folder : {"models", "models.converter-run.tmp", "models.converter-run.work"}) {
    home.Write(std::string(folder) + "/save.gci", "save");
    // Answers yes for one folder at a time, so the constructor has to ask about the output and
    // about its work folders too.
    const auto holds_data = [&](const fs::path& asked) { return asked.filename() == folder; };
    EXPECT_THAT(failure_of([&] { OutputFolder(home / "models", kMark, holds_data); }),
                StartsWith("Your saves or settings lie in "))
        << folder;
  }
}

TEST(OutputFolder, RefusesWhatIsNotItsOwn) {
  const testkit::ScratchFolder home;
  // One case each: no mark, a mark with another text, a stranger's folder under the `.old` name,
  // and a plain file.
  for (const char* file : {"photos/cat.jpg", "mod/mod.json", "letters.converter-run.old/one", "file"})
    home.Write(file, "theirs");
  const Files before = home.Files();
  for (const char* named : {"photos", "photos/new/..", "mod", "letters", "file"}) {
    EXPECT_THROW(make(home / named), Fail) << named;
  }
  EXPECT_THROW(make(""), Fail);
  for (const char* named : {"new.converter-run.old", "new.converter-run.tmp/"})
    EXPECT_THROW(OutputClaims({home / named}), Fail) << named;
  EXPECT_EQ(home.Files(), before);

  const OutputFolder out(home / "m", kMark, {});
  // The same folder, one inside it, and the one that `out` itself works in.
  for (const char* other : {"m/", "m/p", "m.converter-run.tmp"}) {
    EXPECT_THROW(check_apart({OutputFolder(home / other, kMark, {}), out}), Fail) << other;
  }
  EXPECT_THROW(check_apart({out}, {home / "m/game.iso"}), Fail);
  // Names that merely begin alike are apart, and an empty path is passed over.
  check_apart({out, OutputFolder(home / "m2", kMark, {})}, {home / "m.iso", ""});
}

TEST(OutputClaims, KeepOtherRunsOut) {
  const testkit::ScratchFolder home;
  const auto second_run = [&] { return failure_of([&] { OutputClaims({home / "pack"}); }); };
  {
    // Naming a folder twice in one run is no conflict with itself.
    OutputClaims run({home / "models", home / "pack", home / "pack/", ""});
    EXPECT_THAT(second_run(), StartsWith("These files are still being made by another run"));
    // The claim is given up only while the callback runs, and is held again afterwards.
    run.lend(home / "pack", [&] { EXPECT_EQ(second_run(), ""); });
    EXPECT_NE(second_run(), "");
  }
  EXPECT_EQ(second_run(), "");
}

TEST(Workers, DoEveryJobOnceAndStopAtAFailure) {
  for (const int workers : {-1, 1, 4, 500}) {
    std::vector<std::atomic<int>> calls(20);
    run_jobs(calls.size(), workers, [&](std::size_t i) { ++calls[i]; });
    for (const std::atomic<int>& count : calls) EXPECT_EQ(count, 1);

    std::atomic<int> begun = 0;
    EXPECT_EQ(failure_of([&] { run_jobs(20, workers, [&](std::size_t) { ++begun, throw Fail("full"); }); }), "full");
    // Each worker ends with its first throwing job, so at most one job per worker begins. With -1
    // the calling thread still works, hence the 1.
    EXPECT_LE(begun, std::max(workers, 1));
  }
}

} // namespace
} // namespace cmr
