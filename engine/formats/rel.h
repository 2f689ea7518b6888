// The game's REL modules: their sections, what their relocations patch, and which variables of the main program their
// prolog sets.
#pragma once

#include <cstddef>
#include <cstdint>

extern "C" {

struct RelSection {
  const std::uint8_t* data; // inside the module's bytes; null without bytes in the file
  std::uint32_t size;
  std::uint8_t executable;
};

struct RelReloc {
  std::uint32_t module; // the module that the address belongs to; 0 is the main program
  std::uint8_t section; // the patched section
  std::uint8_t type;
  std::uint8_t target_section;
  std::uint32_t offset; // of the patched place in its section
  std::uint32_t addend; // the address: an offset in the target section, or absolute in the main program
};

struct RelModule {
  std::uint32_t id;
  std::uint32_t section_count;
  RelSection* sections;
  RelReloc* relocs; // sorted by section and offset
  std::uint32_t reloc_count;
  std::uint8_t prolog_section;
  std::uint8_t epilog_section;
  std::uint32_t prolog_offset;
  std::uint32_t epilog_offset;
};

// One variable of the main program that the prolog sets.
struct RelPrologStore {
  std::uint32_t address;   // of the variable
  std::uint8_t is_address; // 1: it gets the address of `offset` in `section` of this module; 0: it gets `value`
  std::uint8_t section;
  std::uint32_t offset;
  std::uint32_t value;
};

// Room for the stores of any module of the game.
inline constexpr int kRelMostPrologStores = 512;

// The module points into `data`, which must outlive it, and is released with `Rel_Free`. After a failure it is empty.
bool Rel_Parse(const std::uint8_t* data, std::size_t size, RelModule* module);
void Rel_Free(RelModule* module);

// The relocation that patches exactly this place, or null.
const RelReloc* Rel_FindReloc(const RelModule* module, int section, std::uint32_t offset);

// How long the file is of a module that lies in memory as a whole; 0 when its header makes no sense.
std::uint64_t Rel_FileExtent(const std::uint8_t* data);

// Stores what the prolog sets in `out`, at most `max` of them, and returns how many there are; -1 when the prolog can't
// be read or stores something that isn't known before it runs.
int Rel_ReadPrologStores(const RelModule* module, RelPrologStore* out, int max);
}
