// The files of the game in a decrypted dump.
#pragma once

#include "engine/formats/n3ds/dump/byte_file.h"

#include <cstdint>
#include <map>
#include <string>

namespace n3ds {

// More than such a game can load at once: the limit of every file, member and table that is read whole.
inline constexpr std::uint64_t kLargestMember = 128 << 20;

struct Extent {
  std::uint64_t offset = 0;
  std::uint64_t size = 0;
};

// It is read-only once it is built, so threads may share it.
struct RomFs {
  // Throws when the partition is missing, encrypted, damaged or cut short. A dump may lack the padding at its end.
  RomFs(ByteFile dump, std::uint64_t ncch_offset);

  // `where` tells the place in the dump. Both throw for a path that isn't there.
  Extent where(const std::string& path) const;
  base::Bytes read(const std::string& path) const;

  std::map<std::string, Extent> files; // by paths like "a/0/9/4"; offsets count from the file data
  ByteFile file;
  std::string product_code;
  std::uint64_t level3_offset = 0;
  std::uint64_t data_offset = 0; // counts from `level3_offset`
};

// Finds where the game's partition starts. Throws, with advice for the player, for what isn't the decrypted game.
std::uint64_t find_ncch(const ByteFile& file, int partition);

RomFs open_dump(const std::string& path, int partition = 0);

} // namespace n3ds
