#include "engine/modupdate/install.h"

#include "base/folders.h"
#include "testkit/interrupt.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <cstdlib>

namespace engine::modupdate {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;

class InstallTest : public testing::Test {
protected:
  static void WriteVersion(const testkit::ScratchFolder& disk, const std::string& folder, const std::string& version) {
    disk.Write(folder + "/mod.json", R"({"id": "demo", "game": "zorv", "version": ")" + version + "\"}");
  }
  void WriteMod(const std::string& folder, const std::string& version) { WriteVersion(scratch_, folder, version); }

  Staged Stage(const std::string& version) {
    WriteMod("state/tmp/x/mod", version);
    return {.ok = true, .folder = scratch_ / "state/tmp/x", .mod = scratch_ / "state/tmp/x/mod"};
  }

  std::string Installed() {
    const std::string text = scratch_.Files()["mods/My Demo/mod.json"];
    return text.substr(text.find("version"));
  }

  testkit::ScratchFolder scratch_;
  Folders folders_{.mods = scratch_ / "mods", .state = scratch_ / "state"};
  fs::path mod_ = scratch_ / "mods/My Demo";
};

TEST_F(InstallTest, KeepsTheReplacedVersion) {
  WriteMod("mods/My Demo", "1.0");
  const InstallResult result = Install(folders_, Stage("1.1"), "Demo", mod_, std::string(64, 'a'));
  ASSERT_TRUE(result.ok) << result.error;
  EXPECT_TRUE(result.kept_previous);
  EXPECT_THAT(Installed(), HasSubstr("1.1"));
  EXPECT_EQ(Previous(folders_, "Demo").version, "1.0");
  EXPECT_EQ(Previous(folders_, "Demo").date.size(), 16U);
  EXPECT_EQ(LoadKeys(folders_).Pinned("demo"), std::string(64, 'a'));
  EXPECT_FALSE(fs::exists(scratch_ / "state/tmp/x"));

  std::string error;
  for (const char* version : {"1.0", "1.1"}) {
    ASSERT_TRUE(RollBack(folders_, "Demo", mod_, error)) << error;
    EXPECT_THAT(Installed(), HasSubstr(version));
  }
  EXPECT_EQ(Previous(folders_, "Demo").version, "1.0");
  EXPECT_FALSE(RollBack(folders_, "Demo", "", error));
}

TEST_F(InstallTest, MovesBetweenDisks) {
  setenv("TMPDIR", "/dev/shm", 1);
  const testkit::ScratchFolder other_disk;
  unsetenv("TMPDIR");
  folders_.state = other_disk.path();
  WriteMod("mods/My Demo", "1.0");
  const InstallResult result = Install(folders_, Stage("1.1"), "demo", mod_, "");
  ASSERT_TRUE(result.ok) << result.error;
  EXPECT_THAT(Installed(), HasSubstr("1.1"));
  std::string error;
  ASSERT_TRUE(RollBack(folders_, "demo", mod_, error)) << error;
  EXPECT_THAT(Installed(), HasSubstr("1.0"));
  EXPECT_EQ(Previous(folders_, "demo").version, "1.1");
}

TEST_F(InstallTest, PutsNewModsWhereNothingIs) {
  EXPECT_TRUE(Install(folders_, Stage("1.0"), "demo", "", "").ok);
  EXPECT_FALSE(Previous(folders_, "demo").exists);
  const Staged staged = Stage("1.1");
  EXPECT_THAT(Install(folders_, staged, "demo", "", "").error, HasSubstr("There is already a folder"));
  EXPECT_TRUE(fs::exists(staged.mod));
}

TEST_F(InstallTest, LeavesTheModAloneWhenTheNewOneIsGone) {
  WriteMod("mods/My Demo", "1.0");
  const InstallResult result = Install(folders_, {.mod = scratch_ / "gone"}, "demo", mod_, std::string(64, 'a'));
  EXPECT_THAT(result.error, HasSubstr("couldn't move"));
  EXPECT_THAT(Installed(), HasSubstr("1.0"));
  EXPECT_FALSE(fs::exists(folders_.Keys()));
}

// The mod's id names folders in which others are deleted.
TEST_F(InstallTest, TakesNoIdThatLeadsElsewhere) {
  WriteMod("mods/My Demo", "1.0");
  ASSERT_TRUE(SaveKeys(folders_, {}));
  EXPECT_FALSE(Install(folders_, Stage("1.1"), "..", mod_, "").ok);
  EXPECT_TRUE(fs::exists(folders_.Keys()));
}

// Wherever an update or a way back ends, killed or on a full disk: the player has the version before it or the one
// after it, can go back as that version could, and has the mod only once. The older version that is kept lies on
// another disk half of the time.
TEST_F(InstallTest, HasAModAndItsWayBackWhereverItEnds) {
  setenv("TMPDIR", "/dev/shm", 1);
  testkit::ScratchFolder other_disk;
  unsetenv("TMPDIR");
  const std::string before = "1.0, kept 0.9";
  struct Case {
    bool rolls_back;
    std::string after;
  };
  for (const Case& it : {Case{false, "1.1, kept 1.0"}, Case{true, "0.9, kept 1.0"}}) {
    for (testkit::ScratchFolder* const state : {&scratch_, &other_disk}) {
      for (const auto interruption : {testkit::Interruption::kKilled, testkit::Interruption::kDiskFull}) {
        folders_.state = *state / "state";
        Staged staged;
        std::set<std::string> ends;
        const int runs = testkit::InterruptAtEveryStep(
            interruption,
            [&] {
              scratch_.Clear();
              other_disk.Clear();
              WriteMod("mods/My Demo", "1.0");
              WriteVersion(*state, "state/previous/demo/mod", "0.9");
              WriteVersion(*state, "state/tmp/x/mod", "1.1");
              staged = {.ok = true, .folder = *state / "state/tmp/x", .mod = *state / "state/tmp/x/mod"};
            },
            [&] {
              std::string error;
              it.rolls_back ? RollBack(folders_, "demo", mod_, error) : Install(folders_, staged, "demo", mod_, "").ok;
            },
            [&] {
              EXPECT_TRUE(fs::exists(mod_ / "mod.json"));
              FinishBrokenOff(folders_);
              std::vector<mods::Message> messages;
              const std::vector<mods::ModFolder> mods = mods::FindMods(folders_.mods, messages);
              EXPECT_THAT(messages, testing::IsEmpty());
              ASSERT_EQ(mods.size(), 1U);
              ends.insert(mods[0].manifest.version + ", kept " + Previous(folders_, "demo").version);
              EXPECT_EQ(base::ListFolder(folders_.Previous()).size(), 1U);
            });
        if (runs < 0) GTEST_SKIP() << "processes can't be traced here";
        EXPECT_GT(runs, 2);
        EXPECT_THAT(ends, testing::Contains(it.after));
        EXPECT_THAT(ends, testing::IsSubsetOf({before, it.after}));
      }
    }
  }
}

// Its author tries it out through a link, which leads elsewhere once it is moved.
TEST_F(InstallTest, FindsTheWayBackToALinkedFolder) {
  WriteMod("dev/demo", "1.0");
  fs::create_directories(scratch_ / "mods");
  fs::create_directory_symlink("../dev/demo", mod_);
  ASSERT_TRUE(Install(folders_, Stage("1.1"), "demo", mod_, "").ok);
  EXPECT_EQ(Previous(folders_, "Demo").version, "1.0");
  std::string error;
  ASSERT_TRUE(RollBack(folders_, "demo", mod_, error)) << error;
  EXPECT_TRUE(fs::equivalent(mod_, scratch_ / "dev/demo"));
}

// An earlier launcher was closed between two moves, so the mod is nowhere else.
TEST_F(InstallTest, NeverDeletesAModThatWasOnItsWay) {
  WriteMod("state/previous/demo~1/mod", "1.0");
  EXPECT_TRUE(Install(folders_, Stage("1.1"), "demo", "", "").ok);
  EXPECT_TRUE(Install(folders_, Stage("1.2"), "demo", scratch_ / "mods/demo", "").ok);
  EXPECT_THAT(scratch_.Files()["state/previous/demo~1/mod/mod.json"], HasSubstr("1.0"));
  EXPECT_EQ(Previous(folders_, "demo").version, "1.1");
}

TEST_F(InstallTest, TellsOfAKeyThatCouldNotBeSaved) {
  fs::create_directories(scratch_ / "state/mod_keys.json.tmp/x");
  const InstallResult result = Install(folders_, Stage("1.1"), "demo", {}, std::string(64, 'a'));
  EXPECT_TRUE(result.ok && result.key_lost);
}

} // namespace
} // namespace engine::modupdate
