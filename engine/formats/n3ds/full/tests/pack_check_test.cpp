/*
 * Tests check_pack() on a small pack that the fixture writes in a sound state. The tests then
 * replace or remove single files and compare the messages, including their order. Each change
 * stays for the rest of its test, so later expectations build on the earlier ones.
 */
#include "engine/formats/n3ds/full/pack_check.h"

#include "base/text.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using namespace testing;

// Gives a line for each number below `count`, with commas between them.
std::string lines(int count, const char* start, const char* end) {
  // For example, a count of 2 with "pkx " and " 0 0" gives "pkx 0 0 0", a comma, and "pkx 1 0 0"
  // on the next line.
  std::vector<std::string> all;
  for (int i = 0; i < count; ++i) all.push_back(start + std::to_string(i) + end);
  return base::Join(all, ",\n");
}

class PackCheck : public Test {
protected:
  PackCheck() {
    write("data/01_moves.json", R"({"add": {"moves": {"a": {}, "b": {}}}})");
    write("moves_report.json", R"([{"row": 488}, {"row": 489}])");
    // Covers what must pass: a row below the added ones, the last added row, and a name in place
    // of a number.
    write_species(314, "1, 489, \"Move0900\"");
    // Empty files are enough, since only their presence is checked.
    for (const std::string code : {"fr", "ge", "it", "sp", "jp"}) write("data_" + code + "/02_species.json", "");
    write("tables.txt", lines(314, "pkx ", " 0 0"));
  }

  void write(const std::string& member, const std::string& text) { pack_.Write(member, text); }
  void write_species(int count, const std::string& moves) {
    // Begins with the quote that closes the species' name, so the rows read "mon0", "mon1" and so
    // on.
    const std::string row = R"(": {"waza.dataId": [)" + moves + "]}";
    write("data/02_species.json", R"({"add": {"vorling": {)" + lines(count, "\"mon", row.c_str()) + "}}}");
  }
  void write_faces(int drawn, int others) {
    write("faces.json", "{" + lines(drawn, "\"a", R"(": "rendered")") + "," + lines(others, "\"b", R"(": "no")") + "}");
  }
  std::vector<std::string> check(int species = 314) { return check_pack(pack_.path(), species, "", true); }

  testkit::ScratchFolder pack_;
};

TEST_F(PackCheck, TellsEveryKindOfProblemInOrder) {
  EXPECT_THAT(check(), IsEmpty());
  // Row 490 stands where 489 is due. The third row has no partner in the move file, so only the
  // count tells of it.
  write("moves_report.json", R"([{"row": 488}, {"row": 490}, {"row": 0}])");
  write_species(313, "490, 491");
  std::filesystem::remove_all(pack_ / "data_jp");
  std::filesystem::remove_all(pack_ / "data_it");
  // Neither of the first two lines begins with "pkx " and a space, so 313 rows are left.
  write("tables.txt", "pkxcount 419\n pkx 1\n" + lines(313, "pkx ", " 0 0"));
  EXPECT_THAT(check(), ElementsAre("(move rows check failed: the move file adds 2 moves, the report has 3)",
                                   "(move rows check failed: move 1)",
                                   "(move rows check failed: mon0 uses move row 490 past the file)",
                                   "(313 species rows instead of 314)", "(no data_it)", "(no data_jp)",
                                   "(models check failed: 313 pkx rows)"));
  // With 313 expected, the species count is right and the model rows aren't checked, which takes
  // two of the seven problems away.
  EXPECT_THAT(check(313), SizeIs(5));

  // The report is read before the other checks add anything, so its loss hides the problems that
  // are still in the pack.
  std::filesystem::remove(pack_ / "moves_report.json");
  EXPECT_THAT(check(), ElementsAre(StartsWith("(check failed: cannot read ")));
}

TEST_F(PackCheck, AllowsAFewUndrawnFaces) {
  // For 314 species 6 undrawn faces pass and 7 don't; for 100 the limit is 3. In the third case
  // only 2 are undrawn, but the list has 313 faces and so fails by its count.
  for (const auto& [species, drawn, others, passes] : {std::tuple(314, 308, 6, true),
                                                       {314, 307, 7, false},
                                                       {314, 312, 1, false},
                                                       {100, 97, 3, true},
                                                       {100, 96, 4, false}}) {
    write_species(species, "");
    write_faces(drawn, others);
    const std::string problem = base::Fmt("(faces: %d of %d drawn)", drawn, species);
    EXPECT_EQ(base::Join(check(species), ""), passes ? "" : problem);
  }
  // The files still hold the failing last case, so these two pass only because the faces aren't
  // looked at. "surfaces" is enough to skip them, as it contains "faces".
  EXPECT_THAT(check_pack(pack_.path(), 100, "", false), IsEmpty());
  EXPECT_THAT(check_pack(pack_.path(), 100, "surfaces", true), IsEmpty());
}

} // namespace
} // namespace n3ds
