/*
 * Checks a player's choice of rule set, generations, mechanics and looks on its whole way: read
 * from a one-line text or from JSON, judged by Validate, repaired by Normalize, and used to find
 * the source of a species' look. Tests that need known names build the small registry of
 * MakeRegistry anew, so no state passes from one to the next.
 */
#include "engine/rulesets/rulesets.h"

#include <gmock/gmock.h>

namespace engine::rulesets {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

// The rule set "modern" and generation 4 are unavailable, and "modern" also needs generation 4, so
// the same registry serves the tests of refusals and of repairs.
Registry MakeRegistry() {
  Registry registry;
  registry.rule_sets = {{"classic", "Classic", "", 3, true, "", {}, {{"split", "off"}, {"weather", "on"}}},
                        {"modern", "Modern", "", 4, false, "still in the works", {4}, {{"split", "on"}}}};
  registry.sources = {{"disc", "The disc"}, {"u", "U"}, {"b", "B"}};
  registry.presets = {{"plain", "Plain", "", {"disc"}}, {"newest", "Newest", "", {"u", "disc"}}};
  registry.generations = {{3, "Generation 3", true, ""}, {4, "Generation 4", false, ""}, {5, "Generation 5", true, ""}};
  registry.base_source = "disc";
  registry.default_rule_set = "classic";
  registry.default_preset = "newest";
  registry.default_gens = {3};
  return registry;
}

bool ReadJson(const std::string& text, Choice& choice, std::string& error) {
  json::Value object;
  json::Reader reader{text};
  EXPECT_TRUE(reader.Document(object)) << reader.error;
  return FromJson(object, choice, error);
}

TEST(Choice, HasAOneLineText) {
  // "x:a:b" is split at its first ':', and "25:" pins species 25 to an empty source; both come
  // back unchanged.
  const std::string line = "rs=classic;gens=3,4;mech=split:on,x:a:b;opt=b,a;looks=u,disc;ov=7:u,25:";
  Choice choice;
  std::string error;
  ASSERT_TRUE(ParseCanonical(line + ";", choice, error)) << error;
  EXPECT_TRUE(choice.chosen);
  EXPECT_THAT(choice.mechanics, ElementsAre(Pair("split", "on"), Pair("x", "a:b")));
  EXPECT_EQ(choice.Canonical(), line);
  EXPECT_EQ(Choice().Canonical(), "rs=;gens=");

  const std::pair<const char*, const char*> refused[] = {{"rs=a;;gens=3", "'' is not key=value"},
                                                         {"RS=a", "unknown key 'RS'"},
                                                         {"rs=a;gens=3,,4", "bad generation ''"},
                                                         {"rs=a;gens=-3", "bad generation '-3'"},
                                                         {"rs=a;mech=split", "bad mechanic 'split'"},
                                                         {"rs=a;ov=x:u", "bad override 'x:u'"},
                                                         {"rs=;gens=", "no rule set"}};
  // The same choice goes through every refusal, so the check after the loop shows that none of
  // them changed it.
  for (const auto& [text, reason] : refused) {
    EXPECT_FALSE(ParseCanonical(text, choice, error));
    EXPECT_EQ(error, reason);
  }
  EXPECT_EQ(choice.Canonical(), line);
}

TEST(Choice, KeepsItsMembersInARecord) {
  Choice choice;
  std::string error;
  ASSERT_TRUE(ParseCanonical("rs=classic;gens=3,4", choice, error));
  EXPECT_EQ(ToJsonKeys(choice, 2), "  \"rule_set\": {\"id\": \"classic\"},\n  \"vorling\": {\"gens\": [3,4]}");

  ASSERT_TRUE(ParseCanonical("rs=a\"b;gens=3;mech=split:on;opt=x,y;looks=u,disc;ov=7:u,25:b", choice, error));
  // The one-line text has no place for the style, so it is set by hand to reach the JSON.
  choice.looks.style = "newest";
  const std::string keys = ToJsonKeys(choice, 0);
  EXPECT_EQ(keys, R"("rule_set": {"id": "a\"b", "details": {"split": "on"}},
"vorling": {"gens": [3], "options": ["x", "y"]},
"looks": {"style": "newest", "sources": ["u", "disc"], "pins": {"7": "u", "25": "b"}})");
  Choice back;
  ASSERT_TRUE(ReadJson("{" + keys + "}", back, error)) << error;
  EXPECT_EQ(ToJsonKeys(back, 0), keys);
}

TEST(Choice, ReadsPastMembersOfAnotherKind) {
  Choice choice;
  std::string error;
  // Members of a wrong kind are passed over, not refused: 4.7, 0, 100 and "5" drop out of gens,
  // and "007" is the one pin kept, as species 7. A rule set whose id isn't a text is refused,
  // though, as the next call shows.
  ASSERT_TRUE(ReadJson(R"({"rule_set": {"id": "a", "details": 3}, "vorling": {"gens": [4.7, 0, 100, "5", 3, 4]},
                           "looks": {"style": 1, "pins": {"007": "u", "x": "u", "1234567890": "u"}}})",
                       choice, error));
  EXPECT_THAT(choice.gens, ElementsAre(3, 4));
  EXPECT_THAT(choice.looks.pins, ElementsAre(Pair(7, "u")));
  EXPECT_FALSE(ReadJson(R"({"rule_set": {"id": 5}})", choice, error));
  EXPECT_EQ(error, "\"rule_set\" needs an \"id\"");
  EXPECT_EQ(choice.rule_set, "a");
  // No rule set at all is no error; it reads as a choice that hasn't been made.
  EXPECT_TRUE(ReadJson("{}", choice, error));
  EXPECT_FALSE(choice.chosen);
}

TEST(Choice, SwitchesOptionsAndMechanics) {
  const Registry registry = MakeRegistry();
  Choice choice;
  choice.rule_set = "classic";
  choice.options = {"c", "b"};
  choice.SetOption("b", true);
  EXPECT_THAT(choice.options, ElementsAre("c", "b"));
  choice.SetOption("a", true);
  choice.SetOption("b", false);
  EXPECT_THAT(choice.options, ElementsAre("a", "c"));

  // The choice's own value comes first, then that of its rule set, and "off" where neither knows
  // the name.
  choice.mechanics["split"] = "player";
  EXPECT_EQ(choice.Mechanic(registry, "split"), "player");
  EXPECT_EQ(choice.Mechanic(registry, "weather"), "on");
  EXPECT_EQ(choice.Mechanic(registry, "unheard of"), "off");
}

TEST(Validate, SaysWhatIsWrong) {
  const Registry registry = MakeRegistry();
  EXPECT_THAT(Validate({}, registry),
              ElementsAre("The rule set \"\" is not known to this version.", "No Vorling generation is chosen."));
  Choice choice;
  choice.rule_set = "modern";
  choice.gens = {3, 9};
  choice.mechanics["split"] = "maybe";
  // The pin on species 0 breaks two rules, the known source and the valid number, and gets a
  // sentence for each.
  choice.looks = {"", {"x"}, {{0, "y"}}};
  EXPECT_THAT(Validate(choice, registry),
              ElementsAre("The rule set \"Modern\" is not available yet: still in the works",
                          "The rule set \"Modern\" needs the Vorling of Generation 4 in this version.",
                          "The Vorling of generation 9 are not known to this version.",
                          "The model source \"x\" is not known to this version.",
                          "Species 0 is set to the unknown model source \"y\".", "A per-species look names species 0.",
                          "The switch \"split\" is set to \"maybe\" (on, off or player)."));
  choice = {true, "classic", {4}, {}, {}, {}};
  EXPECT_THAT(Validate(choice, registry), ElementsAre("Generation 4 are not available yet."));
  EXPECT_THAT(Validate(Default(registry), registry), IsEmpty());
}

TEST(Normalize, GivesTheNearestAllowedChoice) {
  const Registry registry = MakeRegistry();
  const auto gens = [&](const char* rule_set, std::vector<int> chosen) {
    return Normalize({true, rule_set, std::move(chosen), {}, {}, {}}, registry).gens;
  };
  // The unknown 9 and the second 5 go, and 3 and 4 are filled in below 5, although 4 isn't
  // available.
  EXPECT_THAT(gens("classic", {5, 5, 9}), ElementsAre(3, 4, 5));
  // Nothing is left once 9 is gone, so the registry's default generation 3 steps in.
  EXPECT_THAT(gens("classic", {9}), ElementsAre(3));
  EXPECT_THAT(gens("modern", {3}), ElementsAre(3, 4));
  EXPECT_EQ(Normalize({}, registry).Canonical(), "rs=classic;gens=3");

  // The unknown "x" becomes the default rule set classic. split:off equals classic's own value and
  // is dropped, weather:off differs and stays, and y:maybe goes because it is no valid setting.
  Choice choice{false, "x", {3}, {{"split", "off"}, {"weather", "off"}, {"y", "maybe"}}, {"b", "a", "b"}, {}};
  // Sources and pins stay if their source is known and the species isn't 0. The style stays too,
  // since "u" followed by the base source is what the preset "newest" lists.
  choice.looks = {"newest", {"u", "x", "u"}, {{0, "u"}, {1, "x"}, {2, "b"}}};
  choice = Normalize(choice, registry);
  EXPECT_EQ(choice.Canonical(), "rs=classic;gens=3;mech=weather:off;opt=a,b;looks=u;ov=2:b");
  EXPECT_EQ(choice.looks.style, "newest");
  // With b ahead of u the sources no longer match the preset, so the style is cleared.
  choice.looks.sources = {"b", "u"};
  EXPECT_EQ(Normalize(choice, registry).looks.style, "");
}

TEST(Looks, AreRankedDownToTheBaseSource) {
  const Registry registry = MakeRegistry();
  const Looks looks{"", {"u", "b", "disc", "x"}, {{7, "b"}}};
  EXPECT_THAT(Ranked(looks, registry), ElementsAre("u", "b", "disc"));
  EXPECT_THAT(LayerOrder(looks, registry), ElementsAre("b", "u"));
  // The unknown x goes and the base source is added at the end; an empty list, however, stays
  // empty.
  EXPECT_THAT(Ranked({"", {"x"}, {}}, registry), ElementsAre("disc"));
  EXPECT_THAT(Ranked({}, registry), IsEmpty());

  const auto resolve = [&](const Looks& l, int species, std::string_view having) {
    const auto has = [&](const std::string& source, int) { return having.find(source) != having.npos; };
    const ResolvedLook look = ResolveSpecies(l, registry, species, has);
    return look.source + (look.pinned ? " pinned " : " ") + std::to_string(look.rank);
  };
  EXPECT_EQ(resolve(looks, 7, "ub"), "b pinned -1");
  // The pinned b lacks the species here, so the ranking decides. Where no source has it, the base
  // source is the answer, at rank 2 behind u and b.
  EXPECT_EQ(resolve(looks, 7, "u"), "u 0");
  EXPECT_EQ(resolve(looks, 8, ""), "disc 2");
  EXPECT_EQ(resolve({}, 8, "u"), "disc 0");
}

} // namespace
} // namespace engine::rulesets
