// Memory that stands in for tables without a description: a program that uses it is stopped with the table's name.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace zorv::port {

struct GuardedTable {
  const char* name = ""; // the pointer is kept
  std::size_t size = 0;
  std::uint8_t* start = nullptr; // set by `GuardTables`
};

// Gives every table its place. Where game data lies in ordinary memory, the places are plain zeros. False when the
// memory can't be protected.
bool GuardTables(std::span<GuardedTable> tables);

} // namespace zorv::port
