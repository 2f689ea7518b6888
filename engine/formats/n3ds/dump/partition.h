// Finds the way to the game in a cartridge image or an installable package. The caller puts a refusal into words.
#pragma once

#include "engine/formats/n3ds/dump/byte_file.h"

#include <cstdint>
#include <string>

namespace n3ds {

enum class Refusal {
  kNone,
  kNoDump,
  kOtherPackage, // begins like an installable package, but is of another type
  kPackageCutShort,
  kPackageEncrypted,
  kUpdate,
  kExtraContent,
  kNoGame,
  kNoPartition,
  kPartitionEncrypted,
};

struct GamePlace {
  Refusal refusal = Refusal::kNone;
  bool is_package = false;
  std::uint64_t title_id = 0; // only of a package
  std::uint64_t offset = 0;   // where the partition is; 0 when a cartridge has none of that number
};

// `partition` counts only for a cartridge.
GamePlace locate_game(const ByteFile& file, int partition);

struct PartitionHeader {
  Refusal refusal = Refusal::kNone;
  std::string product_code;
  std::uint64_t file_system = 0; // where it starts in the dump
};

PartitionHeader read_partition_header(const ByteFile& file, std::uint64_t offset);

} // namespace n3ds
