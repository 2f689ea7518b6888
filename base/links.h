// Links that a player made for files and folders which the programs replace.
#pragma once

#include <filesystem>
#include <system_error>

namespace base {

// The file that a link leads to, whether it exists or not; any other path as it is. Replace that file, and the link
// stays.
std::filesystem::path BehindLinks(std::filesystem::path file);

// Whether nothing is there. False also for what can't be looked at, and for a link, or anything below it, whose target
// is missing: its disk may not be plugged in.
bool IsMissing(const std::filesystem::path& path);

// The one name of the place that a path leads to, whether it exists or not. It is absolute, and has no links, no "." or
// "..", and no separator at its end.
std::filesystem::path Resolved(const std::filesystem::path& path, std::error_code& error);

} // namespace base
