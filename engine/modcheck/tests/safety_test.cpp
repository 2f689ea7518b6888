/*
 * Holds the checks of paths and leading bytes to tables of examples. The checks for danger answer
 * with a reason in words, and an empty text means that they found nothing, so the rows with empty
 * reasons guard against false alarms as the others do against misses. The last two tests ask
 * instead whether a path is junk, and which kind of file its place in a mod makes it. The tests
 * share no state.
 */
#include "engine/modcheck/safety.h"
#include "engine/mods/junk.h"

#include <gmock/gmock.h>

namespace engine::modcheck {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;
using testing::Matcher;

// Takes a view, so a std::string with zero bytes inside keeps its whole length, while a bare
// literal would end at its first zero.
base::Bytes BytesOf(std::string_view text) { return {text.begin(), text.end()}; }

struct NameCase {
  std::string name;
  Matcher<std::string> reason;
};

TEST(Safety, KnowsProgramsByTheirNames) {
  // Dots and spaces at the end, or a version such as `;1`, don't hide an ending, but
  // `readme.exe.txt` really ends in .txt and passes. The bundle rules need a name before `.app`,
  // and `Contents` right above `MacOS`.
  const NameCase cases[] = {
      {"Tools/Run.EXE", "a program or script type (.exe)"},
      {"run.exe. .", "a program or script type (.exe)"},
      {"run.exe;1", "a program or script type (.exe)"},
      {"readme.exe.txt", IsEmpty()},
      {"take;1.txt", IsEmpty()},
      {"lib/libfoo.so.1", "a Linux library (.so)"},
      {"My.app/Contents/Info.plist", "part of a Mac application bundle (.app)"},
      {"Contents/MacOS/tool", "part of a Mac application bundle (Contents/MacOS)"},
      {"MacOS/tool", IsEmpty()},
      {".app/x", IsEmpty()},
      {"data/moves.json", IsEmpty()},
  };
  for (const NameCase& one : cases) EXPECT_THAT(ExecutableNameReason(one.name), one.reason) << one.name;
}

TEST(Safety, KnowsProgramsByTheirContents) {
  // These 64 bytes are as long as a whole DOS header. Its last four, from 60 on, tell in
  // little-endian order where the PE header starts.
  std::string program = "MZ" + std::string(62, '\0');
  const auto reason = [](const std::string& text) { return ExecutableContentReason(BytesOf(text)); };
  EXPECT_EQ(reason(program), "");
  EXPECT_EQ(reason(program + "This program needs DOS"), "a DOS or Windows program");
  // 68 is the 64 bytes of the header plus the four dots, so it leads right to the PE mark. The
  // length 8 is given because the literal holds zeros.
  program[60] = 68;
  EXPECT_EQ(reason(program + std::string("....PE\0\0", 8)), "a Windows program (PE)");
  // This header lies beyond the bytes, up to the end of 32 bits.
  program.replace(60, 4, "\xFF\xFF\xFF\xFF");
  // In 32 bits, 0xFFFFFFFF + 4 would wrap round to 3 and seem to lie within the 64 bytes.
  EXPECT_EQ(reason(program), "");

  // The literal is split because E is a hex digit and would otherwise be read as part of the
  // escape.
  EXPECT_EQ(reason("\x7F"
                   "ELF"),
            "a Linux program (ELF)");
  EXPECT_EQ(reason("#!"), "a script that starts with #! (the system would run it)");
  EXPECT_EQ(reason("#"), "");
  EXPECT_EQ(reason(std::string("\x4C\0\0\0\x01\x14\x02\0", 8)), "a Windows shortcut (.lnk)");
  EXPECT_EQ(reason(std::string("\0asm", 4)), "a WebAssembly program");
}

TEST(Safety, KnowsArchivesByNameAndContents) {
  EXPECT_EQ(ArchiveReason("data.ZIP", {}), "a packed archive (.zip)");
  EXPECT_EQ(ArchiveReason("data.tar;1", {}), "a packed archive (.tar)");
  // An empty zip archive begins with this end record, as it has no entries before it.
  EXPECT_EQ(ArchiveReason("pack.bin", BytesOf("PK\x05\x06")), "a zip archive");
  EXPECT_EQ(ArchiveReason("pack.bin", BytesOf("\x1F\x8B\x08")), "");
  EXPECT_EQ(ArchiveReason("a.png", BytesOf("\x89PNG")), "");
}

TEST(Safety, KnowsPathsThatLeaveTheirFolder) {
  // A drive counts even without a slash behind it, but a colon needs its letter. Two dots climb
  // only as a whole part of the path, so `..b` is a plain name.
  const NameCase cases[] = {
      {"", "an empty name"},
      {"/x", HasSubstr("absolute")},
      {"\\\\host\\x", HasSubstr("absolute")},
      {"C:x", HasSubstr("drive")},
      {":", IsEmpty()},
      {"a\\..\\b", HasSubstr("backslashes")},
      {"a/./b", HasSubstr("climbs")},
      {"../evil.txt", HasSubstr("climbs")},
      {"a/..b", IsEmpty()},
  };
  for (const NameCase& one : cases) EXPECT_THAT(TraversalReason(one.name), one.reason) << one.name;
}

TEST(Safety, KnowsNamesThatSomeSystemCannotKeep) {
  // The limit counts bytes, not letters. A device name is what stands before the first dot, in
  // small or capital letters, so `nul.tar.gz` is one.
  const NameCase cases[] = {
      {"a//b", "an empty folder or file name"},
      {std::string(255, 'x'), IsEmpty()},
      {std::string(256, 'x'), "a name longer than 255 bytes"},
      {"a\x1F", "a control character in a name"},
      {"a?b", "the character '?', which Windows can't have in a name"},
      {"dot.", HasSubstr("ending in a dot")},
      {"a/CON.txt", "a Windows device name (\"CON.txt\")"},
      {"nul.tar.gz", HasSubstr("device")},
      {"com1", HasSubstr("device")},
      {"com0.txt", IsEmpty()},
      {"Gr\xC3\xBC\xC3\x9F"
       "e.json",
       IsEmpty()},
  };
  for (const NameCase& one : cases) EXPECT_THAT(UnsafePathReason(one.name), one.reason) << one.name;
}

TEST(Safety, KnowsLeftovers) {
  for (const char* const path : {"Thumbs.DB", "x/#notes#", ".gitignore/a", "docs/._a", "notes~", "a.bak", "Icon\r"}) {
    EXPECT_TRUE(mods::IsJunkPath(path)) << path;
  }
  // The marks alone are no leftovers, as they need a name with them, and `.bak` counts at the end
  // of the file's own name, not of a folder above it.
  for (const char* const path : {"~", ".bak", "x.bak/file", "##", "icon"}) EXPECT_FALSE(mods::IsJunkPath(path)) << path;
}

TEST(Safety, TellsTheKindOfAFileByItsPlace) {
  const std::vector<GameRules::ExtraFolder> extra = {{"rooms", "entry"}, {"objects", "json"}};
  // Only the mod.json at the top is the manifest. Scripts must lie directly in their folder, while
  // data may lie deeper, and a readme stays text even when it ends in .json.
  const std::pair<const char*, Kind> cases[] = {
      {"mod.json", Kind::Manifest},
      {"games/GQVE01/mod.json", Kind::Other},
      {"README", Kind::Text},
      {"readme.json", Kind::Text},
      {"other.json", Kind::JsonData},
      {"Games/gqve01/scripts/a.lua", Kind::Script},
      {"Scripts/x.luau", Kind::Script},
      {"scripts/sub/a.lua", Kind::Other},
      {"data/deep/a.JSON", Kind::JsonData},
      {"data/a.txt", Kind::Other},
      {"sounds/a.ogg", Kind::Sound},
      {"textures/a.dds", Kind::DdsPicture},
      {"fsys/pack.fsys/a.png", Kind::GameEntry},
      {"files/opening.thp", Kind::GameFile},
      {"Rooms/a.scd", Kind::GameEntry},
      {"objects/a.json", Kind::JsonData},
      {"objects/a.txt", Kind::Other},
      {"stories/a.xds", Kind::StoryScript},
      {"images/shot.png", Kind::PngPicture},
      {"misc/shot.png", Kind::Other},
  };
  for (const auto& [path, kind] : cases) EXPECT_EQ(KindOf(path, extra), kind) << path;
}

} // namespace
} // namespace engine::modcheck
