/*
 * Checks a known code in both directions, then a bare seed, then texts that must be refused. The
 * outputs start with values that differ from the expected ones where it matters, so a result that
 * is never written shows up.
 */
#include "engine/randomizer/settings_code.h"

#include <gmock/gmock.h>

namespace engine::randomizer {
namespace {

using testing::ElementsAre;

// "a" takes one bit and "b" two. "c" came with version 2, so a code needs that version only when
// "c" is set.
const Schema kSchema = {
    .prefix = "ZORVR",
    .version = 2,
    .switches = {{"a", "", {"off", "on"}, 1}, {"b", "", {"x", "y", "z"}, 1}, {"c", "", {"0", "1"}, 2}}};

TEST(SettingsCode, IsWrittenAndReadBack) {
  const std::string code = "ZORVR1-2622-2222-2222-22G2-6XC2";
  EXPECT_EQ(EncodeCode(kSchema, {.seed = 1, .values = {1, 2}}), code);
  // 9 is no choice of "c", so it counts as 0 and the version stays 1.
  EXPECT_EQ(EncodeCode(kSchema, {.seed = 1, .values = {1, 2, 9}}), code);
  const std::string newer = EncodeCode(kSchema, {.seed = ~std::uint64_t{0}, .values = {0, 0, 1}});
  EXPECT_TRUE(newer.starts_with("ZORVR2-"));

  // Case, blanks and later dashes don't matter, but the "-" after the version has to be there.
  for (const std::string& typed : {code, std::string(" zorvr 1-26222222222222 g26-xc2\t")}) {
    // Four values go in and three come out, as a full code replaces the whole list.
    Settings settings = {.seed = 5, .values = {1, 1, 1, 1}};
    bool seed_only = true;
    std::string error;
    ASSERT_TRUE(DecodeCode(kSchema, typed, settings, seed_only, error)) << error;
    EXPECT_FALSE(seed_only);
    EXPECT_EQ(settings.seed, 1);
    EXPECT_THAT(settings.values, ElementsAre(1, 2, 0));
  }
}

TEST(SettingsCode, TakesABareSeed) {
  Settings settings = {.values = {1}};
  bool seed_only = false;
  std::string error;
  // The highest 64-bit number, 20 digits long, with a blank and a dash among them.
  ASSERT_TRUE(DecodeCode(kSchema, "1844 6744-073709551615", settings, seed_only, error));
  EXPECT_TRUE(seed_only);
  EXPECT_EQ(settings.seed, ~std::uint64_t{0});
  // The first switch keeps its value and the missing ones are filled with 0.
  EXPECT_THAT(settings.values, ElementsAre(1, 0, 0));
}

// The mistyped codes fail at different steps. "6XC3" changes only the padding after the sum,
// "6XC22" has a letter too many, "6X" ends within the sum, "01" has a sound payload behind a
// leading zero, and "ZORVR1-" has no bits at all.
TEST(SettingsCode, RefusesEverythingElse) {
  constexpr const char* kMistyped = "the code is mistyped (its check doesn't match)";
  const struct {
    const char* text;
    const char* error;
  } cases[] = {
      {" -", "the code is empty"},
      {"18446744073709551616", "the seed number is too big"},
      {"000000000000000000001", "the seed number is too long"},
      {"ABC1-22", "this is not a code of this game's randomizer (it should start with ZORVR)"},
      {"ZORVR12622-2222-2222-22G2-6XC2",
       "the code was made by randomizer version 1262; this build knows versions 1 to 2"},
      {"ZORVR-2622", "the code was made by randomizer version 0; this build knows versions 1 to 2"},
      {"ZO-RVR1", "the code was made by randomizer version 0; this build knows versions 1 to 2"},
      {"ZORVR1-26o2", "the code has a character that codes never use: O"},
      {"ZORVR1-2622-2222-2222-22G2-6XC3", kMistyped},
      {"ZORVR1-2622-2222-2222-22G2-6XC22", kMistyped},
      {"ZORVR1-2622-2222-2222-22G2-6X", kMistyped},
      {"ZORVR01-2622-2222-2222-22G2-6XC2", kMistyped},
      {"ZORVR1-", kMistyped},
  };
  for (const auto& [text, expected] : cases) {
    Settings settings = {.seed = 7, .values = {1}};
    // Starts as true to show that a refusal clears it.
    bool seed_only = true;
    std::string error;
    EXPECT_FALSE(DecodeCode(kSchema, text, settings, seed_only, error)) << text;
    EXPECT_EQ(error, expected) << text;
    EXPECT_EQ(settings.seed, 7);
    EXPECT_THAT(settings.values, ElementsAre(1));
    EXPECT_FALSE(seed_only);
  }
}

} // namespace
} // namespace engine::randomizer
