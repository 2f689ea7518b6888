// What the folders of earlier runs say of themselves. One whose files are missing or damaged is never current.
#pragma once

#include "engine/formats/cmr/json/json.h"

#include <filesystem>
#include <string>

namespace n3ds {

// Null for a file that is missing or damaged.
cmr::Json read_record(const std::filesystem::path& file);
// As the packs have their JSON files.
std::string record_text(const cmr::Json& record, bool crlf);
// Whether `record` has every member of `members`, with the same kind and value.
bool has_members(const cmr::Json& record, const cmr::Json& members);

// "converter", "dump", "make" and "lists": who made a Gen 5-7 pack, from what, and by which recipe.
cmr::Json maker_members(const std::string& fingerprint, const std::string& lists);

// What was made before its lists were written down is current with any.
bool models_are_current(const std::filesystem::path& models_mod, const std::string& fingerprint,
                        const std::string& lists);
// It must have cries when the folder of lists names any.
bool gen4_pack_is_current(const std::filesystem::path& gen4_pack, const std::filesystem::path& lists);

// The Gen 4 pack's list of archives, which the Gen 5-7 pack extends.
std::filesystem::path toc_of(const std::filesystem::path& gen4_pack);
bool fits_gen4_pack(const std::filesystem::path& gen57_pack, const std::filesystem::path& gen4_pack);
bool gen57_pack_is_complete(const std::filesystem::path& gen57_pack, const std::filesystem::path& gen4_pack,
                            const std::string& fingerprint, const std::string& lists);

} // namespace n3ds
