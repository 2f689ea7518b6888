/*
 * Recognizes a main program by its SHA-1 and makes its data tables available by name. If the
 * console's main memory is reserved, the whole program is loaded there and the tables are pointers
 * into it; otherwise each table gets a buffer of its own. Both ways fill `TablePlaces`, which
 * shares its indices with `DolTables`, and the lookup by name reads from there. Only the first way
 * fills `sLayout`, from which the questions about sections, bss and arena are answered.
 */
#include "games/zorv/port/main_program.h"

#include "base/bytes.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/data/dol_tables.h"
#include "games/zorv/data/known_discs.h"
#include "games/zorv/port/error.h"
#include "platform/disc/dol.h"
#include "platform/disc/sha1.h"
#include "platform/memory/memory.h"

#include <algorithm>
#include <array>

namespace {

using engine::i18n::Tr;
using zorv::data::DolTable;
using zorv::data::DolTables;

constexpr std::size_t kTableAlignment = 32;

struct Section {
  std::uint32_t address = 0;
  std::uint32_t size = 0;

  bool Holds(std::uint32_t start, std::uint32_t length) const {
    // Differences are compared instead of end addresses, which could wrap at 32 bits. With a
    // section of 0x100 bytes at 0x80003000, the range from 0x800030F0 has 0x10 bytes left: a
    // length of 0x10 fits, 0x11 doesn't.
    return size != 0 && start >= address && start - address <= size && size - (start - address) >= length;
  }
};

// The program in the console's main memory.
struct Layout {
  std::array<Section, 18> sections{};
  std::uint32_t bss_start = 0;
  std::uint32_t bss_end = 0;
  std::uint32_t image_end = 0;
  std::uint32_t arena_start = 0;
};

Layout sLayout;
bool sIsTessiv = false;
const void* (*sProvider)(const char*) = nullptr;

// Where each table lies now, in the order of the list. Never freed: the game uses its tables to the end.
std::vector<std::uint8_t*>& TablePlaces() {
  // Every place starts as null, and the size is fixed here, so loading can write by index.
  static auto& places = *new std::vector<std::uint8_t*>(DolTables().size());
  return places;
}

Layout ReadLayout(const base::BigEndian& dol, std::uint32_t image_end) {
  constexpr std::uint64_t kAddresses = 0x48;
  constexpr std::uint64_t kSizes = 0x90;
  constexpr std::uint64_t kBss = 0xD8;
  // Room that the console keeps between the program and the arena.
  constexpr std::uint32_t kBehindImage = 0x10004;
  constexpr std::uint32_t kBeforeArena = 0x8000;

  Layout layout;
  for (std::size_t i = 0; i < layout.sections.size(); ++i) {
    // The header holds 18 addresses, then 18 sizes, four bytes each in big-endian: 18 * 4 = 0x48,
    // so the sizes begin at 0x48 + 0x48 = 0x90 and end where the bss fields begin, at 0xD8.
    layout.sections[i] = {dol.U32(kAddresses + 4 * i), dol.U32(kSizes + 4 * i)};
  }
  layout.bss_start = dol.U32(kBss);
  layout.bss_end = layout.bss_start + dol.U32(kBss + 4);
  layout.image_end = image_end;
  // An image that ends at 0x80400001 gives 0x80410005, rounded to 0x80410008; with the second gap
  // that is 0x80418008, rounded to 0x80418020.
  layout.arena_start = base::RoundUp(base::RoundUp(image_end + kBehindImage, 8) + kBeforeArena, 32);
  return layout;
}

// Loads the program into the console's main memory, where its tables then stay.
bool LayOut(base::ByteView dol, std::uint8_t* memory) {
  std::uint32_t image_end = 0;
  // A program that can't be loaded leaves the layout and the table places as they were.
  if (!PortDol_Load(dol.data(), dol.size(), memory, kPortMemStart, kPortMemSize, &image_end)) return false;
  sLayout = ReadLayout(base::BigEndian(dol), image_end);
  std::transform(DolTables().begin(), DolTables().end(), TablePlaces().begin(),
                 [&](const DolTable& table) { return memory + (table.address - kPortMemStart); });
  return true;
}

// Buffers are kept for the next program: the game's code may hold on to them.
bool CopyTable(base::ByteView dol, const DolTable& table, std::uint8_t*& place) {
  if (place == nullptr) {
    // `aligned_alloc` wants a size that is a multiple of the alignment, so 50 bytes become 64.
    // Only `table.size` bytes are filled.
    const std::size_t size = base::RoundUp(table.size, kTableAlignment);
    place = static_cast<std::uint8_t*>(std::aligned_alloc(kTableAlignment, size));
  }
  return place != nullptr && PortDol_Read(dol.data(), dol.size(), table.address, place, table.size);
}

std::string LoadTables(base::ByteView dol) {
  if (auto* memory = static_cast<std::uint8_t*>(PortMem_MEM1())) {
    return LayOut(dol, memory) ? "" : Tr("main.dol doesn't fit in GameCube memory");
  }
  // Stops at the first table that fails; those before it already hold the new program's data.
  for (std::size_t i = 0; i < DolTables().size(); ++i) {
    const DolTable& table = DolTables()[i];
    if (!CopyTable(dol, table, TablePlaces()[i])) return base::Fmt(Tr("Could not read %s from main.dol"), table.name);
  }
  return "";
}

} // namespace

bool PortZORV_LoadDolTables(const std::uint8_t* dol, std::size_t dol_size, char* error, std::size_t error_size) {
  // 40 hexadecimal digits and the terminator.
  char digest[41];
  PortSha1Hex(dol, dol_size, digest);
  const char* expected = zorv::data::kOriginalDisc.main_program;
  const bool tessiv = std::string_view(digest) == zorv::data::kTessivDisc.main_program;
  if (!tessiv && std::string_view(digest) != expected) {
    const char* format =
        Tr("This isn't the USA version of Vorling ZORV this port supports (main.dol SHA-1 %s, expected %s)");
    return zorv::port::Fail(error, error_size, base::Fmt(format, digest, expected));
  }
  // Reached only with a known digest, so a rejected program doesn't change the answer of
  // `PortZORV_IsTessiv`.
  sIsTessiv = tessiv;
  const std::string problem = LoadTables({dol, dol_size});
  return problem.empty() || zorv::port::Fail(error, error_size, problem);
}

int PortZORV_IsTessiv() { return sIsTessiv ? 1 : 0; }

const void* PortZORV_GetDolTable(const char* name) {
  for (std::size_t i = 0; i < DolTables().size(); ++i) {
    // Names in the list end the search here even while their place is still null, so the provider
    // is never asked for them and can't replace them.
    if (std::string_view(name) == DolTables()[i].name) return TablePlaces()[i];
  }
  return sProvider != nullptr ? sProvider(name) : nullptr;
}

void PortZORV_SetDolTableProvider(const void* (*provider)(const char*)) { sProvider = provider; }

std::size_t PortZORV_DolTableCount() { return DolTables().size(); }
// Here and in the next function, the index must be below `PortZORV_DolTableCount()`.
const char* PortZORV_DolTableName(std::size_t index) { return DolTables()[index].name; }
std::uint32_t PortZORV_DolTableSize(std::size_t index) { return DolTables()[index].size; }

std::uint32_t PortZORV_ArenaLo() { return sLayout.arena_start; }

void PortZORV_DolImage(std::uint32_t* bss_start, std::uint32_t* bss_end, std::uint32_t* image_end) {
  *bss_start = sLayout.bss_start;
  *bss_end = sLayout.bss_end;
  *image_end = sLayout.image_end;
}

// Without a layout all sections have size 0, which `Holds` refuses, so the answer is false for
// every range.
bool PortZORV_DolIsLoaded(std::uint32_t address, std::uint32_t length) {
  return std::any_of(sLayout.sections.begin(), sLayout.sections.end(),
                     [&](const Section& section) { return section.Holds(address, length); });
}
