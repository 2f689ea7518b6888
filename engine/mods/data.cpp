/*
 * Finds tables and name lists in the data catalog, and reads and writes the numbers in a table's
 * rows. Numbers are big-endian, and a field may be just some bits of its bytes, counted from the
 * lowest. Reading and writing both take their mask from HighestValue, so they agree on which bits
 * belong to a field.
 */
#include "engine/mods/data.h"

#include "base/text.h"

#include <algorithm>

namespace engine::mods {

const DataTable* DataCatalog::FindTable(std::string_view name) const {
  const auto is_name = [&](const std::string& other) { return base::SameIgnoringCase(other, name); };
  auto found = std::find_if(tables.begin(), tables.end(), [&](const DataTable& table) { return is_name(table.name); });
  // Other names are tried only after every table's own name, so an own name wins even over another
  // name of an earlier table.
  if (found == tables.end()) {
    found = std::find_if(tables.begin(), tables.end(), [&](const DataTable& table) {
      return std::any_of(table.other_names.begin(), table.other_names.end(), is_name);
    });
  }
  return found == tables.end() ? nullptr : &*found;
}

const NameList* DataCatalog::FindList(std::string_view name) const {
  const auto found = std::find_if(lists.begin(), lists.end(), [&](const NameList& list) { return list.name == name; });
  return found == lists.end() ? nullptr : &*found;
}

// Makes spellings comparable: "Fire Blast-2" becomes "fireblast2". Bytes from 0x80 on stay, which
// keeps UTF-8 letters whole, and a name of nothing but signs gives an empty key.
std::string NameKey(std::string_view name) {
  std::string key = base::AsciiLower(name);
  std::erase_if(key, [](char c) {
    const bool counts = (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || static_cast<unsigned char>(c) >= 0x80;
    return !counts;
  });
  return key;
}

std::uint32_t ReadDataField(base::ByteView row, const DataField& field, std::uint32_t index) {
  std::uint64_t value = 0;
  for (const std::uint8_t byte : base::BigEndian(row).Slice(field.ElementOffset(index), field.width)) {
    value = (value << 8 | byte) & 0xFFFFFFFF;
  }
  // With 3 bits at offset 2, the byte 0xB4 gives 0x2D after the shift and 5 after the mask.
  if (field.bit_count > 0) value = value >> field.bit_offset & HighestValue(field);
  return static_cast<std::uint32_t>(value);
}

std::uint32_t HighestValue(const DataField& field) {
  const unsigned bits = field.bit_count > 0 ? field.bit_count : field.width * 8U;
  // Shifting a 32-bit number by 32 is undefined, so full width is handled apart.
  return bits >= 32 ? ~std::uint32_t{0} : (std::uint32_t{1} << bits) - 1;
}

void WriteDataField(std::span<std::uint8_t> row, const DataField& field, std::uint32_t index, std::uint32_t value) {
  const std::uint64_t start = field.ElementOffset(index);
  if (start + field.width > row.size()) return;
  const std::uint64_t shift = field.bit_count > 0 ? field.bit_offset : 0;
  const std::uint64_t mask = std::uint64_t{HighestValue(field)} << shift;
  // Bits of the value that don't fit are cut off: 9 in a field of 3 bits becomes 1.
  const std::uint64_t bits = std::uint64_t{value} << shift & mask;
  for (std::uint32_t i = 0; i < field.width && i < 4; ++i) {
    std::uint8_t& byte = row[start + field.width - 1 - i];
    // Clears the field's bits and keeps its neighbours. Writing 2 into 3 bits at offset 2 of 0xB4
    // leaves 0xA0, then gives 0xA8.
    byte = static_cast<std::uint8_t>((byte & ~(mask >> 8 * i)) | bits >> 8 * i);
  }
}

} // namespace engine::mods
