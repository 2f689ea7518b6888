/*
 * Tests that install() brings a pack, its texts and its pictures to their places, with the pack
 * switched over only once the rest is there. One test interrupts the installation at step after
 * step and looks at what is left; the other sends the pictures to another file system. set_stage()
 * must come before run(), which installs the files that it wrote.
 */
#include "engine/formats/n3ds/full/install.h"

#include "engine/formats/n3ds/packs/gen57/gen57.h"
#include "testkit/interrupt.h"
#include "testkit/scratch.h"
#include "testkit/variable.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using namespace testing;
using namespace std::string_literals;

class Install : public Test {
protected:
  // Clears the folder first, because it runs again before each interrupted installation and must
  // not meet the leftovers of the last one.
  void set_stage() {
    folder_.Clear();
    folder_.Write("assets/pack/gen57.json", "old"s);
    folder_.Write("icons/zibbdex/own.png", "own"s);
    // "log.txt" lies among the pictures but must not be installed with them.
    for (const char* file :
         {"pack/gen57.json", "entries/en.txt", "pictures/1.png", "pictures/2.png", "pictures/log.txt"}) {
      folder_.Write("work/"s + file, "new"s);
    }
  }

  Installed run(const std::string& pictures_out = "") const {
    const FullArgs args{
        .gen57_pack = folder_ / "assets/pack/", .data_folder = folder_.path(), .pictures_out = pictures_out};
    return install({folder_ / "work/pack", folder_ / "work/entries", folder_ / "work/pictures"},
                   cmr::OutputFolder(args.gen57_pack, kGen57PackWork, {}), destinations_of(args));
  }

  testkit::ScratchFolder folder_;
};

TEST_F(Install, WhereverItIsStoppedTheNewPackNeverStandsWithoutItsTextsAndPictures) {
  const auto work = [&] {
    try {
      run();
    } catch (const std::exception&) {
      // A full disk gives the same.
    }
  };
  const auto after = [&] {
    // While the old pack is in place the installation may simply be run again. In any other state,
    // even with the pack's file gone, nothing is repaired here and the full set must already
    // stand.
    if (folder_.Files()["assets/pack/gen57.json"] == "old") run();
    auto files = folder_.Files();
    std::erase_if(files, [](const auto& file) { return file.first.starts_with("work/"); });
    EXPECT_THAT(files, ElementsAre(Pair("assets/pack/gen57.json", "new"), Pair("assets/zibbdex/en.txt", "new"),
                                   Pair("icons/zibbdex/1.png", "new"), Pair("icons/zibbdex/2.png", "new"),
                                   Pair("icons/zibbdex/own.png", "own")));
  };
  for (const auto interruption : {testkit::Interruption::kKilled, testkit::Interruption::kDiskFull}) {
    const int runs = testkit::InterruptAtEveryStep(
        interruption, [&] { set_stage(); }, work, after);
    if (runs < 0) GTEST_SKIP() << "processes can't be traced here";
    EXPECT_GT(runs, 1);
  }
}

TEST_F(Install, CopiesPicturesToAnotherDisk) {
  if (!std::filesystem::is_directory("/dev/shm")) GTEST_SKIP() << "there is no other disk";
  // Must be set before `other` is made, so that this folder lies in memory. A rename can't cross
  // file systems, so the pictures have to be copied.
  const testkit::Variable in_memory("TMPDIR", "/dev/shm");
  const testkit::ScratchFolder other;
  set_stage();
  const Installed installed = run(other.path());
  EXPECT_EQ(installed.pictures, 2U);
  // Each file holds 3 bytes, so the two pictures aren't part of this sum.
  EXPECT_EQ(installed.bytes, 3U);
  EXPECT_THAT(other.Files(), ElementsAre(Pair("1.png", "new"), Pair("2.png", "new")));
}

} // namespace
} // namespace n3ds
