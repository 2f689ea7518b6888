/*
 * Builds a relocatable module in memory from tables that a test can change. The constructor fills
 * the described tables with repeatable noise, and Resize, Clear and Set then work on their raw
 * big-endian rows. Make walks the game's list of globals, appends a table or a row count for each
 * to one data section, and notes for the prolog where it starts. Addresses stay out of the rows:
 * they are 0 there, and Make adds relocations for them. Resize drops what was set before, so it
 * has to come before Set.
 */
#include "testkit/common_module.h"

#include "base/hash.h"
#include "games/zorv/data/common_tables.h"
#include "testkit/noise.h"
#include "testkit/rel.h"

#include <algorithm>
#include <stdexcept>

namespace testkit {
namespace {

constexpr std::uint32_t kUsualRows = 3;
constexpr std::uint32_t kPersonSize = 36;
constexpr std::uint8_t kAddress32 = 1; // the relocation type
constexpr std::uint32_t kFunctionInMainProgram = 0x80003100;

// Finds the table's description. Throws at a wrong name, which is a mistake in the test that gives it.
const DataTableDesc& Described(std::string_view table) {
  const DataTableDesc* description = zorv::data::FindDescribedTable(table);
  if (description == nullptr) throw std::invalid_argument("no described table " + std::string(table));
  return *description;
}

// Searches by name and throws at an unknown one, so a misspelt field in a test doesn't pass
// unnoticed.
const DataFieldDesc& FieldOf(const DataTableDesc& table, std::string_view name) {
  for (const DataFieldDesc& field : std::span(table.fields, table.field_count)) {
    if (field.name == name) return field;
  }
  throw std::invalid_argument(std::string(table.name) + " has no field " + std::string(name));
}

bool IsAddress(const DataFieldDesc& field) {
  return field.kind == kDataFieldAddress || field.kind == kDataFieldAddress32;
}

// Gives the offset within a row. Without a stride of its own, a field's elements lie side by side:
// at offset 8 with two-byte elements, element 3 is at 8 + 3 * 2 = 14. The element isn't compared
// with a count.
std::uint32_t ElementAt(const DataFieldDesc& field, std::uint32_t element) {
  const std::uint32_t stride = field.gc_stride != 0 ? field.gc_stride : DataTable_SizesOf(field.kind).gc;
  return field.gc_offset + element * stride;
}

// The data section, and the relocations for its words with addresses.
class DataSection {
public:
  // The section is added empty because relocations and prolog stores need its number at once;
  // Finish gives it its content. The two shared lists come first, so their offsets are known
  // before any row points to them.
  explicit DataSection(Rel& rel) : rel_(rel), section_(rel.AddSection({})) {
    AddPeople();
    AddRoomWithoutPeople();
  }

  std::uint8_t section() const { return section_; }
  std::uint32_t end() const { return static_cast<std::uint32_t>(data_.size()); }
  base::BigEndianWriter& data() { return data_; }

  void AddRows(const DataTableDesc& table, base::ByteView rows) {
    // The start must be taken before the rows are added, as the places of the relocations count
    // from it.
    const std::uint32_t start = end();
    data_.Add(rows);
    for (std::uint32_t row = 0; row < rows.size() / table.gc_size; ++row) {
      for (const DataFieldDesc& field : std::span(table.fields, table.field_count)) {
        if (IsAddress(field)) AddAddress(field, row, start + row * table.gc_size + field.gc_offset);
      }
    }
  }

  // Takes the bytes out of the writer, so rows have to be added before this.
  void Finish() { rel_.sections[section_].content = data_.Take(); }

private:
  void PointToData(std::uint32_t place, std::uint32_t target) {
    rel_.relocs.push_back({rel_.id, section_, kAddress32, section_, place, target});
  }

  // Adds a word with the address of the list's header. The header has the addresses of the count and of the people.
  void AddPeople() {
    // With people_ at 0, the word at 0 points to the header at 4. The header's words point to the
    // count at 12 and to the people at 16, who take 2 * 36 = 72 bytes.
    const std::uint32_t people = 2;
    people_ = end();
    PointToData(people_, people_ + 4);
    PointToData(people_ + 4, people_ + 12);
    PointToData(people_ + 8, people_ + 16);
    data_.Zeros(12).U32(people).Add(Noise(people * kPersonSize));
  }

  // This word gets no relocation and stays 0, where the one at people_ gets the address of a
  // header.
  void AddRoomWithoutPeople() {
    no_people_ = end();
    data_.U32(0);
  }

  // Adds an address. Rooms have people, no list, and an empty list in turn. Short addresses are those of functions.
  void AddAddress(const DataFieldDesc& field, std::uint32_t row, std::uint32_t place) {
    const bool people_of_room = std::string_view(field.name) == "chars";
    // Without a relocation the word keeps the 0 that Resize put there.
    if (people_of_room && row % 3 == 1) return;
    if (field.kind == kDataFieldAddress32) {
      rel_.relocs.push_back({0, section_, kAddress32, 0, place, kFunctionInMainProgram});
    } else {
      // Address fields other than "chars" point to the list of people too, whatever they are for.
      PointToData(place, people_of_room && row % 3 == 2 ? no_people_ : people_);
    }
  }

  Rel& rel_;
  std::uint8_t section_;
  base::BigEndianWriter data_;
  std::uint32_t people_ = 0;
  std::uint32_t no_people_ = 0;
};

} // namespace

CommonModule::CommonModule() {
  // Gives all tables the usual size first; the calls below then replace two of them with longer
  // ones.
  for (const DataTableDesc* table : zorv::data::DescribedTables()) Resize(table->name, kUsualRows);
  Resize("waza_data", kMoves);
  Resize("wazaoshie_data", kTutors);
  // Replaces noise with the numbers 1 to 3, so that the rooms can be told apart.
  for (std::uint32_t room = 0; room < kUsualRows; ++room) Set("floordata", room, "floorID", room + 1);
}

void CommonModule::Resize(std::string_view table, std::uint32_t rows) {
  const DataTableDesc& description = Described(table);
  // The seed depends on the name alone, so a table has the same bytes in each run and differs from
  // its neighbours.
  const std::uint64_t seed = base::Fnv1a(base::kFnvStandardStart, table);
  tables_[std::string(table)] = Noise(std::size_t{rows} * description.gc_size, seed);
  for (const DataFieldDesc& field : std::span(description.fields, description.field_count)) {
    if (!IsAddress(field)) continue;
    // Noise in an address would be added to nothing useful, so the word is cleared. The table must
    // be stored already, since Set looks it up.
    for (std::uint32_t row = 0; row < rows; ++row) Set(table, row, field.name, 0);
  }
}

void CommonModule::Clear(std::string_view table) { std::ranges::fill(tables_.at(std::string(table)), 0); }

void CommonModule::Set(std::string_view table, std::uint32_t row, std::string_view field, std::uint32_t value,
                       std::uint32_t element) {
  const DataTableDesc& description = Described(table);
  const DataFieldDesc& target = FieldOf(description, field);
  // Worked out in 64 bits, so a large row can't wrap round to a place inside the table.
  const std::uint64_t at = std::uint64_t{row} * description.gc_size + ElementAt(target, element);
  // Described has already thrown at an unknown name, and the constructor made rows for the
  // described tables.
  const std::span<std::uint8_t> content = tables_.find(table)->second;
  // The field's kind decides the width, and a value that is too big keeps its low bits: 0x1FF in a
  // one-byte field becomes 0xFF.
  switch (DataTable_SizesOf(target.kind).gc) {
  case 1:
    base::PutNumber<std::endian::big>(content, at, static_cast<std::uint8_t>(value));
    break;
  case 2:
    base::PutNumber<std::endian::big>(content, at, static_cast<std::uint16_t>(value));
    break;
  default:
    base::PutNumber<std::endian::big>(content, at, value);
  }
}

base::Bytes CommonModule::Make() const {
  constexpr std::string_view kNumber = "_number";
  Rel rel;
  DataSection section(rel);
  std::vector<RelPrologStore> stores;
  for (const zorv::data::RelGlobal& global : zorv::data::RelGlobals()) {
    // The store is noted before anything is added, so end() is where this global's data will
    // start.
    stores.push_back({global.address, 1, section.section(), section.end(), 0});
    const std::string_view name = global.name;
    // A global is either a table or its row count: "waza_data_number" without its last seven
    // letters is "waza_data".
    const std::string_view table = name.ends_with(kNumber) ? name.substr(0, name.size() - kNumber.size()) : name;
    const auto rows = tables_.find(table);
    if (rows == tables_.end()) { // only the game knows this table
      // A table without a description still needs room for its global to point to: 64 zero bytes,
      // or 4 for a count.
      section.data().Zeros(name == table ? 64 : 4);
      continue;
    }
    const DataTableDesc& description = Described(table);
    if (name == table) {
      section.AddRows(description, rows->second);
      // Keeps the next global on a word boundary when the rows end off one.
      section.data().PadTo(4);
    } else {
      // The count comes from the bytes held now, so it follows Resize by itself.
      section.data().U32(static_cast<std::uint32_t>(rows->second.size() / description.gc_size));
    }
  }
  section.Finish();
  AddProlog(rel, stores);
  return MakeRel(rel);
}

} // namespace testkit
