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

// The folders of one run, the models' first.
using MadeFolders = std::vector<std::filesystem::path>;

// Other makers' converters work in a folder named like the made one, with ".tmp", and claim nothing. So the launcher
// holds these names while any converter works for it. Gives false while another run holds them.
bool ClaimWork(port_claim::FolderClaims& claims, const MadeFolders& folders);

// Removes what a stopped run has left and no later run goes on with. Gives false while the folders are in use.
bool RemoveLeftovers(const MadeFolders& folders);

// The work names that are still free.
std::vector<std::filesystem::path> FreeWorkNames(const MadeFolders& folders);

// Clears these names after a run that made nothing. What bears one may also be the player's, who made it meanwhile: it
// goes to the trash, or stays where there is none. Gives a sentence for each that went or stays.
std::vector<engine::i18n::Text> WorkToTrash(const std::vector<std::filesystem::path>& work_names);

// Removes the folders and all that lies beside them, the first one last. Gives the first error; nothing while they are
// in use.
std::optional<std::error_code> RemoveMade(const MadeFolders& folders);

// Tells the player why nothing was done.
engine::i18n::Text InUseText();

} // namespace launcher::extra
