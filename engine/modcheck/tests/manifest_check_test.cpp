#include "engine/modcheck/internal.h"
#include "engine/modcheck/tests/findings.h"

#include <gmock/gmock.h>

namespace engine::modcheck {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

Report Check(const std::string& text) {
  // Static, because the options hold a pointer to the rules. The two codes are the discs that
  // count as known here, which matters for the cases about "game".
  static const GameRules kRules = {.name = "Vorling ZORV", .game_codes = {"GQVE01", "GQVP01"}};
  const Options options = {.rules = &kRules};
  Report report;
  CheckManifest(options, report, text);
  return report;
}

// Checks a good `mod.json` in which the member stands on line 2.
Report With(const std::string& member) { return Check("{\"id\": \"a\", \"game\": \"zorv\",\n" + member + "}"); }

TEST(ManifestCheck, KeepsWhatTheGameReads) {
  // -1000000 is accepted as a priority, while 2000000 and 1.5 are refused further down. The key
  // with an underscore brings no finding.
  const Report report = With(R"("version": "1.02", "requires": ["b >= 1.2", "c"], "_note": 1, "priority": -1000000)");
  EXPECT_THAT(Places(report), IsEmpty());
  EXPECT_TRUE(report.has_manifest);
  // The version condition is split off: "b >= 1.2" is kept as "b".
  EXPECT_THAT(report.manifest.requires_, ElementsAre("b", "c"));
}

TEST(ManifestCheck, TellsWhatIsNoManifest) {
  EXPECT_THAT(Places(Check("")), ElementsAre("manifest-json mod.json:1"));
  EXPECT_THAT(TextOf(Check("{\n\"id\" 5}"), "manifest-json"), testing::StartsWith("mod.json is not valid JSON: exp"));
  EXPECT_THAT(Places(Check("[]")), ElementsAre("manifest-shape mod.json:1"));
  // One finding each for the id and the game. Neither has a line, as a missing key stands nowhere.
  EXPECT_THAT(Places(Check("{}")), ElementsAre("manifest-missing mod.json", "manifest-missing mod.json"));
  EXPECT_FALSE(Check("{}").has_manifest);
}

// The codes must be in alphabetical order, because they are compared one by one with the sorted
// list from Places.
struct MemberCase {
  const char* member;
  std::vector<std::string> codes;
};

TEST(ManifestCheck, JudgesEveryKey) {
  // An "id" or "game" here is the second one in the text, after the good one from With, and the
  // later one is judged. The id stays "a" in the other cases, so a relation that names "a" points
  // to the mod itself. "gqve01" passes since case doesn't matter, "GQVE0" is too short, and
  // "ABCD12" is not among the game codes. The misspelled key stands there twice but is reported
  // once.
  const MemberCase cases[] = {
      {R"("id": 5)", {"manifest-type"}},
      {R"("id": "a b")", {"manifest-id"}},
      {R"("game": [])", {"manifest-missing"}},
      {R"("game": ["GQVE01", 7])", {"manifest-type"}},
      {R"("game": "gqve01")", {}},
      {R"("game": "GQVE0")", {"manifest-game"}},
      {R"("game": "ABCD12")", {"manifest-game"}},
      {R"("requires": ["b > 1.x"])", {"manifest-requires"}},
      {R"("requires": ["c => 2"])", {"manifest-requires"}},
      {R"("requires": ["< 2"])", {"manifest-requires"}},
      {R"("requires": ["a"])", {"manifest-self"}},
      {R"("requires": "b", "conflicts": ["b", "a"])", {"manifest-contradiction", "manifest-self"}},
      {R"("conflicts": ["x y"])", {"manifest-conflicts"}},
      {R"("after": ["a"])", {"manifest-self"}},
      {R"("only_with": ["a", ""])", {"manifest-relation", "manifest-self"}},
      {R"("links": {"b": "HTTPS://x", "c": "http://x", "d e": "https://x"})",
       {"manifest-links", "manifest-links-not-https"}},
      {R"("links": [])", {"manifest-type"}},
      {R"("author_key": "ABCD")", {"manifest-author-key"}},
      {R"("label_namespace": "base")", {"manifest-label-namespace"}},
      {R"("priority": 1.5)", {"manifest-type"}},
      {R"("priority": 2000000)", {"manifest-type"}},
      {R"("format": 99)", {"manifest-engine"}},
      {R"("scripts": "yes")", {"manifest-type"}},
      {R"("applies": "now")", {"manifest-applies"}},
      {R"("version": "1.0-beta")", {"version-format"}},
      {R"("updates": "https://x/y")", {"updates-no-version"}},
      {R"("version": "1", "updates": "ftp://x/y")", {"updates-not-https"}},
      {R"("version": "1", "updates": "example.org")", {"updates-url"}},
      {R"("verison": "1", "verison": "2")", {"manifest-unknown-field"}},
      {R"("name": null)", {}},
  };
  for (const MemberCase& one : cases) {
    std::vector<std::string> places;
    for (const std::string& code : one.codes) {
      // The finding about the format is the one that carries no line.
      places.push_back(code + (code == "manifest-engine" ? " mod.json" : " mod.json:2"));
    }
    EXPECT_EQ(Places(With(one.member)), places) << one.member;
  }
}

TEST(ManifestCheck, KnowsTheKeysThatTheGameReads) {
  // An object with a number in it is wrong for every one of these keys. For "links" the object
  // itself is fine and the number in it is the fault, hence the second code that is allowed.
  for (const std::string key : {"id",        "name",      "version",    "author",     "description",     "game",
                                "requires",  "conflicts", "after",      "before",     "works_with",      "recommends",
                                "only_with", "updates",   "links",      "author_key", "label_namespace", "priority",
                                "format",    "scripts",   "script_api", "applies"}) {
    const std::string wrong = "\"" + key + "\": {\"b\": 5}";
    mods::Manifest unused;
    std::string error;
    // Both sides must refuse the value. A key that the check didn't know would show up as
    // manifest-unknown-field instead, so this fails when the check lacks a key from the list.
    EXPECT_FALSE(mods::ParseManifest(R"({"id": "a", "game": "zorv", )" + wrong + "}", unused, error)) << key;
    EXPECT_THAT(Places(With(wrong)),
                ElementsAre(testing::AnyOf("manifest-type mod.json:2", "manifest-links mod.json:2")))
        << key;
  }
}

TEST(ManifestCheck, GuessesWhatAWordWasMeantToBe) {
  // Swapped letters and a wrong case lead to a guess, while a word that is far from every key gets
  // none.
  EXPECT_THAT(TextOf(With(R"("verison": "1")"), "manifest-unknown-field"), HasSubstr("(did you mean \"version\"?)"));
  EXPECT_THAT(TextOf(With(R"("Name": "1")"), "manifest-unknown-field"), HasSubstr("\"name\""));
  EXPECT_THAT(TextOf(With(R"("something": "1")"), "manifest-unknown-field"), testing::EndsWith("it is ignored"));
  // "abc" and "abd" are both one letter away, and the first in the list wins. "abcde" comes
  // earlier but is three letters away.
  EXPECT_EQ(Closest("ab", {"abcde", "abc", "abd"}), "abc");
}

} // namespace
} // namespace engine::modcheck
