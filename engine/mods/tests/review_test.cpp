#include "engine/mods/review.h"

#include "engine/mods/fine_conflicts.h"
#include "engine/mods/tests/mods_folder.h"
#include "engine/mods/texture_packs.h"

namespace engine::mods {
namespace {

using testing::ElementsAre;

class Review : public ModsFolder {
protected:
  void TearDown() override { SetTexturePackSource({}, "", {}); }

  // Shows the whole list as the launcher would.
  std::string Show(const ModList::Profile& profile, std::string_view target) {
    const std::vector<ModFolder> folders = Find();
    std::string text;
    for (const ReviewRow& row : ReviewList(profile, folders, target)) {
      text += "\n" + row.id + (row.on ? "" : " (off)") + "\n";
      for (const std::string& problem : row.problems) text += "  - " + problem + "\n";
      for (const std::string& warning : row.warnings) text += "  ! " + warning + "\n";
      for (const std::string& hint : row.hints) text += "  ? " + hint + "\n";
    }
    return text;
  }
};

TEST_F(Review, TellsOfEachModWhetherAndWhyNotItIsUsed) {
  WriteMod("library", R"(, "name": "Library", "version": "1.5", "works_with": ["old-save", "nowhere"])");
  WriteMod("needs-newer", R"(, "requires": "library >= 2")");
  WriteMod("rival", R"(, "name": "Rival", "conflicts": "LIBRARY")");
  WriteMod("rivals-friend", R"(, "requires": "rival")");
  WriteMod("patch", R"(, "only_with": "rivals-friend")");
  WriteMod("needs-gone", R"(, "requires": "gone")");
  WriteMod("old-save");
  WriteMod("for-brimhall", R"(, "game": "brimhall")");
  WriteMod("early", R"(, "after": "archive", "before": "library")");
  WriteMod("archive", R"(, "name": "Archive")");
  Write("mods/archive/files/Common.fsys");
  Write("mods/archive/files/b.bin");
  WriteMod("entry", R"(, "name": "Entry", "scripts": true)");
  Write("mods/entry/fsys/common.fsys/a.bin");
  Write("mods/entry/files/B.bin");
  Write("mods/entry/data/a.json", R"({"moves": {"Tackle": {"power": 5, "pp": 1, "_note": 1}}})");
  Write("mods/entry/scripts/a.lua", "on('battle', f)");
  Write("mods/entry/objects/lab.json");
  WriteMod("values", R"(, "name": "Values", "scripts": true, "game": ["zorv", "brimhall"])");
  Write("mods/values/games/brimhall/data/a.json");
  Write("mods/values/data/b.JSON", R"({"moves": {"Tackle": {"power": 6, "pp": 1}}})");
  Write("mods/values/scripts/b.luau", "on( \"battle\", f)");
  Write("mods/values/objects/LAB.json");
  Write("textures/GQVE01/tex1_8x8_0123456789abcdef_14.png");
  SetTexturePackSource(root_ / "textures", "GQVE01", {"GQVE01#tessiv"});

  ModList::Profile profile;
  for (const char* id : {"library", "needs-newer", "rival", "rivals-friend", "patch", "needs-gone", "for-brimhall",
                         "removed", "early", "archive", "entry", "values", "texpack-GQVE01"}) {
    profile.entries.emplace_back(id, true);
  }
  profile.entries.emplace_back("old-save", false);
  EXPECT_EQ(Show(profile, "GQVE01"), R"(
library
  ? Works well with "old-save" (it is in your mods folder, but not on).
  ? Works well with "nowhere" (not installed).

needs-newer
  - Needs "Library" in version >= 2, but the one in the mods folder is version 1.5. Not used.

rival
  - Can't be used together with "Library" (Rival says so); this one, further down the list, isn't used.

rivals-friend
  - Needs the mod "Rival", which is not on (or can't be used). Not used.

patch
  - A compatibility patch: it is only used when "rivals-friend" is on too, and that is not the case. Not used.

needs-gone
  - Needs the mod "gone", which is not in the mods folder. Not used.

for-brimhall
  - Made for Brimhall, not ZORV. It isn't used.

removed
  - Not in the mods folder any more (left in the list; it isn't used).

early
  ! Wants to come before "Library": move it further up the list.
  ! Wants to come after "Archive": move it further down the list.

archive
  ! Clashes with "Entry" over b.bin and 1 more: "Entry", further down the list, wins.

entry
  ! Clashes with "Archive" over b.bin and 1 more: this one, further down the list, wins.
  ! This one and "Values" both change the same table value (moves / Tackle / power and 1 more). "Values", further down the list, wins.
  ! This one and "Values" both change the same story room (lab). Only one of them can put people there, whatever the order of the list.
  ! This one and "Values" both use the same script hook (battle). Both count, one after the other.

values
  ! This mod has no part made for this game: only its shared parts (pictures, shared scripts) apply.
  ! This one and "Entry" both change the same table value (moves / Tackle / power and 1 more). This one, further down the list, wins.
  ! This one and "Entry" both change the same story room (lab). Only one of them can put people there, whatever the order of the list.
  ! This one and "Entry" both use the same script hook (battle). Both count, one after the other.

texpack-GQVE01

old-save (off)
)");
  profile.no_scripts = {"VALUES"};
  EXPECT_THAT(Show(profile, "GQVE01"), testing::Not(testing::HasSubstr("script hook")));
}

TEST_F(Review, NeedsNoGame) {
  WriteMod("a", R"(, "game": "brimhall")");
  ModList::Profile profile;
  profile.entries = {{"a", true}};
  EXPECT_EQ(Show(profile, ""), "\na\n");
}

// Each of the two mods brings what the other has in another form, or what only looks the same.
TEST_F(Review, FindsClashesInsideTheMods) {
  WriteMod("a", R"(, "scripts": true)");
  Write("mods/a/data/a.json",
        R"({"text": {"#1": "x", "#2": "x"}, "moves": {"_Hit": {"power": 1}}, "_note": {"a": {"b": 1}},
                                  "add": {"moves": {"New": {"copy": 1}}}, "Items": {"a": {"b": 1}}})");
  Write("mods/a/rooms/D100/room.bin");
  Write("mods/a/scripts/a.lua", "on('x', f) on('only a', f) t.on('dot', f) button('name', f) on(variable)");
  WriteMod("b", R"(, "scripts": true)");
  Write("mods/b/data/b.json", R"({"text": {"#2": "y"}, "moves": {"_Hit": {"power": 2}}, "_note": {"a": {"b": 1}},
                                  "add": {"moves": {"New": {"copy": 1}}}, "items": {"a": {"b": 1}}})");
  Write("mods/b/data/broken.json", "{");
  Write("mods/b/objects/d100.json", "{}");
  Write("mods/b/scripts/b.lua", "t.on('dot', f) button('name', f) on(variable) on (\"x\") on(\t\"x\", f)");

  const std::vector<ModFolder> folders = Find();
  std::vector<std::string> found;
  for (const FineConflict& conflict : FineConflicts({&folders[0], &folders[1]}, "GQVE01")) {
    found.push_back(conflict.first + conflict.second + ": " + conflict.what);
  }
  EXPECT_THAT(found, ElementsAre("ab: moves / _Hit / power", "ab: text / #2", "ab: room d100", "ab: hook x"));
}

TEST_F(Review, ListsWhatAModChanges) {
  WriteMod("a");
  Write("mods/a/files/deep/a.bin");
  Write("mods/a/fsys/common.fsys/a");
  Write("mods/a/fsys/common.fsys/b");
  Write("mods/a/data/readme.txt");
  const ModChanges changes = ChangesOf(Find().front(), "GQVE01");
  EXPECT_THAT(changes.files, ElementsAre("deep/a.bin"));
  EXPECT_THAT(changes.archive_entries, ElementsAre("common.fsys/a", "common.fsys/b"));
  EXPECT_THAT(changes.table_files, testing::IsEmpty());
  EXPECT_EQ(DescribeChanges(changes), "1 game file, 2 archive entries");
  EXPECT_EQ(DescribeChanges({}), "nothing");
}

TEST(ModList, MovesOneModByOnePlace) {
  ModList::Profile profile;
  profile.entries = {{"a", true}, {"b", false}};
  for (const auto& [index, step] :
       {std::pair(0, -1), std::pair(1, 1), std::pair(0, 0), std::pair(0, 2), std::pair(2, -1)}) {
    EXPECT_FALSE(MoveMod(profile, static_cast<std::size_t>(index), step)) << index << " " << step;
  }
  EXPECT_TRUE(MoveMod(profile, 0, 1));
  EXPECT_THAT(profile.entries, ElementsAre(testing::Pair("b", false), testing::Pair("a", true)));
}

class ReviewOfOddMods : public ModsFolder {};

TEST_F(ReviewOfOddMods, RepeatsOnlyTheStartOfALongName) {
  for (const std::string id : {"a", "b"}) {
    WriteMod(id);
    Write("mods/" + id + "/data/a.json", R"({"moves": {")" + std::string(100'000, 'x') + R"(": {"pp": 1}}})");
  }
  const std::vector<ModFolder> mods = Find();
  const std::vector<ReviewRow> rows = ReviewList({.entries = {{"a", true}, {"b", true}}}, mods, "");
  EXPECT_THAT(rows[0].warnings, testing::ElementsAre(testing::HasSubstr("xxx... / pp")));
}

} // namespace
} // namespace engine::mods
