// Links that a player made for files and folders which the programs replace.
#pragma once

#include <filesystem>
#include <system_error>

namespace base {

// The file that a link leads to, whether it exists or not; any other path as it is. Who replaces that file leaves the
// link in place.
std::filesystem::path BehindLinks(std::filesystem::path file);

// Whether nothing is there. What can't be looked at may be there, and so may what a link leads to, if only that were
// back in its place: a disk that isn't plugged in.
bool IsMissing(const std::filesystem::path& path);

// The one name of what the path leads to, whether it exists or not: absolute, without links, "." and "..", and without
// a separator at its end.
std::filesystem::path Resolved(const std::filesystem::path& path, std::error_code& error);

} // namespace base
