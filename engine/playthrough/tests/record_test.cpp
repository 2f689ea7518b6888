/*
 * Tests that a record survives the way from text to Setup and back, that bad text is refused with
 * its reason, and that odd members fall back to defaults. The two long texts serve as fixed
 * points: what is written must match them byte for byte. Read and With turn text into a Setup and
 * report a refusal as a test failure. The last test goes through real files in a scratch folder.
 */
#include "engine/playthrough/record.h"

#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace engine::playthrough {
namespace {

using testing::ElementsAre;
using testing::Pair;

// A default Setup writes these members even when they are empty and leaves the others out, so this
// text pins which are optional.
constexpr const char* kEmpty = R"({
  "format": 1,
  "engine": "faithful",
  "mods": [],
  "randomizer": null,
  "challenges": [],
  "started": "",
  "port_version": "",
  "setup_changed": [],
  "save": {"trainer": "", "trainer_id": 0, "secret_id": 0}
}
)";

// Some values sit at the edges: 9007199254740993 is 2^53 + 1, which a double can't hold, and
// 4294967295 is the largest 32-bit count. The first added row has no label, which must not come
// back as an empty one.
constexpr const char* kFull = R"({
  "format": 1,
  "engine": "enhanced",
  "mods": [
    {"id": "a", "name": "A \"1\"", "version": "1.0", "applies": "any_time"},
    {"id": "b", "name": "", "version": "", "applies": "new_playthrough"}
  ],
  "added_rows": [
    {"mod": "b", "table": "waza_data", "name": "x", "id": 400},
    {"mod": "b", "table": "waza_data", "name": "y", "id": 401, "label": "move:b.b/y"}
  ],
  "randomizer": {"name": "R", "version": "2", "seed": "abc"},
  "challenges": ["no_items"],
  "options": ["starter=12:Alpha", "tab\u0009"],
  "rule_set": {"id": "classic"},
  "vorling": {"gens": [3,4]},
  "rule_set_started": "modern",
  "rule_set_changed": ["once"],
  "physical_special_split": "on",
  "more_shadows": "many:42",
  "edition": "tessiv",
  "started": "2025-03-07 18:05",
  "port_version": "0.7",
  "chosen_by": "editor",
  "engine_started": "faithful",
  "engine_changed": ["x", "y"],
  "cheats_used": ["c"],
  "cheats": ["d"],
  "cheat_warned": true,
  "challenge_log": ["e"],
  "challenge_state": ["f"],
  "mod_data": {
    "a": {"version": "1.0", "values": {"big": 9007199254740993, "low": -4}},
    "b": {"version": "", "values": {}}
  },
  "ext_required": ["g"],
  "battles_won": [1, 65535],
  "zibbdex": {"caught": "3", "shiny": "1"},
  "stats": {"battles_won": 4294967295, "battles_lost": 2, "battles_other": 3},
  "speedrun": {"on": true, "without_loads": false, "start": 1, "end": 3, "category": 2, "rta_ms": 5, "load_ms": 6, "final_rta_ms": 7, "final_load_ms": 8, "breaks": [{"at_ms": 1, "length_ms": 2, "epoch": 3}, {"at_ms": 4, "length_ms": 5, "epoch": 6}], "break_pending": true, "break_epoch": 9, "break_at_ms": 10, "invalid": ["i", "j"], "splits": [{"id": "s", "rta_ms": 1, "load_ms": 2}]},
  "setup_changed": ["h"],
  "save": {"trainer": "ALEX", "trainer_id": 22136, "secret_id": 4660}
}
)";

Setup Read(std::string_view text) {
  playthrough::Setup setup;
  std::string error;
  // EXPECT rather than ASSERT, because ASSERT returns without a value and this function must
  // return one.
  EXPECT_TRUE(FromJson(text, setup, error)) << error;
  return setup;
}

// Reads a record with further members.
Setup With(const std::string& members) { return Read("{\"engine\": \"enhanced\", " + members + "}"); }

TEST(Record, IsWrittenByteForByte) {
  EXPECT_EQ(ToJson({}), kEmpty);
  // A member that is read but not written, or written in another place, shows up here.
  EXPECT_EQ(ToJson(Read(kFull)), kFull);
}

TEST(Record, IsRefusedWithTheReason) {
  // The text "2" isn't a number, so that record gets past the format check and fails on the
  // engine's capital letter.
  const std::pair<const char*, const char*> refused[] = {
      {"", "not valid JSON (line 1: the text ends where a value should be)"},
      {"[]", "must be one { ... } block"},
      {R"({"format": 2, "engine": "faithful"})", "written by a newer version of the port"},
      {R"({"format": "2", "engine": "Enhanced"})", "\"engine\" must be \"faithful\" or \"enhanced\""},
      {R"({"engine": "faithful", "rule_set": {}})", "\"rule_set\" needs an \"id\""}};
  for (const auto& [text, reason] : refused) {
    playthrough::Setup setup;
    std::string error;
    EXPECT_FALSE(FromJson(text, setup, error));
    EXPECT_EQ(error, reason);
  }
}

TEST(Record, IsReadAsFarAsItMakesSense) {
  EXPECT_EQ(With(R"("physical_special_split": "yes")").physical_special_split, "");
  EXPECT_EQ(With(R"("engine_changed": ["a"])").engine_started, Engine::faithful);
  EXPECT_EQ(With(R"("engine_changed": ["a", "b"])").engine_started, Engine::enhanced);
  EXPECT_THAT(*With(R"("battles_won": [0, 1, 65535, 65536, "7", 2.9])").battles_won, ElementsAre(1, 65535, 2));
  EXPECT_TRUE(With(R"("battles_won": [])").battles_won);
  EXPECT_FALSE(With(R"("battles_won": 3)").battles_won);
  // 3.5 isn't whole, "3" is text and "b" is no object, so only z is left.
  EXPECT_THAT(With(R"("mod_data": {"a": {"values": {"x": 3.5, "y": "3", "z": -4}}, "b": 1})").mod_data.at(0).values,
              ElementsAre(Pair("z", -4)));

  const playthrough::Setup mods =
      With(R"("mods": [{"id": "a", "applies": "later"}, {"name": "b"}], "added_rows": [{"mod": "a"}])");
  ASSERT_EQ(mods.mods.size(), 1U);
  EXPECT_EQ(mods.mods[0].applies, mods::Applies::NewPlaythrough);
  EXPECT_TRUE(mods.added_rows.empty());

  const auto codes = [](const std::string& speedrun) {
    // The Setup from With is gone after this statement, so the run is kept as a value.
    const Speedrun run = *With("\"speedrun\": " + speedrun).speedrun;
    return std::vector<std::int64_t>{run.start, run.end, run.category, run.rta_ms, run.final.has_value()};
  };
  // Missing codes read as 0, not as the 2 that a new Speedrun has for start and end.
  EXPECT_THAT(codes("{}"), ElementsAre(0, 0, 0, 0, 0));
  // 5 and 9 are too high and become 2, 7 becomes 0, the largest number counts as no time, and a
  // final time of 0 still ends the run.
  EXPECT_THAT(codes(R"({"start": 5, "end": 9, "category": 7, "rta_ms": 4294967295, "final_rta_ms": 0})"),
              ElementsAre(2, 2, 0, 0, 1));
}

TEST(Record, HasAFileOfItsOwn) {
  const testkit::ScratchFolder folder;
  const auto file = FileFor(folder / "new", "pt_1234abcd_00000000");
  EXPECT_EQ(file, folder / "new/pt_1234abcd_00000000.json");
  EXPECT_EQ(FileFor("f", "a b/c."), "f/a_b_c_.json");

  playthrough::Setup setup;
  std::string error;
  EXPECT_FALSE(ReadFile(file, setup, error));
  EXPECT_EQ(error, "can't be read");
  // The folder "new" isn't there yet, so WriteFile has to create it.
  EXPECT_TRUE(WriteFile(file, Read(kFull)));
  EXPECT_TRUE(ReadFile(file, setup, error)) << error;
  EXPECT_EQ(ToJson(setup), kFull);

  std::filesystem::create_directory(file.string() + ".tmp"); // stands in the way of the new file
  // The write fails at its temporary file, and the old record must still be whole afterwards.
  EXPECT_FALSE(WriteFile(file, {}));
  EXPECT_TRUE(ReadFile(file, setup, error));
  EXPECT_EQ(ToJson(setup), kFull);
}

} // namespace
} // namespace engine::playthrough
