// Reads the disc's own values out of the tables and texts that a catalogue describes. Each entry of the disc is read
// once. Only one thread may use a reader.
#pragma once

#include "engine/mods/data.h"

#include <initializer_list>

namespace engine::mods {

class TableReader {
public:
  // The catalogue must outlive the reader.
  TableReader(const DataCatalog& catalog, EntryReader read_entry)
      : catalog_(catalog), read_entry_(std::move(read_entry)) {}
  TableReader(const TableReader&) = delete;
  TableReader& operator=(const TableReader&) = delete;

  const DataCatalog& catalog() const { return catalog_; }

  // Tells whether the table's rows can be read and have these fields. False with a phrase that says what is missing.
  bool Need(std::string_view table, std::initializer_list<std::string_view> fields, std::string& error) const;

  // What isn't there reads as null, 0 or empty: ask `Need` first.
  const DataField* FindField(std::string_view table, std::string_view field) const;
  std::uint32_t Count(std::string_view table) const;
  std::uint32_t Get(std::string_view table, std::uint32_t row, std::string_view field, std::uint32_t index = 0) const;
  std::string Text(std::uint32_t message) const;

private:
  struct Rows {
    const DataTable* table = nullptr;
    base::ByteView bytes; // empty when the rows can't be read
  };

  const Rows& RowsOf(std::string_view table) const;
  base::ByteView BytesFrom(const DataPlace& place) const;

  const DataCatalog& catalog_;
  EntryReader read_entry_;
  mutable std::map<std::pair<std::string, std::string>, base::Bytes> entries_;
  mutable std::map<std::string, Rows, std::less<>> tables_;
};

} // namespace engine::mods
