/*
 * Tests message banks built in memory: which texts are refused, whether texts come back as
 * written, and what ChangeMessages does to the rest of a bank. Bank and Text wrap building and
 * reading so that the tests can compare plain strings.
 */
#include "games/zorv/data/message_bank.h"

#include "testkit/noise.h"

#include <gmock/gmock.h>

namespace zorv::data {
namespace {

using testing::HasSubstr;

// The header whose language new banks take. KeepsTexts looks for its bytes 3 and 7 in the bank.
constexpr std::uint8_t kLanguage[] = {9, 9, 9, 2, 9, 9, 'U', 'S'};

base::Bytes Bank(const std::vector<std::pair<std::uint32_t, std::string>>& texts) {
  base::Bytes bank;
  std::string error;
  EXPECT_TRUE(BuildMessageBank(0, texts, kLanguage, bank, error)) << error;
  return bank;
}

std::string Text(const base::Bytes& bank, std::uint32_t message) {
  // Stays when the bank lacks the message, which tells that case from an empty text.
  std::string text = "(none)";
  ReadMessage(bank, message, text);
  return text;
}

TEST(MessageText, SaysWhatTheGameCantShow) {
  // The first text is a character beyond 16 bits and the second a UTF-8 sequence that breaks off;
  // both get the same complaint. Code 07 takes one argument byte and code 00 none, so {07} and {00
  // 01} fail for opposite reasons.
  const std::pair<const char*, const char*> cases[] = {
      {"\xF0\x9F\x98\x80", "only characters up to 16 bits"},
      {"\xC3", "only characters up to 16 bits"},
      {"a {00", "no closing }"},
      {"{}", "must be hex bytes"},
      {"{0}", "must be hex bytes"},
      {"{00 }", "must be hex bytes"},
      {"{07 5g}", "must be hex bytes"},
      {"{07}", "the control code {07} needs 1 argument byte(s)"},
      {"{00 01}", "needs 0 argument byte(s)"},
  };
  for (const auto& [text, complaint] : cases) {
    std::string why;
    EXPECT_FALSE(CheckMessageText(text, why)) << text;
    EXPECT_THAT(why, HasSubstr(complaint)) << text;
  }
}

TEST(MessageBank, KeepsTexts) {
  // Holds a doubled brace, a raw line feed beside the code {00}, and a code with its argument.
  // Each must come back spelled the same way.
  const std::string odd = "{{a} \"é\" \n{07 05}ポ{00}{0F}";
  const base::Bytes bank = Bank({{3, ""}, {7, odd}});
  EXPECT_TRUE(IsMessageBank(bank));
  EXPECT_EQ(Text(bank, 3), "");
  EXPECT_EQ(Text(bank, 7), odd);
  EXPECT_EQ(Text(bank, 4), "(none)");
  EXPECT_EQ(bank[3], 2);
  EXPECT_EQ(bank[7], 'S');
  EXPECT_FALSE(IsMessageBank(testkit::Noise(5000)));

  base::Bytes out;
  std::string error;
  // Numbers must rise, so a repeated one is refused. So is 1 << 20 below, which belongs to group 1
  // and not 0.
  EXPECT_FALSE(BuildMessageBank(0, {{7, "a"}, {7, "b"}}, {}, out, error));
  EXPECT_FALSE(BuildMessageBank(0, {{1 << 20, "a"}}, {}, out, error));
}

TEST(MessageBank, TakesNewTextsInTheRoomOfTheOldOnes) {
  base::Bytes bank = Bank({{1, "one"}, {2, "twotwo"}, {3, "three"}, {4, "four"}});
  const base::Bytes old_bank = bank;
  std::string error;
  // The room is counted over all changed texts: 7 + 1 characters replace 3 + 6, so the first may
  // grow because the second shrinks.
  ASSERT_TRUE(ChangeMessages(bank, {{1, "one one"}, {2, "2"}}, true, error));
  EXPECT_EQ(Text(bank, 1) + Text(bank, 2) + Text(bank, 3) + Text(bank, 4), "one one2threefour");
  EXPECT_EQ(bank.size(), old_bank.size());

  bank = old_bank;
  // One character more than "one", at 2 bytes a character.
  EXPECT_FALSE(ChangeMessages(bank, {{1, "four"}}, true, error));
  EXPECT_THAT(error, HasSubstr("2 bytes too long"));
  EXPECT_EQ(bank, old_bank);
  ASSERT_TRUE(ChangeMessages(bank, {{1, "four"}}, false, error));
  EXPECT_EQ(Text(bank, 1) + Text(bank, 4), "fourfour");

  // Bytes behind the bank stay where they are.
  bank = old_bank;
  bank.push_back(0x55);
  // The byte behind the bank rules out growth even though the size isn't fixed.
  EXPECT_FALSE(ChangeMessages(bank, {{1, "four"}}, false, error));
  ASSERT_TRUE(ChangeMessages(bank, {{1, ""}}, false, error));
  EXPECT_EQ(bank.size(), old_bank.size() + 1);
  EXPECT_EQ(bank.back(), 0x55);
  EXPECT_EQ(Text(bank, 4), "four");
}

// Two messages may share a text, and a code whose arguments aren't known may hide a text's end.
TEST(MessageBank, LeavesTheOtherTextsAsTheyAre) {
  base::Bytes bank = Bank({{1, "shared"}, {2, ""}, {3, "{0F 41}tail"}, {4, "last"}});
  // Entries of 8 bytes follow a 16-byte header, with the text's place in their last 4, so bytes 20
  // to 23 go over 28 to 31.
  std::copy_n(bank.begin() + 16 + 4, 4, bank.begin() + 16 + 8 + 4); // the second message has the first one's text
  std::string error;
  ASSERT_TRUE(ChangeMessages(bank, {{1, "a longer text"}}, false, error)) << error;
  EXPECT_EQ(Text(bank, 1), "a longer text");
  // The new text must not be written over the old one, which the second message still uses.
  EXPECT_EQ(Text(bank, 2), "shared");
  EXPECT_EQ(Text(bank, 4), "last");
  EXPECT_THAT(bank, testing::Contains(0x0F));

  base::Bytes noise = testkit::Noise(1000);
  EXPECT_FALSE(ChangeMessages(noise, {{1, "a"}}, false, error));
}

} // namespace
} // namespace zorv::data
