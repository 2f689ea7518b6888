// Clears up in the folders that a run makes. Nothing is touched while a converter works there: it may have been started
// by another launcher, or by hand.
#pragma once

#include "engine/i18n/text.h"

#include <filesystem>
#include <optional>
#include <string>
#include <system_error>
#include <vector>

namespace port_claim {
class FolderClaims;
}

namespace launcher::extra {

// Those of one run, the models' first.
using MadeFolders = std::vector<std::filesystem::path>;

// Other makers' converters work in a folder named like the made one, with ".tmp", and claim nothing. So the launcher
// holds these names while any converter works for it. False while another run does.
bool ClaimWork(port_claim::FolderClaims& claims, const MadeFolders& folders);

// What a stopped run has left, and no later one goes on with. False while the folders are in use.
bool RemoveLeftovers(const MadeFolders& folders);

// Those of the names that nothing bears yet.
std::vector<std::filesystem::path> FreeWorkNames(const MadeFolders& folders);

// Clears these names after a run that made nothing. What bears one may also be the player's, who made it meanwhile: it
// goes to the trash, or stays where there is none. Gives a sentence for each that went or stays.
std::vector<engine::i18n::Text> WorkToTrash(const std::vector<std::filesystem::path>& work_names);

// The folders and all that lies beside them, the first one last. Gives the first error; nothing while they are in use.
std::optional<std::error_code> RemoveMade(const MadeFolders& folders);

// Why nothing was done, for the player.
engine::i18n::Text InUseText();

} // namespace launcher::extra
