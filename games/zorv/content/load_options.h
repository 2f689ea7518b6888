// What the mod loader has to know of the game. Whoever loads mods starts from these options, so that all see the same.
#pragma once

#include "engine/mods/load.h"

namespace zorv::content {

// Returns the options for the disc that the process has open. Call it once the disc's main program is known, and add
// the folder of the mods and their list.
engine::mods::LoadOptions GameLoadOptions();

} // namespace zorv::content
