#include "engine/mods/order.h"

#include <gmock/gmock.h>

namespace engine::mods {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

ModFolder Mod(const std::string& members) {
  ModFolder folder;
  std::string error;
  EXPECT_TRUE(ParseManifest(R"({"game": "zorv", )" + members + "}", folder.manifest, error)) << error;
  return folder;
}

TEST(ModOrder, PutsWhatIsNeededFirst) {
  const std::vector<ModFolder> folders = {
      Mod(R"("id": "late", "priority": 5)"),
      Mod(R"("id": "patch", "priority": -9, "requires": "base-mod", "after": "none")"),
      Mod(R"("id": "early", "priority": -1)"),
      Mod(R"("id": "base-mod", "priority": 10)"),
      Mod(R"("id": "first", "priority": 99, "before": ["EARLY", "late", "base-mod"])"),
      Mod(R"("id": "x", "after": "y")"),
      Mod(R"("id": "y", "after": "x")"),
      Mod(R"("id": "z", "after": "y")"),
  };
  ModList::Profile profile;
  profile.entries = {{"gone", true}, {"late", true}, {"LATE", false}, {"patch", true},    {"early", false},
                     {"x", true},    {"z", true},    {"y", true},     {"base-mod", true}, {"first", false}};
  OrderResult result;
  EXPECT_TRUE(SortProfile(profile, folders, &result));
  EXPECT_THAT(result.stuck, ElementsAre("x", "z", "y"));
  EXPECT_THAT(profile.entries, ElementsAre(Pair("first", false), Pair("early", false), Pair("late", true),
                                           Pair("LATE", false), Pair("base-mod", true), Pair("patch", true),
                                           Pair("x", true), Pair("z", true), Pair("y", true), Pair("gone", true)));
  EXPECT_FALSE(SortProfile(profile, folders, &result));
  EXPECT_FALSE(result.changed);
}

TEST(ModRequirements, NameAllThatTurningOnBrings) {
  const std::vector<ModFolder> folders = {
      Mod(R"("id": "a", "name": "A", "requires": ["b", "gone >= 2", "old >= 2", "unversioned > 0", "other", "on"],
             "links": {"gone": "https://a.org", "old": "https://a.org"})"),
      Mod(R"("id": "b", "requires": ["c", "a"])"),
      Mod(R"("id": "c", "name": "C", "conflicts": "A")"),
      Mod(R"("id": "old", "version": "1.5", "updates": "https://old.org")"),
      Mod(R"("id": "unversioned")"),
      Mod(R"("id": "other", "name": "Other", "game": "brimhall")"),
      Mod(R"("id": "On", "requires": "never-looked-at")"),
  };
  const Requirements found = ResolveRequirements(folders[0], folders, {"On"}, "GQVE01");
  std::vector<std::string> needed;
  for (const ModFolder* mod : found.needed) needed.push_back(mod->manifest.id);
  EXPECT_THAT(needed, ElementsAre("c", "b"));
  std::vector<std::string> missing;
  for (const auto& row : found.missing) {
    missing.push_back(row.needed_by + ": " + row.id + row.op + row.version + ", found " + row.found_version + row.link);
  }
  EXPECT_THAT(missing, ElementsAre("a: gone>=2, found https://a.org", "a: old>=2, found 1.5https://old.org",
                                   "a: unversioned>0, found ?"));
  EXPECT_THAT(found.problems, ElementsAre(R"("Other" is made for another game, so it can't be used here.)",
                                          R"("A" can't be used together with "C".)"));
  EXPECT_THAT(ResolveRequirements(folders[5], folders, {}, "").problems, IsEmpty());
}

} // namespace
} // namespace engine::mods
