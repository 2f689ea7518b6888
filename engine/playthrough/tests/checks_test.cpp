/*
 * Tests how a record is held against the mods that are there now: which differences are problems
 * and which only warnings, which numbers of added rows have moved, and which fields change the
 * stamp. The first two tests put one case into each entry and compare the full list of messages,
 * so an entry that should stay silent is checked as well.
 */
#include "engine/playthrough/checks.h"

#include <gmock/gmock.h>

namespace engine::playthrough {
namespace {

using mods::Applies;
using testing::ElementsAre;
using testing::IsEmpty;

mods::ModFolder Folder(const char* id, const char* version) {
  mods::ModFolder folder;
  folder.manifest.id = id;
  folder.manifest.version = version;
  return folder;
}

TEST(Mods, AreComparedWithTheRecord) {
  playthrough::Setup setup;
  setup.mods = {{"mymod", "My mod", "1.0", Applies::NewPlaythrough},
                {"gone", "", "", Applies::NewPlaythrough},
                {"looks", "Looks", "2", Applies::Restart},
                {"sound", "", "", Applies::AnyTime}};
  setup.mod_data = {{"mymod", "1.0", {}}, {"gone", "1", {}}, {"sound", "", {}}};
  // The second folder has the same id in other capitals, and its version 1.1 is the one reported.
  const Check check = Compare(setup, {Folder("mymod", "1.0"), Folder("MyMod", "1.1"), Folder("sound", "")});
  // Differences in mods for a new playthrough are problems, the one for a restart brings a
  // warning. "gone" goes by its id as it has no name.
  EXPECT_THAT(check.problems, ElementsAre("My mod 1.0 is now version 1.1", "gone is not in the mods folder any more"));
  EXPECT_THAT(check.warnings,
              ElementsAre("Looks 2 (On restart) is not in the mods folder any more",
                          "mymod keeps numbers with this save made by version 1.0; it is now version 1.1",
                          "The numbers gone keeps with this save are not used: the mod is not on"));
}

TEST(BoundRows, AreMissedOnlyWhenTheirNumbersChange) {
  playthrough::Setup setup;
  // The row "c" stands twice but is reported once, and "e" is passed over although the current
  // list lacks it.
  setup.added_rows = {{"m", "vorling_data", "a", 400, "species:m.m/a"},
                      {"m", "waza_data", "b", 5, ""},
                      {"off", "item_data_prime", "c", 6, ""},
                      {"m", "flag_data", "d", 7, "flag:m.m/d"},
                      {"m", "zibb_face", "e", 8, ""},
                      {"off", "item_data_prime", "c", 6, ""}};
  // Row "d" keeps its number 7, so the capital "M" and the new label bring no message.
  const std::vector<AddedRowRef> current = {{"m", "vorling_data", "a", 401, "species:m.m/a"},
                                            {"M", "flag_data", "d", 7, "flag:m.m/renamed"},
                                            {"m", "flag_data", "other", 9, ""}};
  const char *moved = "the mod \"m\" now gives the Vorling \"a\" the number 401, the save has it as 400 (another mod "
                      "before it, or another order of the mods)",
             *changed = "the mod \"m\" no longer adds the move \"b\" (it was changed)",
             *off = "the mod \"off\" is not on: this save has its item \"c\" (number 6)";
  EXPECT_THAT(BoundProblems(setup, current), ElementsAre(moved, changed, off));

  const mods::RemapPlan plan = CheckBound(setup, current).plan;
  // The moved row is no problem for the plan, because a step maps 400 to 401.
  EXPECT_THAT(plan.problems, ElementsAre(changed, off));
  ASSERT_EQ(plan.steps.size(), 1U);
  EXPECT_THAT(plan.Map("species"), ElementsAre(testing::Pair(400, 401)));
  EXPECT_THAT(BoundProblems(setup, setup.added_rows), IsEmpty());
}

TEST(TablesStamp, ChangesWithTheListsAlone) {
  playthrough::Setup setup;
  EXPECT_EQ(TablesStamp(setup), "948f1f3ce96ddced");
  setup.engine = Engine::enhanced;
  setup.cheats_used = {"x"};
  setup.rule_set.looks.style = "newest";
  setup.mod_data = {{"a", "", {{"x", 1}}}};
  EXPECT_EQ(TablesStamp(setup), "948f1f3ce96ddced");
  setup.challenges = {"a", "b"};
  const std::string stamp = TablesStamp(setup);
  setup.challenges = {"b", "a"};
  // The same two challenges in another order give another stamp.
  EXPECT_NE(TablesStamp(setup), stamp);
  EXPECT_EQ(Now().size(), 16U);
}

} // namespace
} // namespace engine::playthrough
