/*
 * Pins down the style codes and how other text relates to them. CodeFor makes a code, DecodeCode
 * and StyleOf lead back to the style, NormalizeCode turns typed text into the same code, and the
 * last test asks a code what it needs.
 */
#include "games/zorv/randomizer/styles.h"

#include <gtest/gtest.h>

namespace zorv::randomizer {
namespace {

using engine::randomizer::Settings;

// Codes that players may have kept.
TEST(RandomizerStyles, HaveTheirCodes) {
  EXPECT_EQ(CodeFor(Style::Light, 12345), "ZORVR1-2622-2222-2225-2GG5-S8FH-S");
  EXPECT_EQ(CodeFor(Style::Classic, 12345), "ZORVR2-2A22-2222-2225-2GHZ-VQ29-RE2");
  EXPECT_EQ(CodeFor(Style::Chaos, 12345), "ZORVR8-3222-2222-2225-2GFC-QT22-2262-KC42");
  // Begins with ZORVR1 as the Light code does, so the start of a code doesn't tell its style.
  EXPECT_EQ(CodeFor(Style::Custom, 12345), "ZORVR1-2622-2222-2225-2GA2-24CL-2");
}

TEST(RandomizerStyles, AreRecognised) {
  for (const Style style : {Style::Light, Style::Classic, Style::Chaos}) {
    Settings settings;
    bool seed_only = false;
    std::string error;
    ASSERT_TRUE(engine::randomizer::DecodeCode(GetSchema(), CodeFor(style, 7), settings, seed_only, error));
    EXPECT_EQ(StyleOf(settings), style);
    // One switch off its style's value is enough to make the settings Custom.
    settings.Set(GetSchema(), "starter", 1);
    EXPECT_EQ(StyleOf(settings), Style::Custom);
  }
  EXPECT_EQ(StyleOf({}), Style::Custom);
}

TEST(RandomizerStyles, NormaliseWhatPlayersType) {
  std::string code, error;
  for (const char* text : {"Classic:42", "42", " zorvr2-"}) {
    // The substr drops the seven characters of "ZORVR2-", so the typed text is a real code with a
    // leading space and a small-letter start.
    const std::string typed = text == std::string(" zorvr2-") ? text + CodeFor(Style::Classic, 42).substr(7) : text;
    ASSERT_TRUE(NormalizeCode(typed, code, error)) << error;
    EXPECT_EQ(code, CodeFor(Style::Classic, 42));
  }
  for (const char* text :
       {"custom:42", "classic:", "classic: 42", "classic:-1", "classic:00000000000000000001", "a:b"}) {
    EXPECT_FALSE(NormalizeCode(text, code, error)) << text;
    EXPECT_EQ(error, "expected light|classic|chaos:<seed number> or a code");
  }
  // Refused texts leave the code of the last success as it was.
  EXPECT_EQ(code, CodeFor(Style::Classic, 42));
}

TEST(RandomizerStyles, TellWhatACodeNeeds) {
  const auto code_with = [](const char* key) {
    Settings settings;
    settings.Set(GetSchema(), key, 1);
    return engine::randomizer::EncodeCode(GetSchema(), settings);
  };
  // The need goes one way: gen57 brings gen4 with it, but gen4 doesn't bring gen57.
  EXPECT_TRUE(CodeIncludesGen4(code_with("gen57")));
  EXPECT_TRUE(CodeIncludesGen4(code_with("gen4")));
  EXPECT_FALSE(CodeIncludesGen57(code_with("gen4")));
  EXPECT_FALSE(CodeIncludesGen4("42"));
  EXPECT_EQ(CodeVersionOf(code_with("gen4")), 5);
  // Neither text is itself a code, so both get 8, though NormalizeCode accepts "42" as a Classic
  // seed.
  EXPECT_EQ(CodeVersionOf("42"), 8);
  EXPECT_EQ(CodeVersionOf("no code"), 8);
}

} // namespace
} // namespace zorv::randomizer
