// Saves from elsewhere: whether the game here can take one, and what has to change for that.
#pragma once

#include "launcher/game/game_info.h"

namespace zorv {

// Checks whether the game here can take a save, and changes no file. False with a sentence for the player, and `check`
// as it was.
bool CheckImport(const std::filesystem::path& file, const std::string& disc, launcher::GameInfo::ImportCheck& check,
                 launcher::Text& error);

// The saves in an emulator's folders that the game can take, newest first.
std::vector<launcher::GameInfo::ImportOffer> FindImportable(const std::string& disc, const launcher::StopFlag& stop);

} // namespace zorv
