// Says in one line for people how a save is being played: "Enhanced · Randomizer abc · cheats used".
#pragma once

#include "engine/playthrough/record.h"

#include <string>
#include <vector>

namespace engine::playthrough {

// Writes English, with the starters and options. The list of saves looks for "Randomizer " in it.
std::string Label(const Setup& setup);

// Writes the player's language, without the starters and options.
std::string DisplayLabel(const Setup& setup);

// Gives the line for a save without a record, in English.
std::string UnknownLabel();

std::vector<std::string> WorldModIds(const Setup& setup);

} // namespace engine::playthrough
