// The handheld game's records of species, evolutions and moves. Data that is too short throws `std::out_of_range`.
#pragma once

#include "base/bytes.h"
#include "engine/formats/n3ds/dump/garc.h"

#include <array>
#include <utility>
#include <vector>

namespace n3ds {

// A species, or one of its other forms. Types, abilities and items have the handheld game's numbers.
struct PersonalRec {
  int hp = 0, atk = 0, def = 0, spe = 0, spa = 0, spd = 0;
  int type1 = 0, type2 = 0;
  int catch_rate = 0;
  int ev_hp = 0, ev_atk = 0, ev_def = 0, ev_spe = 0, ev_spa = 0, ev_spd = 0;
  int gender = 0;
  int hatch_cycles = 0;
  int friendship = 0;
  int growth = 0;
  int ability1 = 0, ability2 = 0, ability_hidden = 0;
  int form_index = 0; // the record of form 1
  int form_count = 0;
  int base_exp = 0;
  int height = 0;
  int weight = 0;
  int held_item1 = 0, held_item2 = 0;
  int egg_group1 = 0, egg_group2 = 0;
  base::Bytes machine_bits; // the rest of the record, which may be empty

  int record_of_form(int form) const { return form_index + form - 1; }
  bool learns_machine(std::size_t machine) const;
};

struct EvoRec {
  int method = 0;
  int param = 0;
  int species = 0;
  int form = 0;
  int level = 0;

  bool operator==(const EvoRec&) const = default;
};

// Each entry is a level and a move, in the file's order.
using LevelUpList = std::vector<std::pair<int, int>>;

struct MoveRec {
  static constexpr int kStatus = 0, kPhysical = 1, kSpecial = 2; // values of `category`

  int id = 0;
  int type = 0;
  int quality = 0;
  int category = 0;
  int power = 0;
  int accuracy = 0;
  int pp = 0;
  int priority = 0;
  int hits = 0;
  int inflict = 0;
  int inflict_chance = 0;
  int turn_min = 0, turn_max = 0;
  int crit_stage = 0;
  int flinch = 0;
  int effect = 0;
  int recoil = 0;
  int heal = 0;
  int target = 0;
  int flags = 0;
  int stat1 = 0, stage1 = 0, chance1 = 0;
  int stat2 = 0, stage2 = 0, chance2 = 0;
  int stat3 = 0, stage3 = 0, chance3 = 0;

  // Is equal for moves that do the same, apart from type, power, accuracy, PP, flags and the chance of their condition.
  using Signature = std::array<int, 22>;
  Signature signature() const;
};

PersonalRec parse_personal(base::ByteView member);
LevelUpList parse_levelup(base::ByteView member);
// Leaves out the empty entries.
std::vector<EvoRec> parse_evolutions(base::ByteView member);
// Throws `std::length_error` for a record that ends before it begins.
std::vector<MoveRec> parse_move_pack(base::ByteView pack);

// Reads from the archive of personal records, for callers without a `Nuvo`.
PersonalRec read_personal(const Garc& personal, int record);

} // namespace n3ds
