/*
 * Runs Install, GoBack and SetUpPlayerFolder on a real folder tree and judges them by the files
 * left on disk and by the sentence of a refusal. The fixture writes a player's folder under games,
 * its helpers turn a version into a zip and a request, and Next reads the layout back to tell what
 * would start. The steps of a test share folder_ and data_, so a later step builds on what the
 * earlier ones left and can't be moved on its own.
 */
#include "engine/update/layout.h"
#include "platform/user_folder.h"
#include "testkit/hostile_updates.h"
#include "testkit/interrupt.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace engine::update {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;

// A game folder counts as usable when it holds these files, which is why deleting zorv from one is
// enough to rule it out as a version to go back to.
const std::vector<std::string> kPrograms = {"zorv_launcher", "zorv"};
// The fixture writes this starter alone, so a "New Starter.sh" that appears later with the content
// "start" was made from it.
constexpr char kStarter[] = "Old Starter.sh";

// Has version 0.7.3 running in a player's folder.
class InstallTest : public testing::Test {
protected:
  InstallTest() { MakePlayerFolder(); }

  // Clearing first lets the interruption test call this again before a try and begin from the same
  // tree. No game_folder.txt is written, so the layout falls back to "game" and 0.7.0 would start
  // next, although 0.7.3 is the one running.
  void MakePlayerFolder() {
    folder_.Clear();
    folder_.Write(fs::path("games") / kStarter, std::string("start"));
    MakeGame("game-0.7.3", "0.7.3");
    MakeGame("game", "0.7.0");
  }

  // The folder's name and the version inside it are given apart, so a test can make them disagree,
  // as game-x with 0.7.2 does.
  void MakeGame(const std::string& name, const std::string& version) {
    for (const testkit::ZipFile& file : testkit::GameFolder(version)) {
      folder_.Write(fs::path("games") / name / file.name, file.content);
    }
  }

  // Writes the zip to package.zip in the scratch folder as a side effect, replacing the one of the
  // request before. The to_trash function holds a pointer to the fixture, so a request must not
  // outlive its test.
  InstallRequest Request(const std::string& version, const base::Bytes& zip, const fs::path& program) {
    // The layout is looked up anew for each request, because it has to show the pointer file as
    // the last step left it.
    return {.layout = FindLayout(program, "New Starter.sh|Old Starter.sh"),
            .manifest = testkit::ManifestOf(version, zip),
            .package = folder_.Write("package.zip", zip),
            .files = kPrograms,
            .player_data = data_,
            .to_trash = [this](const fs::path& folder) {
              // The trash keeps the folder's own name, so a test can tell from it what the folder
              // was called when it was handed over.
              const fs::path place = folder_ / "trash" / folder.filename();
              fs::remove_all(place);
              // This also creates "trash" itself on first use. The empty folder is no obstacle,
              // since a rename may replace an empty folder.
              fs::create_directories(place);
              fs::rename(folder, place);
              return true;
            }};
  }

  // Gives the sentence of the failure, or nothing.
  std::string InstallZip(const std::string& version, const base::Bytes& zip,
                         const std::string& running = "game-0.7.3") {
    std::string error, new_folder;
    const bool installed = Install(Request(version, zip, games_ / running), new_folder, error, {});
    // Checks the contract on each call: a sentence exactly when the install failed, and the new
    // folder's name exactly when it worked.
    EXPECT_EQ(installed, error.empty());
    EXPECT_EQ(new_folder, installed ? "game-" + version : "");
    return error;
  }
  std::string InstallVersion(const std::string& version, const std::string& running = "game-0.7.3") {
    return InstallZip(version, testkit::MakeZip(testkit::GameFolder(version)), running);
  }

  // The argument is the folder the player is running, not the one to go back to; that one comes
  // from the pointer file.
  std::string GoBackFrom(const std::string& running) {
    std::string error;
    return GoBack(FindLayout(games_ / running, kStarter), kPrograms, error) ? "" : error;
  }

  std::string Next() { // gives the version that starts next time
    // Looking from game-0.7.3 is enough whichever version runs, since the pointer belongs to the
    // whole player's folder. That folder has to exist for the lookup, though.
    const Layout layout = FindLayout(games_ / "game-0.7.3", kStarter);
    // An unusable folder gives a sentence instead of a version, so it matches no expected version
    // and shows up in the failure message.
    return FolderUsable(GameFolderPath(layout, layout.current), kPrograms)
               ? FolderVersion(GameFolderPath(layout, layout.current))
               : layout.current + " can't be started";
  }

  // The order of a directory_iterator is unspecified, so callers compare without order or by
  // count.
  std::vector<std::string> Names() const {
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(games_)) names.push_back(entry.path().filename());
    return names;
  }

  testkit::ScratchFolder folder_;
  // Built from folder_, so it has to stay declared after it.
  const fs::path games_ = folder_ / "games";
  PlayerData data_;
};

TEST_F(InstallTest, KeepsTheRunningVersionAndRemovesOlderOnes) {
  // Of these, 0.7.1 and the left-over partial folder go. 0.7.2 stays because of the save in its
  // portable folder, and game-x stays because its name isn't that of a version.
  MakeGame("game-0.7.1", "0.7.1");
  MakeGame("game-0.7.2", "0.7.2");
  MakeGame("game-9.0.partial", "9.0");
  MakeGame("game-x", "0.7.2");
  folder_.Write("games/game-0.7.2/portable/save", std::string("save"));
  EXPECT_EQ(InstallVersion("0.8.0"), "");
  EXPECT_THAT(Names(), testing::UnorderedElementsAre("New Starter.sh", kStarter, "game", "game-0.7.2", "game-0.7.3",
                                                     "game-0.8.0", "game-x", "game_folder.txt"));
  EXPECT_EQ(folder_.Files()["games/New Starter.sh"], "start");
  // The previous version is the one that was running, game-0.7.3, and not "game", which the layout
  // would have started before the update.
  EXPECT_EQ(folder_.Files()["games/game_folder.txt"],
            "# Which game folder the starter opens. Written by the launcher's updater; delete this file\r\n"
            "# to start the \"game\" folder again.\r\ncurrent=game-0.8.0\r\nprevious=game-0.7.3\r\n");
  EXPECT_EQ(Next(), "0.8.0");

  // Going back swaps current and previous, so doing it twice leads to 0.8.0 again.
  EXPECT_EQ(GoBackFrom("game-0.8.0"), "");
  EXPECT_EQ(Next(), "0.7.3");
  EXPECT_EQ(GoBackFrom("game-0.7.3"), "");
  EXPECT_EQ(Next(), "0.8.0");
  // Without zorv the folder named as previous is no longer usable, and GoBack has to refuse rather
  // than point the starter at it.
  fs::remove(games_ / "game-0.7.3/zorv");
  EXPECT_EQ(GoBackFrom("game-0.8.0"), "there is no previous version to go back to");
}

TEST_F(InstallTest, ReplacesTheVersionThatThePlayerWentBackFromButNotItsSaves) {
  EXPECT_EQ(InstallVersion("0.8.0"), "");
  EXPECT_EQ(GoBackFrom("game-0.8.0"), "");
  // The damaged file shows whether the second install really unpacks again or merely points back
  // to the folder that is already there.
  folder_.Write("games/game-0.8.0/zorv", std::string("damaged"));
  EXPECT_EQ(InstallVersion("0.8.0"), "");
  EXPECT_EQ(Next(), "0.8.0");
  EXPECT_NE(folder_.Files()["games/game-0.8.0/zorv"], "damaged");
  EXPECT_FALSE(fs::exists(games_ / "game-0.8.0.partial"));

  // Makes 0.7.3 current again, so that 0.8.0 is once more the version gone back from and could be
  // replaced if it held no saves.
  EXPECT_EQ(GoBackFrom("game-0.8.0"), "");
  folder_.Write("games/game-0.8.0/portable/save", std::string("save"));
  EXPECT_THAT(InstallVersion("0.8.0"), HasSubstr("/game-0.8.0/portable with it: move that"));
  EXPECT_EQ(folder_.Files()["games/game-0.8.0/portable/save"], "save");
  // Here the saves lie in the running version rather than in the one to be replaced, which is a
  // different refusal with its own sentence.
  EXPECT_THAT(InstallVersion("0.9.0", "game-0.8.0"), HasSubstr("(game-0.8.0/portable)"));
  // With this mark in portable, both refusals below name data_location.json instead, although the
  // save is still there.
  folder_.Write("games/game-0.8.0/portable/" + std::string(kPortUserUnusedMark), std::string());
  folder_.Write("games/game-0.8.0/data_location.json", std::string("{}"));
  EXPECT_THAT(InstallVersion("0.8.0"), HasSubstr("/game-0.8.0/data_location.json with it: move that"));
  EXPECT_THAT(InstallVersion("0.9.0", "game-0.8.0"), HasSubstr("/game-0.8.0/data_location.json says where"));
}

TEST_F(InstallTest, RemovesOfOldVersionsOnlyWhatTheirPackagesBrought) {
  for (const char* version : {"0.8.0", "0.8.1", "0.8.2"}) EXPECT_EQ(InstallVersion(version, "game-0.7.3"), "");
  // The last update has removed the others, which were as their packages made them.
  EXPECT_THAT(Names(), testing::Not(testing::Contains("game-0.8.1")));
  // Folders that are just as unpacked are deleted outright; the trash is for those holding
  // something the package didn't bring.
  EXPECT_FALSE(fs::exists(folder_ / "trash"));

  // One extra file is enough to send the whole folder to the trash when the next update clears old
  // versions.
  folder_.Write("games/game-0.8.2/exported.gci", std::string("save"));
  EXPECT_EQ(InstallVersion("0.8.3"), "");
  EXPECT_EQ(folder_.Files()["trash/game-0.8.2/exported.gci"], "save");

  // The data in use stays where it is, also behind a link, and no version takes its place.
  folder_.Write("games/game-0.8.3/cloud/a.gci", std::string("save"));
  fs::create_directories(folder_ / "data");
  // The player's data folder lies outside games, but its saves entry links into game-0.8.3. The
  // check has to follow the link to find that this version holds data in use.
  fs::create_directory_symlink(games_ / "game-0.8.3/cloud", folder_ / "data/saves");
  data_.Add(folder_ / "data");
  EXPECT_THAT(InstallVersion("0.8.3"), HasSubstr("are kept in " + (games_ / "game-0.8.3").string()));
  // A version with another name can still be installed, and its clean-up has to leave game-0.8.3
  // alone.
  EXPECT_EQ(InstallVersion("0.9.0"), "");
  EXPECT_EQ(folder_.Files()["games/game-0.8.3/cloud/a.gci"], "save");

  // The player put this into the copy that he then went back from.
  folder_.Write("games/game-0.9.0/zorv", std::string("a mended game"));
  EXPECT_EQ(InstallVersion("0.9.0"), "");
  // The name in the trash shows that the old copy was first moved aside as game-0.9.0.partial.old
  // and handed over under that name.
  EXPECT_EQ(folder_.Files()["trash/game-0.9.0.partial.old/zorv"], "a mended game");
}

TEST_F(InstallTest, RefusesWhatIsNotTheSignedVersion) {
  // Compared at the end, so a refusal that leaves a file behind or changes one fails the test.
  const auto before = folder_.Files();
  EXPECT_EQ(InstallVersion("0.7.3"), "this version is the one running now");
  EXPECT_EQ(InstallVersion("0.8/../x"), "the version isn't usable as a folder name: 0.8/../x");
  for (const testkit::HostilePackage& package : testkit::HostilePackages()) {
    EXPECT_NE(InstallZip("0.8.0", package.zip), "") << package.what;
  }
  // From here on one good request collects faults. Each new fault is reported in place of the one
  // before, which fixes the order of the checks: size first, then SHA-256, and the trial start
  // last.
  InstallRequest request = Request("0.8.0", testkit::MakeZip(testkit::GameFolder("0.8.0")), games_ / "game-0.7.3");
  std::string new_folder, error;
  const auto refusal = [&] { return Install(request, new_folder, error, {}) ? "" : error; };
  // Says no only if the folder it gets holds 0.8.0, so the refusal also proves that it was asked
  // about the newly unpacked version.
  request.runs = [](const fs::path& folder) { return FolderVersion(folder) != "0.8.0"; };
  EXPECT_EQ(refusal(), "the new version doesn't start on this PC");
  request.manifest.sha256[0] ^= 1;
  EXPECT_THAT(refusal(), HasSubstr("its SHA-256 differs"));
  ++request.manifest.size;
  EXPECT_THAT(refusal(), HasSubstr("has the wrong size"));
  // A missing package counts as one of 0 bytes. Removing it also takes away the one file the
  // helpers added, without which the comparison with before couldn't hold.
  fs::remove(request.package);
  EXPECT_THAT(refusal(), HasSubstr("has the wrong size (0 bytes"));
  EXPECT_EQ(folder_.Files(), before);
}

TEST_F(InstallTest, StartsTheOldOrTheNewVersionWhateverHappens) {
  // Made once, since the interrupted step runs many times with the same zip.
  const base::Bytes zip = testkit::MakeZip(testkit::GameFolder("0.8.0"));
  // In the second round 0.8.0 was installed and gone back from, so the interrupted install has to
  // replace an existing folder instead of adding one.
  for (const bool again : {false, true}) {
    const auto before = [&] {
      MakePlayerFolder();
      if (!again) return;
      EXPECT_EQ(InstallVersion("0.8.0"), "");
      EXPECT_EQ(GoBackFrom("game-0.8.0"), "");
    };
    // Both kinds of interruption add to the same counts, which start again for each round.
    int old_version = 0, new_version = 0;
    const auto after = [&] {
      const std::string next = Next();
      // 0.7.0 is the answer while no pointer file exists, and 0.7.3 the one after going back.
      EXPECT_THAT(next, testing::AnyOf("0.7.0", "0.7.3", "0.8.0"));
      ++(next == "0.8.0" ? new_version : old_version);
      // What the failed try left doesn't disturb the next.
      EXPECT_EQ(InstallVersion("0.8.0"), "");
      // Two starters, game, game-0.7.3, game-0.8.0 and game_folder.txt make six; a left-over
      // partial folder would be a seventh.
      EXPECT_EQ(Names().size(), 6U);
    };
    for (const auto interruption : {testkit::Interruption::kKilled, testkit::Interruption::kDiskFull}) {
      if (testkit::InterruptAtEveryStep(
              interruption, before, [&] { InstallZip("0.8.0", zip); }, after) < 0)
        GTEST_SKIP();
    }
    // Guards against a run that interrupts too little: there must be interruptions both before and
    // after the switch to the new version.
    EXPECT_GT(old_version, 10);
    EXPECT_GT(new_version, 1);
  }
}

TEST_F(InstallTest, SetsUpAPlayersFolderElsewhere) {
  std::vector<testkit::ZipFile> entries = testkit::GameFolder("0.8.0", "Game/game/");
  entries.push_back({.name = "Game/New Starter.sh", .content = "#!/bin/sh"});
  fs::create_directories(folder_ / "new/place");
  // Moves the running version out of the player's folder, so that it runs from a plain folder
  // without a starter beside it.
  fs::rename(games_ / "game-0.7.3", folder_ / "bin");
  InstallRequest request = Request("0.8.0", testkit::MakeZip(entries), folder_ / "bin");
  std::string error;
  // Reads request by reference, so the changes made to it between the calls take effect.
  const auto set_up = [&](const fs::path& target) {
    return SetUpPlayerFolder(request, folder_ / "bin", target, error, {}) ? "" : error;
  };
  request.runs = [](const fs::path& folder) { return FolderVersion(folder) != "0.8.0"; };
  EXPECT_EQ(set_up(folder_ / "other"), "the new version doesn't start on this PC");
  request.runs = {};
  EXPECT_THAT(set_up(games_), HasSubstr("already exists and isn't empty"));
  EXPECT_THAT(set_up(""), HasSubstr("already exists and isn't empty"));
  // A left-over partial folder may hold something of the player's, so it goes to the trash and
  // isn't deleted.
  folder_.Write("new/place.partial/rose.gci", std::string("save"));
  // The target exists but is empty, which is allowed. The slash at its end must not change where
  // the partial folder is looked for.
  EXPECT_EQ(set_up(folder_ / "new/place/"), "");
  EXPECT_EQ(folder_.Files()["trash/place.partial/rose.gci"], "save");
  EXPECT_TRUE(FindLayout(folder_ / "new/place/game", "New Starter.sh").ok);
  EXPECT_EQ(FolderVersion(folder_ / "new/place/game"), "0.8.0");
  EXPECT_FALSE(fs::exists(folder_ / "new/place.partial"));

  folder_.Write("bin/portable/save", std::string("save"));
  EXPECT_THAT(set_up(folder_ / "other"), HasSubstr("/bin/portable), so a new folder"));
  // Under its new name the folder isn't recognised by itself; it counts again once it is added to
  // player_data below.
  fs::rename(folder_ / "bin/portable", folder_ / "bin/mine");
  folder_.Write("bin/data_location.json", std::string("{}"));
  EXPECT_THAT(set_up(folder_ / "other"), HasSubstr("/bin/data_location.json says where"));
  fs::remove(folder_ / "bin/data_location.json");
  request.player_data.Add(folder_ / "bin/mine");
  EXPECT_THAT(set_up(folder_ / "other"), HasSubstr("/bin/mine, where this update would lose them"));
  // The new request takes player_data from the empty data_ and so drops bin/mine. Its package has
  // a game folder but no starter, which is what gets refused.
  request = Request("0.8.0", testkit::MakeZip(testkit::GameFolder("0.8.0", "game/")), folder_ / "bin");
  EXPECT_THAT(set_up(folder_ / "other"), HasSubstr("not a whole player folder"));
  EXPECT_FALSE(fs::exists(folder_ / "other.partial"));
}

} // namespace
} // namespace engine::update
