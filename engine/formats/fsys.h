// The game's FSYS archives: reading their members, and building changed archives from them.
//
// An opened archive and the names taken from it point into the caller's bytes, which must outlive them. Buffers that a
// function returns come from malloc; the caller frees them.
#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef struct FsysArchive {
  const uint8_t* data;
  uint64_t size;
  uint32_t count; // of the entries
  uint32_t table; // where the table of the entries' record offsets lies
} FsysArchive;

typedef struct FsysEntryInfo {
  uint16_t id; // the resource id
  uint32_t type;
  const char* name;      // empty when the archive doesn't hold it whole
  const char* full_name; // empty too when the entry has none
  uint32_t offset;
  uint32_t size; // unpacked
  uint32_t stored_size;
  uint8_t packed; // 1 for an LZSS container, else 0
} FsysEntryInfo;

typedef struct FsysReplacement {
  uint32_t index;
  const uint8_t* data; // unpacked; null only when `size` is 0
  uint32_t size;
} FsysReplacement;

typedef struct FsysAddition {
  uint16_t id; // an id that no other entry has
  const char* name;
  const uint8_t* data; // unpacked; null only when `size` is 0
  uint32_t size;
  uint32_t template_index; // the entry whose record the new one copies
} FsysAddition;

bool Fsys_Open(const void* data, size_t size, FsysArchive* out);

// Gives false when there is no such entry or its record lies outside the archive. Offsets and sizes are as the record
// says.
bool Fsys_Entry(const FsysArchive* archive, uint32_t index, FsysEntryInfo* out);

// Finds the first entry of exactly this name, or gives -1.
int Fsys_Find(const FsysArchive* archive, const char* name);

// Gives the member's unpacked bytes; null when it is damaged or doesn't lie inside the archive.
uint8_t* Fsys_Extract(const FsysArchive* archive, uint32_t index, uint32_t* out_size);

// The builders below leave their input alone. They return null when the archive or a change isn't sound, or when memory
// runs out.

// Gives some members new content, packed where the old one was.
uint8_t* Fsys_Rebuild(const uint8_t* data, size_t size, const FsysReplacement* replacements, size_t count,
                      size_t* out_size);

// Adds members, always packed. Takes only archives whose records lie in order, one right after another.
uint8_t* Fsys_RebuildAdded(const uint8_t* data, size_t size, const FsysAddition* additions, size_t count,
                           size_t* out_size);

// Adds one member. `Fsys_RebuildAdded` doesn't take the result.
uint8_t* Fsys_AddEntry(const uint8_t* data, size_t size, uint16_t id, uint32_t type, const char* name,
                       const uint8_t* payload, uint32_t payload_size, bool packed, size_t* out_size);

#ifdef __cplusplus
}
#endif
