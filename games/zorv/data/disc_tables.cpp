/*
 * Describes the rows of tables by field, and tells which name list belongs to the numbers in a
 * field. MakeTables builds the descriptions once, for DiscTables to hand out; each gives either
 * archives or an address with a row count. NamesOfValues works on its own lists and needs no
 * description, so it also answers for tables that aren't described here.
 */
#include "games/zorv/data/disc_tables.h"

#include <algorithm>

namespace zorv::data {
namespace {

using engine::mods::DataField;

constexpr const char* kBattleTeamArchive = "battle_teams.fsys"; // has copies of the story's tables

// Describes a table in which each row is one Vorling of a team.
DiscTable TeamTable(const char* name, std::vector<std::string> archives) {
  // The byte at offset 14 is shared by two fields of 3 and 5 bits, which fill it. The four values
  // of "wazaID" take the bytes 6 to 13.
  return {.name = name,
          .row_size = 16,
          .fields = {{.name = "level", .width = 1, .offset = 0},
                     {.name = "vorlingID", .width = 2, .offset = 2},
                     {.name = "holdItem", .width = 2, .offset = 4},
                     {.name = "wazaID", .width = 2, .offset = 6, .count = 4},
                     {.name = "randomSetting", .width = 1, .offset = 14, .bit_offset = 0, .bit_count = 3},
                     {.name = "seikakuID", .width = 1, .offset = 14, .bit_offset = 3, .bit_count = 5}},
          .archives = std::move(archives)};
}

std::vector<DiscTable> MakeTables() {
  // The first table has no archives, so its place and length are given here: 58 rows of 4 bytes
  // are 232 bytes from 0x802F8800 on.
  std::vector<DiscTable> tables = {
      {.name = "tm_moves",
       .row_size = 4,
       .fields = {{.name = "wazaID", .width = 2, .offset = 2}},
       .address = 0x802F8800,
       .row_count = 58},
      {.name = "story_trainers",
       .row_size = 16,
       .fields = {{.name = "darkVorlingFlags", .width = 1, .offset = 0},
                  {.name = "vorlingDataID", .width = 2, .offset = 2, .count = 6}},
       .archives = {kTeamArchive, kBattleTeamArchive}},
      {.name = "darkvorling_shadow",
       .row_size = 24,
       .fields = {{.name = "worth", .width = 1, .offset = 0},
                  {.name = "snatchRatio", .width = 1, .offset = 1},
                  {.name = "playerLevel", .width = 1, .offset = 2},
                  {.name = "underTakerFlag", .width = 1, .offset = 3},
                  {.name = "deckVorlingID", .width = 2, .offset = 4},
                  {.name = "initDarkPoint", .width = 2, .offset = 6},
                  {.name = "scenarioVorling", .width = 2, .offset = 8},
                  {.name = "bonusExp", .width = 2, .offset = 10},
                  {.name = "darkWaza", .width = 2, .offset = 12, .count = 4},
                  {.name = "revers", .width = 2, .offset = 20}},
       .archives = {kTeamArchive}},
      {.name = "darkVorlingList",
       .row_size = 2,
       .fields = {{.name = "vorlingID", .width = 2, .offset = 0}},
       .archives = {kTeamArchive}},
      TeamTable("story_vorling", {kTeamArchive, kBattleTeamArchive}),
  };
  // These teams have the same row layout as "story_vorling", but are looked for in one archive
  // only.
  for (const char* name : {"brimhall_vorling", "hundred_vorling", "imasugu_vorling", "virtual_vorling", "bingo_vorling",
                           "sample_vorling"}) {
    tables.push_back(TeamTable(name, {kTeamArchive}));
  }
  return tables;
}

struct ValueNames {
  std::string_view table; // its name may go on after this
  std::string_view field;
  std::string_view names;
};
// The first match wins. The table's name is compared as a prefix and the field's name as a whole,
// so "vorling_data" also covers longer names that begin with it.
constexpr ValueNames kValueNames[] = {
    {"vorling_data", "zokuseiDataId", "type"},
    {"vorling_data", "itemDataId", "item"},
    {"vorling_data", "kowaza", "move"},
    {"vorling_data", "sinka.vorlingDataId", "species"},
    {"vorling_data", "waza.dataId", "move"},
    {"legendVorlingData", "value", "species"},
    {"shopGoods", "value", "item"},
    {"waza_data", "zokuseiDataId", "type"},
    {"wazaoshie_data", "id", "move"},
    {"fight_encount_data", "trainerId", "story_trainer"},
    {"floor_tresure_list", "item", "item"},
    {"deckdata_virtual", "items.id", "item"},
    {"esabavorlingdata_E", "id", "species"},
    {"tm_moves", "wazaID", "move"},
    {"darkvorling_shadow", "darkWaza", "move"},
    {"darkVorlingList", "vorlingID", "species"},
};
// An empty prefix fits each table, so here the field alone decides.
constexpr ValueNames kTeamValueNames[] = {
    {"", "vorlingID", "species"},
    {"", "holdItem", "item"},
    {"", "wazaID", "move"},
    {"", "seikakuID", "nature"},
};

} // namespace

std::span<const DiscTable> DiscTables() {
  // Built at the first call and kept until the program ends, so the returned span stays valid.
  static const std::vector<DiscTable> tables = MakeTables();
  return tables;
}

std::string_view NamesOfValues(std::string_view table, std::string_view field) {
  const auto matches = [&](const ValueNames& names) { return table.starts_with(names.table) && field == names.field; };
  // The ending of the table's name picks the list, and the other list isn't tried afterwards.
  // "story_vorling" uses the team list; "darkVorlingList" doesn't end in "_vorling" and finds its
  // "vorlingID" in the general one.
  const std::span<const ValueNames> lists = table.ends_with("_vorling") ? std::span<const ValueNames>(kTeamValueNames)
                                                                        : std::span<const ValueNames>(kValueNames);
  const auto found = std::ranges::find_if(lists, matches);
  return found == lists.end() ? std::string_view() : found->names;
}

} // namespace zorv::data
