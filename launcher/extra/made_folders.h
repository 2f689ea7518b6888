// Clears up in the folders that a run makes. Nothing is touched while a converter works there: it may have been started
// by another launcher, or by hand.
#pragma once

#include "engine/i18n/text.h"

#include <filesystem>
#include <optional>
#include <string>
#include <system_error>
#include <vector>

namespace launcher::extra {

// Those of one run, the models' first.
using MadeFolders = std::vector<std::filesystem::path>;

// Other makers' converters work in a folder named like the made one, with ".tmp". Gives those names that nothing bears
// yet: after a run, what bears one is the run's. What bears another may be the player's.
std::vector<std::filesystem::path> FreeWorkNames(const MadeFolders& folders);

// What a stopped run has left, also under these names, and no later one goes on with. False while the folders are in
// use.
bool RemoveLeftovers(const MadeFolders& folders, const std::vector<std::filesystem::path>& work_names = {});

// The folders and all that lies beside them, the first one last. Gives the first error; nothing while they are in use.
std::optional<std::error_code> RemoveMade(const MadeFolders& folders);

// Why nothing was done, for the player.
engine::i18n::Text InUseText();

} // namespace launcher::extra
