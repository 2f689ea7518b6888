/*
 * Serves named rows and name lists from one disc. The constructor makes its disc the active one,
 * loads the tables of the main program and then builds the catalogue; names() answers from that
 * catalogue alone, while row() goes back to the archive entry and so has to activate the disc
 * again. Tables that can't be found end in a refusal with a reason, while a failed read of the
 * drive stays an error of its own.
 */
#include "games/zorv/converters/zorv_cmr_tables.h"

#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/source/names.h"
#include "games/zorv/data/catalog.h"
#include "games/zorv/data/disc_entries.h"
#include "games/zorv/port/main_program.h"
#include "platform/disc/disc.h"

#include <algorithm>

namespace {

using engine::mods::DataField;
using engine::mods::DataTable;
using engine::mods::NameList;

[[noreturn]] void Refuse(const std::string& why) {
  throw cmr::DamagedSource("The ZORV disc's tables cannot be read: " + why + " (the disc image may be damaged)");
}

// Text of white space alone gives an empty string. For two spaces, Abc and one space, first is 2,
// the last letter is at 4, and 4 + 1 - 2 = 3 characters are kept.
std::string Trimmed(const std::string& text) {
  using cmr::kWhiteSpace;
  const std::size_t first = text.find_first_not_of(kWhiteSpace);
  return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(kWhiteSpace) + 1 - first);
}

cmr::ZorvField ReadField(base::ByteView row, const DataField& field) {
  cmr::ZorvField read = {.name = field.name};
  for (std::uint32_t i = 0; i < field.count; ++i) {
    // The cast makes the values signed: 0xFFFFFFFF becomes -1.
    read.values.push_back(static_cast<std::int32_t>(engine::mods::ReadDataField(row, field, i)));
  }
  return read;
}

class Tables final : public cmr::ZorvTables {
public:
  explicit Tables(const cmr::DiscSource& source) : source_(source) {
    source_.activate();
    std::size_t size = 0;
    const std::uint8_t* const program = PortDisc_Dol(&size);
    char sentence[512] = "";
    if (program == nullptr || !PortZORV_LoadDolTables(program, size, sentence, sizeof sentence)) Refuse(sentence);
    std::string error;
    try {
      if (!zorv::data::BuildDataCatalog(entries_.Reader(), catalog_, error)) Refuse(error);
    } catch (const port_disc::ReadFailed& failure) {
      // A drive that fails says nothing about the disc's tables, so it must not end in Refuse.
      throw cmr::drive_failure(source_, failure);
    }
  }

  Names names(const std::string& list) override {
    const NameList* const found = catalog_.FindList(list);
    if (found == nullptr) throw cmr::Fail("ZORV has no name list " + list);
    Names named;
    for (const NameList::Entry& entry : found->entries) {
      // Blank names are dropped, so a number may be missing from the list.
      if (std::string name = Trimmed(entry.name); !name.empty()) named.emplace_back(entry.number, std::move(name));
    }
    return named;
  }

  bool row(const std::string& table_name, std::uint32_t index, std::string& name,
           std::vector<cmr::ZorvField>& fields) override {
    const DataTable* const table = catalog_.FindTable(table_name);
    if (table == nullptr || index >= table->row_count || table->places.empty()) return false;
    // The first place is enough: the catalogue takes further places only for copies with as many
    // rows.
    const engine::mods::DataPlace& place = table->places.front();
    source_.activate(); // the other disc may have been read since
    const base::Bytes* const entry = Find(place.archive, place.entry);
    if (entry == nullptr) return false;
    // The product is made in 64 bits, so a large index can't wrap around.
    const base::ByteView bytes =
        base::BigEndian(*entry).Slice(place.offset + std::uint64_t{index} * table->row_size, table->row_size);
    if (bytes.size() < table->row_size) return false;

    // Nothing is written before this point, so a false result leaves the caller's name and fields
    // as they were.
    name = RowName(*table, index);
    fields.clear();
    for (const DataField& field : table->fields) fields.push_back(ReadField(bytes, field));
    return true;
  }

private:
  const base::Bytes* Find(const std::string& archive, const std::string& entry) {
    try {
      return entries_.Find(archive, entry);
    } catch (const port_disc::ReadFailed& failure) {
      throw cmr::drive_failure(source_, failure);
    }
  }

  std::string RowName(const DataTable& table, std::uint32_t index) const {
    const NameList* const list = catalog_.FindList(table.names);
    if (list == nullptr) return "";
    const auto found = std::ranges::find(list->entries, index, &NameList::Entry::number);
    return found == list->entries.end() ? "" : found->name;
  }

  const cmr::DiscSource& source_;
  zorv::data::DiscEntries entries_;
  engine::mods::DataCatalog catalog_;
};

} // namespace

std::unique_ptr<cmr::ZorvTables> cmr_make_zorv_tables(const cmr::DiscSource& source) {
  return std::make_unique<Tables>(source);
}
