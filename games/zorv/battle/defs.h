// Battle definitions that mods bring: what moves and abilities do in battle, rule sets and hidden abilities.
//
// Read each file with `ParseFile`, then call `Finish` once. A definition with a mistake is left out whole, and a line
// in `Defs::problems` says why.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

namespace zorv::battle {

// Percentages are kept in tenths and multipliers in hundredths, so that every machine plays a battle alike.

enum class ConditionKind : std::uint8_t {
  kFullHp,
  kNotFullHp,
  kHpBelowHalf,
  kHpAboveHalf,
  kHpBelowThird,
  kTargetFullHp,
  kTargetHpBelowHalf,
  kStatusMove,
  kDamagingMove,
  kContact,
  kPhysical,
  kSpecial,
  kType,
  kUserType,
  kTargetType,
  kWeather,
  kHasStatus,
  kNoStatus,
  kTargetHasStatus,
  kTargetNoStatus,
  kUserHasItem,
  kUserNoItem,
  kTargetHasItem,
  kTargetNoItem,
  kFirstTurn,
  kMoveHasSecondary,
  kSuperEffective,
  kNotVeryEffective,
  kMove,
  kField,
  kSound,
  kPunch,
  kTargetStatus,
  kUserStatus,
  kTerrain,
  kTargetGrounded,
  kUserGrounded,
  kMoveIn,
  kHpCrossedHalf,
  kSlowerThanTarget,
  kTargetFainted,
  kTargetFirstTurn,
};

struct Condition {
  ConditionKind kind = ConditionKind::kFullHp;
  std::int32_t value = 0; // a type, weather, move, field, status or terrain
  bool negated = false;
  std::vector<std::int32_t> moves; // the moves that `kMoveIn` asks for
};

enum class EffectKind : std::uint8_t {
  kStat,
  kStatus,
  kHeal,
  kHurt,
  kRecoil,
  kDrain,
  kSwitchOut,
  kForceSwitch,
  kWeather,
  kRemoveItem,
  kMessage,
  kSetType,
  kField,
  kSetAbility,
  kTerrain,
  kCureStatus,
  kSide,
  kStealItem,
  kHurtDealt,
  kMoody,
  kRestoreBerry,
  kTransform,
};

// One effect of a move or an ability.
struct Block {
  EffectKind kind = EffectKind::kMessage;
  bool on_user = true;
  bool on_foes = false;
  std::int32_t stat = 0;
  std::int32_t stages = 0;
  std::int32_t chance = 100;
  std::int32_t status = 0;
  std::int32_t tenths = 0;
  std::int32_t weather = 0;
  std::int32_t type = -1; // the type of the move in use
  std::int32_t ability = 0;
  std::int32_t turns = 0;
  std::int32_t argument = -1; // the terrain, the side or the field
  std::int32_t spare = -1;    // for the game program's own notes, as in the records below
  std::string message;
  std::string end_message;
  std::vector<Condition> when;
  std::int32_t line = 0;
};

struct PowerRule {
  std::vector<Condition> when;
  std::int32_t mult = 100;
  std::int32_t accuracy = -1; // not given; 255 never misses
  std::int32_t add = 0;       // added to the priority
};

struct MoveDef {
  std::string name;
  std::int64_t number = 0;
  std::vector<Block> effects;
  std::vector<PowerRule> power_rules;
  std::vector<PowerRule> accuracy_rules;
  bool script = false;
  std::int32_t crit = 0; // 1: always
  bool ignore_boosts = false;
  bool use_target_attack = false;
  bool defend_stat = false;
  bool first_turn_only = false;
  bool needs_physical_hit = false;
  bool type_from_user = false;
  bool heats_up = false;
  std::int32_t power_formula = 0; // 1: weight, 2: speed, 3: boosts
  bool never_miss = false;
  bool charge_carry = false;
  bool charge_untouchable = false;
  std::int64_t charge_donor = 0; // the move whose first turn it borrows; 0: no charge
  std::string charge_message;
  std::int32_t spare = -1;
  std::int32_t protect = 0; // 1: kings_shield, 2: spiky_shield, 3: baneful_bunker
  std::string source;
  std::int32_t line = 0;
};

struct StatMod {
  std::int32_t stat = 0;
  std::int32_t mult = 100;
  std::vector<Condition> when;
};

struct Absorb {
  std::int32_t type = 0;
  std::int32_t heal = 0;
  std::int32_t stat = 0;
  std::int32_t stages = 0;
  std::string message;
  std::int32_t spare = -1;
};

struct Convert {
  std::int32_t from = -1; // any type
  std::int32_t to = 0;
  std::int32_t mult = 100;
  std::vector<Condition> when;
};

struct AbilityDef {
  struct TypeByItem {
    std::int32_t item = 0;
    std::int32_t type = 0;
  };

  std::string name;
  std::int32_t number = 0; // 0: `Finish` finds one
  std::string text;
  std::vector<Block> switch_in;
  std::vector<Block> end_of_turn;
  std::vector<Block> ko;
  std::vector<Block> contact;
  std::vector<Block> switch_out;
  std::vector<Block> before_move;
  std::vector<PowerRule> damage_dealt;
  std::vector<PowerRule> damage_taken;
  std::vector<StatMod> stat_mods;
  std::vector<Absorb> absorb;
  std::vector<Block> any_faint;
  std::vector<Block> hit;
  std::vector<Block> hit_dealt;
  std::vector<Block> fainted;
  std::vector<Block> stat_dropped;
  std::vector<Convert> convert;
  std::int32_t aura_type = -1; // no aura
  std::int32_t aura_mult = 133;
  bool breaks_auras = false;
  std::vector<std::int32_t> immune_moves;
  std::vector<PowerRule> accuracy_against;
  std::vector<PowerRule> accuracy_dealt;
  std::vector<Condition> crit_when;
  bool blocks_priority = false;
  bool contrary = false;
  bool no_contact = false;
  std::vector<std::int32_t> stat_drop_block; // 0: all
  std::vector<std::int32_t> status_block;    // 0: all
  std::vector<PowerRule> priority;
  std::int32_t acts_as = 0; // one of the game's own abilities
  bool reflect_status = false;
  bool remove_secondary = false;
  bool script = false;
  bool unnerve = false;
  std::int32_t disable_on_hit = 0;
  bool poison_any_type = false;
  std::vector<std::int32_t> dancer;
  bool strong_wind = false;
  bool illusion = false;
  bool infiltrator = false;
  std::vector<Block> berry_eaten;
  std::vector<Block> half_hp;
  std::vector<TypeByItem> type_by_item;
  std::string source;
  std::int32_t line = 0;
};

struct RuleSet {
  std::string name;
  std::int32_t level_cap = 0;
  std::int32_t level_all = 0;
  std::vector<std::int32_t> banned_items;
  bool force_double = false;
  bool inverse = false;
  std::int32_t weather = 0;
  std::string source;
};

struct Defs {
  std::vector<MoveDef> moves;
  std::vector<AbilityDef> abilities;
  std::vector<RuleSet> rule_sets;
  std::vector<std::string> fields; // those that authors made up; effects and conditions hold an index
  std::map<std::string, std::int32_t> field_indices;
  // The hidden ability of each species, by the number in the file and by the number of the name in the file.
  std::map<std::int32_t, std::int32_t> hidden_by_number;
  std::map<std::int32_t, std::int32_t> hidden_by_species;
  std::vector<std::string> problems;
};

// Finds the game's number for a name; false when the game has nothing of that name. `kind` is "move", "ability",
// "species", "item" or "type".
using Lookup = std::function<bool(const std::string& kind, const std::string& name, std::int64_t& number)>;

// Adds what the text defines. `source` is the mod's id, `file` the path that problems name.
void ParseFile(const std::string& source, const std::string& file, const std::string& text, const Lookup& lookup,
               Defs& defs);

// Keeps the later definition of a move that is defined twice, and gives every ability a number of its own.
void Finish(Defs& defs);

// Equal definitions have equal digests, wherever they stood.
std::uint64_t Digest(const Defs& defs);

// These return 0 for names that don't exist.
std::int32_t StatNumber(const std::string& name);
std::int32_t StatusCode(const std::string& name);
std::int32_t WeatherNumber(const std::string& name);

} // namespace zorv::battle
