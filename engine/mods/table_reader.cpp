/*
 * Reads numbers and texts from the disc's tables by the names that the catalog gives them. Queries
 * about tables go through one store of known tables, whose bytes come from a second store of
 * archive entries, both filled on first use. Reading therefore changes the reader even in `const`
 * methods, so threads can't share one without a lock. Call `Need` first, because the other queries
 * answer 0, null or an empty text instead of an error.
 */
#include "engine/mods/table_reader.h"

#include "base/fail.h"

#include <algorithm>

namespace engine::mods {
namespace {

const DataField* FieldIn(const DataTable* table, std::string_view name) {
  if (table == nullptr) return nullptr;
  const auto field = std::ranges::find(table->fields, name, &DataField::name);
  return field == table->fields.end() ? nullptr : &*field;
}

} // namespace

bool TableReader::Need(std::string_view table, std::initializer_list<std::string_view> fields,
                       std::string& error) const {
  const Rows& rows = RowsOf(table);
  const std::string name = "table " + std::string(table);
  // The product is taken in 64 bits, because 70000 rows of 70000 bytes would already wrap in 32.
  if (rows.table == nullptr || rows.table->places.empty() ||
      rows.bytes.size() < std::uint64_t{rows.table->row_count} * rows.table->row_size) {
    return base::Fail(error, name + " not found on the disc");
  }
  for (const std::string_view field : fields) {
    if (FieldIn(rows.table, field) == nullptr) return base::Fail(error, name + " has no field " + std::string(field));
  }
  return true;
}

const DataField* TableReader::FindField(std::string_view table, std::string_view field) const {
  return FieldIn(RowsOf(table).table, field);
}

std::uint32_t TableReader::Count(std::string_view table) const {
  const DataTable* const found = RowsOf(table).table;
  return found == nullptr ? 0 : found->row_count;
}

std::uint32_t TableReader::Get(std::string_view table, std::uint32_t row, std::string_view field,
                               std::uint32_t index) const {
  const Rows& rows = RowsOf(table);
  const DataField* const found = FieldIn(rows.table, field);
  // A missing table gives no field either, so `rows.table` is only used once it is known not to be
  // null.
  if (found == nullptr || index >= found->count || row >= rows.table->row_count) return 0;
  const base::BigEndian in(rows.bytes);
  const std::uint64_t size = rows.table->row_size;
  // Row 3 of 16 bytes is read from offset 48. A row that lies past the end of the data gives 0.
  return in.Holds(row * size, size) ? ReadDataField(in.Slice(row * size, size), *found, index) : 0;
}

std::string TableReader::Text(std::uint32_t message) const {
  for (const DataPlace& place : catalog_.texts.places) {
    // The places are tried in order, and the first that has the message wins.
    if (std::string text; catalog_.texts.read && catalog_.texts.read(BytesFrom(place), message, text)) return text;
  }
  return "";
}

const TableReader::Rows& TableReader::RowsOf(std::string_view table) const {
  if (const auto known = tables_.find(table); known != tables_.end()) return known->second;
  Rows rows = {.table = catalog_.FindTable(table)};
  if (rows.table != nullptr && !rows.table->places.empty()) rows.bytes = BytesFrom(rows.table->places.front());
  // Unknown tables are kept too, with a null `table`, so the catalog is asked only once for each
  // name.
  return tables_.emplace(table, rows).first->second;
}

// The view points into the bytes held in `entries_`, so they must stay unchanged while it is in
// use.
base::ByteView TableReader::BytesFrom(const DataPlace& place) const {
  const auto [entry, is_new] = entries_.try_emplace({place.archive, place.entry});
  // A failed read leaves an empty entry behind, so it isn't tried again, and clearing drops bytes
  // from a read that broke off.
  if (is_new && !read_entry_(place.archive, place.entry, entry->second)) entry->second.clear();
  return base::BigEndian(entry->second).Slice(place.offset);
}

} // namespace engine::mods
