/*
 * Lists the addresses of the game's global variables that hold its tables and their row counts.
 * kRuns names them in the order they lie in memory, MakeRelGlobals gives each name its address,
 * and RelGlobals hands out the finished list. FindModuleTables depends on it: a pointer stored to
 * an address that isn't listed here is ignored.
 */
#include "games/zorv/data/common_tables.h"

#include <vector>

namespace zorv::data {
namespace {

// Variables that lie one behind another.
struct Run {
  // Where the first name of the run lies; the addresses of the others follow from their place in
  // the list.
  std::uint32_t address;
  // The order is part of the data: a name added, dropped or moved shifts the address of each name
  // behind it in the run.
  std::vector<const char*> names;
};

// A gap in memory needs a new run. The first has 18 names, which take 72 bytes and end at
// 0x804E8810, 8 bytes before the second begins. The spelling matters too: FindModuleTables finds a
// table's count by adding "_number" to its name. The esabavorlingdata tables ending in "_top" have
// no such variable, so their rows are counted up to the next announced place.
const Run kRuns[] = {
    {0x804E87C8,
     {"zokusei_data_number", "zokusei_data", "worldmapZORV_msgdata_number", "worldmapZORV_msgdata",
      "worldmapZORV_data_number", "worldmapZORV_data", "worldmap_cameradata_number", "worldmap_cameradata",
      "wazaoshie_data_number", "wazaoshie_data", "waza_data_number", "waza_data", "undertakerdata_number",
      "undertakerdata", "tutorialdata_number", "tutorialdata", "trainer_face_data_number", "trainer_face_data"}},
    {0x804E8818,
     {"table_res_number",
      "table_res",
      "snd_test_se_number",
      "snd_test_se",
      "snd_test_nakigoe_number",
      "snd_test_nakigoe",
      "snd_test_env_number",
      "snd_test_env",
      "snd_test_bgm_number",
      "snd_test_bgm",
      "snd_file_number",
      "snd_file",
      "shopSalesman_number",
      "shopSalesman",
      "shopGoods_number",
      "shopGoods",
      "shopExchanger_number",
      "shopExchanger",
      "shopData_number",
      "shopData",
      "ribbon_data_number",
      "ribbon_data",
      "relivehall_data_number",
      "relivehall_data",
      "vorling_seikaku_rate_data_number",
      "vorling_seikaku_rate_data",
      "vorling_seikaku_data_number",
      "vorling_seikaku_data",
      "vorling_menu_animation_number",
      "vorling_menu_animation",
      "vorling_dp_filter_data_number",
      "vorling_dp_filter_data",
      "zibb_face_number",
      "zibb_face",
      "peopleInfoData_number",
      "peopleInfoData",
      "pdavorlingsortdata_number",
      "pdavorlingsortdata",
      "msg_palette_number",
      "msg_palette",
      "message_se_number",
      "message_se",
      "menu_se_number",
      "menu_se",
      "mball_data_number",
      "mball_data",
      "mailData_number",
      "mailData",
      "mailDarkVorlingList_number",
      "mailDarkVorlingList",
      "legendVorlingData_number",
      "legendVorlingData",
      "kinomiData_number",
      "kinomiData",
      "floor_tresure_list_number",
      "floor_tresure_list",
      "floorsoundTbl_number",
      "floorsoundTbl",
      "floor_event_list_number",
      "floor_event_list",
      "floor_door_list_number",
      "floor_door_list",
      "flag_value_number",
      "flag_value",
      "flag_vorling_number",
      "flag_vorling",
      "flag_party_number",
      "flag_party",
      "flag_level_number",
      "flag_level",
      "flag_item_number",
      "flag_item",
      "flag_etc_number",
      "flag_etc",
      "fight_type_data_number",
      "fight_type_data",
      "fight_trainer_vorling_part_data_number",
      "fight_trainer_vorling_part_data",
      "fight_trainer_kind_data_number",
      "fight_trainer_kind_data",
      "fight_trainer_ai_value_addsub_data_number",
      "fight_trainer_ai_value_addsub_data",
      "fight_side_data_number",
      "fight_side_data",
      "fight_dunmere_data_number",
      "fight_dunmere_data",
      "fight_kind_data_number",
      "fight_kind_data",
      "fight_floor_data_number",
      "fight_floor_data",
      "fight_encount_data_number",
      "fight_encount_data",
      "esabadata_number",
      "esabadata",
      "esabavorlingdata_EX_top",
      "esabavorlingdata_EX_number",
      "esabavorlingdata_EX",
      "esabavorlingdata_E3_top",
      "esabavorlingdata_E3_number",
      "esabavorlingdata_E3",
      "esabavorlingdata_E2_top",
      "esabavorlingdata_E2_number",
      "esabavorlingdata_E2",
      "esabavorlingdata_E1_top",
      "esabavorlingdata_E1_number",
      "esabavorlingdata_E1",
      "esabaappdata_number",
      "esabaappdata",
      "velkor_vorling_data_number",
      "velkor_vorling_data",
      "deckdata_virtual_number",
      "deckdata_virtual",
      "contest_type_number",
      "contest_type",
      "contest_data_number",
      "contest_data",
      "char_name_number",
      "char_name",
      "bingo_data_number",
      "bingo_data",
      "debugMenuDataGetNum",
      "debugMenuDataGetPtr",
      "item_data_index_number",
      "item_data_index",
      "item_data_prime_number",
      "item_data_prime",
      "flag_data_number",
      "flag_data",
      "snd_rev_data_number",
      "snd_rev_data",
      "snd_data_number",
      "snd_data",
      "snd_wave_data_number",
      "snd_wave_data",
      "floordata_number",
      "floordata"}},
    {0x804EA634, {"vorling_data_number", "vorling_data"}},
};

// The last run, for example, gives vorling_data_number the address 0x804EA634 and vorling_data
// 0x804EA638.
std::vector<RelGlobal> MakeRelGlobals() {
  std::vector<RelGlobal> globals;
  for (const Run& run : kRuns) {
    // Starts afresh with each run, so the gaps between runs get no entries.
    std::uint32_t address = run.address;
    for (const char* name : run.names) {
      globals.push_back({address, name});
      // Each variable takes 4 bytes, whether it holds a pointer or a count.
      address += 4;
    }
  }
  return globals;
}

} // namespace

// The span looks into a list that lives until the program ends, so callers may keep it. Its
// entries are in ascending order of address because the runs are.
std::span<const RelGlobal> RelGlobals() {
  // Built once, on the first call, and then kept. That call must come after start-up has filled
  // kRuns, as the list is never built again.
  static const std::vector<RelGlobal> globals = MakeRelGlobals();
  return globals;
}

} // namespace zorv::data
