// Holds the archive entries with the game's tables while data files change them.
#pragma once

#include "engine/mods/data.h"

namespace engine::mods {

class DataEntries {
public:
  explicit DataEntries(const EntryReader& read) : read_(read) {}

  // Gives the entry as the disc has it, or a mod that replaces the whole entry; nothing when it can't be read.
  const base::Bytes& Original(const DataPlace& place) { return Find(place).original; }
  const base::Bytes& Current(const DataPlace& place);
  base::Bytes& Change(const DataPlace& place);

  // Tells whether the table's first place holds all its rows. Then so does every place of `PlacesOf`.
  bool Holds(const DataTable& table);
  std::vector<const DataPlace*> PlacesOf(const DataTable& table);

  // Gives one of the disc's own rows, from the table's first place.
  base::ByteView OriginalRow(const DataTable& table, std::uint32_t row);
  base::ByteView Row(const DataTable& table, std::uint32_t row);

  std::map<std::pair<std::string, std::string>, base::Bytes> TakeChanged();

private:
  struct Entry {
    base::Bytes original;
    base::Bytes changed;
    bool is_changed = false;
  };

  Entry& Find(const DataPlace& place);
  bool HoldsRows(const DataTable& table, const DataPlace& place);

  const EntryReader& read_;
  std::map<std::pair<std::string, std::string>, Entry> entries_;
};

} // namespace engine::mods
