/*
 * Works out which of the battle game's machines the game lacks, and writes their item rows and the
 * lines that tell who can learn them. One vector of machines, ascending by number, drives
 * everything: its order gives the slots, the keys and the place of each digit in the bits lines.
 * The machine lines come first in the text, then those of the added species, then those of the
 * game's own rows.
 */
#include "engine/formats/cmr/rows/machines.h"

#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/rows/file_form.h"
#include "engine/formats/cmr/rows/names.h"
#include "engine/formats/cmr/rows/species_table.h"
#include "engine/formats/cmr/rows/texts.h"

#include <algorithm>

namespace cmr {
namespace {

struct Machine {
  int slot = 0;   // its place in the game's machine table
  int number = 0; // the number in its name
  int move = 0;   // the game's number
  std::string name;
  // Counts from 0, so TM51 has 50; `learns` is asked with this and not with the slot.
  int battle_index = 0;
};

std::vector<Machine> new_machines(const CmrData& data, ZorvTables& tables) {
  constexpr int kFirstNew = 50, kLastNew = 91;
  const std::vector<int> taught = port_machine_moves(tables);
  std::vector<Machine> machines;
  for (int index = kFirstNew; index <= kLastNew; ++index) {
    const int move = list_at(data.machine_moves, index);
    // A machine is left out when it has no move, or when the game already teaches its move by a
    // machine of its own.
    if (move == 0 || std::ranges::count(taught, port_move(move)) > 0) continue;
    // The slot goes by the size before the push, so a machine that was left out makes no gap: if
    // only indices 50 and 52 remain, they get kPortMachines and kPortMachines + 1.
    machines.push_back({.slot = kPortMachines + static_cast<int>(machines.size()),
                        .number = index + 1,
                        .move = port_move(move),
                        .name = data.move_name(move),
                        .battle_index = index});
  }
  return machines;
}

constexpr int kMiddleCouponPrice = 3000;

// Once there are any prices, each new machine must have one, by the battle game's name of its
// move; a missing one throws and does not fall back to the middle price.
int coupon_price(const Machine& machine, const PackContent& content) {
  if (content.coupons.empty()) return kMiddleCouponPrice;
  const auto found = content.coupons.find(machine.name);
  if (found == content.coupons.end()) throw Fail("no coupon value for the machine " + machine.name);
  return found->second;
}

Json item_text(const Machine& machine, const std::string& key, const PackContent& content) {
  Json text;
  text.set("name", key);
  text.set("doc", gen4_item_doc(content, machine.name).value_or(machine.name));
  // Translated names are written only together with translated descriptions; without these the
  // item has just the English pair.
  if (const Translations* docs = gen4_lang_row(content, "item_doc_move", machine.name)) {
    Translations names;
    for (int language = 0; std::string & name : names) name = gen4_tm_name(language++, machine.number);
    gen4_add_lang_fields(text, {{"name", &names}, {"doc", docs}});
  }
  return text;
}

Json item_row(const Machine& machine, const std::string& key, const PackContent& content) {
  const int coupon = coupon_price(machine, content);
  Json row;
  row.set("copy", "TM01");
  // 2999 coupons give a price of 2000, while 3000, the value used without content, gives 3000.
  row.set("price", coupon < kMiddleCouponPrice ? 2000 : 3000);
  row.set("coupon", coupon);
  row.set("buff", machine.slot);
  row.set("text", item_text(machine, key, content));
  return row;
}

// A new move goes by its name, since other mods may move its row.
std::string machine_line(const Machine& machine) {
  const std::string move = machine.move < kFirstGen4Move ? std::to_string(machine.move) : underscored(machine.name);
  return base::Fmt("machine %d %d %s\n", machine.slot, machine.number, move.c_str());
}

// Gives no text for a species that learns none of the machines.
std::string bits_line(const std::string& key, const PersonalRow& species, const std::vector<Machine>& machines) {
  // One digit for each machine in slot order: a species that learns the first and third of three
  // gets 101.
  std::string bits;
  for (const Machine& machine : machines) bits += species.learns(machine.battle_index) ? '1' : '0';
  return bits.find('1') == std::string::npos ? "" : "bits " + key + " " + bits + "\n";
}

// Gives national numbers by row. Of rows with the same number only the last counts.
std::map<int, int> own_species(ZorvTables& tables) {
  std::map<int, int> row_of;
  for (int row = 1; row <= kLastSpeciesRow; ++row) {
    // A row with national number 0 is skipped. If rows 5 and 9 both have number 12, row 9 replaces
    // row 5, which then gets no line.
    if (const int national = table_value(tables, "vorling_data", row, "numVorling")) row_of[national] = row;
  }
  // Turned round so that the lines come out by ascending row.
  std::map<int, int> by_row;
  for (const auto& [national, row] : row_of) by_row[row] = national;
  return by_row;
}

} // namespace

MachinesOut gen4_machines(const CmrData& data, ZorvTables& tables,
                          const std::vector<std::pair<std::string, int>>& species, const PackContent& content) {
  const std::vector<Machine> machines = new_machines(data, tables);
  MachinesOut out = {.text = kFormatLine};
  for (const Machine& machine : machines) {
    const std::string key = base::Fmt("TM%02d", machine.number);
    out.item_rows.emplace_back(key, item_row(machine, key, content));
    out.names.push_back(key);
    out.text += machine_line(machine);
  }
  for (const auto& [name, national] : species) {
    out.text += bits_line(underscored(name), data.personal(national), machines);
  }
  for (const auto& [row, national] : own_species(tables)) {
    out.text += bits_line(row_key(row), data.personal(national), machines);
  }
  return out;
}

} // namespace cmr
