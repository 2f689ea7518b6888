// Where the game's common module keeps its tables.
#pragma once

#include "base/bytes.h"

#include <map>
#include <string>

namespace zorv::data {

struct ModuleTable {
  std::uint32_t offset = 0; // of row 0 in the module's file
  std::uint32_t row_count = 0;
};

// The described tables that the module announces and holds whole, by name. Empty when it is no module of the game.
std::map<std::string, ModuleTable> FindModuleTables(base::ByteView module);

} // namespace zorv::data
