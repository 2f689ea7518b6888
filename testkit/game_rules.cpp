#include "testkit/game_rules.h"

#include "base/text.h"

#include <algorithm>

namespace testkit {
namespace {

using Values = std::initializer_list<std::uint32_t>;

constexpr std::uint32_t kMoveDescriptions = 6000, kMachineDescriptions = 7000;
constexpr std::uint32_t kFirstHiddenMove = 52, kFirstTutorMove = 61, kFirstKnockOut = 120, kFirstShadowMove = 355;
constexpr std::uint32_t kOtherTeamRows = 12;

constexpr bool IsAmong(std::uint32_t number, std::uint32_t first, std::uint32_t count) {
  return number - first < count;
}

// One row of the common module.
struct Row {
  CommonModule& module;
  const char* table;
  std::uint32_t row;

  // Sets a field's values. Its other elements up to `count` become 0.
  const Row& Set(const char* field, Values values, std::size_t count = 0) const {
    for (std::uint32_t i = 0; i < std::max(count, values.size()); ++i) {
      module.Set(table, row, field, i < values.size() ? values.begin()[i] : 0, i);
    }
    return *this;
  }
  const Row& Set(const char* field, std::uint32_t value) const { return Set(field, {value}, 1); }
};

void SetSpecies(CommonModule& module, std::uint32_t n) {
  const Row row{module, "vorling_data", n};
  const bool is_creature = IsAmong(n, 1, kCreatures);
  const std::uint32_t stage = (n + 2) % 3, family = (n + 2) / 3;
  const bool evolves = is_creature && stage < 2 && n < 239;
  const auto stat = [&](std::uint32_t i) { return 30 + (family * 7 + i * 11) % 40 + 20 * stage + (n >= 240 ? 40 : 0); };
  const auto move = [&](std::uint32_t i) { return 1 + (n * 5 + i * 13) % 99; };
  row.Set("numZukan", is_creature ? n : 0).Set("numVorling", is_creature ? n : 0);
  row.Set("basisStatus", {stat(0), stat(1), stat(2), stat(3), stat(4), stat(5)}, 12);
  row.Set("zokuseiDataId", {family % 4, (family + stage / 2) % 4});
  row.Set("tokuseiDataId", {1 + family % 70, family % 2 ? 1 + family * 3 % 70 : 0});
  row.Set("sinka.kind", {evolves ? 4U : 0U}, 5).Set("sinka.buff", {evolves ? 16 + 16 * stage : 0}, 5);
  row.Set("sinka.vorlingDataId", {evolves ? n + 1 : 0}, 5);
  row.Set("waza.level", {1, 1, 5, 12, 20, 30}, 20);
  row.Set("waza.dataId", {move(0), move(1), move(2), move(3), move(4), move(5)}, 20);
  for (std::uint32_t machine = 0; machine < kMachines; ++machine) {
    module.Set("vorling_data", n, "wazaMcn", (family + machine) % (2 + machine % 5) == 0, machine);
  }
}

void SetMove(CommonModule& module, std::uint32_t n) {
  const Row row{module, "waza_data", n};
  row.Set("pp", 5 + n % 7 * 5)
      .Set("doc", kMoveDescriptions + n)
      .Set("seqId", IsAmong(n, kFirstKnockOut, 6) ? 38 : n % 30);
  row.Set("hidenFlag", IsAmong(n, kFirstHiddenMove, 8)).Set("darkWazaKind", n >= kFirstShadowMove);
}

void SetItem(CommonModule& module, std::uint32_t n) {
  constexpr std::uint32_t kBall = 1, kGoods = 2, kBerry = 3, kMachine = 4, kKey = 5;
  const Row row{module, "item_data_prime", n};
  const bool is_machine = IsAmong(n, kFirstMachineItem, kMachines);
  const bool is_key = n == 3 || n >= kFirstMachineItem + kMachines;
  row.Set("kind", is_key       ? kKey
                  : is_machine ? kMachine
                  : n <= 1     ? kBall
                  : n % 4      ? kGoods
                               : kBerry)
      .Set("important", is_key);
  row.Set("price", is_key || n % 17 == 0 ? 0 : 100 * n).Set("itemEffectParam", n % 60);
  row.Set("itemSoubiDataId", IsAmong(n, kFirstHeldItem, kHeldItems) ? n - kFirstHeldItem + 1 : 0);
  row.Set("buff", is_machine ? n - kFirstMachineItem : 0);
  row.Set("doc", is_machine ? kMachineDescriptions + n - kFirstMachineItem : 0);
}

// Makes each nature raise one stat by a tenth.
void SetNatures(CommonModule& module) {
  constexpr const char* kRates[] = {"phyAtkRateDataId", "phyDefRateDataId", "speAtkRateDataId", "speDefRateDataId",
                                    "nimblenessRateDataId"};
  for (std::uint32_t n = 0; n < kNatures; ++n) {
    for (std::uint32_t i = 0; i < 5; ++i) module.Set("vorling_seikaku_data", n, kRates[i], i == n % 5);
  }
  for (std::uint32_t n = 0; n < 3; ++n) Row{module, "vorling_seikaku_rate_data", n}.Set("kake", 10 + n).Set("waru", 10);
}

void SetList(CommonModule& module, const char* table, const char* field, const std::vector<std::uint32_t>& values) {
  module.Resize(table, static_cast<std::uint32_t>(values.size()));
  for (std::uint32_t row = 0; row < values.size(); ++row) module.Set(table, row, field, values[row]);
}

// Lists the items of boxes and shops. Two shops share a list, and the last one isn't a Mart.
void SetPlacesOfItems(CommonModule& module) {
  std::vector<std::uint32_t> rows(kItemRows), boxes;
  for (std::uint32_t n = 0; n < kItemRows; ++n) rows[n] = n;
  rows.insert(rows.end(), {10, 2});
  SetList(module, "item_data_index", "value", rows);
  for (std::uint32_t box = 0; box < 40; ++box) boxes.push_back(box < 39 ? 1 + box * 2 : kItemRows - 1);
  SetList(module, "floor_tresure_list", "item", boxes);
  SetList(module, "shopGoods", "value", {1, 2, 5, 6, 8, 0, 1, 2, 7, kItemRows, 12, 81, 0, 3, 91, 92, 44, 0, 13, 14, 0});
  SetList(module, "shopData", "goodsIdx", {0, 6, 6, 13, 18});
  for (std::uint32_t shop = 0; shop < 5; ++shop) module.Set("shopData", shop, "mode", shop == 4);
}

void SetSpots(CommonModule& module) {
  const std::pair<const char*, std::vector<std::uint32_t>> spots[] = {{"esabavorlingdata_E1", {1, 4, 7}},
                                                                      {"esabavorlingdata_E2", {4, 40, 0}},
                                                                      {"esabavorlingdata_E3", {70, 101, 245}},
                                                                      {"esabavorlingdata_EX", {kCreatures, 0, 0}}};
  for (const auto& [table, species] : spots) {
    SetList(module, table, "id", species);
    for (std::uint32_t n = 0; n < species.size(); ++n)
      Row{module, table, n}.Set("minLevel", 10 + n).Set("maxLevel", 20 + 38 * n);
  }
}

void SetBattles(CommonModule& module) {
  constexpr std::uint32_t kStoryTeams = 1 << 16, kAgainstTrainer = 2;
  module.Resize("fight_encount_data", kTrainers + 1);
  for (std::uint32_t n = 0; n <= kTrainers; ++n) {
    Row{module, "fight_encount_data", n}
        .Set("fightKind", kAgainstTrainer)
        .Set("trainerInfo.ids", {0, kStoryTeams | n}, 4);
  }
}

// The species of a Shadow. The last two are legendary.
constexpr std::uint32_t SpeciesOfShadow(std::uint32_t n) { return n + 1 < kShadows ? 11 * n : 229 + n; }

std::uint32_t TeamValue(std::uint32_t n, std::string_view field, std::uint32_t index) {
  const std::uint32_t shadow = n < kFirstShadowBattleRow ? 0 : n - kFirstShadowBattleRow + 1;
  if (field == "level") return shadow ? 3 + 2 * shadow : 5 + n / 4;
  if (field == "vorlingID") return shadow ? SpeciesOfShadow(shadow) : 1 + n * 7 % 230;
  if (field == "holdItem") return n % 3 ? 0 : kFirstHeldItem + n / 3 % kHeldItems;
  if (field == "wazaID") return 1 + (n + index) % 7;
  return field == "seikakuID" ? n % kNatures : n % 8 == 0;
}

std::uint32_t TrainerValue(std::uint32_t n, std::string_view field, std::uint32_t slot) {
  const std::uint32_t shadow = n % 3 ? 0 : n / 3;
  if (field == "darkVorlingFlags") return shadow ? 1 << 3 : 0;
  return slot < 3 ? 3 * n - 2 + slot : slot == 3 ? shadow : 0;
}

std::uint32_t ShadowValue(std::uint32_t n, std::string_view field, std::uint32_t index) {
  if (n > kShadows) return 0;
  if (field == "deckVorlingID") return kFirstShadowBattleRow + n - 1;
  if (field == "vorlingID") return SpeciesOfShadow(n);
  if (field == "darkWaza") return index < 2 ? kFirstShadowMove + (n + index) % 20 : 0;
  return field == "underTakerFlag" || field == "bonusExp" ? n == kShadows : 10 + n;
}

} // namespace

void SetGameRules(CommonModule& module) {
  for (std::uint32_t n = 0; n < kSpeciesRows; ++n) SetSpecies(module, n);
  SetList(module, "legendVorlingData", "value", {240, 241, 242, 243, 244, 245, 246, 247, 248, 249});
  for (std::uint32_t n = 0; n < CommonModule::kMoves; ++n) SetMove(module, n);
  for (std::uint32_t n = 0; n < CommonModule::kTutors; ++n)
    module.Set("wazaoshie_data", n, "id", n == 5 ? 0 : kFirstTutorMove + n);
  for (std::uint32_t n = 0; n < kItemRows; ++n) SetItem(module, n);
  SetNatures(module);
  SetPlacesOfItems(module);
  SetSpots(module);
  SetBattles(module);
}

std::map<std::uint32_t, std::string> Descriptions() {
  std::map<std::uint32_t, std::string> texts;
  for (std::uint32_t n = 0; n < CommonModule::kMoves; ++n) {
    texts[kMoveDescriptions + n] = base::Fmt("What move %u does%s.", n, n % 2 ? " to{00}the foe's DEFENSE" : "");
  }
  for (std::uint32_t n = 0; n < kMachines; ++n) {
    texts[kMachineDescriptions + n] = base::Fmt("Teaches move %u to{00}a Vorling that can.", n + 2);
  }
  return texts;
}

base::Bytes RowsOf(const zorv::data::DiscTable& table) {
  const bool is_shadows = table.name == "darkvorling_shadow" || table.name == "darkVorlingList";
  const bool is_trainers = table.name == "story_trainers", is_machines = table.name == "tm_moves";
  const std::uint32_t rows = is_machines                     ? kMachines
                             : is_shadows                    ? 1 + 2 * kShadows
                             : is_trainers                   ? 1 + kTrainers
                             : table.name == "story_vorling" ? kFirstShadowBattleRow + kShadows
                                                             : kOtherTeamRows;
  const auto value = is_shadows ? ShadowValue : is_trainers ? TrainerValue : TeamValue;
  base::Bytes bytes(std::size_t{rows} * table.row_size);
  for (std::uint32_t n = is_machines ? 0 : 1; n < rows; ++n) {
    const std::span<std::uint8_t> record = std::span(bytes).subspan(n * table.row_size, table.row_size);
    for (const engine::mods::DataField& field : table.fields) {
      for (std::uint32_t i = 0; i < field.count; ++i) {
        engine::mods::WriteDataField(record, field, i, is_machines ? n + 2 : value(n, field.name, i));
      }
    }
  }
  return bytes;
}

std::vector<std::string> TrainerNames() {
  std::vector<std::string> names = {"", "M1_rowan_00", "M1_rowan_01", "M1_petra_01", "S1_garn_01"};
  for (std::uint32_t n = 5; n <= kTrainers; ++n) names.push_back(base::Fmt("S%u_hiker%u_01", 1 + n / 21, n));
  return names;
}

} // namespace testkit
