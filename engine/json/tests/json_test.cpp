#include "engine/json/json.h"

#include <gmock/gmock.h>

#include <cmath>

namespace engine::json {
namespace {

Value Read(std::string_view text) {
  Reader reader{text};
  Value value;
  EXPECT_TRUE(reader.Document(value)) << text << ": " << reader.error;
  return value;
}

std::string ErrorOf(std::string_view text) {
  Reader reader{text};
  Value value;
  EXPECT_FALSE(reader.Document(value)) << text;
  return reader.error;
}

std::string Nested(int arrays, std::string_view innermost = "") {
  std::string text(static_cast<std::size_t>(arrays), '[');
  text += innermost;
  return text.append(static_cast<std::size_t>(arrays), ']');
}

TEST(Json, ReadsEveryKindInFileOrder) {
  const Value value = Read("\xEF\xBB\xBF{\"b\": [true, false, null],\n \"a\": 1, \"c\": {}, \"a\": \"x\"}\r\n");
  EXPECT_THAT(value.keys.all(), testing::ElementsAre("b", "a", "c"));
  ASSERT_EQ(value.members.size(), 3u);
  const Value& a = *Find(value, "a");
  EXPECT_EQ(a.text, "x");
  EXPECT_EQ(a.line, 2u);
  const Value& b = *Find(value, "b");
  ASSERT_EQ(b.items.size(), 3u);
  EXPECT_TRUE(b.items[0].kind == Value::Bool && b.items[0].boolean);
  EXPECT_TRUE(b.items[1].kind == Value::Bool && !b.items[1].boolean);
  EXPECT_EQ(b.items[2].kind, Value::Null);
  EXPECT_EQ(Find(value, "d"), nullptr);
  EXPECT_EQ(Find(b, "a"), nullptr);
}

TEST(Json, ReadsNumbersAsWritten) {
  EXPECT_EQ(Read("007").number, 7);
  EXPECT_EQ(Read("1.").number, 1);
  EXPECT_EQ(Read("-.5").number, -0.5);
  EXPECT_EQ(Read("4.9e-324").number, 4.9e-324);
  EXPECT_TRUE(std::signbit(Read("-0").number));
}

TEST(Json, KeepsWholeNumbersExactly) {
  EXPECT_EQ(Read("9007199254740993").integer, 9007199254740993);
  EXPECT_EQ(Read("-9223372036854775808").integer, INT64_MIN);
  EXPECT_EQ(Read("1e3").integer, 1000);
  for (const char* text : {"3.5", "9223372036854775808", "-9223372036854775809", "1e300"})
    EXPECT_EQ(Read(text).integer, std::nullopt) << text;
}

TEST(Json, ReadsTexts) {
  EXPECT_EQ(Read(R"("\"\/\\\b\f\n\r\t")").text, "\"/\\\b\f\n\r\t");
  EXPECT_EQ(Read("\"a\tb\xFF\"").text, "a\tb\xFF");
  EXPECT_EQ(Read(R"("\u00e9\uD83D\uDE00\uD800x\u20AC")").text, "\xC3\xA9\xF0\x9F\x98\x80\xED\xA0\x80x\xE2\x82\xAC");
}

TEST(Json, NamesTheLineAndTheFault) {
  const struct {
    std::string text;
    std::string error;
  } kCases[] = {
      {"", "line 1: the text ends where a value should be"},
      {"\n[1,", "line 2: the text ends where a value should be"},
      {"trueish", "line 1: unexpected text after the end"},
      {"[1 2]", "line 1: expected ',' or ']'"},
      {"[0x10]", "line 1: expected ',' or ']'"},
      {"[1,]", "line 1: unexpected ']'"},
      {"// note", "line 1: unexpected '/'"},
      {"[\xEF\xBB\xBF]", "line 1: unexpected '\xEF'"},
      {"{\"a\": 1,}", "line 1: expected a name in quotes"},
      {"{\"a\" 1}", "line 1: expected ':' after \"a\""},
      {"{\n\"a\": 1\n\"b\": 2}", "line 3: expected ',' or '}' (a ',' missing at the end of the line before?)"},
      {"1e400", "line 1: not a number"},
      {"1e-400", "line 1: not a number"},
      {"--1", "line 1: not a number"},
      {"-", "line 1: not a number"},
      {"\n\n[\"a\nb\"]", "line 4: a text in quotes doesn't end on its line"},
      {"\"a", "line 1: a text in quotes doesn't end"},
      {"\"a\\", "line 1: a text in quotes doesn't end"},
      {R"("\x")", R"(line 1: unknown escape \x)"},
      {R"("\u12)", R"(line 1: unfinished \u)"},
      {R"("\u12g4")", R"(line 1: bad \u)"},
      {Nested(34), "line 1: too deeply nested"},
      {Nested(33, "1"), "line 1: too deeply nested"},
  };
  for (const auto& [text, error] : kCases) EXPECT_EQ(ErrorOf(text), error) << text;
  Read(Nested(33));
}

TEST(Json, RefusesWhatWouldCostTooMuch) {
  std::string list = "[0";
  for (std::size_t values = 2; values < kMostValues; ++values) list += ",0";
  EXPECT_EQ(Read(list + "]").items.size(), kMostValues - 1);
  EXPECT_EQ(ErrorOf(list + ",0]"), "line 1: more than 750000 values");
  EXPECT_EQ(ErrorOf("0" + std::string(kMostBytes, ' ')), "line 1: the text is longer than 8 MB");
}

} // namespace
} // namespace engine::json
