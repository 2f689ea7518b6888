/*
 * Checks the building, writing and reading of JSON values, mostly by comparing whole texts. The
 * reading tests go through `dump`, so they show both what is accepted and how it comes out again.
 * The fault tests compare the full message with its offset, which ties them to the moment at which
 * the parser moves on.
 */
#include "engine/formats/cmr/json/json.h"

#include "engine/formats/cmr/tests/failure.h"

#include <gtest/gtest.h>

namespace cmr {
namespace {

using Cases = std::vector<std::pair<std::string, std::string>>;

TEST(ConverterJson, MembersKeepTheirPlaceAndLinesTheirIndent) {
  Json value = "no object yet";
  EXPECT_EQ(value.find("a"), nullptr);
  // The text is replaced by an object here, since it can't hold members.
  value.set("a", 1);
  value.member("b").set("c", Json::array({Json::object(), true, Json(), Json::number("0.50")}));
  value.member("b").set("d", Json::array());
  // The key exists, so "a" stays in front of "b". The number is beyond 32 bits signed and must not
  // turn negative.
  value.set("a", 4'000'000'000U);
  EXPECT_EQ(value.dump(-1, true), R"({"a": 4000000000, "b": {"c": [{}, true, null, 0.50], "d": []}})");
  EXPECT_EQ(value.find("b")->dump(1, true), "{\n \"c\": [\n  {},\n  true,\n  null,\n  0.50\n ],\n \"d\": []\n}");
  EXPECT_EQ(Json::array_of(std::vector{1, -2}).dump(0, true), "[\n1,\n-2\n]");
}

TEST(ConverterJson, EscapesStrings) {
  // Ends with a lone 0x80 and a lead byte that is cut off. Escaped, each stands for itself;
  // copied, both stay as bytes.
  const Json text = "\x01\t\"\\/\x7F\xC3\xA9\xF0\x9F\x98\x80\x80\xE2";
  EXPECT_EQ(text.dump(1, true), R"("\u0001\t\"\\/\u007f\u00e9\ud83d\ude00\u0080\u00e2")");
  EXPECT_EQ(text.dump(1, false), "\"\\u0001\\t\\\"\\\\/\x7F\xC3\xA9\xF0\x9F\x98\x80\x80\xE2\"");
  // 0xC3 announces two bytes. Were the quote taken as its second one, it would be written without
  // a backslash.
  EXPECT_EQ(Json("\xC3\"").dump(1, false), "\"\xC3\\\"\"") << "a broken character doesn't end the string";
}

TEST(ConverterJson, ReadsLeniently) {
  // Numbers of 17 characters are read as integers and lose their zeros, while those of 18 come
  // back unchanged. A first surrogate without its partner is written as three bytes of its own.
  for (const auto& [text, written] : Cases{
           {" [007,-0, 1.0 ,1e5,+1,1.2.3,--1]\r\n", "[7, 0, 1.0, 1e5, +1, 1.2.3, --1]"},
           {"[00000000000000001,000000000000000001]", "[1, 000000000000000001]"},
           {"[-0000000000000001,-00000000000000001]", "[-1, -00000000000000001]"},
           {R"({"a":1,"b":false,"a":null})", R"({"a": null, "b": false})"},
           {R"("\/\b\u00E9\ud83d\ude00")", "\"/\\b\xC3\xA9\xF0\x9F\x98\x80\""},
           {R"("\ud83d\u0041")", "\"\xED\xA0\xBD\x41\""},
           {std::string(200, '[') + std::string(200, ']'), std::string(200, '[') + std::string(200, ']')},
       }) {
    EXPECT_EQ(Json::parse(text).dump(-1, false), written);
  }
}

TEST(ConverterJson, NamesTheFaultAndItsPlace) {
  // A fault at a missing sign names the byte found there, and one in an escape names the place
  // behind the bad character. The long run of brackets must stop at the depth limit.
  for (const auto& [text, fault] : Cases{
           {" \n", "unexpected end at 2"},
           {"\xEF\xBB\xBF{}", "value expected at 0"},
           {"[1,", "unexpected end at 3"},
           {"[1,]", "value expected at 3"},
           {"[1 2]", "',' or ']' expected at 3"},
           {"-", "value expected at 1"},
           {R"({"a")", "':' expected at 4"},
           {R"({"a":1)", "',' or '}' expected at 6"},
           {R"({"a":1,})", "string expected at 7"},
           {"true 1", "trailing text at 5"},
           {R"("ab)", "unterminated string at 3"},
           {R"("\q")", "bad escape at 3"},
           {R"("\)", "bad escape at 2"},
           {R"("\u12")", "short escape at 3"},
           {R"("\u1x34")", "bad hex at 5"},
           {R"("\ud83d\u-123")", "bad hex at 10"},
           {std::string(100'000, '['), "nested too deeply at 200"},
       }) {
    EXPECT_EQ(failure_of([&source = text] { Json::parse(source); }), "JSON: " + fault);
  }
}

} // namespace
} // namespace cmr
