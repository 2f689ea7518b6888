/*
 * Checks the list of mods as text, as a file and when new mods join it. ParseModList collects
 * complaints and goes on with the next line, while ReadModListFile refuses a file as a whole.
 * After such a refusal WriteModListFile must fail too, since writing would destroy lists that were
 * never read. Ids and keywords match whatever their case, but keep the spelling they were given.
 */
#include "engine/mods/mod_list.h"

#include "engine/mods/tests/mods_folder.h"

namespace engine::mods {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::SizeIs;

TEST(ModListText, IsReadBackAsWritten) {
  ModList list;
  list.active = "Fast";
  list.Named("default").entries = {{"a", true}, {"b", false}};
  list.Named("default").no_scripts = {"b"};
  // Asking for a profile by name creates it, so an empty [profile Fast] is written as well.
  list.Named("Fast");
  const std::string text = FormatModList(list);
  EXPECT_THAT(text, testing::EndsWith("\n\nprofile = Fast\n\n[profile default]\na = on\nb = off, scripts off\n\n"
                                      "[profile Fast]\n"));
  std::vector<std::string> messages;
  EXPECT_EQ(FormatModList(ParseModList(text, messages)), text);
  EXPECT_THAT(messages, IsEmpty());
}

TEST(ModListText, MayBeWrittenByHand) {
  std::vector<std::string> messages;
  // Covers what editors and people do to the file: a byte order mark, CRLF line ends, tabs,
  // comments, and words in any case. A profile's name may hold a comma, and [other] is short for
  // [profile other]. No default profile is added, so there are two.
  ModList list =
      ParseModList("\xEF\xBB\xBF  PROFILE = My list, mine \r\n; note\r\n[Profile  My list, mine ]\r\n"
                   " My-Mod\t= YES \r\nold-mod = Off , Scripts = OFF\r\n[other]\r\n# note\r\na = 1, scripts on",
                   messages);
  EXPECT_THAT(messages, IsEmpty());
  EXPECT_THAT(list.Active().entries, ElementsAre(Pair("My-Mod", true), Pair("old-mod", false)));
  EXPECT_THAT(list.Active().no_scripts, ElementsAre("old-mod"));
  EXPECT_THAT(list.Named("other").entries, ElementsAre(Pair("a", true)));
  EXPECT_THAT(list.profiles, SizeIs(2));
}

TEST(ModListText, TellsWhichLinesItLeavesOut) {
  std::vector<std::string> messages;
  ModList list = ParseModList("a = on\nprofile =\n[default]\na = on\nA = off\nb\nb = maybe\n = on\nb = on, fast\n"
                              "profile = x\n[open\nb = on\n[profile ]\n[default]\nb = on\n",
                              messages);
  const std::string entry = R"(expected "<mod id> = on" or "= off")";
  EXPECT_THAT(messages,
              ElementsAre(R"(mods.ini line 1: "a" outside a [profile ...] list; ignored)",
                          R"(mods.ini line 2: "profile" outside a [profile ...] list; ignored)",
                          R"(mods.ini line 5: "A" is listed twice; the first line counts)", "mods.ini line 6: " + entry,
                          "mods.ini line 7: " + entry + "; ignored", "mods.ini line 8: " + entry + "; ignored",
                          "mods.ini line 9: " + entry + R"(, optionally followed by ", scripts off"; ignored)",
                          "mods.ini line 10: " + entry + "; ignored",
                          "mods.ini line 11: a section name needs a closing ']'",
                          R"(mods.ini line 12: "b" outside a [profile ...] list; ignored)",
                          "mods.ini line 13: a profile needs a name, like [profile default]"));
  EXPECT_THAT(list.Active().entries, ElementsAre(Pair("a", true), Pair("b", true)));
}

class ModListFile : public ModsFolder {};

TEST_F(ModListFile, IsMadeWithItsFolder) {
  const std::filesystem::path file = root_ / "new" / "mods.ini";
  ModList list;
  std::vector<std::string> messages;
  // A file that isn't there yet gives false without a message, and the list gets one profile to
  // work with. Writing is allowed then, and makes the missing folder.
  EXPECT_FALSE(ReadModListFile(file, list, messages));
  EXPECT_THAT(messages, IsEmpty());
  EXPECT_THAT(list.profiles, SizeIs(1));
  EXPECT_TRUE(WriteModListFile(file, list));
  EXPECT_TRUE(ReadModListFile(file, list, messages));
}

// A list that can't be read may hold the player's profiles.
TEST_F(ModListFile, IsNeverReplacedUnread) {
  const std::filesystem::path file = Write("mods.ini", "[default]\na = on\n");
  // The text at the start is a good list, so the size of 100 MiB alone makes the read fail. The
  // size is compared again at the end to show that the file was left alone.
  std::filesystem::resize_file(file, 100 << 20);
  ModList list;
  std::vector<std::string> messages;
  EXPECT_FALSE(ReadModListFile(file, list, messages));
  EXPECT_THAT(messages, SizeIs(1));
  EXPECT_FALSE(WriteModListFile(file, list));
  EXPECT_EQ(std::filesystem::file_size(file), 100u << 20);
}

TEST_F(ModListFile, IsNeverReplacedWhenSavedAsUtf16) {
  // A list of four UTF-16 characters, byte order mark included. The length is needed because the
  // text has zero bytes, where the string would otherwise end after 3 bytes.
  const std::string text("\xFF\xFE[\0x\0]\0", 8);
  const std::filesystem::path file = Write("mods.ini", text);
  ModList list;
  std::vector<std::string> messages;
  EXPECT_FALSE(ReadModListFile(file, list, messages));
  EXPECT_THAT(messages, SizeIs(1));
  EXPECT_FALSE(WriteModListFile(file, list));
  EXPECT_EQ(std::filesystem::file_size(file), text.size());
}

TEST(NewMods, JoinTheListByPriority) {
  const auto folder = [](const char* id, int priority, bool texture_pack) {
    ModFolder mod;
    mod.manifest.id = id;
    mod.manifest.priority = priority;
    mod.texture_pack = texture_pack;
    return mod;
  };
  ModList list;
  list.Active().entries = {{"OLD", true}};
  // The mod old is in the list already as OLD and is not added again. The rest goes below it by
  // rising priority: b with 0, then a and c, which both have 5 and keep their order. Only b starts
  // as on, being a texture pack.
  EXPECT_THAT(
      AddNewMods(list, {folder("a", 5, false), folder("old", 0, false), folder("b", 0, true), folder("c", 5, false)}),
      ElementsAre("b", "a", "c"));
  EXPECT_THAT(list.Active().entries,
              ElementsAre(Pair("OLD", true), Pair("b", true), Pair("a", false), Pair("c", false)));
}

} // namespace
} // namespace engine::mods
