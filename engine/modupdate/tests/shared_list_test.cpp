/*
 * Takes a list of mods from its export as text through ParseList to PlanImport and ApplyImport,
 * which compare it with the mods that are there and change a profile. The first test follows the
 * way from one player to another, the second looks at the order and the switches that result, and
 * the third at the reasons for which texts are turned down.
 */
#include "engine/modupdate/shared_list.h"

#include <gmock/gmock.h>

namespace engine::modupdate {
namespace {

using mods::ModFolder;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

ModFolder Mod(const std::string& id, const std::string& version, const std::string& updates = "") {
  return {.manifest = {.id = id, .name = "The " + id, .version = version, .updates = updates}};
}

// Gives the reason for a refusal, or an empty text when the list was read.
std::string WhyNot(const std::string& text) {
  SharedList list;
  std::string why;
  return ParseList(text, list, why) ? "" : why;
}

TEST(SharedList, GoesFromOnePlayerToAnother) {
  ModFolder pack = Mod("pack", "1");
  pack.texture_pack = true;
  // Mods that are off and texture packs are left out, so two of the four remain. "B" in the
  // profile must find the mod "b".
  const std::string text = ExportList(
      {.entries = {{"B", true}, {"off", false}, {"a", true}, {"pack", true}}},
      {Mod("a", "1.0"), Mod("b", "2.0", "https://mods.example/b"), Mod("off", "1"), pack}, "my \"list\"\x01", "GQVE01");
  SharedList list;
  std::string why;
  ASSERT_TRUE(ParseList(text, list, why)) << why;
  EXPECT_EQ(list.name, "my \"list\"\x01");
  ASSERT_EQ(list.mods.size(), 2U);

  // Rows keep the order of the list, so the missing "b" comes first. "A" is matched with "a", but
  // has 1.1 where the list says 1.0, and its http link is dropped. The game's id is compared
  // without regard to case.
  const ImportPlan plan = PlanImport(list, {Mod("A", "1.1", "http://mods.example/a")}, "gqve01");
  EXPECT_EQ(plan.note, "");
  EXPECT_EQ(plan.rows[0].state, ImportRow::missing);
  EXPECT_EQ(plan.rows[0].link, "https://mods.example/b");
  EXPECT_EQ(plan.rows[1].state, ImportRow::other_version);
  EXPECT_EQ(plan.rows[1].link, "");
  EXPECT_THAT(PlanImport(list, {}, "GM4E01").note, HasSubstr("This list was made for "));
}

TEST(SharedList, PutsTheModsThatAreThereInOrder) {
  // "a" comes twice in different spelling and must end up in the profile once.
  SharedList list{.mods = {{.id = "A"}, {.id = "b"}, {.id = "c", .version = "9"}, {.id = "a"}}};
  mods::ModList::Profile profile{.entries = {{"c", false}, {"d", false}, {"a", false}}, .no_scripts = {"a"}};
  const ImportPlan plan = PlanImport(list, {Mod("a", "1"), Mod("c", "1")}, "");
  // The missing "b" is handed back. "c" is switched on though its version is 1 and not 9, and "d",
  // which the list doesn't name, goes behind the others and stays off.
  EXPECT_THAT(ApplyImport(profile, plan), ElementsAre("b"));
  // "a" keeps its spelling, under which its scripts are switched off.
  EXPECT_THAT(profile.entries, ElementsAre(Pair("a", true), Pair("c", true), Pair("d", false)));
}

TEST(SharedList, RefusesOtherFiles) {
  const std::string start = R"({"kind": "zorv-port-mod-list", )";
  // One entry and 500 more make 501, which is over the limit.
  std::string many = R"({"id": "a"})";
  for (int i = 0; i < 500; ++i) many += R"(, {"id": "a"})";
  struct {
    std::string text;
    const char* why;
  } const cases[] = {
      {start + "\"mods\": []}" + std::string(1 << 20, ' '), "the list file is too large"},
      {"[]", "this is not a mod list file (not valid JSON)"},
      {"{\"mods\": []}", "this is not a mod list file made by the launcher"},
      {start + "\"format\": 1.5, \"mods\": []}", "this list was made by a newer launcher"},
      {start + "\"mods\": {}}", "the list has no \"mods\""},
      {start + "\"mods\": [" + many + "]}", "the list has too many mods"},
      {start + "\"mods\": [{\"id\": \"..\"}]}", "a mod in the list has no usable id"},
      {start + "\"mods\": [1]}", "a mod in the list has no usable id"},
      {start + "\"mods\": []}", ""},
  };
  for (const auto& test : cases) EXPECT_EQ(WhyNot(test.text), test.why);
}

} // namespace
} // namespace engine::modupdate
