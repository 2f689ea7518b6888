// The names of creatures, items and moves, which only the player's disc has.
#pragma once

#include "engine/mods/data.h"

#include <cstdint>
#include <map>
#include <string>

namespace zorv {

struct GameNames {
  using List = std::map<std::uint32_t, std::string>;
  List species, items, moves, natures, abilities;

  // Returns an empty text where the game has no name for the number.
  std::string Species(std::uint32_t number) const { return Find(species, number); }
  std::string Item(std::uint32_t number) const { return Find(items, number); }
  std::string Move(std::uint32_t number) const { return Find(moves, number); }
  std::string Nature(std::uint32_t number) const { return Find(natures, number); }
  std::string Ability(std::uint32_t number) const { return Find(abilities, number); }

private:
  static std::string Find(const List& list, std::uint32_t number);
};

GameNames NamesIn(const engine::mods::DataCatalog& catalog);

} // namespace zorv
