/*
 * Parses a relocatable module, copies its sections into the game's memory and turns the addresses
 * in its tables into ones of this process. `Read` comes first: it fills the section copies and
 * then collects the prolog's stores into known table variables, which tell where the tables lie.
 * `Convert` resolves address fields one by one through an `AddressFinder`, while `Relocate` writes
 * the targets straight into the copies. Addresses in the main program are translated by the
 * settings in both cases.
 */
#include "games/zorv/port/module.h"

#include "engine/i18n/i18n.h"
#include "games/zorv/data/common_tables.h"
#include "games/zorv/port/common_module.h"
#include "games/zorv/port/error.h"
#include "games/zorv/port/main_program.h"
#include "games/zorv/port/settings.h"
#include "platform/memory/memory.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <optional>

namespace zorv::port {
namespace {

using engine::i18n::Tr;

const char* NameOfVariable(std::uint32_t address) {
  const auto globals = data::RelGlobals();
  const auto found =
      std::find_if(globals.begin(), globals.end(), [&](const auto& global) { return global.address == address; });
  return found == globals.end() ? nullptr : found->name;
}

// Finds the addresses of one table's fields.
class AddressFinder {
public:
  AddressFinder(const Module& module, const DataTableDesc& table, std::uint8_t section)
      : module_(module), table_(table), section_(section) {}

  // `DataTable_Convert` calls this, with the finder as its context.
  static long Resolve(void* context, std::uint32_t row, std::uint32_t field, void** pointer) {
    // `*pointer` is passed by reference, so `Find` writes the result directly into the caller's
    // variable.
    return static_cast<const AddressFinder*>(context)->Find(row, field, *pointer);
  }

private:
  // The answers to `DataTable_Convert`: an address was stored in `pointer`; the field holds none,
  // and `pointer` is left alone; or the field has a relocation that can't be resolved.
  static constexpr long kFound = 1;
  static constexpr long kNoAddress = 0;
  static constexpr long kFailed = -1;

  long Find(std::uint32_t row, std::uint32_t field, void*& pointer) const {
    const RelReloc* reloc = Rel_FindReloc(&module_.rel(), section_, row + field);
    if (reloc == nullptr) return FindRaw(row, field, pointer);
    if (reloc->type != kRelocAddress32) return kFailed;
    // Module 0 is the main program, and the addend is then a whole console address instead of an
    // offset into a section.
    if (reloc->module == 0) {
      const auto place = TheSettings().MainProgramPlace(reloc->addend);
      pointer = reinterpret_cast<void*>(place.value_or(0));
      return place ? kFound : kFailed;
    }
    const auto target = module_.Section(reloc->target_section);
    // Only targets inside the module itself can be resolved. The addend must lie before the
    // section's end, so an empty section has no valid target.
    if (reloc->module != module_.rel().id || reloc->addend >= target.size()) return kFailed;
    pointer = target.data() + reloc->addend;
    return kFound;
  }

  // The derived game's items name functions of the main program by their plain console addresses.
  long FindRaw(std::uint32_t row, std::uint32_t field, void*& pointer) const {
    constexpr std::uint32_t kAbilityCapsule = 0x80B9AB08;
    if (PortZORV_IsTessiv() == 0 || std::string_view(table_.name) != "item_data_prime") return kNoAddress;
    // Reads the module's own copy, at the same offset that the relocation was searched with. The
    // sum is made in 64 bits so that it can't wrap.
    const std::uint32_t address = base::BigEndian(module_.Section(section_)).U32(std::uint64_t{row} + field);
    // A value outside the console's main memory is an ordinary number and no address.
    if (address < kPortMemStart || address >= kPortMemStart + kPortMemSize) return kNoAddress;
    if (address == kAbilityCapsule) {
      pointer = reinterpret_cast<void*>(TheSettings().ability_capsule);
      return kFound;
    }
    const auto place = TheSettings().MainProgramPlace(address);
    if (!place) {
      std::fprintf(
          stderr,
          "[tessiv] %s entry at module offset 0x%X field +0x%X: 0x%08X is not an address the port knows; stored "
          "as NULL\n",
          table_.name, row, field, address);
    }
    // An unknown address becomes null but still counts as found, so it shows up in the log and not
    // among the failed fields.
    pointer = reinterpret_cast<void*>(place.value_or(0));
    return kFound;
  }

  // Both are references: the finder must not outlive the module or the table's description.
  const Module& module_;
  const DataTableDesc& table_;
  std::uint8_t section_;
};

// Returns nothing for an address that this process doesn't have.
std::optional<std::uint64_t> TargetOf(const Module& module, const RelReloc& reloc) {
  if (reloc.module == 0) return TheSettings().MainProgramPlace(reloc.addend);
  const auto target = module.Section(reloc.target_section);
  // Unlike `Find`, this lets an addend equal to the size through: in a section of 0x40 bytes, 0x40
  // is the address just behind it.
  if (reloc.module != module.rel().id || target.empty() || reloc.addend > target.size()) return std::nullopt;
  return reinterpret_cast<std::uintptr_t>(target.data()) + reloc.addend;
}

} // namespace

// Call it once for each module: the steps below append to `copies_` and `stores_`, so after a
// second call the section indices would still lead to the first copies.
bool Module::Read(base::ByteView bytes, std::string& error) {
  bytes_ = bytes;
  if (!Rel_Parse(bytes.data(), bytes.size(), &rel_)) {
    return Fail(error, Tr("common_rel is not a valid REL module"));
  }
  CopySections();
  return ReadStores(error);
}

void Module::CopySections() {
  constexpr std::size_t kAlignment = 32;
  for (const RelSection& section : std::span(rel_.sections, rel_.section_count)) {
    // Sections without bytes get an empty entry, too, so that an index into `copies_` stays the
    // section's number in the module.
    copies_.emplace_back();
    if (section.data == nullptr || section.size == 0) continue;
    auto* copy = static_cast<std::uint8_t*>(PortMem_LowAlloc(section.size, kAlignment));
    std::memcpy(copy, section.data, section.size);
    copies_.back() = {copy, section.size};
  }
}

bool Module::ReadStores(std::string& error) {
  std::vector<RelPrologStore> stores(kRelMostPrologStores);
  const int count = Rel_ReadPrologStores(&rel_, stores.data(), kRelMostPrologStores);
  if (count < 0) {
    return Fail(error, Tr("the module's start-up code isn't in the expected form"));
  }
  // Cuts the list to the entries that were filled, and never makes it longer than the buffer.
  stores.resize(std::min(static_cast<std::size_t>(count), stores.size()));
  for (const RelPrologStore& store : stores) {
    const char* name = NameOfVariable(store.address);
    // Stores into other variables are skipped before the checks, so only those into table
    // variables can make the module unusable.
    if (name == nullptr) continue;
    if (stores_.size() == kZORVMostCommonTables || store.is_address == 0 || store.section >= rel_.section_count) {
      return Fail(error, Tr("the module stores into a table variable in a way the port doesn't expect"));
    }
    stores_.push_back({name, store.section, store.offset});
  }
  return true;
}

std::span<std::uint8_t> Module::Section(std::size_t index) const {
  return index < copies_.size() ? copies_[index] : std::span<std::uint8_t>();
}

bool Module::Holds(std::uint64_t address, std::uint64_t size) const {
  return std::any_of(copies_.begin(), copies_.end(), [&](std::span<std::uint8_t> copy) {
    const auto start = reinterpret_cast<std::uintptr_t>(copy.data());
    return address >= start && base::BigEndian(copy).Holds(address - start, size);
  });
}

const TableStore* Module::FindStore(std::string_view name) const {
  const auto found =
      std::find_if(stores_.begin(), stores_.end(), [&](const auto& store) { return store.name == name; });
  // Points into `stores_`, so it holds only as long as that list doesn't change.
  return found == stores_.end() ? nullptr : &*found;
}

std::uint32_t Module::RoomAt(const TableStore& store) const {
  auto end = static_cast<std::uint32_t>(Section(store.section).size());
  for (const TableStore& other : stores_) {
    // Stores at the same offset don't limit each other. In a section of 0x100 bytes with stores at
    // 0x20, 0x60 and 0x60, the first has 0x40 bytes of room and the others have 0xA0 each.
    if (other.section == store.section && other.offset > store.offset) end = std::min(end, other.offset);
  }
  return end > store.offset ? end - store.offset : 0;
}

std::uint32_t Module::Convert(const DataTableDesc& table, const TableStore& place, const std::uint8_t* rows,
                              std::uint32_t count, std::uint8_t* out) const {
  // The finder looks relocations up by the module's offsets, which start at `place.offset`; `rows`
  // may therefore be a changed copy that lies elsewhere.
  AddressFinder finder(*this, table, place.section);
  DataTable_SetHighAddr32Ok(PortMem_LowIsOrdinary() ? 1 : 0);
  return DataTable_Convert(&table, rows, place.offset, count, out, AddressFinder::Resolve, &finder);
}

void Module::Relocate() {
  for (const RelReloc& reloc : std::span(rel_.relocs, rel_.reloc_count)) {
    if (reloc.type != kRelocAddress32 || reloc.section >= rel_.section_count) continue;
    // Sections with code keep their bytes; only data gets addresses.
    if (rel_.sections[reloc.section].executable != 0) continue;
    const auto target = TargetOf(*this, reloc);
    // The field then keeps the bytes it had in the module.
    if (!target || *target > UINT32_MAX) continue;
    base::PutNumber<std::endian::big>(Section(reloc.section), reloc.offset, static_cast<std::uint32_t>(*target));
  }
}

} // namespace zorv::port
