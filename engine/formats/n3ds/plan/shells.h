// Chooses the species of the game whose model is the template, or shell, for a creature that the game lacks.
#pragma once

#include "engine/formats/n3ds/data/records.h"

#include <map>
#include <utility>
#include <vector>

namespace n3ds {

// The key is the game's type; each entry is the height and the national number of a species that can serve.
using ShellsByType = std::map<int, std::vector<std::pair<int, int>>>;

// The species of the first two generations can, but for those that have become Fairies since.
bool can_be_shell(int nat);
void add_shell(ShellsByType& shells, int nat, const PersonalRec& record);

// Picks a species of the creature's type, or else of type 0: the one nearest to its height. Throws, with a sentence for
// the player, when there is none of either.
int pick_from(const ShellsByType& shells, const PersonalRec& record);

} // namespace n3ds
