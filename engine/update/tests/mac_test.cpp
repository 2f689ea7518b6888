/*
 * Tests updates of a macOS application, which can't be exchanged while it runs. Install leaves the
 * new version in a state folder as "pending"; MacApplyPending then starts a script that swaps it
 * with the app once the launcher has ended, and the old one becomes "previous". The fixture plays
 * the launcher with a forked process, so install, restart and look-up have to come in that order.
 */
#include "engine/update/mac.h"
#include "testkit/scratch.h"
#include "testkit/updates.h"

#include <gmock/gmock.h>

#include <sys/wait.h>
#include <unistd.h>

namespace engine::update {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;

const std::vector<std::string> kPrograms = {"zorv_launcher", "zorv"};
constexpr char kInside[] = "/Contents/MacOS/";

// Has version 0.7.3 running as an application in a folder whose name the shell could misread.
class MacTest : public testing::Test {
protected:
  MacTest() {
    // The destructor takes this away again, so it doesn't reach later tests in the same process.
    setenv("ZORV_UPDATE_NO_OPEN", "", 1);
    for (const testkit::ZipFile& file : testkit::GameFolder("0.7.3")) {
      folder_.Write("it's $HOME/My ZORV.app/Contents/MacOS/" + file.name, file.content);
    }
  }
  ~MacTest() override { unsetenv("ZORV_UPDATE_NO_OPEN"); }

  // Looked up anew on each call, since install, go back and restart change which version is
  // current.
  Layout Find() const { return FindLayout(app_ / "Contents/MacOS/", "unused"); }

  // The manifest says 0.8.0 whatever the entries hold, which is how a test gets a package of the
  // wrong version.
  std::string InstallZip(const std::vector<testkit::ZipFile>& entries) {
    const base::Bytes zip = testkit::MakeZip(entries);
    const InstallRequest request{.layout = Find(),
                                 .manifest = testkit::ManifestOf("0.8.0", zip),
                                 .package = folder_.Write("package.zip", zip),
                                 .files = kPrograms};
    std::string error, new_folder;
    const bool installed = Install(request, new_folder, error, {});
    EXPECT_EQ(new_folder, installed ? "pending" : "");
    // Holds after success and after refusal alike: the partial folder is either renamed or
    // removed.
    EXPECT_FALSE(fs::exists(MacStateFolder(Find()) / "pending.partial"));
    return error;
  }

  // Ends a launcher that has an update waiting, and waits until the script has done its work.
  void Restart() {
    // Taken before the fork, so the child and the waiting loop below use the same state folder.
    const Layout layout = Find();
    const pid_t launcher = fork();
    if (launcher == 0) {
      std::string error;
      // _exit ends the child without running destructors or the rest of the tests; otherwise the
      // child would clear the scratch folder that the parent still uses.
      _exit(MacApplyPending(layout, error) ? 0 : 1);
    }
    // Starts as a failure, so a waitpid that doesn't fill it in is noticed.
    int status = 1;
    waitpid(launcher, &status, 0);
    EXPECT_EQ(status, 0);
    // The script outlives the child, so waitpid isn't enough; its file disappearing is the sign
    // that it is done. The wait is at most 500 times 10 ms, about 5 seconds, after which the
    // version checks of the caller fail.
    for (int i = 0; i < 500 && fs::exists(MacStateFolder(layout) / "swap.sh"); ++i) usleep(10000);
  }

  std::string Version(const std::string& name) const { return FolderVersion(GameFolderPath(Find(), name)); }

  testkit::ScratchFolder folder_;
  const fs::path app_ = folder_ / "it's $HOME/My ZORV.app";
};

TEST_F(MacTest, AnUpdateWaitsUntilTheLauncherHasEnded) {
  EXPECT_TRUE(Find().ok);
  EXPECT_EQ(Find().previous, "");
  // The app may lie in a folder of the package and have another name than the installed one.
  EXPECT_EQ(InstallZip(testkit::GameFolder("0.8.0", std::string("wrapped/New.app") + kInside)), "");
  EXPECT_EQ(Find().current, "pending");
  EXPECT_EQ(Version("pending"), "0.8.0");
  EXPECT_EQ(Version("app"), "0.7.3");
  Restart();
  EXPECT_EQ(Find().current, "app");
  EXPECT_EQ(Version("app"), "0.8.0");
  EXPECT_EQ(Version("previous"), "0.7.3");

  std::string error;
  // Going back also waits for the restart, and the swap makes the version left behind the new
  // previous one.
  EXPECT_TRUE(GoBack(Find(), kPrograms, error)) << error;
  Restart();
  EXPECT_EQ(Version("app"), "0.7.3");
  EXPECT_EQ(Version("previous"), "0.8.0");

  EXPECT_EQ(InstallZip(testkit::GameFolder("0.8.0", std::string("New.app") + kInside)), "");
  // With an update still waiting, going back gives up that update and leaves the app alone, so no
  // restart is needed.
  EXPECT_TRUE(GoBack(Find(), kPrograms, error)) << error;
  EXPECT_EQ(Find().current, "app");
  // False with an empty error means that nothing was waiting, as opposed to a failure.
  EXPECT_FALSE(MacApplyPending(Find(), error));
  EXPECT_EQ(error, "");
}

TEST_F(MacTest, TakesOneWholeApplication) {
  const std::string app = std::string("New.app") + kInside;
  std::vector<testkit::ZipFile> entries = testkit::GameFolder("0.8.0", app);
  entries.push_back({.name = "read me"});
  EXPECT_EQ(InstallZip(entries), "the package holds something besides the app: read me");
  // Replaces the stray file by a second app, and an empty folder entry is enough to count as one.
  entries.back().name = "Other.app/";
  EXPECT_EQ(InstallZip(entries), "the package should hold exactly one app");
  EXPECT_EQ(InstallZip(testkit::GameFolder("0.8.0", "wrapped/")), "the package should hold exactly one app");
  EXPECT_EQ(InstallZip({{.name = "New.app/"}}),
            "the package is incomplete (the app should hold the launcher and the game)");
  EXPECT_EQ(InstallZip(testkit::GameFolder("0.9.0", app)), "the package holds version 0.9.0, not 0.8.0");
  EXPECT_EQ(Find().current, "app");

  // The whole app is exchanged, so saves inside it would leave with the old version.
  folder_.Write("it's $HOME/My ZORV.app/Contents/MacOS/portable/save", std::string("save"));
  EXPECT_THAT(InstallZip(testkit::GameFolder("0.8.0", app)), HasSubstr("Your saves and settings are kept inside"));
}

TEST_F(MacTest, CantBeUpdatedFromADiskImage) {
  const Layout layout = FindLayout("/Volumes/ZORV/ZORV.app/Contents/MacOS", "");
  EXPECT_FALSE(layout.ok);
  EXPECT_THAT(layout.refusal, HasSubstr("(/Volumes/ZORV/ZORV.app)"));
  // The name ending in .app isn't enough; the programs have to lie in Contents/MacOS.
  EXPECT_FALSE(FindLayout(folder_ / "x.app/Other/MacOS", "").mac);
}

} // namespace
} // namespace engine::update
