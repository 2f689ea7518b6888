/*
 * Writes chosen values as the text of a data mod, and reads changed numbers back out of archive
 * entries. For the way back, a change names a table, a row and a position: FindChangedElement
 * turns the position into a field, RowIn finds the row's bytes in an entry, and CheckDiscSide
 * compares what is there with the change's new value.
 */
#include "games/zorv/tools/value_checks.h"

#include "base/text.h"

namespace zorv::tools {
namespace {

using base::Fmt;
using engine::mods::DataChange;
using engine::mods::DataField;
using engine::mods::DataPlace;
using engine::mods::DataTable;

// Writes "key": value for each member of a map.
std::vector<std::string> Members(const auto& map, const auto& key_text, const auto& value_text) {
  std::vector<std::string> members;
  for (const auto& [key, value] : map) members.push_back("\"" + key_text(key) + "\": " + value_text(value));
  return members;
}

std::string ValuesText(const std::vector<std::uint32_t>& values) {
  std::vector<std::string> texts;
  for (const std::uint32_t value : values) texts.push_back(std::to_string(value));
  const std::string text = base::Join(texts, ", ");
  // One value stands bare and any other count becomes a list: 7 alone gives 7, while 7 and 9 give
  // [7, 9].
  return values.size() == 1 ? text : "[" + text + "]";
}

} // namespace

// Builds the text from the inside out, with Members doing each of the three levels. Table "t", row
// 3, field "f" with the value 7 becomes, apart from line breaks, {"t": {"#3": {"f": 7}}}.
std::string JsonOf(const ValueTable& values) {
  const auto same = [](const std::string& name) { return name; };
  const auto number = [](std::uint32_t row) { return "#" + std::to_string(row); };
  const auto fields_text = [&](const auto& fields) {
    return "{" + base::Join(Members(fields, same, ValuesText), ", ") + "}";
  };
  const auto rows_text = [&](const auto& rows) {
    return "{\n " + base::Join(Members(rows, number, fields_text), ",\n ") + "}";
  };
  return "{\n" + base::Join(Members(values, same, rows_text), ",\n") + "\n}\n";
}

std::optional<DataField> FindChangedElement(const DataTable& table, const DataChange& change) {
  for (const DataField& field : table.fields) {
    // Offset and width don't tell apart bit fields that share bytes, so the bits must match too.
    const bool same_bits = field.bit_offset == change.bit_offset && field.bit_count == change.bit_count;
    if (field.width != change.width || !same_bits) continue;
    for (std::uint32_t i = 0; i < field.count; ++i) {
      if (field.ElementOffset(i) != change.offset) continue;
      // The copy starts at the changed element and has a count of 1, so the caller reads it with
      // index 0, whichever element it was.
      DataField element = field;
      element.offset = change.offset;
      element.count = 1;
      return element;
    }
  }
  return {};
}

base::ByteView RowIn(const base::Bytes& entry, const DataPlace& place, const DataTable& table, std::uint32_t row) {
  const base::BigEndian content(entry);
  // The row is widened to 64 bits before the multiplication. In 32 bits a large product could wrap
  // round to a small offset and pass the test below.
  const std::uint64_t start = place.offset + std::uint64_t{row} * table.row_size;
  return content.Holds(start, table.row_size) ? content.Slice(start, table.row_size) : base::ByteView();
}

void CheckDiscSide(Tool& tool, const engine::mods::DataCatalog& catalog, const ChangedEntries& changed,
                   const std::vector<DataChange>& changes) {
  std::size_t compared = 0;
  std::size_t wrong = 0;
  for (const DataChange& change : changes) {
    const DataTable* table = catalog.FindTable(change.table);
    const std::optional<DataField> element = table ? FindChangedElement(*table, change) : std::nullopt;
    // A change that matches no field is skipped and isn't part of the printed count.
    if (!element) continue;
    for (const DataPlace& place : table->places) {
      const auto entry = changed.find({place.archive, place.entry});
      const base::Bytes* content =
          entry != changed.end() ? &entry->second : tool.entries.Find(place.archive, place.entry);
      if (content == nullptr) continue;
      const base::ByteView row = RowIn(*content, place, *table, change.row);
      ++compared;
      // A row beyond the end of its entry counts as wrong, not as skipped.
      if (row.empty() || engine::mods::ReadDataField(row, *element, 0) != change.new_value) ++wrong;
    }
  }
  tool.Verdict(wrong == 0,
               Fmt("disc side: %zu changed numbers read back from the changed entries, all as set", compared));
}

} // namespace zorv::tools
