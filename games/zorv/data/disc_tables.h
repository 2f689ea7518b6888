// The game's tables outside its common module, and the name lists that belong to the numbers in all of its tables.
#pragma once

#include "engine/mods/data.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace zorv::data {

struct DiscTable {
  std::string name;
  std::uint32_t row_size = 0;
  std::vector<engine::mods::DataField> fields{};
  // Each archive has an entry of the table's name that holds its rows and nothing else.
  std::vector<std::string> archives{};
  // Without archives the rows lie at this address of the main program.
  std::uint32_t address = 0;
  std::uint32_t row_count = 0;
};
std::span<const DiscTable> DiscTables();

// The name list of a field's values; empty for most fields.
std::string_view NamesOfValues(std::string_view table, std::string_view field);

// The names of the story's trainers, each with a NUL behind it, in the order of the table "story_trainers".
inline constexpr const char* kTeamArchive = "teams.fsys";
inline constexpr const char* kTrainerNames = "story_trainer_names";

} // namespace zorv::data
