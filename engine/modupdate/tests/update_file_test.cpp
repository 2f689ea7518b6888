/*
 * Writes update files, signed and unsigned, and reads them back with ParseUpdateFile. A wrong
 * signature doesn't make parsing fail: the file is read and signature_ok tells the result, while
 * unusable content is refused with a text. The tests start from one example and change small
 * pieces of its text, so a case differs from a good file in one point.
 */
#include "engine/modupdate/update_file.h"

#include <gmock/gmock.h>

namespace engine::modcheck {
namespace {

constexpr update::Seed kSecret = {1, 2, 3};

// The notes hold a tab, quotes, a control character and a letter outside ASCII, so that writing
// and reading have to agree on how these are escaped.
UpdateFile Example() {
  UpdateFile file{.id = "demo.good", .version = "1.1", .url = "https://mods.example/a.zip"};
  file.sha256 = std::string(64, 'a');
  file.notes = "New:\ta \"rule\"\x01 é";
  file.size = 1234;
  file.games = {"GQVE01", "zorv"};
  file.permissions = {"scripts"};
  return file;
}

std::string Signed(const std::vector<KeyChange>& changes = {}) {
  std::string key;
  return SignedUpdateText(Example(), kSecret, key, changes);
}

// Changes the first place where the text occurs. It has to occur: otherwise find gives npos and
// replace throws.
std::string Replaced(std::string text, std::string_view what, std::string_view with) {
  return text.replace(text.find(what), what.size(), with);
}

TEST(UpdateFile, IsReadAsItWasWritten) {
  std::string error;
  UpdateFile file;
  for (const std::string& text : {UpdateJson(Example()), Signed()}) {
    ASSERT_TRUE(ParseUpdateFile(text, file, error)) << error;
    // Comparing the manifests as text covers the fields they hold in one go.
    EXPECT_EQ(UpdateManifestText(file), UpdateManifestText(Example()));
    EXPECT_EQ(file.signed_, text != UpdateJson(Example()));
    EXPECT_EQ(file.signature_ok, file.signed_);
  }
  // The layout is fixed down to the blanks, because the signature is made over this very text. A
  // change here would make written files and their signatures disagree.
  EXPECT_EQ(UpdateManifestText({}), "{\n  \"format\": 1,\n  \"id\": \"\",\n  \"version\": \"\",\n  \"url\": \"\",\n"
                                    "  \"sha256\": \"\",\n  \"size\": 0,\n  \"notes\": \"\",\n  \"games\": [],\n"
                                    "  \"permissions\": []\n}");
}

TEST(UpdateFile, CarriesKeyChanges) {
  const KeyChange change{"old", "new", "signature"};
  UpdateFile file;
  std::string error;
  // Of the 20 statements 16 are kept, and the rest are dropped without an error. Their made-up
  // signatures aren't looked at in parsing, so signature_ok stays true.
  ASSERT_TRUE(ParseUpdateFile(Signed(std::vector(20, change)), file, error)) << error;
  EXPECT_TRUE(file.signature_ok);
  EXPECT_EQ(file.key_changes.size(), 16U);
  EXPECT_EQ(file.key_changes[0].signature, "signature");
}

TEST(UpdateFile, TheSignatureCoversTheManifestAsItStands) {
  const std::string text = Signed();
  const std::string manifest = UpdateManifestText(Example());
  // A second manifest with version 6.6, put behind the signed one. If the signature were checked
  // against one and the fields read from the other, the file would pass for something that nobody
  // signed.
  const std::string other = Replaced(manifest, "1.1", "6.6");
  // Blanks around the manifest are outside the signed text, while a single one within it spoils
  // the signature. A second manifest does so too, even when its name is written with an escape. An
  // empty signature still counts as signed, a number in its place does not.
  struct {
    const char* what;
    std::string text;
    bool is_signed;
    bool is_good;
  } const cases[] = {
      {"blanks around it", Replaced(text, "\"manifest\": ", "\n \"manifest\"\t:\n "), true, true},
      {"a blank in it", Replaced(text, "\"1.1\"", " \"1.1\""), true, false},
      {"another one after it", Replaced(text, manifest, manifest + ", \"manifest\": " + other), true, false},
      {"another one with an escape in its name", Replaced(text, manifest, manifest + ", \"m\\u0061nifest\": " + other),
       true, false},
      {"a byte-order mark", "\xEF\xBB\xBF" + text, true, false},
      {"a short signature", Replaced(text, "\"signature\": \"", "\"signature\": \"\", \"was\": \""), true, false},
      {"a number for a signature", Replaced(text, "\"signature\": \"", "\"signature\": 1, \"was\": \""), false, false},
  };
  for (const auto& test : cases) {
    UpdateFile file;
    std::string error;
    // Parsing has to succeed in all of these cases, so a caller must look at the two flags and not
    // just at the result.
    ASSERT_TRUE(ParseUpdateFile(test.text, file, error)) << test.what << ": " << error;
    EXPECT_EQ(file.signed_, test.is_signed) << test.what;
    EXPECT_EQ(file.signature_ok, test.is_good) << test.what;
  }
}

TEST(UpdateFile, RefusesWhatItCantUse) {
  const std::string text = UpdateJson(Example());
  // The blanks bring the first text to exactly 65537 characters, and are themselves valid JSON, so
  // the size alone is at fault. Names of fields are compared with their case, which is why "URL"
  // counts as a missing url.
  struct {
    std::string text;
    const char* error;
  } const cases[] = {
      {text + std::string(65537 - text.size(), ' '), "the update file is too large"},
      {text + "x", "the update file is not valid JSON"},
      {"[]", "the update file is not valid JSON"},
      {"{\"manifest\": []}", "the update file is not one { ... } block"},
      {Replaced(text, "\"url\"", "\"URL\""), "the update file is missing id, version, url or sha256"},
      {Replaced(text, "1234", "-1"), "the update file has no usable \"size\""},
      {Replaced(text, "1234", "4000000000001"), "the update file has no usable \"size\""},
      {Replaced(text, "[\"scripts\"]", "5"), "\"permissions\" must be a list"},
      {Replaced(text, "\"zorv\"", "5"), "\"games\" must hold only texts"},
      {Replaced(text, "aaaa", "AAAA"), "\"sha256\" must be 64 lower case hex digits"},
      {Replaced(text, "demo.good", ".."), "\"id\" is not a valid mod id"},
  };
  for (const auto& test : cases) {
    // A new object for each case, so nothing read from the last one can fill a gap in this one.
    UpdateFile file;
    std::string error;
    EXPECT_FALSE(ParseUpdateFile(test.text, file, error)) << test.error;
    EXPECT_EQ(error, test.error);
  }
}

} // namespace
} // namespace engine::modcheck
