// The game's main program (main.dol): which of the two supported games it is, and the tables that lie in it. Callable
// from C.
#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

// Takes the tables from the main program of a supported game; with the console's main memory reserved, the whole
// program is laid out there first. False, with a sentence in `error`, for any other program.
bool PortZORV_LoadDolTables(const uint8_t* dol, size_t dol_size, char* error, size_t error_size);

// Returns 1 when the program loaded last is that of the derived game Tessiv, else 0.
int PortZORV_IsTessiv(void);

// The table of that name; null until it is loaded. Other names go to the provider, if there is one.
const void* PortZORV_GetDolTable(const char* name);
void PortZORV_SetDolTableProvider(const void* (*provider)(const char* name));

// These go through all tables by their numbers.
size_t PortZORV_DolTableCount(void);
const char* PortZORV_DolTableName(size_t index);
uint32_t PortZORV_DolTableSize(size_t index);

// How the program lies in the console's main memory, in console addresses; all 0 when it isn't laid out there.
uint32_t PortZORV_ArenaLo(void);
void PortZORV_DolImage(uint32_t* bss_start, uint32_t* bss_end, uint32_t* image_end);

// Whether one section of the program holds the whole range. Memory that the program only clears doesn't count.
bool PortZORV_DolIsLoaded(uint32_t address, uint32_t length);

#ifdef __cplusplus
}
#endif
