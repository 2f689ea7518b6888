// Converts the common module from its first byte to the last row of a mod.
#include "games/zorv/port/common_module.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/data/common_tables.h"
#include "games/zorv/port/conversion.h"
#include "games/zorv/port/error.h"
#include "games/zorv/port/guard.h"
#include "games/zorv/port/settings.h"
#include "platform/memory/memory.h"

#include <algorithm>

namespace zorv::port {
namespace {

using engine::i18n::Tr;

// Turns the bytes of a common module into tables of records and adds the rows of mods. Convert
// takes the steps in a fixed order: entries with their row counts, described tables, guarded
// memory for the rest, rows of mods, the species summary, relocation, and then the people of mods.
// A step that fails ends the conversion with its sentence. The C functions at the end wrap Convert
// and give out what is kept between calls: the row counts of an earlier conversion and the pointer
// to the live tables.
struct Counts {
  std::uint32_t species = 0;
  std::uint32_t moves = 0;
  std::uint32_t items = 0;
};
Counts sCounts;
// Only stored and handed back here; the conversion neither reads nor changes it.
ZORVCommonTables* sLiveTables = nullptr;

bool IsCount(const TableStore& store) { return std::string_view(store.name).ends_with(kNumberSuffix); }

// Convert calls this before it reads the module, so a bad description is reported before its sizes
// are used on any row.
bool CheckDescriptions(std::string& error) {
  char problem[160] = "";
  for (const DataTableDesc* table : data::DescribedTables()) {
    if (DataTable_Validate(table, problem, sizeof problem)) continue;
    return Fail(error, problem);
  }
  return true;
}

// Makes one entry for each store. Row counts get their numbers at once.
bool AddEntries(const Module& module, ZORVCommonTables& out, std::string& error) {
  const std::size_t count = std::max<std::size_t>(module.stores().size(), 1);
  // One block has room for a number per store, enough even if each store were a count. The entries
  // point into it, so it must stay allocated as long as the tables are used. The minimum of 1
  // above avoids a request for zero bytes.
  auto* number = static_cast<std::uint32_t*>(PortMem_LowAlloc(count * sizeof(std::uint32_t), alignof(std::uint32_t)));
  for (const TableStore& store : module.stores()) {
    // Convert has cleared the count, so store i gets entry i. ConvertTables relies on this when it
    // pairs the two by position.
    ZORVCommonTable& entry = out.entries[out.count++];
    entry.name = store.name;
    if (!IsCount(store)) continue;
    const base::BigEndian section(module.Section(store.section));
    if (!section.Holds(store.offset, sizeof(std::uint32_t))) {
      return Fail(error, base::Fmt(Tr("%s points outside the module"), store.name));
    }
    *number = section.U32(store.offset);
    // The entry keeps the place just written, and number moves on to the next free one.
    entry.rows = number++;
    entry.filled = 1;
  }
  return true;
}

bool ConvertTable(const Module& module, const TableStore& store, const DataTableDesc& table, std::uint32_t count,
                  ZORVCommonTable& entry, std::string& error) {
  const base::BigEndian section(module.Section(store.section));
  // The product has 64 bits, so a huge count can't slip through by wrapping: 0x10000000 rows of 32
  // bytes would come to 0 in 32 bits.
  if (!section.Holds(store.offset, std::uint64_t{table.gc_size} * count)) {
    return Fail(error, base::Fmt(Tr("%s runs past the end of the module"), store.name));
  }
  const std::uint8_t* rows = section.bytes().data() + store.offset;
  // An empty table still gets one record, so the allocation is never for nothing.
  std::uint8_t* records = AllocateRecords(table, std::max(count, 1U));
  if (const std::uint32_t failed = module.Convert(table, store, rows, count, records)) {
    return Fail(
        error,
        base::Fmt(Tr("%s: %u address fields hold values that aren't addresses (description doesn't match the data)"),
                  store.name, failed));
  }
  // Turns the records back and compares them with the module's bytes. This finds a description
  // that converts without complaint but loses or changes data.
  if (const std::uint32_t different = DataTable_VerifyRoundTrip(&table, rows, count, records)) {
    return Fail(error, base::Fmt(Tr("%s: %u entries don't convert back to the original bytes"), store.name, different));
  }
  // Set only after both checks, so a table that failed one is never marked as filled.
  entry.rows = records;
  entry.filled = 1;
  return true;
}

bool ConvertTables(const Module& module, ZORVCommonTables& out, std::string& error) {
  for (std::size_t i = 0; i < module.stores().size(); ++i) {
    const TableStore& store = module.stores()[i];
    const DataTableDesc* table = data::FindDescribedTable(store.name);
    if (table == nullptr) continue;
    // AddEntries has already read all counts, so a count is found even if its store comes after
    // the table's.
    const std::uint32_t* stored_count = CountOf(out, store.name);
    // Without a stored count the table is taken to fill its room, and the division drops a partial
    // row: 100 bytes of room and rows of 24 bytes give 4 rows.
    const std::uint32_t count = stored_count != nullptr ? *stored_count : module.RoomAt(store) / table->gc_size;
    if (!ConvertTable(module, store, *table, count, out.entries[i], error)) return false;
  }
  return true;
}

bool GuardTheRest(const Module& module, ZORVCommonTables& out, std::string& error) {
  constexpr std::uint32_t kLeastSize = 16;
  std::vector<GuardedTable> tables;
  for (const TableStore& store : module.stores()) {
    if (IsCount(store) || data::FindDescribedTable(store.name) != nullptr) continue;
    // The least size gives a range even to a store with no room behind it.
    tables.push_back({store.name, std::max(module.RoomAt(store), kLeastSize)});
  }
  if (!GuardTables(tables)) {
    return Fail(error, Tr("Could not protect memory for unconverted tables"));
  }
  // GuardTables has set the start of each range. If two stores share a name, the later range is
  // written to both entries, so they still agree. The entries' filled stays 0.
  for (const GuardedTable& table : tables) {
    for (ZORVCommonTable& entry : std::span(out.entries, out.count)) {
      if (entry.name == table.name) entry.rows = table.start;
    }
  }
  return true;
}

// Must run after the rows of mods are in. Growing the table gives it new records, and an earlier
// note would still point to the old ones.
void NoteSpecies(ZORVCommonTables& out) {
  const ZORVCommonTable* species = GlobalNamed(out, "vorling_data");
  const std::uint32_t* count = CountOf(out, "vorling_data");
  out.species_rows = species != nullptr ? species->rows : nullptr;
  out.species_count = count != nullptr ? *count : 0;
}

void CallSpeciesRowsHook(const ZORVCommonTables& tables) {
  const auto hook = TheSettings().species_rows_hook;
  // Rows from the pack of extra creatures don't lead to a call by themselves; added_rows must hold
  // something too.
  if (hook == nullptr || tables.species_rows == nullptr || TheSettings().added_rows.empty()) return;
  hook(tables.species_rows, tables.species_count);
}

// Keeps the counts of the last module that had all three.
void NoteCounts(ZORVCommonTables& tables) {
  const auto count = [&](const char* table) {
    const std::uint32_t* number = CountOf(tables, table);
    return number != nullptr ? *number : 0;
  };
  // Items are counted by the index, not by the item table, so this is the range of item numbers
  // and not the number of item rows.
  const Counts counts = {count("vorling_data"), count("waza_data"), count("item_data_index")};
  // The three are replaced together or not at all, so sCounts holds either three zeros or three
  // counts above zero.
  if (counts.species != 0 && counts.moves != 0 && counts.items != 0) sCounts = counts;
}

bool AddRowsOfMods(const Module& module, ZORVCommonTables& tables, std::string& error) {
  // The pack's rows go in first, so the places of the added rows are checked against counts that
  // include them.
  if (!ApplyExtraRows(module, tables, error)) return false;
  return TheSettings().added_rows.empty() || ApplyAddedRows(module, tables, error);
}

bool AddPeopleOfMods(const Module& module, ZORVCommonTables& tables, std::string& error) {
  if (TheSettings().added_rows.empty() || GlobalNamed(tables, "floordata") == nullptr) return true;
  return ApplyFloorChars(module, tables, error);
}

} // namespace

bool Convert(base::ByteView bytes, bool with_mods, ZORVCommonTables& out, std::string& error) {
  // Also sets the count to 0, which AddEntries uses as its next free place. Without this, a second
  // conversion into the same struct would append to the first.
  out = {};
  Module module;
  if (!CheckDescriptions(error) || !module.Read(bytes, error)) return false;
  if (!AddEntries(module, out, error) || !ConvertTables(module, out, error)) return false;
  if (!GuardTheRest(module, out, error)) return false;
  if (with_mods && !AddRowsOfMods(module, out, error)) return false;
  NoteSpecies(out);
  out.store_count = static_cast<std::int32_t>(module.stores().size());
  // ApplyFloorChars needs the addresses in place, so this stands before it. It also stands before
  // the early return, so the tables without mods are relocated too.
  module.Relocate();
  if (!with_mods) return true;

  CallSpeciesRowsHook(out);
  NoteCounts(out);
  if (!AddPeopleOfMods(module, out, error)) return false;
  if (CountOf(out, "vorling_data") != nullptr) HandOverTessivImage(module);
  return true;
}

} // namespace zorv::port

bool PortZORV_ConvertCommonRel(const std::uint8_t* module, std::size_t size, ZORVCommonTables* out, char* error,
                               std::size_t error_size) {
  std::string problem;
  // Fail runs only when Convert returned false. It copies the sentence to the caller's buffer and
  // returns false itself, so the whole expression is false.
  return zorv::port::Convert({module, size}, true, *out, problem) || zorv::port::Fail(error, error_size, problem);
}

std::uint32_t PortZORV_DescribedTables(const DataTableDesc* const** tables) {
  const auto described = zorv::data::DescribedTables();
  *tables = described.data();
  return static_cast<std::uint32_t>(described.size());
}

bool PortZORV_CommonTableCounts(std::uint32_t* species, std::uint32_t* moves, std::uint32_t* items) {
  const zorv::port::Counts& counts = zorv::port::sCounts;
  // Testing one count is enough, because NoteCounts never stores a mix of zero and other counts.
  if (counts.species == 0) return false;
  *species = counts.species;
  *moves = counts.moves;
  *items = counts.items;
  return true;
}

void PortZORV_SetLiveCommonTables(ZORVCommonTables* tables) { zorv::port::sLiveTables = tables; }
ZORVCommonTables* PortZORV_LiveCommonTables() { return zorv::port::sLiveTables; }
