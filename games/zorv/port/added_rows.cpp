// Rows that data mods add to the common module's tables.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/port/conversion.h"
#include "games/zorv/port/error.h"
#include "games/zorv/port/settings.h"
#include "platform/memory/memory.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <map>

namespace zorv::port {
namespace {

using engine::i18n::Tr;

// Appends the rows in the settings' added_rows to the converted tables. Run first works out how
// far each table must reach, then grows the tables in the order of kGrowingTables, and last enters
// the new items in the item index. Counting comes before growing, so a row for an unsupported
// table fails while the tables are still as they were. The steps share tallies_ and the caller's
// tables, and the first failure ends the run with its sentence in error_.
constexpr const char* kFlags = "flag_data";
constexpr const char* kItems = "item_data_prime";
constexpr const char* kItemIndex = "item_data_index";

// The tables grow in this order. Story flags stand first, items last: both have rules of their own.
constexpr const char* kGrowingTables[] = {
    kFlags,     "floordata", "floor_door_list", "floor_tresure_list", "floor_event_list", "floorsoundTbl",
    "snd_file", "snd_data",  "zibb_face",       "fight_encount_data", "vorling_data",     "waza_data",
    kItems,
};

// Other code reads the rows for these tables.
constexpr const char* kUntouchedTables[] = {"vorling_nakigoe_data", "waza_wzx_data", "vorling_pkx_data", "floor_zone",
                                            "floor_chars"};

bool Contains(std::span<const char* const> names, std::string_view name) {
  return std::find(names.begin(), names.end(), name) != names.end();
}

// Where the new rows of one table go.
struct Tally {
  // Starts at the largest value so that the first row's entry wins the minimum.
  std::uint32_t first = UINT32_MAX;
  // One past the highest entry. It has 64 bits because an entry of UINT32_MAX plus one would wrap
  // to 0 in 32.
  std::uint64_t end = 0;
};
using Tallies = std::map<std::string, Tally, std::less<>>;

class RowAdder {
public:
  RowAdder(const Module& module, ZORVCommonTables& tables, std::string& error)
      : module_(module), tables_(tables), error_(error) {}

  bool Run() {
    if (!CountRows()) return false;
    // Goes through the array and not the map, whose order is that of the names.
    for (const char* table : kGrowingTables) {
      const auto tally = tallies_.find(table);
      if (tally == tallies_.end()) continue;
      if (!FollowsOn(table, tally->second) || !Grow(table, tally->second.end)) return false;
    }
    return !tallies_.contains(kItems) || IndexItems();
  }

private:
  bool CountRows() {
    for (const AddedRow& row : rows_) {
      // These rows get no tally, so Run never tries to grow their tables.
      if (Contains(kUntouchedTables, row.table)) continue;
      if (!Contains(kGrowingTables, row.table)) {
        return Fail(error_, base::Fmt(Tr("data mods add rows to %s, which the port can't grow"), row.table.c_str()));
      }
      Tally& tally = tallies_[row.table];
      // Entries 500, 501 and 502 give first 500 and end 503, which is the row count that Grow must
      // reach.
      tally.first = std::min(tally.first, row.entry);
      tally.end = std::max(tally.end, std::uint64_t{row.entry} + 1);
    }
    return true;
  }

  // The game numbers story flags and cries by their rows, so no row may be left out.
  bool FollowsOn(std::string_view table, const Tally& tally) {
    const bool sound = table == "snd_file" || table == "snd_data";
    if (!sound && table != kFlags) return true;
    const std::uint32_t* number = CountOf(tables_, std::string(table));
    const std::uint32_t count = number != nullptr ? *number : 0;
    // Rows count from 0, so in a table of 1200 rows the first free place is 1200, and the lowest
    // new entry must be just that. A table without a count is taken to have 0 rows.
    if (tally.first == count) return true;
    if (!sound) {
      return Fail(error_, base::Fmt(Tr("a mod's story flags start at flag %u, but the game's flag table has %u rows"),
                                    tally.first, count));
    }
    return Fail(error_,
                base::Fmt(Tr("the cries of added species start at row %u of %s, but the game's table has %u rows"),
                          tally.first, std::string(table).c_str(), count));
  }

  bool Grow(const char* name, std::uint64_t new_count) {
    const auto table = GrowingTable::Find(module_, tables_, name);
    if (!table) return Fail(error_, base::Fmt(Tr("data mods add rows to %s, but the module has no such table"), name));
    // A table that already reaches past the highest entry stays as it is, and nothing is written
    // to it.
    if (*table->count >= new_count) return true;

    // The new rows go into a copy. Replace is reached only when each of them has converted, so a
    // bad row leaves the old records in use.
    std::uint8_t* records = table->CopyRecords(new_count);
    for (const AddedRow& row : rows_) {
      if (row.table == name && !AddRow(*table, row, records)) return false;
    }
    table->Replace(records, static_cast<std::uint32_t>(new_count), "mods");
    return true;
  }

  bool AddRow(const GrowingTable& table, const AddedRow& row, std::uint8_t* records) {
    // The row comes in the console's layout and must fill gc_size exactly. The count is still the
    // one from before Replace, so copy_of can't name a row that this same pass adds.
    if (row.bytes.size() != table.description->gc_size || row.copy_of >= *table.count) {
      return Fail(error_, base::Fmt(Tr("a row added to %s has the wrong size or copies a row that isn't the disc's"),
                                    row.table.c_str()));
    }
    // The entry lies below new_count, because CountRows took the highest entry plus one, so the
    // record is inside the copy. Widening it first makes the product a size_t.
    std::uint8_t* record = records + std::size_t{row.entry} * table.description->pc_size;
    const std::uint32_t failed = table.ConvertRow(module_, row.bytes.data(), row.copy_of, record);
    if (failed == 0) return true;
    return Fail(error_,
                base::Fmt(Tr("a row added to %s has %u address fields that don't convert"), row.table.c_str(), failed));
  }

  // The game finds an item's row through its number.
  bool IndexItems() {
    // The index is an array of 16-bit row numbers with the item's number as the subscript. An
    // added item with number 600 and entry 450 makes the array at least 601 long and sets place
    // 600 to 450.
    ZORVCommonTable* index = GlobalNamed(tables_, kItemIndex);
    std::uint32_t* count = CountOf(tables_, kItemIndex);
    if (index == nullptr || count == nullptr) {
      return Fail(error_, Tr("data mods add items, but the module has no item_data_index"));
    }
    std::uint64_t new_count = *count;
    for (const AddedRow& row : rows_) {
      if (row.table == kItems) new_count = std::max(new_count, std::uint64_t{row.number} + 1);
    }
    if (new_count > *count) {
      void* longer = PortMem_LowAlloc(new_count * sizeof(std::uint16_t), 16);
      // The copy and the log line both need the old count, so the count is raised after them.
      std::memcpy(longer, index->rows, *count * sizeof(std::uint16_t));
      std::fprintf(stderr, "[mods] item_data_index grown: %u -> %u ids\n", *count,
                   static_cast<std::uint32_t>(new_count));
      index->rows = longer;
      *count = static_cast<std::uint32_t>(new_count);
    }
    // Takes index->rows afresh, so the writes land in the longer array if there is one.
    for (const AddedRow& row : rows_) {
      if (row.table != kItems) continue;
      static_cast<std::uint16_t*>(index->rows)[row.number] = static_cast<std::uint16_t>(row.entry);
    }
    return true;
  }

  const Module& module_;
  ZORVCommonTables& tables_;
  std::string& error_;
  // Refers to the settings' own vector, which must not change while Run goes through it.
  const std::vector<AddedRow>& rows_ = TheSettings().added_rows;
  Tallies tallies_;
};

} // namespace

bool ApplyAddedRows(const Module& module, ZORVCommonTables& tables, std::string& error) {
  // A module without any of these isn't the game's.
  const auto has = [&](const char* table) { return module.FindStore(table) != nullptr; };
  // Such a module is left alone and counts as a success, so rows of mods don't keep it from
  // converting.
  if (!has("vorling_data") && !has("waza_data") && !has(kItems)) return true;
  return RowAdder(module, tables, error).Run();
}

} // namespace zorv::port
