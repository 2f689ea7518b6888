/*
 * Matches the two games' numbers mostly by name: moves and items meet where their names have the
 * same letters and digits. `Conv` builds all its maps once, in its constructor, and the lookups
 * then only read them. Moves from before Gen 4 keep their number, while later ones become a ported
 * move, a substitute or 0. Evolutions come last in the chain, since `evo_entry` needs both the
 * rows and the items to turn a target and a parameter into the game's own.
 */
#include "engine/formats/cmr/rows/species_numbers.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/rows/names.h"
#include "engine/formats/cmr/rows/species_table.h"

namespace cmr::species_numbers {
namespace {

// The game's kinds of evolution, as far as the battle game's methods don't keep their numbers.
constexpr int kByFriendship = 1, kByLevel = 4, kByTrade = 5, kByLevelAndLowChance = 11, kByLevelAndHighChance = 12;

std::map<int, std::string> name_list(ZorvTables& tables, const std::string& list) {
  std::map<int, std::string> names;
  for (auto& [number, name] : tables.names(list)) names[number] = std::move(name);
  return names;
}

// Where two names agree in letters and digits, the higher number wins, as the map runs upwards.
std::map<std::string, int> by_norm(const std::map<int, std::string>& names) {
  std::map<std::string, int> numbers;
  for (const auto& [number, name] : names) numbers[norm(name)] = number;
  return numbers;
}

// Names what a creature learns in place of a Gen 4 move that isn't offered; empty when it goes without.
std::string substitute_for(int move, const std::string& name, const MoveRules& rules) {
  // Without any rules, each such move is simply dropped. Once there is one rule, every move that
  // isn't offered needs its own, even if that names nothing, or the pack fails.
  if (rules.substitutes.empty()) return "";
  const auto found = rules.substitutes.find(norm(name));
  if (found == rules.substitutes.end()) {
    throw Fail("no substitute rule for Gen 4 move " + std::to_string(move) + " " + name);
  }
  return found->second;
}

std::map<int, int> move_map(const CmrData& data, ZorvTables& tables, const std::set<std::string>& added_moves,
                            const MoveRules& rules) {
  const std::map<int, std::string> own = name_list(tables, "move");
  const std::map<std::string, int> own_by_name = by_norm(own);
  std::map<int, int> moves;
  // 0 marks a number that the game has no move for, so the lookup still finds an entry.
  for (int move = 1; move < kFirstGen4Move; ++move) moves[move] = own.contains(move) ? move : 0;
  for (int move = kFirstGen4Move; move <= kLastGen4Move; ++move) {
    const std::string& name = data.move_name(move);
    if (added_moves.contains(name)) {
      moves[move] = port_move(move);
    } else {
      const std::string substitute = substitute_for(move, name, rules);
      moves[move] = substitute.empty() ? 0 : port_move_named(own_by_name, substitute);
    }
  }
  return moves;
}

// Has only the items that both games have.
std::map<int, int> item_map(const CmrData& data, ZorvTables& tables) {
  constexpr int kLastItem = 599;
  const std::map<std::string, int> own = by_norm(name_list(tables, "item"));
  std::map<int, int> items;
  // The battle game's list may end early: the first number without a name stops the loop.
  for (int item = 1; item <= kLastItem && data.item_name(item) != nullptr; ++item) {
    if (const auto found = own.find(norm(*data.item_name(item))); found != own.end()) items[item] = found->second;
  }
  return items;
}

} // namespace

int new_row(int species) {
  if (species == kFinishedSpecies) return 413;
  if (species == kSpeciesOfRow414) return 414;
  // The two species with fixed rows leave no gap, so each one that lies below a species moves it
  // down by one. With both below it, 493 gets 415 + 106 - 2 = 519.
  return kLastSpeciesRow + 1 + species - kFirstGen4Species - (species > kFinishedSpecies) -
         (species > kSpeciesOfRow414);
}

Conv::Conv(const CmrData& data, ZorvTables& tables, std::map<int, int> own_rows,
           const std::set<std::string>& added_moves, const PackContent& content)
    : data_(data), content_(content), machine_moves_(port_machine_moves(tables)),
      tutor_moves_(port_tutor_moves(tables)), rows_(std::move(own_rows)),
      moves_(move_map(data, tables, added_moves, content.moves)), items_(item_map(data, tables)) {
  // A Gen 4 species that the disc has a row for gets the row of `new_row` here as well, whatever
  // `own_rows` said.
  for (int species = kFirstGen4Species; species <= kLastGen4Species; ++species) rows_[species] = new_row(species);
  for (int machine = 0; const int move : data.machine_moves) battle_machines_[move] = machine++;
}

int Conv::move(int number) const { return map_at(moves_, number); }

int Conv::item(int number) const { return items_.contains(number) ? items_.at(number) : 0; }

std::optional<int> Conv::battle_machine(int move) const {
  if (!battle_machines_.contains(move)) return std::nullopt;
  return battle_machines_.at(move);
}

std::optional<Evolution> Conv::evo_entry(int source, const CmrEvo& evolution) const {
  constexpr int kSpeciesWithTwoChances = 412;
  const auto [method, param, target] = evolution;
  if (!rows_.contains(target)) return std::nullopt;
  const int row = rows_.at(target);

  if (method >= 1 && method <= 3) return Evolution{kByFriendship, 0, row};
  if (method == 4 || method == 13) return Evolution{kByLevel, param, row};
  if (method == 5) return Evolution{kByTrade, 0, row};
  // An item that the game lacks falls through to the level at the end: {7, 300, 400} without item
  // 300 gives level 40, or 20 for a baby.
  if ((method == 6 || method == 7) && item(param) != 0) return Evolution{method, item(param), row};
  // 13 never gets here, as it became a plain level above.
  if (method >= 8 && method <= 15) return Evolution{method, param, row};
  if (method == 22) return Evolution{kByLevelAndHighChance, param, row};
  // Only species 412 keeps a chance here; for others this is a plain level.
  if (method == 23) return Evolution{source == kSpeciesWithTwoChances ? kByLevelAndLowChance : kByLevel, param, row};

  // The game lacks this way to evolve, or the item.
  const bool is_baby = content_.babies.contains(norm(data_.species_name(source)));
  return Evolution{kByLevel, is_baby ? 20 : 40, row};
}

} // namespace cmr::species_numbers
