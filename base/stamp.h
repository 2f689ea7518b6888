// Tells whether a file is still the same one.
#pragma once

#include <filesystem>
#include <string>

namespace base {

// A text that changes whenever the file is written or replaced. Compare stamps only within one run: on some disks,
// files get other numbers when the disk is plugged in again.
std::string StampOf(const std::filesystem::path& file);

// A stamp of the size and the time alone, which stay the same when the disk is plugged in again.
std::string LastingStampOf(const std::filesystem::path& file);

} // namespace base
