/*
 * Looks up converted tables by name and makes them longer without touching the old records in
 * place. Find ties the description, the place in the module, the entry and the row count together.
 * CopyRecords then makes a longer array, ConvertRow fills a record from console bytes, and Replace
 * makes the array the table's own.
 */
#include "games/zorv/port/tables.h"

#include "games/zorv/data/common_tables.h"
#include "platform/memory/memory.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace zorv::port {

ZORVCommonTable* GlobalNamed(ZORVCommonTables& tables, std::string_view name) {
  ZORVCommonTable* end = tables.entries + tables.count;
  ZORVCommonTable* found =
      std::find_if(tables.entries, end, [&](const ZORVCommonTable& entry) { return entry.name == name; });
  return found == end ? nullptr : found;
}

std::uint32_t* CountOf(ZORVCommonTables& tables, const std::string& table) {
  const ZORVCommonTable* entry = GlobalNamed(tables, table + std::string(kNumberSuffix));
  return entry == nullptr ? nullptr : static_cast<std::uint32_t*>(entry->rows);
}

std::uint8_t* AllocateRecords(const DataTableDesc& table, std::uint64_t count) {
  constexpr std::size_t kAlignment = 16;
  return static_cast<std::uint8_t*>(PortMem_LowAlloc(count * table.pc_size, kAlignment));
}

std::optional<GrowingTable> GrowingTable::Find(const Module& module, ZORVCommonTables& tables,
                                               const std::string& name) {
  const GrowingTable table = {data::FindDescribedTable(name), module.FindStore(name), GlobalNamed(tables, name),
                              CountOf(tables, name)};
  // A missing part ends the search here, so the methods below use the four pointers unchecked.
  if (!table.description || !table.store || !table.entry || !table.count) return std::nullopt;
  return table;
}

std::uint8_t* GrowingTable::CopyRecords(std::uint64_t new_count) const {
  // The game reads one flag beyond the last.
  const bool one_more = std::string_view(description->name) == "flag_data";
  // With 5 rows wanted, flag_data gets 6 records; the spare one stays zero and isn't in the count.
  std::uint8_t* records = AllocateRecords(*description, new_count + (one_more ? 1 : 0));
  // Reads the present count, so it belongs before Replace, and new_count must not be below that
  // count.
  std::memcpy(records, entry->rows, std::size_t{*count} * description->pc_size);
  return records;
}

std::uint32_t GrowingTable::ConvertRow(const Module& module, const std::uint8_t* row, std::uint32_t copy_of,
                                       std::uint8_t* record) const {
  // Moves the place to row `copy_of`: with console rows of 40 bytes, row 2 lies 80 bytes further
  // on.
  const TableStore place = {store->name, store->section, store->offset + copy_of * description->gc_size};
  return module.Convert(*description, place, row, 1, record);
}

void GrowingTable::Replace(std::uint8_t* records, std::uint32_t new_count, const char* who) const {
  // Must come before the count changes, because it prints the old one.
  std::fprintf(stderr, "[%s] %s grown: %u -> %u rows\n", who, description->name, *count, new_count);
  entry->rows = records;
  *count = new_count;
}

} // namespace zorv::port
