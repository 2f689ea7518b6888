// Proves on the player's own disc that data mods change exactly what they say.
#pragma once

#include "games/zorv/tools/tool.h"

namespace zorv::tools {

// Returns the program's exit code.
int SelfTest(Tool& tool, const engine::mods::DataCatalog& catalog);

} // namespace zorv::tools
