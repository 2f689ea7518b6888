// The tables of the game's common module, "common_rel": where its prolog announces them, and what their rows hold.
#pragma once

#include "engine/formats/data_table.h"

#include <cstdint>
#include <span>
#include <string_view>

namespace zorv::data {

// A variable of the main program that gets the address of a table, or of its row count where the name ends in
// "_number".
struct RelGlobal {
  std::uint32_t address = 0;
  const char* name = "";
};
std::span<const RelGlobal> RelGlobals();

// Not every announced table has a description. The names of the fields are those that mods use.
std::span<const DataTableDesc* const> DescribedTables();

// Returns null for tables without a description.
const DataTableDesc* FindDescribedTable(std::string_view name);

} // namespace zorv::data
