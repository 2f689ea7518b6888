// The game's REL modules: their sections, what their relocations patch, and which variables of the main program their
// prolog sets.
#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef struct RelSection {
  const uint8_t* data; // inside the module's bytes; null without bytes in the file
  uint32_t size;
  uint8_t executable;
} RelSection;

typedef struct RelReloc {
  uint32_t module; // the module that the address belongs to; 0 is the main program
  uint8_t section; // the patched section
  uint8_t type;
  uint8_t target_section;
  uint32_t offset; // where the patched place lies in its section
  uint32_t addend; // the address: an offset in the target section, or absolute in the main program
} RelReloc;

typedef struct RelModule {
  uint32_t id;
  uint32_t section_count;
  RelSection* sections;
  RelReloc* relocs; // sorted by section and offset
  uint32_t reloc_count;
  uint8_t prolog_section;
  uint8_t epilog_section;
  uint32_t prolog_offset;
  uint32_t epilog_offset;
} RelModule;

// One variable of the main program that the prolog sets.
typedef struct RelPrologStore {
  uint32_t address;
  uint8_t is_address; // 1: it gets the address of `offset` in `section` of this module; 0: it gets `value`
  uint8_t section;
  uint32_t offset;
  uint32_t value;
} RelPrologStore;

// Room for the stores of any module of the game.
enum { kRelMostPrologStores = 512 };

// The module points into `data`, which must outlive it, and is released with `Rel_Free`. After a failure it is empty.
bool Rel_Parse(const uint8_t* data, size_t size, RelModule* module);
void Rel_Free(RelModule* module);

// Finds the relocation that patches exactly this place, or gives null.
const RelReloc* Rel_FindReloc(const RelModule* module, int section, uint32_t offset);

// Tells how long the file is of a module that lies in memory as a whole; 0 when its header makes no sense.
uint64_t Rel_FileExtent(const uint8_t* data);

// Stores what the prolog sets in `out`, at most `max` of them, and returns how many there are; -1 when the prolog can't
// be read or stores something that isn't known before it runs.
int Rel_ReadPrologStores(const RelModule* module, RelPrologStore* out, int max);

#ifdef __cplusplus
}
#endif
