// The launcher for any game.
#pragma once

#include "launcher/game/game_info.h"

namespace launcher {

// Shows the launcher's window until the player closes it, and returns the program's exit code. Call it once in a
// process.
int Run(const GameInfo& info);

} // namespace launcher
