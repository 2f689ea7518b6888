#include "testkit/game_tables.h"

#include "games/zorv/data/catalog.h"
#include "games/zorv/data/disc_entries.h"

#include <algorithm>
#include <stdexcept>

namespace testkit {

GameTables::GameTables(Disc disc) : disc_(std::move(disc)) {
  if (std::string error; !zorv::data::BuildDataCatalog(Reader(), catalog_, error)) throw std::logic_error(error);
}

engine::mods::EntryReader GameTables::Reader() {
  return [this](const std::string& archive, const std::string& entry, base::Bytes& out) {
    const base::Bytes* const found = Find(archive, entry);
    if (found != nullptr) out = *found;
    return found != nullptr;
  };
}

void GameTables::Set(std::string_view table, std::uint32_t row, std::string_view field, std::uint32_t value,
                     std::uint32_t index) {
  const engine::mods::DataTable* const rows = catalog_.FindTable(table);
  if (rows == nullptr || row >= rows->row_count) throw std::invalid_argument("no such row in " + std::string(table));
  const auto target = std::ranges::find(rows->fields, field, &engine::mods::DataField::name);
  if (target == rows->fields.end()) throw std::invalid_argument("no field " + std::string(field));
  for (const engine::mods::DataPlace& place : rows->places) {
    const std::span<std::uint8_t> entry = *Find(place.archive, place.entry);
    engine::mods::WriteDataField(entry.subspan(place.offset + row * rows->row_size, rows->row_size), *target, index,
                                 value);
  }
}

base::Bytes* GameTables::Find(const std::string& archive, const std::string& entry) {
  if (archive == engine::mods::kProgramArchive) return &disc_.main_dol;
  if (const auto known = entries_.find({archive, entry}); known != entries_.end()) return &known->second;
  const auto file = std::ranges::find(disc_.files, archive, &DiscFile::path);
  std::optional<base::Bytes> read =
      file == disc_.files.end() ? std::nullopt : zorv::data::ReadArchiveEntry(file->content, entry);
  return read ? &(entries_[{archive, entry}] = std::move(*read)) : nullptr;
}

} // namespace testkit
