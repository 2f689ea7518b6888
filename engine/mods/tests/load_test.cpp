/*
 * Checks which mods end up in use and what happens to mods.ini, from the list, the manifests and
 * the state of a playthrough. The tests set options_, call LoadMods and look at ActiveText, the
 * flags for the list and parts of the messages. Texture packs come from a source set by
 * SetTexturePackSource, which outlives a test's fixture, so tests that set it clear it again after
 * loading.
 */
#include "engine/mods/load.h"

#include "engine/mods/tests/loading.h"
#include "engine/mods/texture_packs.h"

namespace engine::mods {
namespace {

using testing::HasSubstr;

TEST(OpenDisc, HasNothingToReadWhenThereIsNone) {
  const DiscView disc = OpenDiscView();
  base::Bytes bytes;
  // Both readers must be callable without a disc and return false, so that callers need no check
  // of their own.
  EXPECT_TRUE(disc.game.empty() && disc.files.empty() && !disc.read("a", bytes) && !disc.read_program(bytes));
}

TEST_F(Loading, KeepsTheListUpToDate) {
  const std::filesystem::path list = root_ / "mods.ini";
  EXPECT_EQ(Show(LoadMods().messages), "\n");
  EXPECT_FALSE(std::filesystem::exists(list));

  WriteMod("new", R"(, "name": "New Mod")");
  Write("mods/new/files/plain.bin");
  options_.read_only = true;
  const LoadResult first = LoadMods();
  // With read_only the new mod is found but not entered: list_left tells that the list would have
  // changed, and no file is made.
  EXPECT_TRUE(first.list_left && !first.list_written && !std::filesystem::exists(list));
  options_.read_only = false;
  EXPECT_EQ(Show(LoadMods().messages),
            "\n0 New mod found: \"New Mod\" (new). It is off; to use it, set \"new = on\" in mods.ini.\n");
  EXPECT_THAT(root_.Files()["mods.ini"], HasSubstr("\nnew = off\n"));
  // The mod is in the list by now, so nothing is new and the file must not be written again.
  EXPECT_FALSE(LoadMods().list_written);

  Write("textures/GQVE01/My Pack/tex1_8x8_1_2.png");
  SetTexturePackSource(root_ / "textures", "GQVE01", {});
  const LoadResult result = LoadMods();
  SetTexturePackSource({}, "", {});
  // The id is made from the folder's name with the space replaced, since ids can't have spaces.
  // The pack starts as on, unlike the mod above.
  EXPECT_THAT(Show(result.messages), HasSubstr("It is on (it only changes pictures); to stop using it, set "
                                               "\"texpack-My_Pack = off\" in mods.ini.\n"));
  EXPECT_EQ(result.ActiveText(), "texpack-My_Pack");
}

// Texture packs are on from the start, and no check has looked into them.
TEST_F(Loading, TakesOnlyThePicturesOfATexturePack) {
  for (const char* const file : {"tex1_8x8_1_2.png", "files/plain.bin", "data/a.json", "objects/room.json",
                                 "sounds/songs.json", "scripts/a.luau"}) {
    Write(std::string("textures/GQVE01/Sharp/") + file, "{}");
  }
  WriteMod("own");
  // This gives the rows job a mod to list, so that the missing pack in ids means something.
  Write("mods/own/objects/room.json", "{}");
  options_.build_catalog = [](const EntryReader&, DataCatalog&, std::string&) { return true; };
  std::string ids;
  options_.build_rows = [&](const RowsJob& job) {
    for (const auto& [id, folder] : job.mods) ids += id + " ";
  };
  SetTexturePackSource(root_ / "textures", "GQVE01", {});
  options_.playthrough = true;
  // The pack is not among the playthrough's mods and yet stays in use, as the result shows.
  options_.playthrough_mods = {"own"};
  const LoadResult result = LoadMods("own = on\ntexpack-Sharp = on\n");
  SetTexturePackSource({}, "", {});
  EXPECT_EQ(result.ActiveText(), "own, texpack-Sharp");
  EXPECT_EQ(ids, "own ");
  EXPECT_TRUE(result.replacements.empty() && result.scripts.empty());
}

// A folder with the list's name stands here for every list that can't be read.
TEST_F(Loading, NeverWritesOverAListThatItCouldNotRead) {
  WriteMod("mine");
  WriteMod("story");
  Write("mods/story/files/plain.bin");
  // The check records the files as they are now, so it has to come after they are written.
  Check("story");
  Write("mods.ini/kept");
  options_.playthrough = true;
  options_.playthrough_mods = {"story"};
  // The other LoadMods would try to write a file in the place of the folder. With no list to go
  // by, story is on because the playthrough has it and its files match the check; mine stays off.
  const LoadResult result = LoadMods();
  EXPECT_THAT(Show(result.messages), HasSubstr("so your mod list isn't used. The file is left as it is.\n0 Mods on: "));
  EXPECT_EQ(result.ActiveText(), "story");
  EXPECT_TRUE(!result.list_written && !result.list_left);
  EXPECT_TRUE(std::filesystem::exists(root_ / "mods.ini/kept"));
}

TEST_F(Loading, LeavesOutModsThatCantBeUsedTogether) {
  WriteMod("A", R"(, "requires": ["b"])");
  WriteMod("B", R"(, "conflicts": ["c"])");
  WriteMod("C");
  WriteMod("patch", R"(, "only_with": ["a"])");
  WriteMod("late", R"(, "after": "c", "before": "c")");
  // Of two mods in conflict, the one higher up stays. In the first case C keeps B out, and A goes
  // because it requires B. In the second B comes first, so C goes. In the fifth B, A and then
  // patch drop out one after another, so a single pass in list order would still keep patch.
  const std::pair<const char*, const char*> cases[] = {
      {"C = on\nB = on\nA = on\n", "C"},
      {"A = on\nB = on\nC = on\n", "A, B"},
      {"A = on\nB = off\n", ""},
      {"C = on\nc = on\nC = on\n", "C"},             // one mod has three lines
      {"patch = on\nC = on\nB = on\nA = on\n", "C"}, // what it patches drops out later
      {"patch = on\nC = on\n", "C"},
  };
  for (const auto& [list, used] : cases) EXPECT_EQ(LoadMods(list).ActiveText(), used) << list;
  // The mod late asks to be both after and before C. With this order the wish to be after is the
  // broken one, and the message is advice alone: the order stays.
  EXPECT_THAT(Show(LoadMods("late = on\nC = on\n").messages),
              HasSubstr("The mod \"late\" should come after \"C\" (it says so): move the line \"late = on\" below \"C "
                        "= on\" in mods.ini. Until then the list's order is used.\n"));
}

TEST_F(Loading, KeepsAPlaythroughsMods) {
  WriteMod("story");
  Check("Story");
  WriteMod("new-story");
  WriteMod("colours", R"(, "applies": "any_time")");
  WriteMod("balance", R"(, "applies": "any_time")");
  Write("mods/balance/data/moves.json", "{}");
  options_.playthrough = true;
  options_.playthrough_mods = {"STORY", "removed"};
  // The playthrough outweighs the list: story is used although it is off, and new-story has to
  // wait for a new playthrough. The mod balance claims any_time like colours, but its data file
  // shows otherwise.
  const LoadResult result = LoadMods("story = off\nnew-story = on\ncolours = on\nbalance = on\n");
  EXPECT_EQ(result.ActiveText(), "story, colours");
  EXPECT_THAT(Show(result.messages),
              HasSubstr("0 This playthrough was set up with the mod \"removed\", which is not in "
                        "the mods folder any more.\n"));

  // The mod's files have changed since. Those of mods that are on were checked by the launcher.
  Write("mods/story/files/plain.bin");
  EXPECT_EQ(LoadMods("story = on\n").ActiveText(), "story");
  // With story off in the list, the playthrough alone asks for it, and then the recorded check
  // must match the files. The new plain.bin broke that match.
  const LoadResult unchecked = LoadMods("story = off\n");
  EXPECT_EQ(unchecked.ActiveText(), "");
  EXPECT_THAT(Show(unchecked.messages), HasSubstr("its files were never checked as they are now."));
}

} // namespace
} // namespace engine::mods
