// Tells what editors, file managers and version control leave behind. The check doesn't look into such files, so
// nothing may use them: not the loader, not the packer and not the updater.
#pragma once

#include <string_view>

namespace engine::mods {

// The path has "/" between its parts.
bool IsJunkPath(std::string_view path);

} // namespace engine::mods
