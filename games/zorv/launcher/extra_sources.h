// The discs and dumps of other games from which the game's assets can be added to.
#pragma once

#include "launcher/game/game_info.h"

namespace zorv {

const std::vector<launcher::GameInfo::ExtraSource>& ExtraSources();

} // namespace zorv
