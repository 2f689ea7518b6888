// Lists folders that may hold anything or be missing: what can't be read is left out.
#pragma once

#include <filesystem>
#include <functional>
#include <vector>

namespace base {

// Links are followed. What can't be looked at is neither.
bool IsFolder(const std::filesystem::path& path);
bool IsFile(const std::filesystem::path& path);

// What lies directly in the folder, sorted by name.
std::vector<std::filesystem::directory_entry> ListFolder(const std::filesystem::path& folder);

// Shows `visit` each regular file at any depth, in no order, until it returns false. Links to folders aren't followed.
void VisitFilesBelow(const std::filesystem::path& folder,
                     const std::function<bool(const std::filesystem::directory_entry&)>& visit);

} // namespace base
