// How a save is being played, for the launcher's Save page.
#pragma once

#include "launcher/game/game_info.h"

namespace zorv {

// Adds to the summary how the save on the card is being played. `data` is that of its card file.
void AddSetup(base::ByteView data, launcher::SaveSummary& summary);

// The ready-made style that a randomizer's settings code stands for, or "Custom"; empty for what is no code.
std::string RandomizerStyle(const std::string& code);

} // namespace zorv
