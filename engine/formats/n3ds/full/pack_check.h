// Looks over a finished Gen 5-7 pack before it is installed.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace n3ds {

// Gives the problems, each in parentheses; none for a sound pack. A file that can't be read is the last problem, and
// throws nothing. The faces count only when they were made and `skip_text` doesn't name them.
std::vector<std::string> check_pack(const std::filesystem::path& pack_folder, std::uint64_t expected_species,
                                    std::string_view skip_text, bool faces_made);

} // namespace n3ds
