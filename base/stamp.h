// Tells whether a file is still the same one.
#pragma once

#include <filesystem>
#include <string>

namespace base {

// Another one whenever the file is written or replaced. To be compared within a run: on some disks, files get other
// numbers when the disk is plugged in again.
std::string StampOf(const std::filesystem::path& file);

// The same by size and time alone, which stay with the file.
std::string LastingStampOf(const std::filesystem::path& file);

} // namespace base
