/*
 * Applies two made-up data mods to the disc's entries in memory and compares the results number by
 * number. The first mod sets numbers to the values they already have and must change nothing; the
 * second changes a few numbers, and just those may differ, both in the archive entries and in the
 * tables converted from the common module. Each check reports through the tool's verdict, which
 * remembers a failure, so later checks still run and the exit code covers them all.
 */
#include "games/zorv/tools/self_test.h"

#include "base/text.h"
#include "games/zorv/tools/pc_tables.h"
#include "games/zorv/tools/value_checks.h"

#include <cstdio>
#include <set>
#include <tuple>

namespace zorv::tools {
namespace {

using base::Fmt;
using engine::mods::DataCatalog;
using engine::mods::DataChange;
using engine::mods::DataField;
using engine::mods::DataPlace;
using engine::mods::DataTable;

constexpr std::size_t kMostFailures = 10; // no more are shown

// The first place stands for the whole table when its current values are read. Null means that the
// table has no place or that its entry wasn't found; both callers then skip the table.
const base::Bytes* FirstPlace(Tool& tool, const DataTable& table) {
  if (table.places.empty()) return nullptr;
  return tool.entries.Find(table.places[0].archive, table.places[0].entry);
}

struct Applied {
  engine::mods::DataApplyResult result;
  bool quiet = true; // without a message
};

// Turns the values into the text of a single mod file and sends it through ApplyDataMods, so the
// checks cover the parsing of that text as well as the writing. Messages are printed at once, and
// one is enough to clear `quiet`.
Applied Apply(Tool& tool, const DataCatalog& catalog, const ValueTable& values, const char* id, const char* name) {
  engine::mods::DataModFile file;
  file.mod = id;
  file.mod_name = name;
  file.name = Fmt("data/%s.json", id);
  file.text = JsonOf(values);
  std::vector<engine::mods::Message> messages;
  Applied applied = {engine::mods::ApplyDataMods(catalog, {file}, tool.entries.Reader(), messages)};
  for (const engine::mods::Message& message : messages) std::printf("     %s\n", message.text.c_str());
  applied.quiet = messages.empty();
  return applied;
}

// Compares contents instead of counting the map's members, because an entry can be in the result
// and still have its old bytes. An entry that the disc doesn't have counts as changed.
std::size_t CountChangedEntries(Tool& tool, const ChangedEntries& entries) {
  std::size_t count = 0;
  for (const auto& [name, content] : entries) {
    const base::Bytes* original = tool.entries.Find(name.first, name.second);
    if (original == nullptr || *original != content) ++count;
  }
  return count;
}

// A mod that sets every number to the value that it has.
void TestSameValues(Tool& tool, const DataCatalog& catalog) {
  ValueTable values;
  // A number is known by where it lies, not by its field's name: two fields at the same offset and
  // bit offset give one member here. The bit offset keeps apart the bit fields that share an
  // offset.
  std::set<std::tuple<std::string, std::uint32_t, std::uint32_t, std::uint8_t>> numbers;
  for (const DataTable& table : catalog.tables) {
    const base::Bytes* content = FirstPlace(tool, table);
    // Without content the loop doesn't run, and the table adds nothing to the values or to the
    // expected count.
    for (std::uint32_t row = 0; content != nullptr && row < table.row_count; ++row) {
      const base::ByteView bytes = RowIn(*content, table.places[0], table, row);
      for (const DataField& field : table.fields) {
        if (!field.editable) continue;
        for (std::uint32_t i = 0; i < field.count; ++i) {
          // All elements go into one list under the plain field name, so a field with a count of 3
          // is set by a list of three values.
          values[table.name][row][field.name].push_back(engine::mods::ReadDataField(bytes, field, i));
          numbers.emplace(table.name, row, field.ElementOffset(i), field.bit_offset);
        }
      }
    }
  }

  const Applied applied = Apply(tool, catalog, values, "same", "Same values");
  const std::size_t listed = applied.result.changes.size();
  if (listed != numbers.size()) std::printf("     %zu changes listed, %zu numbers set\n", listed, numbers.size());
  // An unchanged result alone would also come from a mod that was ignored, so the verdict also
  // wants as many listed changes as there are numbers set.
  const bool unchanged = CountChangedEntries(tool, applied.result.entries) == 0;
  tool.Verdict(applied.quiet && unchanged && listed == numbers.size(),
               Fmt("every editable number of every table (%zu in %zu tables) set to its own value: no message, no "
                   "entry changed",
                   numbers.size(), catalog.tables.size()));
}

// Changes one number in the last row of every table, but several in "story_vorling", whose fields share bytes.
ValueTable OneNumberPerTable(Tool& tool, const DataCatalog& catalog) {
  ValueTable values;
  for (const DataTable& table : catalog.tables) {
    const base::Bytes* content = FirstPlace(tool, table);
    if (content == nullptr || table.row_count == 0) continue;
    const bool has_shared_bytes = table.name == "story_vorling";
    const base::ByteView row = RowIn(*content, table.places[0], table, table.row_count - 1);
    for (const DataField& field : table.fields) {
      // A bit field is left out unless the table is the one chosen for shared bytes, where
      // neighbours in the same bytes are changed together on purpose.
      if (!field.editable || (field.bit_count != 0 && !has_shared_bytes)) continue;
      // A field with several elements needs the index in its key, as in "name[0]", to set the
      // first one alone.
      const std::string key = field.count > 1 ? field.name + "[0]" : field.name;
      // Flipping the lowest bit gives a value that surely differs and still fits the field, even
      // one of a single bit: 4 becomes 5, 5 becomes 4, and 1 becomes 0.
      values[table.name][table.row_count - 1][key] = {engine::mods::ReadDataField(row, field, 0) ^ 1U};
      // Other tables stop after their first suitable field. "story_vorling" goes on up to and
      // including "seikakuID".
      if (!has_shared_bytes || field.name == "seikakuID") break;
    }
  }
  return values;
}

// Compares old and new rows field by field against the listed changes, which it sorts by table and
// row once so that each row finds its own quickly. The two counters run on over all calls to
// Compare.
class RowComparison {
public:
  // The map keeps pointers into the given vector, so the vector must outlive this object and must
  // not grow or shrink meanwhile.
  explicit RowComparison(const std::vector<DataChange>& changes) {
    for (const DataChange& change : changes) changes_[{change.table, change.row}].push_back(&change);
  }

  void Compare(const DataTable& table, std::uint32_t row, base::ByteView old_bytes, base::ByteView new_bytes) {
    const auto changes = changes_.find({table.name, row});
    for (const DataField& field : table.fields) {
      for (std::uint32_t i = 0; i < field.count; ++i) {
        const std::uint32_t old_value = engine::mods::ReadDataField(old_bytes, field, i);
        const std::uint32_t value = engine::mods::ReadDataField(new_bytes, field, i);
        ++compared;
        // In a row without changes each number must be equal to its old value. Otherwise
        // IsExpected decides with the changes of that row.
        if (changes == changes_.end() ? value == old_value
                                      : IsExpected(field, field.ElementOffset(i), old_value, value, changes->second)) {
          continue;
        }
        // Failures are still counted after the tenth, but no longer printed.
        if (++failures > kMostFailures) continue;
        std::printf("     %s #%u %s[%u]: %u -> %u\n", table.name.c_str(), row, field.name.c_str(), i, old_value, value);
      }
    }
  }

  std::size_t compared = 0;
  std::size_t failures = 0;

private:
  // Tells whether the value is right. A number that a change only overlaps counts as right.
  static bool IsExpected(const DataField& field, std::uint32_t offset, std::uint32_t old_value, std::uint32_t value,
                         const std::vector<const DataChange*>& changes) {
    const DataChange* exact = nullptr;
    bool overlaps = false;
    for (const DataChange* change : changes) {
      // Two ranges overlap when each starts before the other ends. A change at offset 5 with width
      // 1 touches a field at offset 4 with width 2, since 5 < 6 and 4 < 6.
      overlaps |= change->offset < offset + field.width && offset < change->offset + change->width;
      if (change->offset == offset && change->width == field.width && change->bit_offset == field.bit_offset &&
          change->bit_count == field.bit_count) {
        exact = change;
      }
    }
    // An exact change has the last word, even when others overlap the field. With a mere overlap
    // the right value isn't worked out here; CheckDiscSide reads the changed number itself.
    return exact != nullptr ? value == exact->new_value : overlaps || value == old_value;
  }

  std::map<std::pair<std::string, std::uint32_t>, std::vector<const DataChange*>> changes_;
};

void CompareChangedTables(Tool& tool, const DataCatalog& catalog, const engine::mods::DataApplyResult& result) {
  RowComparison comparison(result.changes);
  for (const DataTable& table : catalog.tables) {
    // A table can lie in several entries, so each place is compared. A place whose entry isn't in
    // the result has nothing new to compare.
    for (const DataPlace& place : table.places) {
      const auto changed = result.entries.find({place.archive, place.entry});
      const base::Bytes* original = tool.entries.Find(place.archive, place.entry);
      if (changed == result.entries.end() || original == nullptr) continue;
      for (std::uint32_t row = 0; row < table.row_count; ++row) {
        comparison.Compare(table, row, RowIn(*original, place, table, row), RowIn(changed->second, place, table, row));
      }
    }
  }
  tool.Verdict(comparison.failures == 0, Fmt("disc side: %zu numbers of the changed tables compared; only the changed "
                                             "ones differ",
                                             comparison.compared));
}

void TestOneNumberPerTable(Tool& tool, const DataCatalog& catalog, const std::optional<ZORVCommonTables>& pc_tables) {
  const Applied applied = Apply(tool, catalog, OneNumberPerTable(tool, catalog), "one", "One each");
  const engine::mods::DataApplyResult& result = applied.result;
  const std::size_t changed = CountChangedEntries(tool, result.entries);
  // At least one entry must really differ, or the comparisons below would pass without having
  // tested a change.
  tool.Verdict(applied.quiet && changed > 0,
               Fmt("one number per table changed: %zu changes in %zu archive entries", result.changes.size(), changed));
  CompareChangedTables(tool, catalog, result);
  CheckDiscSide(tool, catalog, result.entries, result.changes);

  const auto module = result.entries.find({kCommonArchive, kCommonModule});
  // The second half needs a changed common module. Without one there are no new tables to convert,
  // and the test ends with the disc side.
  if (module == result.entries.end()) return;
  const std::optional<ZORVCommonTables> modded = Convert(tool, module->second);
  if (pc_tables && modded) {
    ComparePcTables(tool, catalog, *pc_tables, *modded, result.changes, "one number per table");
  }
}

} // namespace

int SelfTest(Tool& tool, const DataCatalog& catalog) {
  const base::Bytes* module = tool.entries.Find(kCommonArchive, kCommonModule);
  // A missing module fails the run but doesn't end it: the tests of the archive entries still
  // follow, and `pc_tables` stays empty.
  tool.Verdict(module != nullptr, "common_rel read from the disc");
  TestSameValues(tool, catalog);
  std::optional<ZORVCommonTables> pc_tables;
  if (module != nullptr) {
    pc_tables = Convert(tool, *module);
    // Both conversions start from the same bytes and the list of changes is empty, so any
    // difference comes from the conversion itself. This has to hold before a difference can be
    // blamed on a mod.
    const std::optional<ZORVCommonTables> again = Convert(tool, *module);
    if (pc_tables && again) {
      ComparePcTables(tool, catalog, *pc_tables, *again, {}, "no data mods (common_rel converted twice)");
    }
  }
  TestOneNumberPerTable(tool, catalog, pc_tables);
  std::printf("zorv_data_mods --selftest: %s\n", tool.all_passed ? "all passed" : "FAILED");
  return tool.all_passed ? 0 : 1;
}

} // namespace zorv::tools
