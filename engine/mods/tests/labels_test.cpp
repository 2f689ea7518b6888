/*
 * Checks the labels that name a row as kind:namespace/name, and the plan that moves a save's rows
 * to their present numbers. ParseLabel takes a label apart or says which part is wrong, Slugify
 * makes the name part from a display name, and BaseLabels does so for a game's whole list.
 * PlanRemap compares the rows of a save with those of now, and gives number changes for each kind
 * and a list of problems.
 */
#include "engine/mods/remap.h"

#include <gmock/gmock.h>

namespace engine::mods {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

TEST(Labels, AreReadAndCheckedPartByPart) {
  Label label;
  std::string error;
  ASSERT_TRUE(ParseLabel("species:base/mossling", label, error)) << error;
  EXPECT_TRUE(label.kind == "species" && label.ns == "base" && label.name == "mossling");
  EXPECT_EQ(label.Text(), "species:base/mossling");
  EXPECT_EQ(KindOf("move:me.pack/big_hit-2"), "move");

  // The first text has 13 + 84 = 97 characters, one too many. The order of the checks matters, as
  // the message must name the first part that is wrong.
  const struct {
    std::string text, error;
  } kCases[] = {
      {"species:base/" + std::string(84, 'a'), "a label is at most 96"},
      {"mossling", "a label looks like"},
      {"base/species:x", "a label looks like"},
      {"Species:base/x", "the kind of a label"},
      {"species:a.b.c/x", "the namespace"},
      {"species:a./x", "the namespace"},
      {"species:" + std::string(41, 'a') + "/x", "the namespace"},
      {"species:base/-x", "the name part"},
      {"species:base/a/b", "the name part"},
      {"species:base/" + std::string(49, 'a'), "the name"},
  };
  for (const auto& [text, expected] : kCases) {
    EXPECT_FALSE(ParseLabel(text, label, error)) << text;
    EXPECT_THAT(error, StartsWith(expected)) << text;
    // A label that is wrong anywhere has no kind, even if the part before the colon is fine.
    EXPECT_EQ(KindOf(text), "");
  }
  // This is only a rough look: something before a colon, and a slash after it. Whether the parts
  // are valid is up to ParseLabel.
  EXPECT_TRUE(LooksLikeLabel("Any thing:at all/"));
  EXPECT_FALSE(LooksLikeLabel(":a/b"));
  EXPECT_FALSE(LooksLikeLabel("a/b:c"));
}

TEST(Labels, AreMadeFromDisplayNames) {
  // An apostrophe vanishes, other signs and spaces between letters become one hyphen, and none
  // stays at the ends. Broken UTF-8 is dropped.
  const struct {
    const char *name, *slug;
  } kCases[] = {
      {"Mr. Moss", "mr-moss"},
      {"Moss'ling ♀", "mossling-f"},
      {"♂", "m"},
      {"Émile  ×2!", "emile-2"},
      {"„--“", ""},
      {"Straße", "stra-e"},
      {"a\xE2", "a"},
      {"\x80\xFF", ""},
  };
  for (const auto& [name, slug] : kCases) EXPECT_EQ(Slugify(name), slug) << name;
  // With "-b" the slug would have 49 characters, a length that ParseLabel refuses. The cut doesn't
  // leave a hyphen at the end.
  EXPECT_EQ(Slugify(std::string(47, 'a') + " b"), std::string(47, 'a'));
}

TEST(Labels, OfTheGamesRowsStayUnique) {
  // Rows 3 and 7 would both be moss, so each gets its number added, and plain moss finds neither.
  // Row 3 is listed twice but counts once, and "?" leaves no slug, so row 5 has no label.
  const BaseLabels labels("species", {{"Moss", 3}, {"moss!", 7}, {"moss", 3}, {"Fern", 4}, {"?", 5}});
  EXPECT_THAT(labels.numbers(),
              ElementsAre(testing::Pair("fern", 4), testing::Pair("moss-3", 3), testing::Pair("moss-7", 7)));
  std::string name;
  EXPECT_TRUE(labels.SlugOf(7, name) && name == "moss-7");
  EXPECT_FALSE(labels.SlugOf(5, name));
  std::uint32_t number = 0;
  EXPECT_TRUE(labels.Find("fern", number) && number == 4);
  EXPECT_FALSE(labels.Find("moss", number));
}

TEST(Remap, FollowsRowsByLabelAndByKey) {
  const std::vector<LabelRow> now = {
      {"species:me.pack/fern", 503, "", ""},
      {"species:me.pack/moss", 501, "", ""},
      {"", 9, "me|flags|a", ""},
      {"", 10, "me|flags|b", ""},
      {"move:me.pack/hit", 400, "me|waza|Hit", ""},
  };
  const RemapPlan plan = PlanRemap(
      {
          {"species:me.pack/fern", 500, "", "Fern"},
          {"species:me.pack/moss", 501, "", "Moss"},
          {"species:me.pack/gone", 502, "", "Gone"},
          {"", 502, "me|x", "Gone"},
          {"", 9, "me|flags|a", "Flag a"},
          {"", 11, "me|flags|b", "Flag b"},
          {"", 399, "me|waza|Hit", "Hit"},
      },
      now);
  // Moss still has number 501, so there is no step for it.
  EXPECT_THAT(plan.Map("species"), ElementsAre(testing::Pair(500, 503)));
  // The save's row has no label and is found by its key; the kind comes from the label that the
  // row has now.
  EXPECT_THAT(plan.Map("move"), ElementsAre(testing::Pair(399, 400)));
  // Both rows called Gone share one line. Flag b is found by its key, but no label gives it a
  // kind, so its move from 11 to 10 can only be reported.
  EXPECT_THAT(plan.problems, ElementsAre("Gone", "Flag b (it has another number now)"));
}

TEST(Remap, RefusesTwoRowsOfOneNumber) {
  const std::vector<LabelRow> now = {{"species:a/x", 500, "", ""}, {"species:a/y", 501, "", ""}};
  const RemapPlan plan = PlanRemap({{"species:a/x", 501, "", ""}, {"species:a/y", 501, "", ""}}, now);
  // The first row that claims 501 gets the step; the second can't have another one from the same
  // number and becomes a problem.
  EXPECT_THAT(plan.Map("species"), ElementsAre(testing::Pair(501, 500)));
  EXPECT_THAT(plan.problems,
              ElementsAre("two rows of the save (species:a/x and species:a/y) have the same number 501"));
  EXPECT_THAT(PlanRemap(now, now).steps, IsEmpty());
}

} // namespace
} // namespace engine::mods
