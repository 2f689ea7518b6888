// Updates an application bundle: the new one waits beside it until a script puts it in place, once the launcher has
// ended.
#pragma once

#include "engine/update/layout.h"

#include <cstdint>

namespace engine::update {

std::filesystem::path MacStateFolder(const Layout& layout);

// Writes the script that changes the bundles.
std::string MacHelperScript(const std::filesystem::path& app, const std::filesystem::path& waiting,
                            const std::filesystem::path& previous, std::int64_t launcher_process, bool open_afterwards);

// Starts the script when an update waits; the launcher then has to end. False with an empty `error` when nothing waits.
bool MacApplyPending(const Layout& layout, std::string& error);

} // namespace engine::update
