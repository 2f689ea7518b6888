// Lists and swaps folders. They may hold anything or be missing: a listing leaves out what can't be read.
#pragma once

#include <filesystem>
#include <functional>
#include <system_error>
#include <vector>

namespace base {

// Both follow links, and are false for what can't be looked at.
bool IsFolder(const std::filesystem::path& path);
bool IsFile(const std::filesystem::path& path);

// Lists what lies directly in the folder, sorted by name. After an error the list may lack some of it.
std::vector<std::filesystem::directory_entry> ListFolder(const std::filesystem::path& folder, std::error_code& error);
std::vector<std::filesystem::directory_entry> ListFolder(const std::filesystem::path& folder);

// Shows `visit` each regular file at any depth, in no order, until it returns false. Links to folders aren't followed.
void VisitFilesBelow(const std::filesystem::path& folder,
                     const std::function<bool(const std::filesystem::directory_entry&)>& visit);

// Lets two folders change places in one step where the file system can do that. Elsewhere `target` bears the name
// `aside` for a moment, and whatever had that name is removed. After a failure both are where they were.
std::error_code Swap(const std::filesystem::path& fresh, const std::filesystem::path& target,
                     const std::filesystem::path& aside);

// Renames the folder to `doomed`, which may be taken, and removes it there with all that it holds: a removal that is
// broken off leaves nothing under the folder's own name. A missing folder is no error.
std::error_code RemoveByWayOf(const std::filesystem::path& folder, const std::filesystem::path& doomed);

} // namespace base
