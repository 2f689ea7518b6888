/*
 * Checks the pack's content file and the helpers that turn it into names and texts. Small made-up
 * rows go through `parse_pack_content`, and the tests look at the resulting tables or at the
 * failure's message. The later tests call the name and text helpers directly, with inputs at the
 * edge of what fits.
 */
#include "engine/formats/cmr/rows/content.h"
#include "engine/formats/cmr/rows/names.h"
#include "engine/formats/cmr/rows/texts.h"
#include "engine/formats/cmr/tests/failure.h"
#include "testkit/converters/made_up_content.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;
using testing::Pair;

TEST(PackContent, TheBuiltInFileCanBeRead) { EXPECT_EQ(failure_of(built_in_content), ""); }

// Repeated keys differ by table: the last coupon wins, but the first chance. Substitutes are keyed
// by `norm`, so "TWIN-HOP" replaces "Twin Hop", and its left-out cell becomes an empty name.
TEST(PackContent, TakesCommentsWindowsLinesAndLeftOutCells) {
  const PackContent content = parse_pack_content("# note\r\n\r\nsubstitute\tTwin Hop\tOld\r\nsubstitute\tTWIN-HOP\r\n"
                                                 "coupon\tA\t1\ncoupon\tA\t2\nchance\tA\t1\nchance\tA\t2");
  EXPECT_THAT(content.moves.substitutes, ElementsAre(Pair("TWINHOP", "")));
  EXPECT_THAT(content.coupons, ElementsAre(Pair("A", 2)));
  EXPECT_THAT(content.moves.chance, ElementsAre(Pair("A", 1)));
}

// Fifteen species make three spots, and the second one, with index 1, gets the 2 in its name.
TEST(PackContent, SpotsGetTheirNumbersByTheirPlaces) {
  const PackContent content = parse_pack_content(testkit::MadeUpContent());
  ASSERT_EQ(content.spots.size(), 3U);
  EXPECT_THAT(content.spots[1],
              FieldsAre("esabavorlingdata_E2", ElementsAre(33, 23, 9),
                        ElementsAre(FieldsAre("Mon0392", 9, 0), FieldsAre("Mon0393", 9, 1), FieldsAre("Mon0394", 9, 2),
                                    FieldsAre("Mon0395", 4, 2), FieldsAre("Mon0396", 4, 2)),
                        20, ElementsAre(360, 210, 180)));
}

TEST(PackContent, NamesTheLineThatIsWrong) {
  const std::string whole = testkit::MadeUpContent();
  // Blank lines count towards the line number. The made-up content already has its exact number of
  // spots and items, so one more row fails just as too few do.
  const std::pair<std::string, std::string> cases[] = {
      {"\nkick\tA", "line 2: there is no table kick"},
      {"punch\tA\tB", "line 1: the row has too many cells"},
      {"chance\t\t5", "line 1: the row lacks a cell"},
      {"chance\tA\t5x", "line 1: 5x isn't a number"},
      {"chance\tA\t99999999999", "line 1: 99999999999 isn't a number"},
      {"plan\tA\ta\tB", "line 1: a isn't a kind of plan"},
      {"spot\tA", "the spots need 15 species"},
      {whole + "spot\tA", "the spots need 15 species"},
      {"item\tA\tB\tC", "there must be 13 items"},
      {whole + "item\tA\tB\tC", "there must be 13 items"},
  };
  for (const auto& row : cases) {
    EXPECT_THAT(failure_of([&] { parse_pack_content(row.first); }), testing::EndsWith(row.second));
  }
}

// é counts as E, while è is dropped, and so is the lone first byte of a letter at the end. The
// move's text only raises plain letters and keeps the rest.
TEST(PackNames, CompareByTheirLettersAndDigits) {
  EXPECT_EQ(norm("Twin-Hop 2 caf\xC3\xA9 \xC3\xA8\xC3"), "TWINHOP2CAFE");
  EXPECT_EQ(gen4_move_name_text("café-z"), "CAFé-Z");
}

// "ab cd" fills a line of 5 exactly, but "ef ghi" would take 6. Spaces at the start go, those
// inside a line stay. A word of 6 letters reports its length, even where the lines run out too.
TEST(PackTexts, WrapAtSpaces) {
  EXPECT_EQ(wrap("", 5, 1), "");
  EXPECT_EQ(wrap("ab cd ef ghi", 5, 3), "ab cd{00}ef{00}ghi");
  EXPECT_EQ(wrap(" a  b cd", 5, 2), "a  b{00}cd");
  EXPECT_EQ(failure_of([] { wrap("abc def", 5, 1); }), "a move description has too many lines: abc def");
  EXPECT_EQ(failure_of([] { wrap("a abcdef", 5, 1); }), "a move description line is too long: a abcdef");
}

// One digit is padded to two.
TEST(PackTexts, MachinesHaveFullWidthDigitsInJapanese) {
  EXPECT_EQ(gen4_tm_name(1, 7), "CT07");
  EXPECT_EQ(gen4_tm_name(4, 90), "わざマシン９０");
}

TEST(PackTexts, ATableWithRowsMustHaveTheOneAskedFor) {
  const PackContent content = parse_pack_content(testkit::MadeUpContent());
  // The message names both the table and the key, so that a gap in the content can be found.
  EXPECT_EQ(failure_of([&] { gen4_lang_row(content, "item_name", "Move0355"); }),
            "no translation row item_name Move0355");
  EXPECT_EQ(failure_of([&] { gen4_item_doc(content, "Move0001"); }), "no description for the move Move0001");
}

} // namespace
} // namespace cmr
