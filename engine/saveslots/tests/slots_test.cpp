/*
 * Checks how the slot list is written, read, repaired and rebuilt, and how names and ids become
 * clean names and folders. The list tests put files and folders into a scratch folder, call `Load`
 * or `Save`, and compare a short text form of the index or the exact bytes on disk. The name and
 * folder tests at the end need no disk.
 */
#include "engine/saveslots/slots.h"

#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace engine::memcard::slots {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

// Gives "id=name" for each slot in order, with a star after the active one, so one comparison
// covers ids, names, order and choice.
std::vector<std::string> Listed(const Index& index) {
  std::vector<std::string> slots;
  for (const Slot& slot : index.slots)
    slots.push_back(slot.id + "=" + slot.name + (slot.id == index.active ? "*" : ""));
  return slots;
}

class SlotList : public testing::Test {
protected:
  std::string Text(const char* file = "saves/slots.json") const { return folder_.Files()[file]; }

  testkit::ScratchFolder folder_;
  std::string error_;
};

TEST_F(SlotList, IsWrittenByteForByte) {
  EXPECT_THAT(Listed(Load(folder_.path())), ElementsAre("main=Save 1*"));
  // Loading a folder without a list gives "main" alone and writes nothing.
  EXPECT_TRUE(folder_.Files().empty());

  Index index{"s2", {kMain, {"s2", "a\"b\\c\né"}}};
  ASSERT_TRUE(Save(folder_.path(), index, error_)) << error_;
  EXPECT_EQ(Text(), R"({
  "version": 1,
  "active": "s2",
  "slots": [
    {"id": "main", "name": "Save 1"},
    {"id": "s2", "name": "a\"b\\c\u000aé"}
  ]
}
)");
  std::string name;
  EXPECT_EQ(ActiveRoot(folder_.path(), &name), folder_ / "saves/s2");
  // Names are cleaned on reading, so the line break that was stored is gone here.
  EXPECT_EQ(name, "a\"b\\cé");
}

TEST_F(SlotList, IsPutInOrder) {
  // Ids with a leading zero, a capital, the number 0, nine digits or no text are dropped. The
  // first "s4" wins over the second, and its blank name becomes "Save (s4)". "main" moves to the
  // front while the others keep their order, and since "s7" isn't listed, "main" is active.
  folder_.Write("saves/slots.json", std::string_view(R"({"version": 9, "active": "s7", "slots": [
    {"id": "s4", "name": " \u0009 "}, {"id": "s01"}, {"id": "S2"}, {"id": "s0"}, {"id": "s123456789"}, {"id": 5}, {},
    {"id": "s4", "name": "again"}, {"id": "main"}, {"id": "s2", "name": " Trip "}]})"));
  std::string problem;
  EXPECT_THAT(Listed(Load(folder_.path(), &problem)), ElementsAre("main=Save 1*", "s4=Save (s4)", "s2=Trip"));
  EXPECT_EQ(problem, "");
}

TEST_F(SlotList, IsRecoveredFromTheFolders) {
  // "s02" is no id, and "s3" below is a file, so neither becomes a slot. The rest is sorted by
  // number, which puts s2 before s10.
  for (const char* name : {"saves/s10", "saves/s2", "saves/s02"}) fs::create_directories(folder_ / name);
  folder_.Write("saves/s3", "");
  folder_.Write("saves/slots.json", "[1");
  std::string problem;
  const Index index = Load(folder_.path(), &problem);
  EXPECT_THAT(Listed(index), ElementsAre("main=Save 1*", "s2=Save 2 (found again)", "s10=Save 10 (found again)"));
  EXPECT_THAT(problem, HasSubstr("the list of saves can't be read (line 1: expected"));
  EXPECT_THAT(problem, EndsWith("slots.json; every save folder found is listed"));

  // Should the file read again by the time the made-up list is written, its names are still worth keeping.
  folder_.Write("saves/slots.json", R"({"slots": []})");
  ASSERT_TRUE(Save(folder_.path(), index, error_)) << error_;
  EXPECT_EQ(Text("saves/slots.json.damaged"), R"({"slots": []})");
  folder_.Write("saves/slots.json", "{}");
  // The index still counts as recovered, but the copy kept first stays: the "{}" doesn't replace
  // it.
  ASSERT_TRUE(Save(folder_.path(), index, error_)) << error_;
  EXPECT_EQ(Text("saves/slots.json.damaged"), R"({"slots": []})");

  fs::remove(folder_ / "saves/slots.json");
  // A link that leads nowhere is a list that can't be read, not a missing one, so empty folders
  // count again. The link s11 counts too: main, s2, s10 and s11 make 4.
  fs::create_symlink("stick", folder_ / "saves/slots.json");
  fs::create_symlink("stick", folder_ / "saves/s11");
  EXPECT_EQ(Load(folder_.path()).slots.size(), 4U);
}

// A sync client may take the list away, or bring back an older one.
TEST_F(SlotList, NamesEveryFolderWithACard) {
  // s4 holds no card. Unlike after a damaged list, it is therefore left out.
  for (const char* name : {"saves/s2/USA/Card A", "saves/s3/EUR/Card B", "saves/s4"}) {
    fs::create_directories(folder_ / name);
  }
  EXPECT_THAT(Listed(Load(folder_.path())),
              ElementsAre("main=Save 1*", "s2=Save 2 (found again)", "s3=Save 3 (found again)"));
  folder_.Write("saves/slots.json", R"({"active": "s2", "slots": [{"id": "s2", "name": "Trip"}]})");
  EXPECT_THAT(Listed(Load(folder_.path())), ElementsAre("main=Save 1", "s2=Trip*", "s3=Save 3 (found again)"));
}

TEST(SlotNames, AreCleanAndShort) {
  EXPECT_EQ(CleanName(" a\tb\n "), "ab");
  EXPECT_EQ(CleanName(" \x7F "), "");
  EXPECT_EQ(CleanName(std::string(70, 'x')), std::string(60, 'x'));
  // The last letter takes two bytes, 60 and 61. Half of it would be broken text, so it goes
  // entirely.
  EXPECT_EQ(CleanName(std::string(59, 'x') + "é"), std::string(59, 'x'));
  // The cut at 60 leaves a space at the end, which has to be trimmed after the cut.
  EXPECT_EQ(CleanName(std::string(59, 'x') + "  y"), std::string(59, 'x'));
  // With two slots the next name would be "Save 3", but s2 bears it, so the number goes on to 4.
  EXPECT_EQ(NextName({"main", {kMain, {"s2", "Save 3"}}}), "Save 4");
  EXPECT_EQ(NextName({"main", {kMain, {"s2", "Trip"}}}), "Save 3");
}

TEST(SlotFolders, AreThoseOfTheirIds) {
  EXPECT_EQ(RootOf("F", "s1"), "F/saves/s1");
  // Whatever is no id leads to the save folder itself, so "../s1" can't point outside it.
  for (const char* other : {"main", "s01", "s", "s1x", "../s1", "s123456789"}) EXPECT_EQ(RootOf("F", other), "F");
}

} // namespace
} // namespace engine::memcard::slots
