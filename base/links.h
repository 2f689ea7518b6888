// Links that a player made for files which the programs replace.
#pragma once

#include <filesystem>

namespace base {

// The file that a link leads to, whether it exists or not; any other path as it is. Who replaces that file leaves the
// link in place.
std::filesystem::path BehindLinks(std::filesystem::path file);

} // namespace base
