/*
 * Checks how the game's move, machine and tutor tables are obtained from an outside program and
 * kept in a cache. A shell script stands in for the program: it logs each start and prints rows
 * with predictable numbers, so the tests can tell a fresh reading from a cached one. The parser of
 * the printed rows is tested by itself first, on text with stray and malformed lines.
 */
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/n3ds/packs/tests/inputs.h"
#include "engine/formats/n3ds/support/files.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

namespace fs = std::filesystem;
using cmr::failure_of;
using namespace testing;

TEST(ShownRows, AreReadByHeaderAndField) {
  // Fields before the first header are ignored, and neither the log line, the blank line nor the
  // stray line ends row 12. A repeated field takes the later value at its old place, so pp is -5
  // and still first. A remark in brackets after a value is dropped, while text that isn't valid
  // JSON stays a string. Fields without a value or with a name such as "a.b" are skipped.
  const std::map<int, cmr::Json> rows = parse_shown_rows("  early 1\n"
                                                         "[info|disc] opened (#1)\n"
                                                         "waza_data #12 (Vine (Big) Slap)\r\n"
                                                         "  pp      9\n"
                                                         "  type    2 (Fire)\r\n"
                                                         "\n"
                                                         "a stray line # 3\n"
                                                         "  big     4294967295\n"
                                                         "  pp      -5\n"
                                                         "  list    [1, 2] (both)\n"
                                                         "  open    [1\n"
                                                         "  word    abc def\n"
                                                         "  alone\n"
                                                         "  a.b     1\n"
                                                         "  -        1\n"
                                                         "waza_data #3 (replaced)\n"
                                                         "  pp      1\n"
                                                         "waza_data #3");
  ASSERT_THAT(rows, ElementsAre(Key(3), Key(12)));
  // A repeated header starts its row afresh, so the earlier name and pp are gone. The last line
  // needs no line end.
  EXPECT_EQ(line_of(rows.at(3)), R"({"_name": ""})");
  EXPECT_EQ(line_of(rows.at(12)), R"({"pp": -5, "type": 2, "big": 4294967295, "list": [1, 2], "open": "[1", )"
                                  R"("word": "abc def", "_name": "Vine (Big) Slap"})");
}

// Gives each test its own scratch folder, in which the tool and the work folder are placed but not
// yet made.
class ZorvTables : public Test {
protected:
  // Makes a tool that notes how it was started, runs `first`, and prints the rows that it was asked for.
  void make_tool(const std::string& first = "") {
    // The arguments are the disc, the option, the table and its first and last row. `last` is
    // copied before `first` runs, so that a test can change the range or exit early. Row n has
    // wazaID n + 1 and id n + 101: row 374 gives 375 and 475.
    folder.Write("tool", "#!/bin/sh\n"
                         "echo \"$* $ZORV_SETTINGS_DIR\" >> \"$0.starts\"\n"
                         "echo 'a line of the log'; last=$5\n" +
                             first + R"sh(
for n in $(seq $4 $last); do printf '%s #%d (Név)\n  wazaID %d\n  id %d\n' $3 $n $((n + 1)) $((n + 101)); done
)sh");
    // Without the right to execute, the script couldn't be started.
    fs::permissions(tool, fs::perms::owner_all);
  }

  // The space and the semicolon in the disc's name would shift the script's arguments or end the
  // command if the name weren't passed as one argument.
  ZorvTablesCache load() { return load_zorv_tables(tool, "my; disc.iso", work); }
  std::vector<std::string> starts() { return split_lines(read_text(tool + ".starts")); }

  // Must stay before `tool` and `work`, which are initialized from it in the order of declaration.
  testkit::ScratchFolder folder;
  const std::string tool = folder / "tool", work = folder / "run/work";
};

TEST_F(ZorvTables, AreReadOnceAndThenComeFromTheCache) {
  // What the tool writes to its error output must not disturb the rows.
  make_tool("echo 'no row #999' >&2");
  const ZorvTablesCache read = load();
  // One start for each table, in this order, with the settings kept inside the work folder.
  EXPECT_THAT(starts(), ElementsAre("my; disc.iso --show-range waza_data 0 374 " + work + "/dm_settings",
                                    HasSubstr("tm_moves 0 57"), HasSubstr("wazaoshie_data 0 11")));
  EXPECT_EQ(line_of(read.moves, "374"), R"({"wazaID": 375, "id": 475, "_name": "Név"})");
  EXPECT_EQ(read.tm_moves, plain_zorv_tables().tm_moves);
  EXPECT_EQ(read.tutors, plain_zorv_tables().tutors);
  EXPECT_THAT(read_text(work + "/zorv_moves_cache.json"),
              StartsWith(R"({"zorv": {"0": {"wazaID": 1, "id": 101, "_name": "N\u00e9v"}, "1": )"));

  // With the tool gone, the second load can succeed only from the cache.
  fs::remove(tool);
  const ZorvTablesCache cached = load();
  EXPECT_EQ(line_of(cached.moves), line_of(read.moves));
  EXPECT_EQ(cached.tm_moves, read.tm_moves);
  EXPECT_EQ(cached.tutors, read.tutors);
}

TEST_F(ZorvTables, ADamagedCacheIsMadeAnew) {
  make_tool();
  load();
  // JSON that is cut short, too few rows, empty lists and missing keys must each lead to a new
  // reading.
  const std::pair<const char*, const char*> damages[] = {{"/zorv_moves_cache.json", R"({"zorv": {"0": {"wa)"},
                                                         {"/zorv_moves_cache.json", R"({"zorv": {"0": {}}})"},
                                                         {"/zorv_machines.json", R"({"tm_moves": [], "tutors": []})"},
                                                         {"/zorv_machines.json", "{}"}};
  for (const auto& [file, text] : damages) {
    // Every round begins with a whole cache, because the load of the round before has restored it.
    const std::string whole = read_text(work + file);
    folder.Write(work + file, text);
    EXPECT_THAT(load().tm_moves, SizeIs(58)) << text;
    EXPECT_EQ(read_text(work + file), whole) << text;
  }
}

TEST_F(ZorvTables, AFailedReadingSaysWhyAndLeavesNoCache) {
  // The steps share one folder, so none may leave a cache: the next load would use it and never
  // reach the tool.
  const auto failure = [&] { return failure_of([&] { load(); }); };
  EXPECT_THAT(failure(), StartsWith("zorv_data_mods (it ships beside nuvo_models) was not found"));
  folder.Write("tool", "");
  EXPECT_EQ(failure(), "zorv_data_mods could not be started");
  make_tool("exit 3");
  EXPECT_EQ(failure(), "ZORV's tables could not be read from your ZORV disc (zorv_data_mods, exit 3).");
  // Shortens only the table of moves, to rows 0 to 373, which makes 374 instead of 375.
  make_tool("[ $last = 374 ] && last=373");
  EXPECT_THAT(failure(), EndsWith("have an unexpected size (374 / 58 / 12)."));
  // Shifts the tutors to rows 1 to 12. The count is still 12, so the size check passes and the
  // absence of row 0 shows only when its id is read.
  make_tool("[ $last = 11 ] && last=12 && set -- . . $3 1");
  EXPECT_EQ(failure(), "a table is missing the key id");
  EXPECT_THAT(folder.Files(), Not(Contains(Key(EndsWith(".json")))));
}

} // namespace
} // namespace n3ds
