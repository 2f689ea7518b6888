/*
 * Reads archive entries at first use and keeps the original bytes of each, plus a second copy once
 * something is to be changed. Find loads and caches, Change makes the copy, and the row methods
 * look into one or the other. TakeChanged ends the work by moving the changed copies out.
 */
#include "engine/mods/data_entries.h"

namespace engine::mods {
namespace {

base::ByteView RowOf(const base::Bytes& entry, const DataTable& table, std::uint32_t row) {
  const std::uint64_t start = table.places.front().offset + std::uint64_t{row} * table.row_size;
  return base::BigEndian(entry).Slice(start, table.row_size);
}

} // namespace

DataEntries::Entry& DataEntries::Find(const DataPlace& place) {
  const auto [found, is_new] = entries_.try_emplace({place.archive, place.entry});
  Entry& entry = found->second;
  // The entry stays in the cache even when reading fails, so it isn't tried again; clearing drops
  // what a failed read may have left.
  if (is_new && !read_(place.archive, place.entry, entry.original)) entry.original.clear();
  return entry;
}

const base::Bytes& DataEntries::Current(const DataPlace& place) {
  const Entry& entry = Find(place);
  return entry.is_changed ? entry.changed : entry.original;
}

base::Bytes& DataEntries::Change(const DataPlace& place) {
  Entry& entry = Find(place);
  // Copied only the first time, as a second copy would undo the earlier changes.
  if (!entry.is_changed) entry.changed = entry.original;
  entry.is_changed = true;
  return entry.changed;
}

bool DataEntries::HoldsRows(const DataTable& table, const DataPlace& place) {
  return base::BigEndian(Original(place)).Holds(place.offset, std::uint64_t{table.row_count} * table.row_size);
}

bool DataEntries::Holds(const DataTable& table) {
  // The check for places has to come first, since front() needs at least one.
  return !table.places.empty() && table.row_count > 0 && HoldsRows(table, table.places.front());
}

std::vector<const DataPlace*> DataEntries::PlacesOf(const DataTable& table) {
  std::vector<const DataPlace*> places;
  for (const DataPlace& place : table.places) {
    if (HoldsRows(table, place)) places.push_back(&place);
  }
  return places;
}

base::ByteView DataEntries::OriginalRow(const DataTable& table, std::uint32_t row) {
  return RowOf(Original(table.places.front()), table, row);
}

base::ByteView DataEntries::Row(const DataTable& table, std::uint32_t row) {
  return RowOf(Current(table.places.front()), table, row);
}

std::map<std::pair<std::string, std::string>, base::Bytes> DataEntries::TakeChanged() {
  std::map<std::pair<std::string, std::string>, base::Bytes> changed;
  for (auto& [name, entry] : entries_) {
    // `is_changed` stays set, so Current and Row no longer give useful bytes for these entries.
    if (entry.is_changed) changed.emplace(name, std::move(entry.changed));
  }
  return changed;
}

} // namespace engine::mods
