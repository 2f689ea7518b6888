// Turns what mods bring beside their data files into disc files and rows: rooms, faces, models, cries, sounds, people
// and texts.
#pragma once

#include "engine/mods/load.h"

namespace zorv::data {

// Does the work that the mod loader leaves to the game (`LoadOptions::build_rows`). Anything that can't be used is left
// out with a message.
void BuildRooms(engine::mods::RowsJob& job);

} // namespace zorv::data
