// Tells which saves the game would refuse because they hold more than its tables have.
#pragma once

#include "games/zorv/tools/tool.h"

#include <span>

namespace zorv::tools {

// Returns the program's exit code.
int CheckSaves(Tool& tool, std::span<const char* const> files);

} // namespace zorv::tools
