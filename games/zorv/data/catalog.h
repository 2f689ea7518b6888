// The game's tables, names and texts for data mods, as the player's disc holds them.
#pragma once

#include "engine/mods/data.h"

#include <string>

namespace zorv::data {

// Reads archive entries through `read_entry`, and the names of the rooms from the disc that the process has open.
// False, with a reason, when the disc hasn't the game's tables. Throws `port_disc::ReadFailed` when the drive fails.
bool BuildDataCatalog(const engine::mods::EntryReader& read_entry, engine::mods::DataCatalog& catalog,
                      std::string& error);

// Judges a mod's replacement for an archive entry. A script is checked, and gets the numbers of the added rows that it
// names; entries of other types pass.
bool CheckModEntry(int file_type, const std::string& mod, base::Bytes& content,
                   const std::vector<engine::mods::AddedRow>& rows, std::string& error);

} // namespace zorv::data
