/*
 * Tests the text helpers, mostly on the inputs where they could differ from simpler ones: broken
 * UTF-8, letters with several capitals, and rare white space.
 */
#include "engine/formats/n3ds/data/text.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using testing::ElementsAre;

TEST(GameText, DecodesWhateverItIsGiven) {
  EXPECT_TRUE(to_u32("a\u00E9\u30AB\U0001F600") == U"a\u00E9\u30AB\U0001F600");
  EXPECT_TRUE(to_u32("\xE2\x80") == U"\xE2\x80");
  // The byte after a lead is not checked: 0xC3 and 0x41 give 3 << 6 | 1 = 0xC1. 0xF8 has five
  // leading ones and stands alone.
  EXPECT_TRUE(to_u32("\xC3\x41\xF8") == U"\xC1\xF8");
  EXPECT_EQ(to_utf8(std::u32string(1, 0xD800)), "\xED\xA0\x80");
  // This is 0x1FFFFF, beyond Unicode's last code point, and still survives the round trip.
  EXPECT_EQ(to_utf8(to_u32("\xF7\xBF\xBF\xBF")), "\xF7\xBF\xBF\xBF");
}

TEST(GameText, HasCapitalsOfUpToThreeLetters) {
  // The last letter lies above U+FFFF and so stays small.
  EXPECT_EQ(upper_str("az{1 \u00DF\u00E9\u01C5\u0149\uFB03\uFF5A\U00010428"),
            "AZ{1 SS\u00C9\u01C4\u02BCNFFI\uFF3A\U00010428");
}

TEST(GameText, KnowsUnicodesWhiteSpace) {
  EXPECT_THAT(py_split(" a\u3000b\u00A0\x1C"
                       "c\u200Bd\t"),
              ElementsAre("a", "b", "c\u200Bd"));
  EXPECT_THAT(py_split(" \n"), ElementsAre());
  EXPECT_EQ(py_strip("\u00A0\uFEFFx y\u2028"), "\uFEFFx y");
  EXPECT_EQ(py_strip("  "), "");
}

TEST(GameText, BecomesNamesAndDescriptions) {
  EXPECT_EQ(shown("  it\u2019s  {var}ok\uFFFD "), "IT'S OK\uFFFD");
  // The mark goes first, so the name counts as East Asian and keeps both spaces.
  EXPECT_EQ(shown("{var}\u30AB  b"), "\u30AB  b");
  EXPECT_EQ(shown("{var}"), "");
  EXPECT_EQ(move_upper("it\uFFFDs"), "IT'S");
  EXPECT_EQ(desc_text("a\u2019{var}\n\nb"), "a'{00}{00}b");
  EXPECT_EQ(move_desc("a\uFFFD\nb"), "a'{00}b");
  EXPECT_EQ(replace_all("aba", "a", "aa"), "aabaa");
}

} // namespace
} // namespace n3ds
