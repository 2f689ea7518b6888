// One line for people about how a save is being played: "Enhanced · Randomizer abc · cheats used".
#pragma once

#include "engine/playthrough/record.h"

#include <string>
#include <vector>

namespace engine::playthrough {

// In English, with the starters and options. Others look for "Randomizer " in it.
std::string Label(const Setup& setup);

// In the player's language, without them.
std::string DisplayLabel(const Setup& setup);

// For a save without a record; in English.
std::string UnknownLabel();

std::vector<std::string> WorldModIds(const Setup& setup);

} // namespace engine::playthrough
