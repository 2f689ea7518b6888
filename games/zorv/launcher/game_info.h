// Describes this game to the launcher.
#pragma once

#include "games/zorv/launcher/command_line.h"
#include "launcher/game/game_info.h"

namespace zorv {

// `arguments` are all of the launcher's own. Call it once, after `cli::Apply`.
launcher::GameInfo DescribeGame(const cli::Options& options, const std::vector<std::string>& arguments);

} // namespace zorv
