// Puts the handheld game's data into the table formats of the battle game.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/json/json.h"
#include "engine/formats/n3ds/data/nuvo.h"

#include <string>
#include <vector>

namespace n3ds::gen4 {

// The names are English, and stand by number.
struct Names {
  std::vector<std::string> species, moves, abilities, items;
};

// What the tables are made from.
struct Gen4 {
  Nuvo& nuvo;
  const cmr::Json& lists; // "gen4_tables.json"
  bool gen4_values;
  std::vector<int> tm;          // the move of each of the battle game's machines
  std::vector<std::string> tm7; // the names of the handheld game's machines
  Names names;

  // Gives the member `key` of the list `name`, when the Gen 4 values are on and it has one.
  const cmr::Json* gen4_value(std::string_view name, std::string_view key) const;
  LevelUpList learnset7(int species) const;
};

base::Bytes personal_table(const Gen4& source);
base::Bytes evolution_table(const Gen4& source);
base::Bytes learnset_table(const Gen4& source);
base::Bytes machine_table(const Gen4& source);
base::Bytes move_table(const Gen4& source);
base::Bytes message_file(const Names& names);

} // namespace n3ds::gen4
