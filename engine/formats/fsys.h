// The game's FSYS archives: reading their members, and building changed archives from them.
//
// An opened archive and the names taken from it point into the caller's bytes, which must outlive them. Buffers that a
// function returns come from malloc; the caller frees them.
#pragma once

#include <cstddef>
#include <cstdint>

extern "C" {

struct FsysArchive {
  const std::uint8_t* data;
  std::uint64_t size;
  std::uint32_t count; // of the entries
  std::uint32_t table; // where the table of the entries' record offsets lies
};

struct FsysEntryInfo {
  std::uint16_t id; // the resource id
  std::uint32_t type;
  const char* name;      // empty when the archive doesn't hold it whole
  const char* full_name; // likewise, or when the entry has none
  std::uint32_t offset;
  std::uint32_t size; // unpacked
  std::uint32_t stored_size;
  std::uint8_t packed; // 1 for an LZSS container, else 0
};

struct FsysReplacement {
  std::uint32_t index;
  const std::uint8_t* data; // unpacked; null only when `size` is 0
  std::uint32_t size;
};

struct FsysAddition {
  std::uint16_t id; // no other entry's
  const char* name;
  const std::uint8_t* data; // unpacked; null only when `size` is 0
  std::uint32_t size;
  std::uint32_t template_index; // the entry whose record the new one copies
};

bool Fsys_Open(const void* data, std::size_t size, FsysArchive* out);

// False when there is no such entry or its record lies outside the archive. Offsets and sizes are as the record says.
bool Fsys_Entry(const FsysArchive* archive, std::uint32_t index, FsysEntryInfo* out);

// The first entry of exactly this name, or -1.
int Fsys_Find(const FsysArchive* archive, const char* name);

// The member's unpacked bytes; null when it is damaged or doesn't lie inside the archive.
std::uint8_t* Fsys_Extract(const FsysArchive* archive, std::uint32_t index, std::uint32_t* out_size);

// The builders leave their input alone. Null when the archive or a change isn't sound, or when memory runs out.

// With new content for some members, packed where the old one was.
std::uint8_t* Fsys_Rebuild(const std::uint8_t* data, std::size_t size, const FsysReplacement* replacements,
                           std::size_t count, std::size_t* out_size);

// With more members, always packed. Takes only archives whose records lie in order, one right after another.
std::uint8_t* Fsys_RebuildAdded(const std::uint8_t* data, std::size_t size, const FsysAddition* additions,
                                std::size_t count, std::size_t* out_size);

// With one more member. `Fsys_RebuildAdded` doesn't take the result.
std::uint8_t* Fsys_AddEntry(const std::uint8_t* data, std::size_t size, std::uint16_t id, std::uint32_t type,
                            const char* name, const std::uint8_t* payload, std::uint32_t payload_size, bool packed,
                            std::size_t* out_size);
}
