// Gives the game the abilities that it lacks: their battle definitions, their texts, and every species' hidden one.
// `data` is the document "gen57_tables.json".
#pragma once

#include "engine/formats/cmr/json/json.h"

#include <set>
#include <string>
#include <utility>
#include <vector>

namespace n3ds {

class Nuvo;

// Gives the numbers of all new abilities that the dump names, ascending.
std::vector<int> new_abilities(Nuvo& dump);

// `definitions` becomes an object of those that have one, `report` an array with an entry for every new ability.
void build_all_abilities(Nuvo& dump, const cmr::Json& data, cmr::Json& definitions, cmr::Json& report);

// Writes the text of "abilities.txt". The description of an ability that isn't in `with_effect` says that it has none.
std::string ability_lines(Nuvo& dump, const cmr::Json& data, const std::vector<int>& ids,
                          const std::set<int>& with_effect);

// Gives (species, ability), ascending, for the species whose hidden ability is a third one.
std::vector<std::pair<int, int>> build_hidden(Nuvo& dump, int last_species);

} // namespace n3ds
