// The names of creatures and items, which only the player's disc has.
#pragma once

#include "engine/mods/data.h"

#include <cstdint>
#include <map>
#include <string>

namespace zorv {

struct GameNames {
  std::map<std::uint32_t, std::string> species;
  std::map<std::uint32_t, std::string> items;
};

GameNames NamesIn(const engine::mods::DataCatalog& catalog);

} // namespace zorv
