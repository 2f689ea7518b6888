/*
 * Keeps one set of settings for the whole process. The `PortZORV_` functions fill it from plain
 * arrays, numbers and function pointers, and other code reads it through `TheSettings`. Each
 * setter replaces what an earlier call left, so calling one again doesn't add to it. Nothing here
 * locks, so setting and reading at the same time needs care by the callers.
 */
#include "games/zorv/port/settings.h"

#include <span>

namespace zorv::port {

Settings& TheSettings() {
  static Settings settings;
  return settings;
}

std::optional<std::uintptr_t> Settings::MainProgramPlace(std::uint32_t address) const {
  // Without a map, an address stands for itself.
  if (!main_program_is_mapped) return address;
  for (const ZORVMainMapEntry& entry : main_program) {
    // Subtracting avoids `start + length`, which could overflow. With start 0x1000 and length
    // 0x100, 0x10FF is inside and 0x1100 is not.
    if (address < entry.start || address - entry.start >= entry.length) continue;
    return reinterpret_cast<std::uintptr_t>(entry.memory) + (address - entry.start);
  }
  return std::nullopt;
}

namespace {

ExtraRows CopyOf(const ZORVExtraRow& row) {
  ExtraRows copy = {row.table, row.row, row.count, row.copy_of, {}};
  for (std::size_t i = 0; i < row.patch_count; ++i) {
    // Patches lie in one flat array, three numbers each: offset, width and value.
    const std::uint32_t* patch = row.patches + 3 * i;
    copy.patches.push_back({.offset = patch[0], .width = patch[1], .value = patch[2]});
  }
  return copy;
}

} // namespace
} // namespace zorv::port

using zorv::port::TheSettings;

void PortZORV_SetAddedRows(const ZORVAddedRow* rows, std::size_t count) {
  auto& kept = TheSettings().added_rows;
  kept.clear();
  for (const ZORVAddedRow& row : std::span(rows, count)) {
    // The bytes are copied, so the caller's buffer for them may go away afterwards.
    kept.push_back({row.table, row.number, row.entry, row.copy_of, {row.bytes, row.bytes + row.size}});
  }
}

void PortZORV_SetExtraRows(const ZORVExtraRow* rows, std::size_t count) {
  auto& kept = TheSettings().extra_rows;
  kept.clear();
  for (const ZORVExtraRow& row : std::span(rows, count)) kept.push_back(zorv::port::CopyOf(row));
}

void PortZORV_SetModernType(std::int32_t on, std::int32_t kind, std::int32_t sprite, std::int32_t small_sprite,
                            std::int32_t name) {
  constexpr std::int32_t kNewRow = 18;
  constexpr std::int32_t kLikeRow = 16;
  // Keeps the bits of a negative number: -1 becomes 0xFFFFFFFF.
  const auto value = [](std::int32_t number) { return static_cast<std::uint32_t>(number); };
  auto& kept = TheSettings().modern_type;
  // Cleared first, so any `on` other than 1 removes an earlier row.
  kept.reset();
  if (on != 1) return;
  kept = {"zokusei_data",
          kNewRow,
          1,
          kLikeRow,
          {{.offset = 0, .width = 1, .value = value(kind)},
           {.offset = 2, .width = 2, .value = value(sprite)},
           {.offset = 4, .width = 2, .value = value(small_sprite)},
           {.offset = 8, .width = 4, .value = value(name)}}};
}

void PortZORV_SetSpeciesRowsHook(void (*hook)(void*, std::uint32_t)) { TheSettings().species_rows_hook = hook; }

void PortZORV_SetAbilityCapsuleFunction(void (*function)()) { TheSettings().ability_capsule = function; }

void PortZORV_SetMainProgramMap(const ZORVMainMapEntry* entries, std::size_t count) {
  // An array with no entries still counts as a map, and then no address is found. With a null
  // pointer, `count` must be 0.
  TheSettings().main_program_is_mapped = entries != nullptr;
  TheSettings().main_program.assign(entries, entries + count);
}

void PortZORV_SetScriptBlockSink(void (*sink)(std::uint32_t, std::uint8_t*, std::uint32_t)) {
  TheSettings().script_block_sink = sink;
}
