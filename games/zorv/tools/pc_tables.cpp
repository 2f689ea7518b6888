/*
 * Converts the common module into the PC's tables and compares two such conversions number by
 * number. ComparePcTables goes through the port's table descriptions and gives each table found on
 * both sides to a Comparison. That computes from the old number and the mods' changes what the new
 * number has to be. The changes are placed by the console's byte order and offsets while the
 * numbers are read from the PC's rows, so each element carries both positions.
 */
#include "games/zorv/tools/pc_tables.h"

#include "base/text.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <span>

namespace zorv::tools {
namespace {

using base::Fmt;
using engine::mods::DataChange;
using engine::mods::DataTable;

constexpr std::size_t kMostMismatches = 10; // no more are shown

// A table that is listed but not filled counts as missing and gives null.
const ZORVCommonTable* FindTable(const ZORVCommonTables& tables, std::string_view name) {
  const std::span entries(tables.entries, tables.count);
  const auto found =
      std::ranges::find_if(entries, [&](const ZORVCommonTable& entry) { return entry.name == name && entry.filled; });
  return found == entries.end() ? nullptr : &*found;
}

// An element on the console's side and on this computer's.
struct Element {
  std::uint64_t gc_offset = 0; // in the row
  std::uint32_t size = 0;
  std::uint64_t pc_offset = 0; // in the table
};

// A stride of 0 means that the elements lie close together, one size apart. With pc_size 24,
// pc_offset 4 and a PC stride of 2, element 3 of row 2 lies at 24 * 2 + 4 + 3 * 2 = 58. The
// console's offset leaves the row out because the changes are already grouped by row.
Element ElementOf(const DataTableDesc& table, const DataFieldDesc& field, std::uint32_t row, std::uint32_t index) {
  const DataFieldSizes sizes = DataTable_SizesOf(field.kind);
  const std::uint64_t gc_stride = field.gc_stride != 0 ? field.gc_stride : sizes.gc;
  const std::uint64_t pc_stride = field.pc_stride != 0 ? field.pc_stride : sizes.pc;
  return {field.gc_offset + index * gc_stride, sizes.gc,
          std::uint64_t{table.pc_size} * row + field.pc_offset + index * pc_stride};
}

// Starting from 0 lets a number of one or two bytes fill the low end on a little-endian computer,
// without its sign. The size must not exceed 4. Copying also works where the number isn't aligned.
std::uint32_t ReadNumber(const ZORVCommonTable& table, const Element& element) {
  std::uint32_t number = 0;
  std::memcpy(&number, static_cast<const std::uint8_t*>(table.rows) + element.pc_offset, element.size);
  return number;
}

// The number once the changes that lie inside the element are made.
std::uint32_t Expected(std::uint32_t number, const Element& element, const std::vector<const DataChange*>& changes) {
  for (const DataChange* change : changes) {
    const std::uint64_t end = element.gc_offset + element.size;
    // A change that reaches beyond the element on either side is passed over.
    if (change->offset < element.gc_offset || change->offset + change->width > end) continue;
    const unsigned bits = change->bit_count != 0 ? change->bit_count : change->width * 8U;
    // Shifting a 32-bit number by 32 is undefined, so a full-width change gets its mask
    // separately.
    const std::uint32_t mask = bits >= 32 ? ~0U : (1U << bits) - 1;
    // The console stores the highest byte first, so bytes after the change are lower ones and push
    // it up by 8 bits each. For an element at 4 of size 4, a one-byte change at 6 gives (8 - 6 -
    // 1) * 8 = 8, and writing 0xAA turns 0x11223344 into 0x1122AA44. The bit offset counts up from
    // the change's lowest bit.
    const auto shift = ((end - change->offset - change->width) * 8 + change->bit_offset) % 32;
    number = (number & ~(mask << shift)) | (change->new_value & mask) << shift;
  }
  return number;
}

// Keeps its counts across tables, so one object serves a whole comparison and its totals are read
// at the end.
class Comparison {
public:
  // Holds pointers into `changes`, which must outlive this object. Changes to the same row keep
  // their order, so where two set the same bits the later one decides.
  explicit Comparison(const std::vector<DataChange>& changes) {
    for (const DataChange& change : changes) changes_[{change.table, change.row}].push_back(&change);
  }

  // `rows` must not exceed what either converted table holds, as the reads aren't bounded
  // otherwise. In a row without changes, the old number itself is expected, so a number that
  // changed by accident is found too.
  void Compare(const DataTableDesc& description, std::uint32_t rows, const ZORVCommonTable& reference,
               const ZORVCommonTable& modded) {
    for (std::uint32_t row = 0; row < rows; ++row) {
      const auto changes = changes_.find({description.name, row});
      for (const DataFieldDesc& field : std::span(description.fields, description.field_count)) {
        if (field.kind == kDataFieldAddress || field.kind == kDataFieldAddress32) continue;
        for (std::uint32_t i = 0; i < field.count; ++i) {
          const Element element = ElementOf(description, field, row, i);
          const std::uint32_t old_number = ReadNumber(reference, element);
          const std::uint32_t number = ReadNumber(modded, element);
          const std::uint32_t expected =
              changes == changes_.end() ? old_number : Expected(old_number, element, changes->second);
          ++compared;
          if (number != old_number) ++different;
          // The count goes up only for a wrong number, and goes on after printing stops: 12
          // mismatches print 10 lines but leave 12 in the total.
          if (number == expected || ++mismatches > kMostMismatches) continue;
          std::printf("     %s #%u %s[%u]: disc %u, modded %u, expected %u\n", description.name, row, field.name, i,
                      old_number, number, expected);
        }
      }
    }
  }

  std::size_t compared = 0;
  std::size_t different = 0;
  std::size_t mismatches = 0;

private:
  std::map<std::pair<std::string, std::uint32_t>, std::vector<const DataChange*>> changes_;
};

} // namespace

// Gives nothing on failure, after printing the converter's message and clearing all_passed, so
// callers needn't report it again.
std::optional<ZORVCommonTables> Convert(Tool& tool, base::ByteView module) {
  ZORVCommonTables tables = {};
  char error[512] = "";
  if (PortZORV_ConvertCommonRel(module.data(), module.size(), &tables, error, sizeof error)) return tables;
  std::printf("FAIL converting common_rel: %s\n", error);
  tool.all_passed = false;
  return {};
}

// Reads the table's first 32 bits as its number. A missing table gives 0.
std::uint32_t NumberNamed(const ZORVCommonTables& tables, std::string_view name) {
  const ZORVCommonTable* table = FindTable(tables, name);
  return table == nullptr ? 0 : *static_cast<const std::uint32_t*>(table->rows);
}

// Both sets of tables should come from the same module, before and after `changes`, or other
// differences count as mismatches.
void ComparePcTables(Tool& tool, const engine::mods::DataCatalog& catalog, const ZORVCommonTables& reference,
                     const ZORVCommonTables& modded, const std::vector<DataChange>& changes, const std::string& label) {
  Comparison comparison(changes);
  const DataTableDesc* const* descriptions = nullptr;
  const std::uint32_t count = PortZORV_DescribedTables(&descriptions);
  for (const DataTableDesc* description : std::span(descriptions, count)) {
    const DataTable* table = catalog.FindTable(description->name);
    const ZORVCommonTable* old_rows = FindTable(reference, description->name);
    const ZORVCommonTable* new_rows = FindTable(modded, description->name);
    // Tables are judged by their first place, and those that lie outside the common module are
    // left out.
    const bool is_in_module = table != nullptr && !table->places.empty() && table->places[0].entry == kCommonModule;
    if (is_in_module && old_rows && new_rows) comparison.Compare(*description, table->row_count, *old_rows, *new_rows);
  }
  tool.Verdict(comparison.mismatches == 0, Fmt("%s: converted PC tables, %zu numbers compared, %zu differ, all of them "
                                               "set by the mods to the value the PC table holds",
                                               label.c_str(), comparison.compared, comparison.different));
}

} // namespace zorv::tools
