/*
 * Finds the described tables in a module's file by way of the pointers its prolog stores into
 * known global variables. ReadAnnounced turns those stores into sections and offsets by variable
 * name. FindModuleTables then looks up each described table, takes its row count from the matching
 * "_number" variable or else from the distance to the next announced place, and gives back offsets
 * into the file.
 */
#include "games/zorv/data/module_tables.h"

#include "engine/formats/rel.h"
#include "games/zorv/data/common_tables.h"

#include <algorithm>
#include <memory>

namespace zorv::data {
namespace {

// The offset counts from the start of the section's data, not of the file; FindModuleTables adds
// the section's own start.
struct Announced {
  std::uint8_t section = 0;
  std::uint32_t offset = 0;
};

std::map<std::string, Announced> ReadAnnounced(const RelModule& module) {
  std::vector<RelPrologStore> stores(kRelMostPrologStores);
  const int count = Rel_ReadPrologStores(&module, stores.data(), kRelMostPrologStores);
  // A negative count leaves no stores, and one above the buffer's size can't add empty ones.
  stores.resize(static_cast<std::size_t>(std::clamp(count, 0, int{kRelMostPrologStores})));
  std::map<std::string, Announced> announced;
  for (const RelPrologStore& store : stores) {
    const auto globals = RelGlobals();
    const auto global = std::ranges::find(globals, store.address, &RelGlobal::address);
    // Drops stores to unknown variables and stores of plain values. The check of the section
    // number is what lets SectionContent index the sections without one.
    if (global == globals.end() || store.is_address == 0 || store.section >= module.section_count) continue;
    // When a variable is stored to more than once, the first store counts.
    announced.try_emplace(global->name, Announced{store.section, store.offset});
  }
  return announced;
}

base::BigEndian SectionContent(const RelModule& module, const Announced& place) {
  const RelSection& section = module.sections[place.section];
  return base::BigEndian({section.data, section.data == nullptr ? 0 : section.size});
}

// Tables without a count reach up to the next one.
std::uint32_t RowsUpToNext(const std::map<std::string, Announced>& announced, const Announced& table,
                           std::uint64_t section_size, std::uint32_t row_size) {
  // With the table at 0x100, the next place at 0x160 and rows of 20 bytes, 96 / 20 gives 4 rows;
  // the rest is dropped. Variables of any kind in the same section end the table, counts too.
  std::uint64_t end = section_size;
  for (const auto& [name, other] : announced) {
    if (other.section == table.section && other.offset > table.offset) end = std::min<std::uint64_t>(end, other.offset);
  }
  return end > table.offset ? static_cast<std::uint32_t>((end - table.offset) / row_size) : 0;
}

} // namespace

std::map<std::string, ModuleTable> FindModuleTables(base::ByteView bytes) {
  RelModule module = {};
  if (!Rel_Parse(bytes.data(), bytes.size(), &module)) return {};
  // Releases on every way out what parsing attached to the module, which itself lies on the stack.
  const std::unique_ptr<RelModule, void (*)(RelModule*)> owner(&module, Rel_Free);
  const std::map<std::string, Announced> announced = ReadAnnounced(module);

  std::map<std::string, ModuleTable> tables;
  for (const DataTableDesc* description : DescribedTables()) {
    const auto table = announced.find(description->name);
    if (table == announced.end()) continue;
    const auto number = announced.find(std::string(description->name) + "_number");
    const base::BigEndian content = SectionContent(module, table->second);
    const std::uint32_t rows = number != announced.end()
                                   ? SectionContent(module, number->second).U32(number->second.offset)
                                   : RowsUpToNext(announced, table->second, content.size(), description->gc_size);
    // The product is taken in 64 bits, so a huge count can't wrap round and seem to fit. A table
    // that reaches beyond its section is left out.
    if (!content.Holds(table->second.offset, std::uint64_t{rows} * description->gc_size)) continue;
    // The subtraction relies on the section's data pointing into the bytes handed in, not into a
    // copy.
    const auto start = static_cast<std::uint32_t>(content.bytes().data() - bytes.data());
    tables[description->name] = {start + table->second.offset, rows};
  }
  return tables;
}

} // namespace zorv::data
