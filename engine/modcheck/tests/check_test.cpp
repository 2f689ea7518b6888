/*
 * Writes small mod folders to a scratch folder, runs CheckMod on them and compares the report it
 * returns. SetUp puts a minimal manifest into mods/a; a test then overwrites it or adds files
 * beside it before it calls Check. Findings are compared through Places, which sorts them as "code
 * path:line", so the expected lists stand in alphabetical order and not in the order of the
 * checks. TextOf picks the wording of one finding where the message itself matters.
 */
#include "engine/modcheck/check.h"

#include "engine/modcheck/tests/findings.h"
#include "testkit/picture.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <sys/stat.h>
#include <unistd.h>

namespace engine::modcheck {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace fs = std::filesystem;

class ModCheck : public testing::Test {
protected:
  void SetUp() override { WriteManifest("mods/a", R"("id": "a", "game": "zorv")"); }

  // Takes the members without the outer braces, so an empty string gives the manifest "{}".
  void WriteManifest(const fs::path& folder, const std::string& members) {
    Write(folder / "mod.json", "{" + members + "}");
  }
  void Write(const fs::path& file, std::string_view text) { scratch_.Write(file, text); }

  // Names the parent folder as mods_folder, so the check can also look at the neighbours of
  // mods/a. Without rules it runs as it does when no game is known.
  Report Check(const GameRules* rules = nullptr) {
    return CheckMod({.folder = scratch_ / "mods/a", .rules = rules, .mods_folder = scratch_ / "mods"});
  }

  testkit::ScratchFolder scratch_;
};

TEST_F(ModCheck, TellsWhereTheManifestIs) {
  // Leaves mods_folder out, since these cases are about the checked folder alone.
  const auto check = [&](const char* folder) { return CheckMod({.folder = scratch_ / folder}); };
  EXPECT_THAT(Places(check("gone")), ElementsAre("no-folder"));
  EXPECT_THAT(TextOf(check("mods"), "no-manifest"), HasSubstr("in the folder \"a\": the mod is one folder further in"));
  // With a second folder that has a manifest there is no single candidate left, so the message
  // must drop its hint and end after the plain statement.
  WriteManifest("mods/b", "");
  EXPECT_THAT(TextOf(check("mods"), "no-manifest"), testing::EndsWith("directly in its folder"));
  Write("mods/c/Mod.json.txt", "{}");
  EXPECT_THAT(TextOf(check("mods/c"), "no-manifest"), HasSubstr("(rename \"Mod.json.txt\" to mod.json)"));
}

TEST_F(ModCheck, FindsWhatMustNotBeInAMod) {
  const fs::path mod = scratch_ / "mods/a";
  // The literal is split because E is a hex digit: in one piece it would be read as part of the
  // escape \x7F. The bytes are the start of an ELF program under a picture's name, so the content
  // has to be looked at and not just the ending.
  Write("mods/a/textures/a.png", "\x7F"
                                 "ELF");
  Write("mods/a/data/run.sh", "");
  Write("mods/a/data/pack.dat", "PK\3\4");
  Write("mods/a/con.txt", "");
  // Together with data/a.json this needs a file system that tells case apart. It brings two
  // findings: one for the spelling of the folder, one for the two paths that differ by case alone.
  Write("mods/a/Data/a.json", "{}");
  Write("mods/a/data/a.json", "{}");
  // Both the folder and the file in it are expected as findings, though the name of the file is
  // harmless by itself.
  Write("mods/a/Foo.app/readme", "");
  // Holds the same bytes as pack.dat but must be reported as junk alone, not as an archive too.
  Write("mods/a/.DS_Store", "PK\3\4");
  Write("mods/a/odd.xyz", "");
  fs::create_symlink("/etc", mod / "etc");
  // Opening a pipe that has no writer blocks, so a check that tried to read this one would hang
  // the test.
  ASSERT_EQ(mkfifo((mod / "pipe").c_str(), 0600), 0);
  EXPECT_THAT(Places(Check()),
              ElementsAre("bad-name con.txt", "case-duplicate data/a.json", "folder-case Data", "junk .DS_Store",
                          "nested-archive data/pack.dat", "program-content textures/a.png", "program-file Foo.app",
                          "program-file Foo.app/readme", "program-file data/run.sh", "special-file pipe", "symlink etc",
                          "unknown-kind odd.xyz"));
}

// An administrator may read everything, so tests that run as such become somebody else.
class AsNobody {
public:
  // Changes just the effective user, which lets the destructor go back. If the change fails,
  // is_other_ stays false and the destructor does nothing.
  AsNobody() : user_(geteuid()) {
    if (user_ == 0) is_other_ = seteuid(65534) == 0;
  }
  // Stops the whole run if the way back fails, because later tests would otherwise go on as the
  // wrong user.
  ~AsNobody() {
    if (is_other_ && seteuid(user_) != 0) std::abort();
  }
  AsNobody(const AsNobody&) = delete;
  AsNobody& operator=(const AsNobody&) = delete;

private:
  uid_t user_;
  bool is_other_ = false;
};

// What can't be read must be reported without hiding the rest: b.json still shows that the mod
// changes tables. The locked .git folder brings no finding.
TEST_F(ModCheck, TellsOfWhatItCannotRead) {
  Write("mods/a/data/secret/a.json", "{}");
  Write("mods/a/data/b.json", "{\"moves\": {}}");
  Write("mods/a/data/c.json", "{}");
  Write("mods/a/.git/x", "");
  // Lets other users pass through the scratch folder. Otherwise the changed user might be stopped
  // at the top and never reach mods/a.
  fs::permissions(scratch_.path(), fs::perms(0755));
  const fs::path locked[] = {scratch_ / "mods/a/data/secret", scratch_ / "mods/a/data/c.json",
                             scratch_ / "mods/a/.git"};
  for (const fs::path& path : locked) fs::permissions(path, fs::perms::none);
  // The lambda limits the life of AsNobody to the check itself. The original user is back before
  // the permissions are restored, which takes the owner or an administrator.
  const Report report = [&] {
    const AsNobody nobody;
    return Check();
  }();
  for (const fs::path& path : locked) fs::permissions(path, fs::perms::owner_all);
  EXPECT_THAT(Places(report), ElementsAre("unreadable data/c.json", "unreadable data/secret"));
  EXPECT_TRUE(report.HasPermission("changes-tables"));
}

TEST_F(ModCheck, LimitsHowMuchThereIs) {
  // This path has 5 + 115 + 1 + 116 + 3 = 240 characters and must pass. The next one adds "x.md",
  // which makes 244, and is reported as too long.
  const std::string longest = "docs/" + std::string(115, 'x') + "/" + std::string(116, 'x') + ".md";
  Write("mods/a/" + longest, "");
  Write("mods/a/" + longest + "x.md", "");
  for (int i = 0; i < 33; ++i) Write("mods/a/scripts/s" + std::to_string(i) + ".luau", "");
  // Overwrites the first of the 33 scripts with one byte more than 256 KiB, so the limits on
  // number and size are both passed in one run. The manifest from SetUp has no "scripts" member,
  // hence the finding about scripts that are not enabled.
  Write("mods/a/scripts/s0.luau", std::string((256 << 10) + 1, ' '));
  const fs::path big = scratch_.Write("mods/a/files/a.bin", std::string_view());
  // Grows the empty file to one byte over 512 MiB without writing its content, which costs little
  // time and, where sparse files are supported, hardly any disk space.
  fs::resize_file(big, (std::uint64_t{512} << 20) + 1);
  EXPECT_THAT(Places(Check()),
              ElementsAre("file-too-big files/a.bin", "long-path " + longest + "x.md", "lua-too-big scripts/s0.luau",
                          "lua-too-many scripts", "scripts-not-enabled mod.json"));
}

TEST_F(ModCheck, ListsWhatTheModCanDo) {
  WriteManifest("mods/a", R"("id": "a", "game": ["zorv", "brimhall"], "scripts": true, "version": "1",
                             "updates": "https://x/a.update.json")");
  Write("mods/a/games/zorv/scripts/a.lua", "on('x', nil)");
  Write("mods/a/games/zorv/data/a.json", R"({"moves": {}, "add": {"b": {}, "a": {}}})");
  Write("mods/a/fsys/pack.fsys/a.bin", "a");
  Write("mods/a/files/a.bin", "a");
  // The first name doesn't follow the pattern for textures, so it becomes an unknown kind and is
  // not counted. That is why two pictures give "1 texture file(s)". The size in the second name
  // agrees with the 8 x 8 picture.
  for (const char* const name : {"a", "tex1_8x8_0123456789abcdef_14"}) {
    scratch_.Write("mods/a/textures/" + std::string(name) + ".png",
                   testkit::MakePng(testkit::DrawFace(8, 8, {1, 2, 3, 255})));
  }

  // Both callbacks write into this one list, so it also shows their order: the story file comes
  // first, then the extra check. The file in files/ is not handed to check_story_file, and the
  // extra with an empty function must be skipped, as calling it would throw.
  std::vector<std::string> seen;
  const GameRules rules = {
      .game_codes = {"GQVE01"},
      .check_story_file = [&](const std::string& path, const base::Bytes&, Report&) { seen.push_back(path); },
      .extras = {{"name", [&](const GameRules::Context& context, Report&) { seen.push_back(context.manifest.id); }},
                 {"nothing", {}}}};
  const Report report = Check(&rules);
  EXPECT_THAT(seen, ElementsAre("fsys/pack.fsys/a.bin", "a"));
  EXPECT_THAT(Places(report), ElementsAre("lua-old-name games/zorv/scripts/a.lua", "unknown-kind textures/a.png"));
  // The order of the permissions is part of what is tested, so they are not sorted here. The
  // tables "b" and "a" must still come out as "a, b".
  std::vector<std::string> texts;
  for (const Permission& permission : report.permissions) texts.push_back(permission.code + ": " + permission.text);
  EXPECT_THAT(texts, ElementsAre(testing::EndsWith("nothing else [only for ZORV]"),
                                 "replaces-files: Replaces whole game files (1)",
                                 "replaces-files: Replaces files inside the game's archives (1)",
                                 testing::StartsWith("changes-tables: "),
                                 "adds-rows: Adds new entries to the game's tables (a, b) [only for ZORV]",
                                 "textures: Replaces pictures (1 texture file(s))",
                                 testing::StartsWith("update-link: Has an update link (https://x/a.update.json)")));
}

TEST_F(ModCheck, ComparesTheManifestWithTheLayout) {
  // Each file below contradicts this manifest in its own way: games/other is no known game,
  // readme.txt is no folder, and brimhall is known but not listed. The last is reported as
  // games/BRIMHALL, not as it is spelled on disk.
  WriteManifest("mods/a", R"("id": "a", "game": ["GQVE01", "GQVE01#tessiv"], "applies": "any_time")");
  Write("mods/a/data/moves.json", R"({"moves": {}})");
  Write("mods/a/games/readme.txt", "");
  Write("mods/a/games/other/x", "");
  Write("mods/a/games/brimhall/data/a.json", "{}");
  EXPECT_THAT(Places(Check()),
              ElementsAre("applies-claim mod.json", "games-folder-name games/other",
                          "games-folder-name games/readme.txt", "games-folder-unlisted games/BRIMHALL",
                          "tessiv-folder mod.json", "tessiv-zorv-data data/moves.json", "unknown-kind games/other/x"));

  // Now zorv is listed but has no part of its own, while games/brimhall is still there. Contains
  // is enough, because the leftovers in games/ may bring further findings.
  WriteManifest("mods/a", R"("id": "a", "game": "zorv")");
  fs::remove_all(scratch_ / "mods/a/data");
  fs::remove_all(scratch_ / "mods/a/games/other");
  EXPECT_THAT(Places(Check()), Contains("game-no-parts mod.json"));
}

TEST_F(ModCheck, LooksForTheModsItNeeds) {
  WriteManifest("mods/a",
                R"("id": "a", "game": "zorv", "requires": ["B", "new >= 2", "gone", "a2"], "conflicts": ["c"])");
  Write("mods/a/data/a.json", "{}");
  WriteManifest("mods/b", R"("id": "b", "game": "zorv")");
  WriteManifest("mods/c", R"("id": "c", "game": "zorv")");
  WriteManifest("mods/new", R"("id": "new", "game": "zorv", "version": "1.5")");
  // The folder is called a2 but its id is "a", so the requirement "a2" stays unmet: ids count, not
  // folder names. With "gone" this makes the two requires-missing findings, while "B" finds the
  // mod "b" in spite of its case.
  WriteManifest("mods/a2", R"("id": "a", "game": "zorv")");
  const Report report = Check();
  EXPECT_THAT(Places(report), ElementsAre("conflicts-present mod.json", "requires-missing mod.json",
                                          "requires-missing mod.json", "requires-version mod.json"));
  // A plain string as the matcher asks for the whole text, not for a part of it.
  EXPECT_THAT(TextOf(report, "requires-version"), "needs \"new\" >= 2, but the one found is version 1.5");
}

} // namespace
} // namespace engine::modcheck
