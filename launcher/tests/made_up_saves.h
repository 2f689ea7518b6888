// Saves of a made-up game, whose hooks fill all that the Save page can show. A save is a card file whose first bytes
// are its text: "ALEX", or "damaged".
#pragma once

#include "launcher/game/game_info.h"

namespace launcher {

// Writes the text in place of whatever `file` held.
void WriteMadeUpSave(const std::filesystem::path& file, const std::string& text);
std::string ReadMadeUpSave(const std::filesystem::path& file);

// Adds slots below `folder`. Trades, copies and edits are written into the save files.
void AddMadeUpSaves(GameInfo& info, const std::filesystem::path& folder);

} // namespace launcher
