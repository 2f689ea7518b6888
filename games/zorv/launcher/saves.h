// What the launcher shows of the game's saves, and which game each belongs to.
#pragma once

#include "games/zorv/save/save.h"
#include "launcher/game/game_info.h"

namespace zorv {

using launcher::SaveSummary;
using launcher::StopFlag;

// Functions with a slot work on the card in that folder, the others on the active one. The disc only serves names.
launcher::GameInfo::SaveRow SaveRowOf(const std::filesystem::path& slot);
SaveSummary ReadSave(const std::string& disc, const StopFlag& stop);
SaveSummary ReadSaveOf(const std::filesystem::path& slot, const std::string& disc, const StopFlag& stop);
// Returns nothing when there is no save, and the card's folder when there may be one that can't be read.
std::filesystem::path SaveFileOf(const std::filesystem::path& slot);
// Where the files lie that tell how a save is played, be they there or not: its record and its extension file.
std::vector<std::filesystem::path> SetupFilesOf(const std::filesystem::path& save_file);
// The folder of a card, "Card A" or another; an empty slot stands for the active one.
std::filesystem::path CardFolderOf(const std::filesystem::path& slot, const std::string& card);

// What a save holds, without how it is being played.
SaveSummary SummaryOf(const save::Save& save, const std::string& disc, const StopFlag& stop);

// Why the chosen disc won't load a save of that game; empty when it will.
launcher::Text WrongEditionText(save::Edition edition);
launcher::Text WrongEditionOf(const std::filesystem::path& save_file);
launcher::Text EditionRefusal(std::int32_t answer); // `answer` tells which game the save is from: 1 for Tessiv

// Changes the looks of a playthrough to those of a preset. False with a sentence.
bool SetLooks(const std::filesystem::path& setup_file, const std::string& preset, launcher::Text& error);

} // namespace zorv
