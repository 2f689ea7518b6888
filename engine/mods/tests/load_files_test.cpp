/*
 * Lays out mod folders, loads them over a small disc held in memory and compares what the loader
 * reports with the rules for disc files, scripts and data. WriteMod and Write make the files,
 * options_ takes the hooks, LoadMods runs the load and Show turns the result into text. That text
 * is often compared whole, so the wording, level and order of messages count. LoadMods without a
 * list uses the mods.ini that is already there.
 */
#include "engine/mods/loader.h"
#include "engine/mods/tests/loading.h"

namespace engine::mods {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(ArchiveEntries, AreNamedByNumberFullNameOrName) {
  // These become entries 0 to 5. Entries 3 and 4 share a name, and the full name of 4 is, apart
  // from case, the name of 5.
  const std::string text =
      MakeArchive({{"a", ""}, {"B.bin", ""}, {"#x", ""}, {"twin", ""}, {"twin", "Twin_Two"}, {"twin_two", ""}});
  FsysArchive archive;
  ASSERT_TRUE(Fsys_Open(text.data(), text.size(), &archive));
  // An extension may follow a number, as in #2.msg, but #2x is looked up as a name. 4294967296 is
  // 2^32 and would turn into 0 if cut to 32 bits, so it must be told as out of range. TWIN_TWO
  // gives 4 and not 5 because a full name goes before a name.
  const std::pair<const char*, const char*> cases[] = {
      {"#0", "0"},
      {"#2.msg", "2"},
      {"#5", "5"},
      {"#6", "x.fsys has entries #0 to #5, no #6"},
      {"#4294967296", "x.fsys has entries #0 to #5, no #4294967296"},
      {"#X", "2"},
      {"#2x", "x.fsys has no entry called #2x"},
      {"b.BIN", "1"},
      {"twin",
       "several entries of x.fsys are called twin; name the one meant by its full name or number (#3, Twin_Two)"},
      {"TWIN_TWO", "4"},
      {"\xC3\xA4", "x.fsys has no entry called \xC3\xA4"},
  };
  for (const auto& [name, expected] : cases) {
    std::uint32_t number = 0;
    std::string error;
    EXPECT_EQ(ResolveEntry(archive, "x.fsys", name, number, error) ? std::to_string(number) : error, expected);
  }
}

TEST_F(Loading, LetsTheModFurtherDownTheListWin) {
  for (const std::string id : {"a", "b", "c", "d"}) WriteMod(id);
  Write("mods/a/fsys/common.fsys/one", "from a");
  Write("mods/a/files/plain.bin", "from a");
  // In this archive one is entry 1, not 0 as on the disc, and three is missing. So the result
  // shows that c's files are matched against what b left: one goes to #1 and three is unknown.
  Write("mods/b/files/common.FSYS", MakeArchive({{"other", ""}, {"one", ""}}));
  // Where the file system tells case apart, these are two folders of c, yet both must count as
  // changes to the same Common.fsys.
  Write("mods/c/fsys/COMMON.fsys/one", "from c");
  Write("mods/c/fsys/common.fsys/three");
  Write("mods/d/files/Plain.bin", "from d");
  Write("mods/d/files/main.dol");
  Write("mods/d/files/sys/boot.bin");
  Write("mods/d/fsys/common.fsys");
  Write("mods/d/fsys/nothere.fsys/x");
  Write("mods/d/files/\xC3\xA4.bin");
  // 2^32 bytes is one more than a 32-bit size can hold. The failed read must cost this file alone,
  // not the rest of d.
  std::filesystem::resize_file(Write("mods/d/files/zz-long.bin"), std::uintmax_t{1} << 32);
  const LoadResult result = LoadMods("a = on\nb = on\nc = on\nd = on\n");
  // The 6 bytes are "from c" and the 3 are the name one, which MakeArchive stores as the content.
  // The 3 files in the last line are Common.fsys, plain.bin and sys/boot.bin; a counts as on
  // although nothing of it is used.
  EXPECT_EQ(Show(result.messages), R"(
1 Conflict: "b" replaces all of Common.fsys, so the changes inside it from "a" are not used.
2 The mod "c": Common.fsys has no entry called three; ignored.
1 The mod "d" has "ä.bin": disc file names only have English letters, digits and signs; ignored.
1 Conflict: the mods "a" and "d" both replace plain.bin. "d" (further down the list) is used.
1 The mod "d" has "files/main.dol": the game's program and disc header can't be replaced by mods; ignored.
0 The mod "d" adds sys/boot.bin, which the disc doesn't have.
2 Could not read )" + (root_ / "mods/d/files/zz-long.bin").string() +
                                       R"(; its changes are not used.
1 The mod "d" has "fsys/common.fsys": files there go in a folder named after the archive, like fsys/common.fsys/<entry>; ignored.
2 The mod "d" changes x inside nothere.fsys, but the disc has no nothere.fsys; ignored.
0 c: one in Common.fsys is bigger than the original (6 bytes, was 3). If the game runs out of memory there, this may be why.
0 Mods on: a, b, c, d (3 disc file(s) replaced or added)
)");
  EXPECT_EQ(Show(result.replacements), R"(
Common.fsys rebuilt by b, c #1=one
plain.bin by d
sys/boot.bin (new) by d
)");
  EXPECT_EQ(EntryText(result.replacements.at(0).bytes, 1), "from c");
}

// A layer acts like a mod at the very bottom of the list, but losing to a mod is no conflict and
// gives no message. What the layer alone has, here entry two, stays in use.
TEST_F(Loading, PutsBuiltInLayersUnderAllMods) {
  WriteMod("mod");
  Write("mods/mod/files/plain.bin");
  Write("mods/mod/fsys/common.fsys/one");
  Write("pack/files/plain.bin");
  Write("pack/files/left-out.bin");
  Write("pack/fsys/common.fsys/one");
  Write("pack/fsys/common.fsys/two");
  Write("pack/fsys/of-another-pack.fsys/one");
  // The folder of gone doesn't exist, which is told by found alone and not by a message. The disc
  // has no left-out.bin, so without skip it would show up as an added file.
  options_.extra_layers = {{.name = "gone", .title = "Gone", .folder = root_ / "gone"},
                           {.name = "pack", .title = "The Pack", .folder = root_ / "pack", .skip = {"left-out.bin"}}};
  const LoadResult result = LoadMods("mod = on\n");
  EXPECT_EQ(Show(result.messages), R"(
0 The built-in layer "The Pack" has files for 1 archive(s) the game doesn't have (for example of-another-pack.fsys: they belong to a pack that is not loaded); skipped.
0 Mods on: mod (2 disc file(s) replaced or added)
)");
  EXPECT_EQ(Show(result.replacements), R"(
Common.fsys rebuilt by extra-assets:pack, mod #0=one #1=two
plain.bin by mod
)");
  ASSERT_EQ(result.layers.size(), 2U);
  EXPECT_TRUE(!result.layers[0].found && result.layers[1].found);
  // Five files were written to the pack. Without the skipped one and the one for an archive that
  // the disc lacks, 3 remain.
  EXPECT_EQ(result.layers[1].files, 3U);
}

// The row job reads what the mods left. Its files join theirs, whatever the case of their names.
TEST_F(Loading, ChecksEntriesAndFinishesRows) {
  WriteMod("mod");
  Write("mods/mod/objects/room.json", "{}");
  Write("mods/mod/fsys/common.fsys/one", "refused");
  Write("mods/mod/fsys/common.fsys/two", "fine");
  Write("mods/mod/fsys/common.fsys/three", "rewritten");
  Write("mods/mod/fsys/room.fsys/one", "refused");
  Write("mods/mod/files/plain.bin", "changed");
  options_.build_catalog = [](const auto&, DataCatalog&, std::string&) { return true; };
  // The content of a file decides its fate here: "refused" is switched off, "rewritten" is changed
  // in place to 3 bytes, and the rest passes. The type is that of the archive's entry, 1 for one.
  options_.check_entry = [](int file_type, const std::string& mod, base::Bytes& content, const auto&,
                            std::string& error) {
    const std::string text(content.begin(), content.end());
    if (text == "refused") error = "type " + std::to_string(file_type) + " of " + mod;
    if (text == "rewritten") content = {'n', 'e', 'w'};
    return error.empty();
  };
  std::string seen;
  options_.build_rows = [&](RowsJob& job) {
    const auto see = [&](bool was_read, const base::Bytes& bytes) {
      seen += was_read ? std::string(bytes.begin(), bytes.end()) + "\n" : "nothing\n";
    };
    base::Bytes bytes;
    // The read and the look at its result share a call. This works in either order of evaluation,
    // as bytes is passed by reference and see uses it after both.
    see(job.read_file("PLAIN.bin", bytes), bytes);
    see(job.read_file("gone", bytes), bytes);
    see(job.read_entry("common.fsys", "two", bytes), bytes);
    // The job still gets the mod's bytes here, although check_entry refuses them and the game's
    // own entry is used in the end.
    see(job.read_entry("common.fsys", "one", bytes), bytes);
    seen += job.game + " " + job.mods.at("mod").filename().string();
    job.say(Message::Warning, "said by the job");
    job.out = {
        {"Plain.BIN", {1}, "rows"}, {"COMMON.fsys", {2}, ""}, {"new.bin", {3}, "rows"}, {"Room.fsys", {4}, "rows"}};
  };
  const LoadResult result = LoadMods("mod = on\n");
  EXPECT_EQ(seen, "changed\nnothing\nfine\nrefused\nGQVE01 mod");
  EXPECT_EQ(Show(result.messages), R"(
2 The mod "mod": one in Common.fsys is not usable (type 1 of mod). That file is switched off; the game's own is used.
0 mod: two in Common.fsys is bigger than the original (4 bytes, was 3). If the game runs out of memory there, this may be why.
2 The mod "mod": one in room.fsys is not usable (type 1 of mod). That file is switched off; the game's own is used.
1 said by the job
0 Mods on: mod (4 disc file(s) replaced or added)
)");
  // A file from the job replaces the whole archive, so no entries are listed any more. The empty
  // last field for COMMON.fsys adds no name, and room.fsys names rows alone because the mod's one
  // change to it was refused.
  EXPECT_EQ(Show(result.replacements), R"(
Common.fsys rebuilt by mod
plain.bin rebuilt by mod, rows
new.bin (new) rebuilt by rows
room.fsys rebuilt by rows
)");

  // Without the job the entries show again: 0 was refused, 1 is still the mod's file, and 2 is
  // held as bytes because the check changed it. With its one change refused, room.fsys is not
  // replaced at all.
  options_.build_rows = nullptr;
  EXPECT_EQ(Show(LoadMods().replacements), "\nCommon.fsys rebuilt by mod #1=two #2=bytes\nplain.bin by mod\n");
}

TEST_F(Loading, TakesAModsScriptsAllOrNone) {
  for (const std::string id : {"good", "many", "big", "off", "none"}) WriteMod(id, R"(, "scripts": true)");
  WriteMod("silent");
  WriteMod("rules");
  Write("mods/rules/battle/a.json");
  // This is exactly the largest size that is accepted; b.luau of big has one byte more and takes
  // the good a.luau down with it.
  Write("mods/good/scripts/b.LUA", std::string(256 * 1024, ' '));
  Write("mods/good/scripts/a.luau", "a");
  Write("mods/good/scripts/readme.txt");
  // Scripts in deeper folders are not read, and no message tells of it.
  Write("mods/good/scripts/below/c.luau");
  for (int i = 0; i < 33; ++i) Write("mods/many/scripts/" + std::to_string(i) + ".luau");
  Write("mods/big/scripts/a.luau", "a");
  Write("mods/big/scripts/b.luau", std::string(256 * 1024 + 1, ' '));
  Write("mods/off/scripts/a.luau", "a");
  Write("mods/silent/scripts/a.luau", "a");
  const LoadResult result =
      LoadMods("good = on\nmany = on\nbig = on\noff = on, scripts off\nnone = on\nsilent = on\nrules = on\n");
  // The mods good and rules get no warning about missing files, so declared scripts and a battle
  // folder count as content. The scripts of silent are not declared and don't count.
  EXPECT_EQ(Show(result.messages), R"(
1 The mod "good" has "scripts/readme.txt": only .luau (or older .lua) files are read; ignored.
2 The mod "many" has more than 32 script files; its scripts are not used.
2 The mod "big": scripts/b.luau could not be read or is bigger than 256 KB; the mod's scripts are not used.
0 The mod "off" has scripts, but running scripts is switched off for it (Mods page); its scripts are skipped and the rest of the mod is used.
1 The mod "none" is on but has no files in "files", "fsys" or "data".
1 The mod "none" says "scripts": true but has no scripts/*.luau.
1 The mod "silent" is on but has no files in "files", "fsys" or "data".
1 The mod "silent" has a "scripts" folder but its mod.json does not say "scripts": true; the scripts are not used.
0 Mods on: good, many, big, off, none, silent, rules (0 disc file(s) replaced or added)
)");
  std::vector<std::string> names;
  for (const ScriptFile& script : result.scripts) names.push_back(script.mod + " " + script.name);
  EXPECT_THAT(names, ElementsAre("good scripts/a.luau", "good scripts/b.LUA"));
  EXPECT_THAT(result.scripts_off, ElementsAre("off"));
}

TEST_F(Loading, SaysWhyDataModsAreNotUsed) {
  WriteMod("data");
  Write("mods/data/data/a.JSON", "{}");
  Write("mods/data/data/readme.txt");
  Write("mods/data/data/\xC3\xA4.json", "{}");
  // The error about support comes from a.JSON, whose ending is accepted in capitals. The two other
  // files are left out for reasons of their own.
  EXPECT_EQ(Show(LoadMods("data = on\n").messages), R"(
1 The mod "data" has "data/ä.json": the names of data files may only have English letters, digits and signs; ignored.
1 The mod "data" has "data/readme.txt": only .json files in "data" are read; ignored.
2 Data mods ("data" folders) are not supported for this game yet; their changes are not used.
0 Mods on: data (0 disc file(s) replaced or added)
)");
  options_.build_catalog = [](const auto&, DataCatalog&, std::string& error) {
    error = "no tables";
    return false;
  };
  const LoadResult result = LoadMods();
  EXPECT_THAT(Show(result.messages), HasSubstr("could not be found on this disc (no tables), so"));
  EXPECT_EQ(result.catalog, nullptr);
}

// The mod says that it may be switched at any time, and is judged by its files.
TEST_F(Loading, BelievesOnlyModsThatChangePicturesOrSound) {
  // MakeArchive gives one the type 1 and two the type 2, so of these entries one passes and two
  // doesn't. There is no archive to tell the type of an entry in nothere.fsys, which is why
  // kUnknownEntryType has to pass as well.
  options_.is_media = [](const std::string& name, int type) {
    return name.ends_with(".png") || type == 1 || type == kUnknownEntryType;
  };
  // An empty reason means that the mod is believed. A readme in data changes nothing, as .json
  // files alone are read there. The folder games/GM4 is judged too, although the disc in the
  // fixture is GQVE01.
  const std::pair<const char*, const char*> cases[] = {
      {"files/a.png", ""},
      {"data/readme.txt", ""},
      {"fsys/common.fsys/one", ""},
      {"fsys/nothere.fsys/one", ""},
      {"fsys/common.fsys/two", "it replaces common.fsys/two inside an archive, which isn't only pictures or sound"},
      {"files/a.bin", "it replaces a.bin, which isn't only pictures or sound"},
      {"data/B.JSON", "it changes the game's tables (data/B.JSON)"},
      {"games/GM4/objects/room.json", "it adds people, zones, chests or music to rooms (objects/)"},
      {"texts/room.json", "it adds text to rooms (texts/)"},
      {"battle/a.json", "it changes the rules of battles (battle/)"},
      {"common_script/a.json", "it changes the common script (common_script/)"},
  };
  for (const auto& [file, reason] : cases) {
    // Without this, files of earlier cases would be judged along with the new one.
    root_.Clear();
    WriteMod("mod", R"(, "applies": "any_time")");
    Write(std::string("mods/mod/") + file);
    const LoadResult result = LoadMods("mod = on\n");
    ASSERT_EQ(result.verdicts.size(), 1U);
    EXPECT_EQ(result.verdicts[0].why, reason);
    // A mod that isn't believed falls back to NewPlaythrough, the same value that a manifest
    // without "applies" gets.
    EXPECT_EQ(result.verdicts[0].effective, *reason == '\0' ? Applies::AnyTime : Applies::NewPlaythrough);
  }
}

} // namespace
} // namespace engine::mods
