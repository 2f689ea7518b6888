// Checks and patches the game's compiled scripts.
//
// A script that refers to something whose number is only known once all mods are loaded holds a placeholder made from
// its name.
#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

// Whether the file is well formed. If not, `error` says why, when there is room for it.
bool Rudo_Validate(const uint8_t* data, size_t size, char* error, size_t error_size);

uint32_t Rudo_FlagPlaceholder(const char* name);
uint32_t Rudo_FloorPlaceholder(const char* name);
uint32_t Rudo_PersonPlaceholder(const char* name);
uint32_t Rudo_BattlePlaceholder(const char* name);
uint32_t Rudo_ItemPlaceholder(const char* name);
uint32_t Rudo_SpeciesPlaceholder(const char* name);
uint32_t Rudo_SongPlaceholder(const char* name);

// These two replace every number that equals one of the `count` values of `from` by the value at the same place of
// `to`, and return how many they replaced. A damaged file is left alone.

// Replaces integer literals of the code.
size_t Rudo_ReplaceInts(uint8_t* data, size_t size, const uint32_t* from, const uint32_t* to, size_t count);

// Replaces the first (`which` 0) or second (1) id of the people that the script refers to.
size_t Rudo_RemapPeople(uint8_t* data, size_t size, unsigned which, const uint32_t* from, const uint32_t* to,
                        size_t count);

// Gives the index of the function of exactly this name, or -1.
int Rudo_FindFunction(const uint8_t* data, size_t size, const char* name);

#ifdef __cplusplus
}
#endif
