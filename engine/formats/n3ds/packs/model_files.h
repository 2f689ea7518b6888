// How a converted model joins a pack: its archive, and its line in "tables.txt".
#pragma once

#include "engine/formats/n3ds/packs/files.h"

#include <cstdint>
#include <optional>
#include <string>

namespace n3ds {

// The first two lines of a pack's "tables.txt", with their line feeds. The count is that of the disc's own models.
inline constexpr char kTablesHead[] = "format 1\npkxcount 419\n";

// The list of archives. A pack spells it as its disc does, in whichever case.
inline constexpr char kTocName[] = "Jnfsys.toc";

// Gives the spelling in the pack's folder "files", or `kTocName` when it has none.
std::string toc_name_in(const std::string& pack_folder);

// Gives a model number its archive. Without one, a creature keeps the model of the row that it copies.
std::string model_line(std::int64_t model_number, std::optional<std::uint32_t> archive_id);

// Copies `archive` + ".fsys" from the run's folder of converted models into the pack, when it is there.
void copy_model_archive(const std::string& models_folder, const std::string& archive, const PackFiles& files);

} // namespace n3ds
