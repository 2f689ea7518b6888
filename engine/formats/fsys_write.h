// Makes new FSYS archives from their members.
#pragma once

#include "base/bytes.h"

#include <optional>
#include <span>
#include <string>

namespace engine::formats {

struct FsysMember {
  std::uint32_t id = 0; // the whole identifier word; its upper half is the resource id
  std::uint32_t type = 0;
  std::string name{};
  std::string full_name{};                      // most members have none
  base::Bytes stored{};                         // the content as the archive keeps it
  std::optional<std::uint32_t> unpacked_size{}; // only for an LZSS container
};

// Gives the same member with its content packed.
FsysMember Packed(FsysMember member);

// Gives the first bytes of an archive, up to its id.
base::Bytes FsysStart(std::uint32_t archive_id);

base::Bytes MakeFsys(std::uint32_t archive_id, std::span<const FsysMember> members);

} // namespace engine::formats
