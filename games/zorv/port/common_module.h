// The tables of the game's common module, "common_rel", as records for this computer, with the rows that mods add.
// Callable from C.
//
// Conversions and setters aren't for several threads at once. What a conversion makes stays in memory for good.
#pragma once

#include "engine/formats/data_table.h"

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

// What the module stores into one variable of the main program.
typedef struct ZORVCommonTable {
  const char* name; // entries of the same name share the pointer
  void* rows;       // records of the described form; for a name that ends in "_number" the row count, 32 bits
  uint8_t filled;   // 0 for a table without a description: any use of its rows ends the process
} ZORVCommonTable;

enum { kZORVMostCommonTables = 256 };

typedef struct ZORVCommonTables {
  ZORVCommonTable entries[kZORVMostCommonTables];
  uint32_t count;
  void* species_rows; // those of "vorling_data", or null
  uint32_t species_count;
  int32_t store_count; // how many of the module's stores were taken
} ZORVCommonTables;

// Returns false, with a sentence in `error`, when the module can't be used; `out` then means nothing.
bool PortZORV_ConvertCommonRel(const uint8_t* module, size_t size, ZORVCommonTables* out, char* error,
                               size_t error_size);

// Both convert the module of the open disc: the first with the changes and rows of mods, the second as the disc has it.
bool PortZORV_LoadCommonRel(ZORVCommonTables* out, char* error, size_t error_size);
bool PortZORV_LoadCommonRelOriginal(ZORVCommonTables* out, char* error, size_t error_size);

// Returns how many descriptions `tables` points to.
uint32_t PortZORV_DescribedTables(const DataTableDesc* const** tables);

// How many species, moves and item numbers the last conversion with the rows of mods found. False, and nothing set,
// when there was none yet.
bool PortZORV_CommonTableCounts(uint32_t* species, uint32_t* moves, uint32_t* items);

// The tables that the running game uses; null until it sets them.
void PortZORV_SetLiveCommonTables(ZORVCommonTables* tables);
ZORVCommonTables* PortZORV_LiveCommonTables(void);

// The setters below hold for every later conversion. They copy what they are given.

// A row that a data mod adds.
typedef struct ZORVAddedRow {
  const char* table;
  uint32_t number;      // the row's number as mods name it
  uint32_t entry;       // its place in the table
  uint32_t copy_of;     // the disc's row whose addresses it takes over
  const uint8_t* bytes; // as on the console
  size_t size;
} ZORVAddedRow;
// Rows of the table "floor_chars" are the people that a mod puts into a room: `entry` is the room's row in "floordata",
// `number` the first person's place in the room's list; with `copy_of` not 0 they replace the room's own people.
void PortZORV_SetAddedRows(const ZORVAddedRow* rows, size_t count);

// Rows of the pack of extra creatures: copies of one of the disc's rows with some bytes changed.
typedef struct ZORVExtraRow {
  const char* table;
  int32_t row; // where they go, or -1 for behind the rows before them
  uint32_t count;
  int32_t copy_of;         // negative for rows of zeros
  const uint32_t* patches; // threes: offset in the row, width in bytes (1, 2 or 4), value
  size_t patch_count;
} ZORVExtraRow;
void PortZORV_SetExtraRows(const ZORVExtraRow* rows, size_t count);

// With `on` 1, there is one more type of moves and creatures, which only later games of the series have.
void PortZORV_SetModernType(int32_t on, int32_t kind, int32_t sprite, int32_t small_sprite, int32_t name);

// The hook is called when rows of mods were added, with the rows of "vorling_data" and their count.
void PortZORV_SetSpeciesRowsHook(void (*hook)(void* rows, uint32_t count));

// Sets the function that an item of the derived game runs.
void PortZORV_SetAbilityCapsuleFunction(void (*function)(void));

// Where the main program's memory lies in this process. Without a map, console addresses are used as they are.
typedef struct ZORVMainMapEntry {
  uint32_t start; // console address
  uint32_t length;
  void* memory;
} ZORVMainMapEntry;
void PortZORV_SetMainProgramMap(const ZORVMainMapEntry* entries, size_t count);

// The sink gets the derived game's module as it would lie in the console's memory. The bytes come from malloc and are
// the sink's to keep.
void PortZORV_SetScriptBlockSink(void (*sink)(uint32_t address, uint8_t* bytes, uint32_t size));

#ifdef __cplusplus
}
#endif
