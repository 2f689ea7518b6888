// The discs and dumps of other games from which the game's assets can be added to.
#pragma once

#include "launcher/game/game_info.h"

namespace zorv {

const std::vector<launcher::GameInfo::ExtraSource>& ExtraSources();

// Whether `extra_assets` in the settings folder holds what is made of the source.
bool IsMade(const std::filesystem::path& settings_folder, const launcher::GameInfo::ExtraSource& source);

// Whether the source's converter comes with this build, or lies beside the game all the same.
bool CanBeMade(const launcher::GameInfo::ExtraSource& source, const std::filesystem::path& game_folder);

// The sources of which something can be made or is there already, each without what this build can't make of it.
std::vector<launcher::GameInfo::ExtraSource> OfferedSources(const std::filesystem::path& game_folder,
                                                            const std::filesystem::path& settings_folder);

} // namespace zorv
