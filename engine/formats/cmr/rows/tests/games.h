// Both games' tables in memory, for tests to change single values of.
#pragma once

#include "base/text.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/rows/species.h"
#include "engine/formats/cmr/source/tests/memory_source.h"
#include "engine/formats/fsys_write.h"
#include "testkit/converters/discs.h"

#include <algorithm>

namespace cmr {

// The tables have the names of the made-up discs. Machine i teaches move 1 + 3i, as the battle disc's first 50 do.
struct MemoryTables final : ZorvTables {
  // Only moves before `kFirstGen4Move` have names, though "waza_data" goes on to row 374.
  MemoryTables() {
    for (int row = 0; row < 375; ++row) {
      rows["waza_data"][row] = {{"iryoku", 40}, {"seqId", 5}, {"addFightKoukaAvg", 0}, {"wazawzxdataId", 1000 + row}};
    }
    for (int row = 1; row < kFirstGen4Move; ++row) lists["move"][row] = base::Fmt("Move%04d", row);
    // "ITEM 0001" has number 101, so an item's number differs from the one in its name and a
    // missing conversion shows.
    for (int row = 1; row < 100; ++row) lists["item"][100 + row] = base::Fmt("ITEM %04d", row);
    for (int row = 0; row < kPortMachines; ++row) rows["tm_moves"][row]["wazaID"] = 1 + 3 * row;
    for (int row = 0; row < kPortTutors; ++row) rows["wazaoshie_data"][row]["id"] = 1 + row;
    for (int row = 0; row <= kLastSpeciesRow; ++row) rows["vorling_data"][row]["numVorling"] = 0;
    // Three shops share one list of goods, which starts at row 20.
    for (const int row : {9, 10, 11}) rows["shopData"][row]["goodsIdx"] = 20;
    rows["shopGoods"] = {{20, {{"value", 3}}}, {21, {{"value", 4}}}, {22, {{"value", 0}}}};
  }

  // Asks `contains` first, because `[]` would add an empty list instead of failing.
  Names names(const std::string& list) override {
    if (!lists.contains(list)) throw Fail("no list");
    return {lists[list].begin(), lists[list].end()};
  }

  // Gives false for an unknown table or row and leaves `name` and `fields` alone. Fields come in
  // the order of their names, each with a single value, and only moves have a row name.
  bool row(const std::string& table, std::uint32_t index, std::string& name, std::vector<ZorvField>& fields) override {
    const auto found = rows[table].find(static_cast<int>(index));
    if (found == rows[table].end()) return false;
    name = table == "waza_data" && lists["move"].contains(found->first) ? lists["move"][found->first] : "";
    fields.clear();
    for (const auto& [field, value] : found->second) fields.push_back({field, {value}});
    return true;
  }

  // By table, row and field; tests write to it before they call `Games::species`.
  std::map<std::string, std::map<int, std::map<std::string, int>>> rows;
  std::map<std::string, std::map<int, std::string>> lists;
};

// Keeps the low 8 bits of each value, and throws when a byte lies outside the table.
inline void put_bytes(base::Bytes& table, int offset, std::initializer_list<int> bytes) {
  for (const int byte : bytes) table.at(static_cast<std::size_t>(offset++)) = static_cast<std::uint8_t>(byte);
}

// Writes big-endian, and `put_bytes` cuts off the high half: 300 becomes 1 and 44.
inline void put_words(base::Bytes& table, int offset, std::initializer_list<int> words) {
  for (const int word : words) put_bytes(table, std::exchange(offset, offset + 2), {word >> 8, word});
}

// Each instance has its own copy of everything, so a test's changes end with it.
struct Games {
  static constexpr int kSpeciesTable = 100; // in the module

  // Species rows 1 to 386 have their own national number.
  Games() : module(kSpeciesTable + 415 * species_row::kSize) {
    // 18 is the place of the national number. The rows from 387 on keep 0 there.
    for (int row = 1; row < kFirstGen4Species; ++row) put_words(module, own_row(row) + 18, {row});
    put_words(module, own_row(1) + 142, {45, 49, 49, 65, 65, 45});
    // `read_species_table` finds the table by these stats, so a test that changes them loses it.
    put_words(module, own_row(25) + 142, {35, 55, 30, 50, 40, 90});
  }

  // These say where records begin.
  static int own_row(int row) { return kSpeciesTable + 292 * row; }
  // Tables begin with a header, so species 7 has its record at 48 + 52 × 7 = 412.
  static int personal(int species) { return 48 + 52 * species; }
  static int evolutions(int species) { return 48 + 42 * species; }
  static int learnset(int species) { return 48 + 80 * species; }
  static int move(int number) { return 64 + 24 * number; }

  // Packs `module` anew at each call, so changes made before it count. The extra member in front
  // makes the search go by name rather than take the first.
  SpeciesSet species(const std::map<int, PlanIn>& plan = {}, const std::set<std::string>& added_moves = {}) {
    const engine::formats::FsysMember members[] = {{.name = "other"}, {.name = "common_rel", .stored = module}};
    const MemorySource disc({.files = {{"common.fsys", engine::formats::MakeFsys(1, members)}}});
    return gen4_species(data, tables, read_species_table(disc), plan, added_moves, content);
  }

  CmrData data{MemorySource({.files = testkit::BattleTables()})};
  MemoryTables tables;
  base::Bytes module;
  PackContent content;
};

} // namespace cmr
