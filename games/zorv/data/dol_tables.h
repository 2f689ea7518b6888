// The tables that lie at fixed addresses in the game's main program.
#pragma once

#include <cstdint>
#include <span>

namespace zorv::data {

struct DolTable {
  const char* name = "";
  std::uint32_t address = 0;
  std::uint32_t size = 0;
};
std::span<const DolTable> DolTables();

} // namespace zorv::data
