// The main program file of a disc (main.dol): reads it by the console's memory addresses. Callable from C.
#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

// Finds the place in the file where the program holds the memory at `address`. False when one section doesn't hold all
// of it.
bool PortDol_Find(const uint8_t* dol, size_t dol_size, uint32_t address, uint32_t length, uint32_t* offset);

// Copies the memory that the program holds at `address`. False when one section doesn't hold all of it.
bool PortDol_Read(const uint8_t* dol, size_t dol_size, uint32_t address, void* out, uint32_t length);

// Lays the program out in `memory`, whose first byte has the address `memory_base`. `end`, which may be null, receives
// the first address after the program. False when something lies outside of the memory or the file; the memory may then
// hold a part of the program.
bool PortDol_Load(const uint8_t* dol, size_t dol_size, uint8_t* memory, uint32_t memory_base, uint32_t memory_size,
                  uint32_t* end);

#ifdef __cplusplus
}
#endif
