// What the mod loader has to know of the game. Whoever loads mods starts from these options, so that all see the same.
#pragma once

#include "engine/mods/load.h"

namespace zorv::content {

// For the disc that the process has open, once its main program is known. The folder of the mods and their list are
// missing.
engine::mods::LoadOptions GameLoadOptions();

} // namespace zorv::content
