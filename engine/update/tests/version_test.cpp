/*
 * Checks which texts are versions and how two of them compare, number by number.
 */
#include "engine/update/version.h"

#include <gmock/gmock.h>

namespace engine::update {
namespace {

TEST(Version, HasOneToFourNumbers) {
  std::vector<std::uint32_t> parts;
  for (const char* text : {"1.2.3", "v1.2.3", "V1.2.3", "01.02.03"}) {
    EXPECT_TRUE(ParseVersion(text, parts)) << text;
    EXPECT_THAT(parts, testing::ElementsAre(1, 2, 3)) << text;
  }
  // 4294967295 is the largest value that fits a part of 32 bits; one more is refused below.
  for (const char* text : {"1", "1.2.3.4", "4294967295"}) EXPECT_TRUE(ParseVersion(text, parts)) << text;
  for (const char* text :
       {"", "v", "vv1", "1.", ".1", "1..2", "1.2.3.4.5", "1.2-beta", " 1.2", "1,2", "-1", "+1", "4294967296"}) {
    EXPECT_FALSE(ParseVersion(text, parts)) << text;
  }
  // The v isn't counted: 40 digits pass here, while 41 are refused in the next line, leading zeros
  // included.
  EXPECT_TRUE(ParseVersion("v" + std::string(39, '0') + "1", parts));
  EXPECT_FALSE(ParseVersion(std::string(40, '0') + "1", parts));
}

TEST(Version, IsComparedByNumber) {
  EXPECT_EQ(CompareVersions("1.2", "1.2.0.0"), 0);
  EXPECT_EQ(CompareVersions("1.10", "1.9"), 1);
  EXPECT_EQ(CompareVersions("1.9", "1.10"), -1);
  // An unreadable version compares as equal, so IsNewer says no and offers no update.
  EXPECT_EQ(CompareVersions("1.2", "latest"), 0);
  EXPECT_TRUE(IsNewer("2.0", "v1.9.9"));
  EXPECT_FALSE(IsNewer("1.0", "1.0"));
  EXPECT_FALSE(IsNewer("2.0", "latest"));
}

} // namespace
} // namespace engine::update
