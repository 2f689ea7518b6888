/*
 * Checks how update information is read, from the JSON text up to the release it names.
 * ParseSignedManifest gets feeds signed with a fixed seed, and small changes to a good text each
 * have to lead to their own refusal. Reader is also tested alone, for the byte at which it stops,
 * and NotesSince for picking notes out of the history.
 */
#include "engine/update/manifest.h"
#include "engine/update/signed_json.h"
#include "testkit/updates.h"

#include <gmock/gmock.h>

namespace engine::update {
namespace {

// Members without the braces around them, so that tests can append more before ParseSigned wraps
// and signs the whole.
constexpr char kGood[] = R"("format": 1, "product": "zorv", "version": "1.2")";
// SUM is no valid hash; the test puts 64 hex digits in its place.
constexpr char kPackage[] = R"("url": "https://a/b", "size": 2147483648, "sha256": "SUM")";

// Changes the first match alone and returns the text as it was if there is none, so a case whose
// pattern doesn't occur would test the good text.
std::string Replaced(std::string text, std::string_view from, std::string_view to) {
  const std::size_t at = text.find(from);
  return at == text.npos ? text : text.replace(at, from.size(), to);
}

class ManifestTest : public testing::Test {
protected:
  // Gives the sentence of the refusal, or nothing.
  std::string Parse(const std::string& text) {
    std::string error;
    const bool read = ParseSignedManifest(text, key_, "zorv", manifest_, error, "linux");
    EXPECT_EQ(read, error.empty());
    // The same manifest_ serves several calls, so a refusal also has to clear the version that an
    // earlier success left.
    EXPECT_EQ(read, !manifest_.version.empty());
    return error;
  }
  // Signs after the change was made, so the refusals concern the content and not the signature.
  std::string ParseSigned(const std::string& members) { return Parse(testkit::SignedFeed(seed_, "{" + members + "}")); }

  const Seed seed_{1, 2, 3};
  // Derived from seed_, which therefore has to be declared first.
  std::string key_ = testkit::PublicKeyOf(seed_);
  Manifest manifest_;
};

TEST_F(ManifestTest, BelievesThePublisherAlone) {
  const std::string feed = testkit::SignedFeed(seed_, testkit::ReleaseManifest("1.2", {}, "https://a/b"));
  // The signature is right here, so the reading gets as far as the product and refuses that.
  EXPECT_THAT(Parse(feed), testing::HasSubstr("for another program (vorling-zorv-pc)"));
  const std::string wrong = "the update information's signature is wrong";
  EXPECT_THAT(Parse(Replaced(feed, "{\"format", "{ \"format")), testing::StartsWith(wrong));
  EXPECT_THAT(Parse(Replaced(feed, "format", "f\\u006frmat")), testing::StartsWith(wrong));
  EXPECT_THAT(Parse(testkit::SignedFeed({}, "{}")), testing::StartsWith(wrong));
  EXPECT_EQ(Parse(feed + "{}"), "the update information can't be read (text after the end of the JSON)");
  EXPECT_EQ(Parse("\xEF\xBB\xBF" + feed).find("the update information starts with a byte order mark"), 0U);
  EXPECT_EQ(Parse(""), "the update information can't be read (unexpected end at byte 0)");
  EXPECT_EQ(Parse("[]"), "the update information has no signed manifest");
  EXPECT_EQ(Parse(R"({"manifest": {}, "signature": "00"})"), "the update information's signature isn't readable");
  // One byte more than 65536.
  EXPECT_EQ(Parse(std::string(65537, ' ')), "the update information is too large");
  key_.pop_back();
  // The same empty text gave a reading error above, so the key is checked before the text is
  // looked at.
  EXPECT_EQ(Parse(""), "this version has no valid key to check updates with");
}

TEST_F(ManifestTest, NamesTheRelease) {
  EXPECT_EQ(ParseSigned(kGood + std::string(R"(, "notes": "a\u00e4\uD83D\uDE00", "more": [1, {"x": null}])")), "");
  EXPECT_EQ(manifest_.notes, "a\xC3\xA4\xF0\x9F\x98\x80");
  EXPECT_FALSE(manifest_.has_package);
  // Each row changes the first match in kGood. The format has to be the plain number 1, so 1.0 and
  // "1" are refused like 2, and a known member of the wrong type counts as missing.
  const struct {
    const char *from, *to, *refusal;
  } kCases[] = {
      {"1,", "2,", "newer format"},
      {"1,", "1.0,", "newer format"},
      {"1,", "\"1\",", "newer format"},
      {"\"zorv\"", "\"\"", "missing something (product, version)"},
      {"\"1.2\"", "1.2", "missing something (product, version)"},
      {"\"1.2\"", "\"1.2\", \"date\": 5", "missing something (product, version)"},
      {"1.2", "1.2/../..", "version isn't readable: 1.2/../.."},
      {"\"format\"", "\"format\": 1, \"format\"", "a name twice"},
  };
  for (const auto& c : kCases) EXPECT_THAT(ParseSigned(Replaced(kGood, c.from, c.to)), testing::HasSubstr(c.refusal));
}

TEST_F(ManifestTest, NamesThePackageOfThisSystem) {
  const std::string package = Replaced(kPackage, "SUM", std::string(64, 'a'));
  const auto parse = [&](const std::string& systems) { return ParseSigned(kGood + (", \"systems\": " + systems)); };
  EXPECT_EQ(parse("{\"linux\": {" + package + "}}"), "");
  EXPECT_TRUE(manifest_.has_package);
  // 2147483648, which is 2 to the power of 31, is the largest size taken; the table below refuses
  // one byte more.
  EXPECT_EQ(manifest_.size, 2147483648U);
  // A release without a package for this system is no error, and has_package has to fall back to
  // false after the success before.
  EXPECT_EQ(parse("{}"), "");
  EXPECT_FALSE(manifest_.has_package);
  EXPECT_THAT(parse("[]"), testing::HasSubstr("list of systems isn't readable"));
  EXPECT_THAT(parse("{\"linux\": 1}"), testing::HasSubstr("entry for linux isn't readable"));
  // Turning "aaa" into "aa" leaves 63 digits. Capitals are refused here too, although HexDecode
  // takes them.
  const struct {
    const char *from, *to, *refusal;
  } kCases[] = {
      {"\"url\"", "\"uri\"", "missing something (url, sha256)"},
      {"aaa", "AAA", "SHA-256"},
      {"aaa", "aa", "SHA-256"},
      {"2147483648", "2147483649", "package size"},
      {"2147483648", "0", "package size"},
      {"2147483648", "10.5", "package size"},
      {"2147483648", "9999999999999999999", "package size"},
      {"https", "ftp", "download address"},
      {"https://a", "file://a", "download address"},
  };
  for (const auto& c : kCases) {
    EXPECT_THAT(parse("{\"linux\": {" + Replaced(package, c.from, c.to) + "}}"), testing::HasSubstr(c.refusal));
  }
}

TEST(SignedJson, EndsAtTheFirstFault) {
  // Bytes are counted from 0, and an empty sentence stands for success. Seventeen open brackets
  // are still taken; the eighteenth, at byte 17, is one too many.
  const std::pair<std::string, const char*> kCases[] = {
      {std::string(17, '[') + std::string(17, ']'), ""},
      {std::string(18, '['), "nested too deeply at byte 17"},
      {"{", "expected a name at byte 1"},
      {"{\"a\" 1}", "expected ':' at byte 5"},
      {"{\"a\": 1", "expected ',' or '}' at byte 7"},
      {"[1,]", "unexpected text at byte 3"},
      {"[1", "expected ',' or ']' at byte 2"},
      {"nul", "unexpected text at byte 0"},
      {"-", "unexpected text at byte 1"},
      {"\"a\t\"", "control character in a string at byte 2"},
      {"\"a\\", "unterminated string at byte 3"},
      {"\"\\x\"", "bad escape at byte 2"},
      {"\"\\uDE00\"", "lone surrogate at byte 7"},
      {"\"\\uD83D\"", "lone surrogate at byte 7"},
      {"\"\\uD83D\\u0041\"", "bad surrogate pair at byte 13"},
      {"\"\\u00g0\"", "bad \\u escape at byte 5"},
      {"\"\\u00", "unexpected end at byte 5"},
  };
  for (const auto& [text, error] : kCases) {
    Json value;
    Reader reader(text);
    EXPECT_EQ(reader.Document(value), *error == '\0') << text;
    EXPECT_EQ(reader.error(), error) << text;
  }
}

TEST(Notes, AreThoseOfAllNewerVersions) {
  // A line "##VERSION" with a number starts a section, and text before the first one is dropped.
  // Without a number the line is ordinary text and stays in the section of 1.1.
  const Manifest manifest{.notes = "N", .history = "lost\n##VERSION 1.2\r\nFixes\r\n\n##VERSION 1.1\n##VERSION\nOld\n"};
  EXPECT_EQ(NotesSince(manifest, "1.1"), "Version 1.2\nFixes");
  EXPECT_EQ(NotesSince(manifest, "1.0"), "Version 1.2\nFixes\n\nVersion 1.1\n##VERSION\nOld");
  // Nothing in the history is newer than 1.2, so the notes of the release itself are given.
  EXPECT_EQ(NotesSince(manifest, "1.2"), "N");
}

} // namespace
} // namespace engine::update
