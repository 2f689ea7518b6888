// Tells whether a file is still the same one.
#pragma once

#include <filesystem>
#include <string>

namespace base {

// Another one whenever the file is written or replaced.
std::string StampOf(const std::filesystem::path& file);

} // namespace base
