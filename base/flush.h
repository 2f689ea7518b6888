// Waits until what was written is on the disk, where it outlives a power cut. A file system that can't do that counts
// as done.
#pragma once

#include <filesystem>
#include <system_error>

namespace base {

// Flushes the content of a file, or the names in a folder.
std::error_code Flush(const std::filesystem::path& path);
std::error_code Flush(int descriptor);

// Flushes the name of a file or folder. Call it after you make or rename one.
std::error_code FlushName(const std::filesystem::path& path);

// Flushes a folder with all that it holds. Call it before the folder takes the place of another. Links aren't followed.
std::error_code FlushTree(const std::filesystem::path& folder);

// Makes a folder and those above it that are missing, and flushes their names.
std::error_code MakeFolders(const std::filesystem::path& folder);

} // namespace base
