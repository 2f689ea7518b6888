// Reads and compares version numbers of the program and of mods' updates.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace engine::update {

// Reads one to four numbers with dots between them, after an optional "v". After a failure `parts` means nothing.
bool ParseVersion(std::string_view text, std::vector<std::uint32_t>& parts);

// Gives -1, 0 or 1. A text that is no version equals every other.
int CompareVersions(std::string_view a, std::string_view b);
bool IsNewer(std::string_view a, std::string_view b);

} // namespace engine::update
