// Provides memory with addresses that the game's data can hold in 32 bits: the console's main memory, where the console
// has it, and a range below 4 GiB for game data in this computer's form. Callable from C.
#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

// The range of the console's main memory. A second view of it lies at `kPortMemUncached`.
#define kPortMemStart 0x80000000U
#define kPortMemUncached 0xC0000000U
#define kPortMemSize 0x1800000U

// Reserves the main memory and the low range. Only the game calls this, once, before its first thread. False when
// either can't be had.
bool PortMem_ReserveMEM1(void);

// The console's main memory, or null when it isn't reserved.
void* PortMem_MEM1(void);

// Allocates zero-filled memory for game data, which is never freed. `alignment` is a power of two, or 0 for 16. The
// memory lies below 4 GiB, except in a program other than the game that finds no free range there. Never returns null:
// when memory runs out the process ends. Callable from any thread.
void* PortMem_LowAlloc(size_t size, size_t alignment);

// Whether game data may lie anywhere, because no range below 4 GiB was free.
bool PortMem_LowIsOrdinary(void);

// Starts the console's OS layer on the main memory. `arena_start` is a console address, or 0 for the usual one.
void PortMem_InitOS(uint32_t arena_start);

#ifdef __cplusplus
}
#endif
