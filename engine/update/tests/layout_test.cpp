/*
 * Checks how a player's folder is read from disk: which names count as game folders, what makes
 * one usable, what the pointer file may say, and how FindLayout joins these into a layout or a
 * refusal with a suggested place. The tests write small trees in a scratch folder and ask the
 * functions directly, without an install.
 */
#include "engine/update/layout.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace engine::update {
namespace {

constexpr std::string_view kStarters = "New Starter.sh|Old Starter.sh";

TEST(GameFolder, IsNamedByItsVersion) {
  for (const char* name : {"game", "game-1.4.0", "game-2"}) EXPECT_TRUE(IsGameFolderName(name)) << name;
  // The partial name matters most here: a folder that is still being unpacked must not pass for a
  // version.
  for (const char* name : {"", "Game", "game-", "game-v1.4.0", "game-1.4.0.partial", "game1", "../game"}) {
    EXPECT_FALSE(IsGameFolderName(name)) << name;
  }
}

TEST(GameFolder, HasAVersionAndTheProgramFiles) {
  const testkit::ScratchFolder folder;
  EXPECT_EQ(FolderVersion(folder.path()), "");
  // The first line alone counts, without the blank and line ending behind it.
  folder.Write("version.txt", std::string("1.4.0 \r\nmore\n"));
  EXPECT_EQ(FolderVersion(folder.path()), "1.4.0");
  folder.Write("version.txt", std::string("latest\n"));
  EXPECT_EQ(FolderVersion(folder.path()), "");
  EXPECT_TRUE(FolderUsable(folder.path(), {"version.txt"}));
  EXPECT_FALSE(FolderUsable(folder.path(), {"version.txt", "zorv"}));
  // A file is no game folder, even when no program is asked for.
  EXPECT_FALSE(FolderUsable(folder / "version.txt", {}));
}

TEST(Pointer, CantLeadOutOfThePlayersFolder) {
  const testkit::ScratchFolder folder;
  std::string current, previous;
  EXPECT_FALSE(ReadPointer(folder.path(), current, previous));
  // The commented line and the one with blanks around the sign don't count. Of the valid lines the
  // last wins, so 1.3.0 replaces 1.2.0, while the unusable game-x after it leaves 1.3.0 in place.
  // The previous folder is dropped because it leads outside.
  folder.Write("game_folder.txt", std::string("# current=game-9\r\ncurrent = game-9\ncurrent=game-1.2.0\r\n"
                                              "previous=../elsewhere\r\ncurrent=game-1.3.0\r\ncurrent=game-x\r\n"));
  EXPECT_TRUE(ReadPointer(folder.path(), current, previous));
  EXPECT_EQ(current, "game-1.3.0");
  EXPECT_EQ(previous, "");
}

TEST(Layout, IsThatOfAPlayersFolder) {
  const testkit::ScratchFolder folder;
  folder.Write("Old Starter.sh", std::string());
  folder.Write("game-1.3.0/version.txt", std::string("1.3.0"));
  folder.Write("bin/version.txt", std::string("1.3.0"));
  Layout layout = FindLayout(folder / "game-1.3.0/", kStarters);
  EXPECT_TRUE(layout.ok);
  // The layout holds the resolved path, which can differ from the scratch path if that leads
  // through a link.
  EXPECT_EQ(layout.player_folder, std::filesystem::canonical(folder.path()));
  EXPECT_EQ(layout.running, "game-1.3.0");
  // There is no pointer file here, so the running folder isn't taken for the current one.
  EXPECT_EQ(layout.current, "game");
  EXPECT_EQ(layout.starter, "Old Starter.sh");

  // Takes the name that would be suggested first, so that the suggestion has to move on to "(2)".
  std::filesystem::create_directory(folder / "Vorling ZORV PC");
  layout = FindLayout(folder / "bin", kStarters);
  EXPECT_FALSE(layout.ok);
  EXPECT_THAT(layout.refusal, testing::AllOf(testing::HasSubstr("\"New Starter.sh\""), testing::EndsWith("/bin.")));
  EXPECT_EQ(layout.player_folder, "");
  EXPECT_EQ(layout.suggested_folder.filename(), "Vorling ZORV PC (2)");
}

TEST(SyncedFolder, IsNamedAsThePlayerKnowsIt) {
  EXPECT_EQ(SyncedFolderName("/Users/a/Library/Mobile Documents/Games"), "iCloud Drive");
  EXPECT_EQ(SyncedFolderName("/home/a/ONEDRIVE/game"), "OneDrive");
  // The folder's own name is given, with its addition, whereas "my dropbox" merely contains the
  // word and doesn't count.
  EXPECT_EQ(SyncedFolderName("/home/a/Dropbox (Personal)/game"), "Dropbox (Personal)");
  EXPECT_EQ(SyncedFolderName("/home/a/my dropbox"), "");
}

} // namespace
} // namespace engine::update
