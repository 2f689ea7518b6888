// The launcher for any game.
#pragma once

#include "launcher/game/game_info.h"

namespace launcher {

// Shows the launcher's window until the player closes it, and returns the program's exit code. Once in a process.
int Run(const GameInfo& info);

} // namespace launcher
