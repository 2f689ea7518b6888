// What packs need to extend the game's archives and its list of them. `engine::formats::MakeFsys` writes an archive.
#pragma once

#include "base/bytes.h"
#include "engine/formats/fsys_write.h"

#include <string>
#include <utility>
#include <vector>

namespace cmr {

// An archive's id and its name without ".fsys".
using ListedArchive = std::pair<std::uint32_t, std::string>;

// Gives the archive's id. Like the other functions here, it throws `Fail` for a file that is cut short.
std::uint32_t pack_fsys_group(base::ByteView archive);

// Gives the members as they are stored, packed or not, without their full names. `file_name` only words the failure.
std::vector<engine::formats::FsysMember> pack_read_members(base::ByteView archive, const std::string& file_name = {});

// Makes "Jnfsys.toc" with more archives at its end.
base::Bytes pack_extend_toc(base::ByteView toc, const std::vector<ListedArchive>& archives);

} // namespace cmr
