// What the game and the mods tell the conversion of the common module beforehand.
#pragma once

#include "base/bytes.h"
#include "games/zorv/port/common_module.h"

#include <optional>
#include <string>
#include <vector>

namespace zorv::port {

// Holds what a `ZORVAddedRow` says.
struct AddedRow {
  std::string table;
  std::uint32_t number = 0;
  std::uint32_t entry = 0;
  std::uint32_t copy_of = 0;
  base::Bytes bytes;
};

// Holds what a `ZORVExtraRow` says.
struct ExtraRows {
  struct Patch {
    std::uint32_t offset = 0;
    std::uint32_t width = 0;
    std::uint32_t value = 0;
  };

  std::string table;
  std::int32_t row = -1;
  std::uint32_t count = 0;
  std::int32_t copy_of = -1;
  std::vector<Patch> patches;
};

struct Settings {
  std::vector<AddedRow> added_rows;
  std::vector<ExtraRows> extra_rows;
  std::optional<ExtraRows> modern_type;
  void (*species_rows_hook)(void* rows, std::uint32_t count) = nullptr;
  void (*ability_capsule)() = nullptr;
  bool main_program_is_mapped = false; // false: console addresses are used as they are
  std::vector<ZORVMainMapEntry> main_program;
  void (*script_block_sink)(std::uint32_t address, std::uint8_t* bytes, std::uint32_t size) = nullptr;

  // Where an address of the main program lies in this process; nothing when no part of the map holds it.
  std::optional<std::uintptr_t> MainProgramPlace(std::uint32_t address) const;
};

Settings& TheSettings();

} // namespace zorv::port
