/*
 * Checks the record that CheckedMods keeps of the words added for each mod, and the text by which
 * ContentOf tells one state of a mod folder from another. Read names the record's file and comes
 * first; a later Add writes to that file, one line of mod and word for each answer. ContentOf is
 * judged by comparison alone: a test changes the folder and asks whether the text changed with it.
 */
#include "engine/mods/checked_mods.h"

#include "testkit/scratch.h"

#include <gtest/gtest.h>

#include <set>

namespace engine::mods {
namespace {

TEST(CheckedMods, RemembersAnswersThatCouldNotBeSaved) {
  const testkit::ScratchFolder folder;
  CheckedMods known;
  known.Read(folder.Write("checked", std::string("a old\n")));
  // A folder that isn't empty takes the name checked.tmp, so the next two answers can't be saved.
  // They must count all the same, and reach the file with the first save that works.
  std::filesystem::create_directories(folder / "checked.tmp/in the way");
  known.Add("a", {"new"});
  known.Add("b", {"new"});
  EXPECT_TRUE(known.Has("a", "new") && known.Has("b", "new"));
  std::filesystem::remove_all(folder / "checked.tmp");
  known.Add("c", {"new"});
  EXPECT_EQ(folder.Files()["checked"], "a old\na new\nb new\nc new\n");
}

TEST(CheckedMods, KeepsTheLastFewOfEachMod) {
  const testkit::ScratchFolder folder;
  CheckedMods first, second; // two launchers
  first.Read(folder / "checked");
  second.Read(folder / "checked");
  second.Add("B", {"0"});
  for (int i = 0; i < 100; ++i) first.Add("a", {std::to_string(i)});
  // `second` read the file before `first` wrote to it, so this save has to take in the lines that
  // are there by now. Of the 100 words of a, the last 12 stay, 88 to 99, and B and b are one mod.
  second.Add("b", {"1"});
  EXPECT_EQ(folder.Files()["checked"],
            "a 88\na 89\na 90\na 91\na 92\na 93\na 94\na 95\na 96\na 97\na 98\na 99\nb 0\nb 1\n");
}

TEST(CheckedMods, WritesNothingThatTheFileHasAlready) {
  const testkit::ScratchFolder folder;
  CheckedMods known;
  known.Read(folder / "checked");
  const auto written = [&](const std::vector<std::string>& words) {
    std::filesystem::remove_all(folder / "earlier");
    std::error_code missing;
    // The hard link holds on to the file as it was. A save that puts a new file in its place
    // leaves the two names on different files.
    std::filesystem::create_hard_link(folder / "checked", folder / "earlier", missing);
    known.Add("a", words);
    return missing || !std::filesystem::equivalent(folder / "checked", folder / "earlier");
  };
  EXPECT_TRUE(written({"remarks", "content"}));
  EXPECT_FALSE(written({"remarks", "content"}) || written({"", "content"}));
  EXPECT_TRUE(written({"remarks"})) << "it has to outlive the content";
  std::filesystem::remove(folder / "checked");
  EXPECT_TRUE(written({"remarks"}));
}

TEST(CheckedMods, TellsWhereALinkToAKnownFolderLeads) {
  const testkit::ScratchFolder folder;
  folder.Write("a/main.luau", std::string());
  folder.Write("b/main.luau", std::string());
  std::filesystem::create_directories(folder / "mod");
  std::set<std::string> contents;
  const auto link = [&](const char* target, const char* name) {
    std::filesystem::remove(folder / "mod" / name);
    std::filesystem::create_directory_symlink(folder / target, folder / "mod" / name);
    EXPECT_TRUE(contents.insert(ContentOf(folder / "mod")).second) << name << " to " << target;
  };
  link("a", "data");
  link("b", "fsys");
  // Both folders hold the same empty main.luau, so only where the link leads tells this state from
  // the next.
  link("a", "scripts");
  link("b", "scripts");
}

TEST(CheckedMods, PassesOverWhatOtherProgramsLeaveBehind) {
  const testkit::ScratchFolder folder;
  const auto changes = [&](const char* file) {
    const std::string before = ContentOf(folder / "mod");
    folder.Write(std::string("mod/") + file, std::string());
    return ContentOf(folder / "mod") != before;
  };
  EXPECT_FALSE(changes(".git/index") || changes("data/Thumbs.db") || changes("data/a.json.bak"));
  EXPECT_TRUE(changes("fsys/room.old/#0.scd")) << "the game reads it";
}

// A link may lead to a whole disk.
TEST(CheckedMods, LooksAtNoMoreThanAModsOwnFilesWhereLinksLeadToTooMany) {
  const testkit::ScratchFolder folder;
  std::string deep = "disk";
  std::filesystem::create_directories(folder / "mod/data");
  for (int i = 0; i < 50; ++i) {
    deep += "/d";
    std::filesystem::create_directories(folder / deep);
    std::filesystem::create_directory_symlink(folder / deep, folder / "mod/data" / std::to_string(i));
  }
  // Each link leads one folder deeper than the one before, so these 500 files can be reached
  // through all 50 links.
  for (int i = 0; i < 500; ++i) folder.Write(deep + "/" + std::to_string(i), std::string());
  const std::string before = ContentOf(folder / "mod");
  folder.Write(deep + "/new", std::string());
  EXPECT_EQ(ContentOf(folder / "mod"), before);
  folder.Write("mod/data/own.json", std::string());
  EXPECT_NE(ContentOf(folder / "mod"), before);
}

} // namespace
} // namespace engine::mods
