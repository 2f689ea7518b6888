// The moves of the Gen 5-7 pack: their rows, what they do in battle, and how much of that the game can do.
#pragma once

#include "engine/formats/cmr/json/json.h"

#include <string>
#include <utility>
#include <vector>

namespace n3ds {

class Nuvo;

struct MovesBuilt {
  std::vector<std::vector<std::pair<std::string, cmr::Json>>> rows; // for each language: unique name, row
  cmr::Json specs;                                                  // unique name -> battle effects
  cmr::Json report;                                                 // an entry for every move
};

// `tables` is the document "gen57_tables.json", `zorv_moves` the game's move table, `langs` codes of the dump.
MovesBuilt build_all_moves(Nuvo& dump, const cmr::Json& tables, const cmr::Json& zorv_moves,
                           const std::vector<std::string>& langs);

} // namespace n3ds
