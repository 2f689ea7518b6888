/*
 * Checks the helpers that the pack builders share for files, JSON values and category names. The
 * file tests work in a scratch folder and compare exact bytes, so line ends and encoding can't
 * change unnoticed.
 */
#include "engine/formats/n3ds/packs/files.h"

#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/n3ds/packs/languages.h"
#include "engine/formats/n3ds/support/files.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using cmr::failure_of;
using cmr::Json;
using namespace testing;

TEST(PackFiles, TheCrLfFormChangesLineEndsAndEncodingAsAsked) {
  const testkit::ScratchFolder folder;
  const std::string text = "é€\nb\r\n";
  const PackFiles plain{.root = folder.path()}, crlf{.root = folder.path(), .crlf = true};
  // Without crlf the text is written as it is, although Latin-1 is asked for here. The missing
  // folders a and a/b are made on the way.
  plain.write("a/b/plain", text, false, true);
  crlf.write("crlf", text);
  // In Latin-1 é becomes the byte E9, and €, which it lacks, a question mark. Each LF gains a CR
  // even after an existing one, hence the doubled CR.
  crlf.write("latin1", text, false, true);
  crlf.write("latin1_lf", text, true, true);
  EXPECT_THAT(folder.Files(),
              UnorderedElementsAre(Pair("a/b/plain", text), Pair("crlf", "é€\r\nb\r\r\n"),
                                   Pair("latin1", "\xE9?\r\nb\r\r\n"), Pair("latin1_lf", "\xE9?\nb\r\n")));
  // The first write made "a" a folder, so it can't be written as a file.
  EXPECT_THAT(failure_of([&] { plain.write("a", text); }), StartsWith("cannot write " + (folder / "a").string()));
}

TEST(PackFiles, ReadsWholeFilesOrSaysWhatIsMissing) {
  const testkit::ScratchFolder folder;
  EXPECT_EQ(read_lines_lf(folder.Write("ends", "a\r\nb\rc\n\r\r\n\r")), "a\nb\nc\n\n\n\n");
  // Splits at LF alone: the CR stays, an empty line counts, and the final LF starts no further
  // line.
  EXPECT_THAT(split_lines("a\r\n\nb\n"), ElementsAre("a\r", "", "b"));
  EXPECT_THAT(failure_of([&] { read_text(folder.path()); }),
              StartsWith("cannot read " + folder.path().string() + " ("));
  EXPECT_EQ(failure_of([] { jget(Json::parse(R"(["key"])"), "key"); }), "a table is missing the key key");

  const Json untrue = Json::parse(R"([null, false, 0, 0.0, "", [], {}])");
  // A container is true as soon as it holds something, even a 0, and 1e-3 isn't cut to an integer
  // first.
  const Json true_ones = Json::parse(R"([true, -1, 1e-3, " ", [0], {"a": 0}])");
  for (const Json& value : untrue.items) EXPECT_FALSE(jtruthy(&value)) << value.dump(-1, true);
  for (const Json& value : true_ones.items) EXPECT_TRUE(jtruthy(&value)) << value.dump(-1, true);
}

TEST(PackLanguages, ACategoryLosesOneFamilyWordAtItsEnd) {
  // Covers a plural, a missing space, trailing no-break and ideographic spaces, a family word at
  // the start, which stays, and two of them, of which one goes.
  const std::pair<const char*, const char*> cases[] = {{"Seed Vörling", "SEED"},
                                                       {"Seed Vörlings \u00A0", "SEED"},
                                                       {"SeedVorling", "SEED"},
                                                       {"たねヴォリン\u3000", "たね"},
                                                       {"Vorling Seed", "VORLING SEED"},
                                                       {"Vorling Vörling", "VORLING"},
                                                       {" ", ""}};
  for (const auto& [line, category] : cases) EXPECT_EQ(shown_category(line), category) << line;
}

} // namespace
} // namespace n3ds
