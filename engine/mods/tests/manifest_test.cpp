/*
 * Checks how the text of a mod.json becomes a Manifest, which error a broken one gives, and how
 * versions compare. ParseManifest gets a fresh Manifest and error text for each case and returns
 * whether the text was accepted. The errors are compared in full, as players and mod authors read
 * them.
 */
#include "engine/mods/manifest.h"

#include <gmock/gmock.h>

namespace engine::mods {
namespace {

using testing::ElementsAre;

TEST(Manifest, NeedsOnlyAnIdAndAGame) {
  Manifest mod;
  std::string error;
  // A null counts as a key that isn't there, so the name falls back to the id. The unknown key
  // generated_from is passed over, and a single game becomes a list of one.
  ASSERT_TRUE(ParseManifest(R"({"id": "My-Mod_1.0", "game": "GQVE01", "name": null, "generated_from": 5})", mod, error))
      << error;
  EXPECT_EQ(mod.name, "My-Mod_1.0");
  EXPECT_THAT(mod.game, ElementsAre("GQVE01"));
  EXPECT_TRUE(mod.applies == Applies::NewPlaythrough && !mod.applies_given && !mod.scripts && mod.script_api == 1);
}

TEST(Manifest, HoldsEveryKey) {
  Manifest mod;
  std::string error;
  // Keys that take a list are given here as lists and as single texts. The priority is the lowest
  // that this test file shows to be accepted, and 1000001 is refused below. Spaces around a
  // version condition are optional.
  ASSERT_TRUE(ParseManifest(R"({
    "id": "a", "name": "A", "version": "1.2", "author": "me", "description": "text", "game": ["zorv", "tessiv"],
    "requires": ["b >= 1.2", "c<2", "d"], "conflicts": "e", "after": "f", "before": "g", "works_with": "h",
    "recommends": "i", "only_with": "j", "updates": "https://example.org/a.json", "links": {"b": "https://example.org"},
    "author_key": "0123456789abcdef0123456789abcdef0123456789abcdef0123456789abcdef",
    "label_namespace": "me.pack", "priority": -1000000, "format": 1, "scripts": true, "script_api": 0,
    "applies": "any_time"})",
                            mod, error))
      << error;
  // The ids stand here without their conditions. The same mods are in needs, in the same order,
  // where a mod without a condition has an empty op.
  EXPECT_THAT(mod.requires_, ElementsAre("b", "c", "d"));
  ASSERT_EQ(mod.needs.size(), 3u);
  EXPECT_EQ(mod.needs[0].op + mod.needs[0].version, ">=1.2");
  EXPECT_EQ(mod.needs[1].op + mod.needs[1].version, "<2");
  EXPECT_EQ(mod.needs[2].op, "");
  EXPECT_THAT(mod.links, ElementsAre(std::pair<const std::string, std::string>("b", "https://example.org")));
  EXPECT_TRUE(mod.applies == Applies::AnyTime && mod.applies_given && mod.scripts && mod.priority == -1000000);
}

// Each text is a `mod.json` that breaks one rule, or several, of which the first is told.
TEST(Manifest, NamesTheBrokenRule) {
  // All letters are allowed ones, so the length alone can be what is wrong.
  const std::string long_id(65, 'a');
  // The cases also fix the order of the checks. A wrong type is told even when "id" is missing,
  // and a bad "applies" is told before a "format" that is too new. Many cases with an id have no
  // "game" and still get another error, because the missing game is told last.
  const struct {
    std::string members;
    std::string error;
  } kCases[] = {
      {R"("id": "a" "game": "zorv")",
       "is not valid JSON (line 1: expected ',' or '}' (a ',' missing at the end of the line before?))"},
      {R"("id": 5)", R"("id" must be a text in quotes)"},
      {R"("game": ["zorv", 5])", R"("game" must be a text or a list of texts, like ["a", "b"])"},
      {R"("priority": 2.5)", R"("priority" must be a whole number)"},
      {R"("priority": 1000001)", R"("priority" must be a whole number)"},
      {R"("scripts": "yes")", R"("scripts" must be true or false)"},
      {R"("script_api": 2)", "made for a newer script interface than this port has (script_api 2)"},
      {R"("format": 2, "applies": "Restart")",
       R"("applies" must be "any_time", "restart" or "new_playthrough" (it is "Restart"))"},
      {R"("format": 2)", "made for a newer version of the port (mod.json format 2)"},
      {R"("game": "zorv")", R"(has no "id")"},
      {R"("id": "my mod")", R"("id" may only have letters, digits, '-', '_' and '.' ("my mod"))"},
      {R"("id": "..")", R"("id" may only have letters, digits, '-', '_' and '.' (".."))"},
      {R"("id": ")" + long_id + "\"", R"("id" may only have letters, digits, '-', '_' and '.' (")" + long_id + R"("))"},
      {R"("id": "TexPack-Sharp")", R"(has an "id" that begins with "texpack-", as only those of texture packs do)"},
      {R"("id": "a", "requires": "b => 1")",
       R"("requires" has "b => 1": write a version condition like "other-mod >= 1.2")"},
      {R"("id": "a", "requires": "b >= ")",
       R"("requires" has "b >= ": write a version condition like "other-mod >= 1.2")"},
      {R"("id": "a", "requires": " b")", R"("requires" has " b", which isn't a mod id)"},
      {R"("id": "a", "requires": ">= 1")", R"("requires" has ">= 1", which isn't a mod id)"},
      {R"("id": "a", "after": "b!")", R"("after" has "b!", which isn't a mod id)"},
      {R"("id": "a", "links": "b")", R"("links" must be a block like {"other-mod": "https://..."})"},
      {R"("id": "a", "links": {"b": 1})", R"("links" has "b": a mod id and an address in quotes are expected)"},
      {R"("id": "a", "label_namespace": "base")",
       R"("label_namespace" must be <author>.<pack> (lower case letters, digits, - and _; one dot), and not "base")"},
      {R"("id": "a", "author_key": "ABC")",
       R"("author_key" must be 64 lower case hex digits (the author's public key))"},
      {R"("id": "a", "only_with": "")", R"("only_with" has "", which isn't a mod id)"},
      {R"("id": "a", "conflicts": ["b", ".."])", R"("conflicts" has "..", which isn't a mod id)"},
      {R"("id": "a", "game": [])", R"(has no "game" (the game ID it is made for, e.g. "GQVE01"))"},
  };
  for (const auto& [members, expected] : kCases) {
    Manifest mod;
    std::string error;
    EXPECT_FALSE(ParseManifest("{" + members + "}", mod, error)) << members;
    EXPECT_EQ(error, expected);
  }
  Manifest mod;
  std::string error;
  // This is valid JSON, so it gets past the parser and fails because the outermost value is a
  // list.
  EXPECT_FALSE(ParseManifest("[]", mod, error));
  EXPECT_EQ(error, "must be one { ... } block");
}

TEST(Versions, CompareByTheirParts) {
  // Parts are compared as numbers, so 2 is below 10 and 01 equals 1. Missing parts count as 0,
  // which makes 1.2 equal to 01.2.0 and an empty version equal to 0. A part with letters is above
  // a missing one: 1.0-beta comes after 1.0. The two longest numbers don't fit 64 bits, and their
  // order is that of their texts, 9 after 1.
  const struct {
    const char *a, *b;
    int order;
  } kCases[] = {
      {"1.2", "01.2.0", 0},   {"", "0", 0},
      {"2", "10", -1},        {"1.10", "1.9", 1},
      {"1.0-beta", "1.0", 1}, {"1.2", "1.2.a", -1},
      {"a", "b", -1},         {"99999999999999999999", "100000000000000000000", 1},
  };
  for (const auto& [a, b, order] : kCases) {
    EXPECT_EQ(CompareVersions(a, b), order) << a << " " << b;
    // The swapped call must give exactly the negated result, so the sign can't depend on which
    // side comes first.
    EXPECT_EQ(CompareVersions(b, a), -order) << b << " " << a;
  }
  // The version in the need is the bound, and the argument is the version that is there. So 1 is
  // not above 1.0, and a mod without a version counts as 0 and meets <= 1.0.
  EXPECT_TRUE((VersionNeed{"=", "1.0"}).SatisfiedBy("1.0.0"));
  EXPECT_FALSE((VersionNeed{">", "1.0"}).SatisfiedBy("1"));
  EXPECT_TRUE((VersionNeed{"<=", "1.0"}).SatisfiedBy(""));
}

} // namespace
} // namespace engine::mods
