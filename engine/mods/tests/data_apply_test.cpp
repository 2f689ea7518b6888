/*
 * Runs ApplyDataMods on a small made-up disc and checks the bytes, changes, added rows and
 * messages that come out. A test collects JSON files with Add, in the order in which the mods
 * count, and then calls Apply, which hands them over together with a reader for the entries in
 * memory. The files stay for the next Apply, while the results and messages are those of the
 * latest run. The table lies on the disc twice, and Byte looks at the second copy.
 */
#include "engine/mods/data.h"

#include <gmock/gmock.h>

namespace engine::mods {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The disc has three species of 8 bytes, with 4 bytes that don't matter in front of each, and the numbers 0 to 3 of
// their items.
class DataFiles : public testing::Test {
protected:
  DataFiles() {
    DataTable species;
    species.name = "species_data";
    species.other_names = {"species"};
    species.places = {{"a.fsys", "tables", 4}, {"b.fsys", "copy", 0}};
    species.row_size = 8;
    species.row_count = 3;
    // `nature` is bits 2 to 4 of byte 1, counted from the lowest, and `moves` is bytes 4, 5 and 6.
    // `title` covers bytes 4 to 7 and so shares them with `moves` and `fixed`.
    species.fields = {{.name = "level", .width = 1, .offset = 0},
                      {.name = "nature", .width = 1, .offset = 1, .bit_offset = 2, .bit_count = 3},
                      {.name = "next", .width = 2, .offset = 2, .names = "species"},
                      {.name = "moves", .width = 1, .offset = 4, .count = 3},
                      {.name = "fixed", .width = 1, .offset = 7, .editable = false},
                      {.name = "title", .width = 4, .offset = 4, .text = true}};
    species.names = species.kind = "species";
    species.grows = true;
    species.settings = {"face"};
    catalog_.tables = {species};
    catalog_.texts.languages = {"fr", "ge"};
    // Two rows are called Twin, so that name alone can't tell which one is meant.
    catalog_.lists = {{.name = "species", .entries = {{"Moss", 0}, {"Twin", 1}, {"Twin", 2}}}};
    // Every byte starts as 0xFF, so a test can see which bits a change left alone.
    entries_[{"a.fsys", "tables"}] = base::Bytes(4 + 24, 0xFF);
    entries_[{"b.fsys", "copy"}] = base::Bytes(24, 0xFF);
  }

  void Add(const char* text, const char* mod = "ann") {
    DataModFile file;
    file.mod = file.mod_name = mod;
    file.name = "data/a.json";
    file.text = text;
    file.label_namespace = std::string(mod) + ".pack";
    files_.push_back(file);
  }

  void Apply(const std::function<bool()>& stop = {}) {
    // An entry that the disc doesn't have makes the reader return false and leaves `out` as it
    // was.
    const EntryReader read = [&](const std::string& archive, const std::string& entry, base::Bytes& out) {
      const auto found = entries_.find({archive, entry});
      if (found != entries_.end()) out = found->second;
      return found != entries_.end();
    };
    std::vector<Message> messages;
    result_ = ApplyDataMods(catalog_, files_, read, messages, stop);
    messages_.clear();
    for (const Message& message : messages) messages_.push_back(message.text);
  }

  // Rows start at 0 in this copy, so the offset is 8 times the row plus the byte in the row. `at`
  // throws when the result has no such entry, which fails the test.
  std::uint8_t Byte(std::size_t offset) const { return result_.entries.at({"b.fsys", "copy"}).at(offset); }

  DataCatalog catalog_;
  std::map<std::pair<std::string, std::string>, base::Bytes> entries_;
  std::vector<DataModFile> files_;
  DataApplyResult result_;
  std::vector<std::string> messages_;
};

TEST_F(DataFiles, LeaveNothingWhenTheWorkIsStopped) {
  // Each of the two files adds two rows, which makes the 4 of a run that isn't stopped. A stopped
  // run must give none, not the rows it had got to.
  for (int i = 0; i < 2; ++i)
    Add(R"({"add": {"species": {"Fern": {"copy": "Moss"}, "Ivy": {}}}, "species": {"#1": {}}})");
  for (int answers = 0, asked = 0; answers == 0 || asked > answers; ++answers) {
    asked = 0;
    // Only one of the questions gets a yes: the one with the number `answers`, counted from 0.
    Apply([&] { return asked++ == answers; });
    EXPECT_EQ(result_.added_rows.size(), asked > answers ? 0 : 4) << answers;
  }
}

TEST_F(DataFiles, SetNumbersInEveryCopyOfATable) {
  // Keys that begin with an underscore are passed over, and names match in any case. A null in a
  // list leaves that value alone, and true is stored as 1.
  Add(R"({"_note": 1, "SPECIES": {"moss": {"level": 5, "nature": 2, "next": "#2", "moves": [7, null], "_a": {}},
                                  "#2": {"moves[2]": true}}})");
  Apply();
  EXPECT_THAT(messages_, IsEmpty());
  // Setting `nature` to 2 clears bits 2 to 4 of 0xFF, which gives 0xE3, and puts in 2 << 2 = 8,
  // which gives 0xEB. `next` holds the row number 2, high byte first.
  const base::Bytes row = {5, 0xEB, 0, 2, 7, 0xFF, 0xFF, 0xFF};
  EXPECT_THAT(base::BigEndian(result_.entries.at({"a.fsys", "tables"})).Slice(4, 8), testing::ElementsAreArray(row));
  EXPECT_THAT(base::BigEndian(result_.entries.at({"b.fsys", "copy"})).Slice(0, 8), testing::ElementsAreArray(row));
  EXPECT_EQ(Byte(16 + 6), 1);
  // The changes are `level`, `nature`, `next` and one move of Moss, and one move of #2. The null
  // makes none, and a value written to both copies counts once.
  ASSERT_EQ(result_.changes.size(), 5U);
  const DataChange& nature = result_.changes[1];
  // The three bits were all set, so the old value is 7 and not the whole byte.
  EXPECT_EQ(nature.old_value, 7U);
  EXPECT_EQ(nature.new_value, 2U);
  EXPECT_EQ(nature.row_name + " " + nature.field + " " + nature.where, "Moss nature data/a.json line 1");
}

TEST_F(DataFiles, TheLastModWinsWithAWarning) {
  Add(R"({"species": {"#0": {"level": 5, "next": 1}}})");
  Add(R"({"species": {"#0": {"level": 6, "next": 1}}})", "bob");
  Apply();
  EXPECT_EQ(Byte(0), 6);
  ASSERT_EQ(result_.changes.size(), 2U);
  EXPECT_EQ(result_.changes[0].mod, "bob");
  // Both mods set `next` to 1, so there is nothing to warn about there; only `level` differs.
  EXPECT_THAT(messages_, ElementsAre(HasSubstr(R"("ann" and "bob" both change species_data #0 level (1 place(s))")));

  // A clash with a file that is marked as generated gives no warning.
  files_[1].generated = true;
  Apply();
  EXPECT_THAT(messages_, IsEmpty());
}

TEST_F(DataFiles, SayWhatTheyCantDoAndDoTheRest) {
  const std::pair<const char*, const char*> cases[] = {
      {R"({"species": {"#3": {"level": 1}}})", R"(there is no "#3")"},
      {R"({"species": {"Twin": {"level": 1}}})", R"(several called "Twin": write a number, like "#1")"},
      {R"({"species": {"move:base/moss": {"level": 1}}})", "names something else"},
      {R"({"species": {"#0": {"Level": 1}}})", R"(no field "Level")"},
      {R"({"species": {"#0": {"level": 256}}})", "from 0 to 255"},
      {R"({"species": {"#0": {"nature": 8}}})", "from 0 to 7"},
      {R"({"species": {"#0": {"level": 1.5}}})", "whole number"},
      {R"({"species": {"#0": {"level": null}}})", "whole number"},
      {R"({"species": {"#0": {"moves": 1}}})", "takes a list of 3 values"},
      {R"({"species": {"#0": {"moves": [1, 2, 3, 4]}}})", "only 3 value(s)"},
      {R"({"species": {"#0": {"moves[3]": 1}}})", "only 3 value(s)"},
      {R"({"species": {"#0": {"next": "Mosss"}}})", R"(there is no "Mosss")"},
      {R"({"species": {"#0": {"fixed": 1}}})", "can't be changed"},
      {R"({"species": 5})", "must be a { ... } block"},
      {R"({"moves": {}})", R"(no table "moves")"},
      {R"({"text": {"hello": "a"}})", "named by number"},
      {R"({"add": {"species": {"New": {}}}})", R"(needs "copy")"},
      {R"({"add": {"species": {"New": {"copy": 0, "face": true}}}})", "takes a text"},
      {R"({"add": {"species": {"New": {"copy": 0, "text": {"name": "x"}}}}})", R"(have no text "name")"},
      {R"({"add": {"species": {"New": {"copy": 0, "text": {"name.fr": "x"}}}}})", R"(needs the text "name" beside it)"},
      {R"({"add": {"species": {"New": {"copy": 0, "text": {"title": "x", "title.de": "x"}}}}})",
       R"("title.de" is not used: the game's languages are fr, ge)"},
  };
  for (const auto& [text, complaint] : cases) {
    files_.clear();
    Add(text);
    // This second file has no fault. Its 9 must arrive in row 1, at byte 8, whatever is wrong with
    // the file before it.
    Add(R"({"species": {"#1": {"level": 9}}})");
    Apply();
    EXPECT_THAT(messages_, ElementsAre(HasSubstr(complaint))) << text;
    EXPECT_THAT(messages_, ElementsAre(HasSubstr(R"(The mod "ann", data/a.json line 1: )"))) << text;
    EXPECT_EQ(Byte(8), 9) << text;
  }
  // These are refused as a whole: JSON that breaks off, a list at the top, and format 2, whose
  // change would be fine otherwise.
  for (const char* text : {"{", "[]", R"({"format": 2, "species": {"#0": {"level": 1}}})"}) {
    files_.clear();
    Add(text);
    Apply();
    EXPECT_EQ(messages_.size(), 1U) << text;
    EXPECT_THAT(result_.entries, IsEmpty()) << text;
  }
}

TEST_F(DataFiles, TableThatLiesOutsideItsEntryIsLeftAlone) {
  // The entry is now 27 bytes long and the table needs 4 + 24 = 28. Row 0 would still fit, and the
  // copy in b.fsys is whole, yet neither may change.
  entries_[{"a.fsys", "tables"}].pop_back();
  Add(R"({"species": {"#0": {"level": 1}}, "add": {"species": {"New": {"copy": 0}}}})");
  Apply();
  EXPECT_EQ(messages_.size(), 2U);
  EXPECT_THAT(result_.entries, IsEmpty());
  EXPECT_THAT(result_.added_rows, IsEmpty());
}

TEST_F(DataFiles, AddRowsThatAnyFileCanName) {
  // Here ann's file names Moss King, which only bob's file adds, so the names of all new rows have
  // to be known before values are looked up.
  Add(R"({"species": {"Moss": {"next": "Moss King"}, "Queen": {"level": 40}, "Moss King": {"level": 7, "moves[0]": 9}},
          "add": {"species": {"Moss": {"copy": "Moss", "level": 3, "face": "moss.png"},
                              "Broken": {"copy": "Nobody", "level": 77},
                              "Queen": {"copy": "Moss", "label": "the-queen", "next": "species:base/moss"}}}})");
  Add(R"({"add": {"species": {"Moss King": {"copy": "species:ann.pack/the-queen", "moves[0]": 1}}}})", "bob");
  Apply();
  EXPECT_THAT(messages_, ElementsAre(HasSubstr(R"(there is no "Nobody")")));
  // The four rows are taken by index below, so the test must end here if there are fewer.
  ASSERT_EQ(result_.added_rows.size(), 4U);
  const auto& [moss, broken, queen, king] =
      std::tie(result_.added_rows[0], result_.added_rows[1], result_.added_rows[2], result_.added_rows[3]);

  // The new "Moss" starts from the game's own Moss. Everywhere else the mod means its own.
  EXPECT_EQ(moss.settings.at("face"), "moss.png");
  // The game has rows 0 to 2 and the new ones follow in the order of the files: Moss 3, Broken 4,
  // Queen 5, Moss King 6. So `next` is 6.
  EXPECT_THAT(moss.bytes, ElementsAre(3, 0xFF, 0, 6, 0xFF, 0xFF, 0xFF, 0xFF));
  EXPECT_EQ(broken.row, 4U); // the rows behind the broken one keep their places
  EXPECT_EQ(broken.bytes, base::Bytes(8, 0xFF));
  // The label species:base/moss means the game's row 0, even in a file that adds a Moss of its
  // own.
  EXPECT_THAT(queen.bytes, ElementsAre(40, 0xFF, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF));
  EXPECT_EQ(queen.label, "species:ann.pack/the-queen");
  // Moss King copies Queen, which copies Moss: copy_of names the game's row at the end of that
  // chain.
  EXPECT_EQ(king.copy_of, 0U);
  EXPECT_EQ(king.bytes[0], 7); // this was set before the row had its content
  EXPECT_EQ(king.bytes[4], 1); // this was set too, but the row's own value counts
  EXPECT_THAT(AddedRowsJson(result_.added_rows), HasSubstr(R"("name": "Moss King", "id": 6, "row": 6, "copy_of": 0)"));
}

} // namespace
} // namespace engine::mods
