/*
 * Parses a text of tab-separated rows into one `PackContent`. The first cell of a row names a
 * table, which says how many cells must be filled, how many may be missing and which function
 * stores them. Spots and items depend on the order of their rows, because their numbers come from
 * fixed lists here. Their totals can only be checked after the last row, and every failure is
 * reported with the line reached.
 */
#include "engine/formats/cmr/rows/content.h"

#include "base/split.h"
#include "base/text.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/rows/names.h"

#include <algorithm>
#include <charconv>

namespace cmr {
namespace {

// The file only names the spots' species and the new items: their numbers go by their places.
struct Spot {
  const char* table;
  int max_level;
  std::array<int, 3> rate;
};
constexpr Spot kSpots[] = {{"esabavorlingdata_E1", 23, {300, 240, 150}},
                           {"esabavorlingdata_E2", 20, {360, 210, 180}},
                           {"esabavorlingdata_E3", 21, {330, 210, 90}}};
// These chances are the same for all three spots. They make 65, and the values of the five added
// species make 35, together 100.
constexpr std::array<int, 3> kOwnChances = {33, 23, 9};
constexpr struct { int value, slot; } kSpotAdds[] = {{9, 0}, {9, 1}, {9, 2}, {4, 2}, {4, 2}};

constexpr struct {
  int price, coupon, shop_place;
} kItems[] = {{2100, 6000, 8}, {2100, 6000, 9}, {2100, 6000, 10}, {2100, 6000, 11}, {100, 500, 0},
              {100, 500, 1},   {100, 10000, 2}, {100, 10000, 3},  {100, 10000, 4},  {100, 10000, 5},
              {100, 10000, 6}, {100, 6000, 7},  {3000, 500, 12}};

constexpr char kWrongSpotCount[] = "the spots need 15 species";
constexpr char kWrongItemCount[] = "there must be 13 items";

// The cells of a row behind its table's name.
using Cells = std::vector<std::string>;

// The whole cell must be digits: an empty cell, "12a", " 5", "+5", a negative number and one too
// large for an `int` are all refused.
int number(const std::string& cell) {
  int value = 0;
  const auto [end, error] = std::from_chars(cell.data(), cell.data() + cell.size(), value);
  if (error != std::errc() || end != cell.data() + cell.size() || value < 0) throw Fail(cell + " isn't a number");
  return value;
}

void add_plan(PackContent& content, const Cells& cells) {
  const std::string& kind = cells[1];
  if (kind != "b" && kind != "c" && kind != "d") throw Fail(kind + " isn't a kind of plan");
  // The letter itself becomes the enum value, so the values of `MoveKind` have to be these
  // characters. The last two cells may be empty.
  content.moves.plans.emplace(cells[0], MovePlanEntry{static_cast<MoveKind>(kind[0]), cells[2], cells[3]});
}

void add_spot_species(PackContent& content, const Cells& cells) {
  std::vector<SpotTable>& spots = content.spots;
  // A new spot begins when the last one has its five species. The 6th species opens the second
  // spot, and a 16th finds no spot left and throws.
  if (spots.empty() || spots.back().adds.size() == std::size(kSpotAdds)) {
    if (spots.size() == std::size(kSpots)) throw Fail(kWrongSpotCount);
    const Spot& spot = kSpots[spots.size()];
    spots.push_back({.table = spot.table, .prob = kOwnChances, .max_level = spot.max_level, .rate = spot.rate});
  }
  // The number of species already stored picks the entry, so this must be read before the new one
  // is added. The 8th species is the third of its spot and gets value 9 and slot 2.
  const auto [value, slot] = kSpotAdds[spots.back().adds.size()];
  spots.back().adds.push_back({cells[0], value, slot});
}

void add_item(PackContent& content, const Cells& cells) {
  if (content.items.size() == std::size(kItems)) throw Fail(kWrongItemCount);
  // The first item row gets price 2100 and shop place 8, the 13th price 3000 and place 12.
  // Swapping two rows in the file therefore swaps their prices too.
  const auto [price, coupon, shop_place] = kItems[content.items.size()];
  content.items.push_back({cells[0], cells[1], price, coupon, cells[2], shop_place});
}

void add_lang_row(PackContent& content, const Cells& cells) {
  content.lang_rows.push_back({cells[0], cells[1], {cells[2], cells[3], cells[4], cells[5], cells[6]}});
}

void set_held_item_evolution(PackContent& content, const Cells& cells) {
  content.evolution_words.held_item_species = cells[0];
  content.evolution_words.held_item = cells[1];
}

void set_branching(PackContent& content, const Cells& cells) {
  content.evolution_words.branching_species = cells[0];
  content.evolution_words.branching_item = cells[1];
}

struct Table {
  std::string_view name;
  std::size_t filled;   // cells that can't be empty
  std::size_t optional; // cells behind them that can be empty or left out
  // A plain function pointer, so the lambdas in `kTables` can't capture anything. Each may index
  // cells up to `filled + optional`, which `add_row` provides.
  void (*add)(PackContent&, const Cells&);
};

// A new kind of row needs only an entry here. Its two counts must cover each cell that its
// function reads.
constexpr Table kTables[] = {
    {"substitute", 1, 1, [](PackContent& to, const Cells& row) { to.moves.substitutes[norm(row[0])] = row[1]; }},
    {"plan", 2, 2, add_plan},
    {"implemented", 1, 0, [](PackContent& to, const Cells& row) { to.moves.implemented.insert(row[0]); }},
    {"effect_slot", 2, 0,
     [](PackContent& to, const Cells& row) { to.moves.effect_slots.emplace(row[0], number(row[1])); }},
    {"fixed_power", 2, 0,
     [](PackContent& to, const Cells& row) { to.moves.fixed_power.emplace(row[0], number(row[1])); }},
    {"chance", 2, 0, [](PackContent& to, const Cells& row) { to.moves.chance.emplace(row[0], number(row[1])); }},
    {"punch", 1, 0, [](PackContent& to, const Cells& row) { to.moves.punches.insert(row[0]); }},
    {"ignores_protect", 1, 0, [](PackContent& to, const Cells& row) { to.moves.ignores_protect.insert(row[0]); }},
    {"anim_donor", 1, 1, [](PackContent& to, const Cells& row) { to.moves.anim_donors.emplace(row[0], row[1]); }},
    {"plain_damage_move", 1, 0, [](PackContent& to, const Cells& row) { to.moves.plain_damage_move = row[0]; }},
    {"do_nothing_move", 1, 0, [](PackContent& to, const Cells& row) { to.moves.do_nothing_move = row[0]; }},
    {"type", 2, 0, [](PackContent& to, const Cells& row) { to.type_names.emplace(number(row[0]), row[1]); }},
    {"baby", 1, 0, [](PackContent& to, const Cells& row) { to.babies.insert(norm(row[0])); }},
    {"category", 2, 0, [](PackContent& to, const Cells& row) { to.categories.emplace(number(row[0]), row[1]); }},
    {"spot", 1, 0, add_spot_species},
    {"coupon", 2, 0, [](PackContent& to, const Cells& row) { to.coupons[row[0]] = number(row[1]); }},
    {"item", 3, 0, add_item},
    {"doc", 2, 0, [](PackContent& to, const Cells& row) { to.docs.emplace(row[0], row[1]); }},
    {"lang", 7, 0, add_lang_row},
    {"item_evolution", 3, 0,
     [](PackContent& to, const Cells& row) {
       to.item_evolutions.emplace(row[0], ItemEvolution{number(row[1]), row[2]});
     }},
    {"held_item_evolution", 2, 0, set_held_item_evolution},
    {"stone_target", 1, 0, [](PackContent& to, const Cells& row) { to.evolution_words.stone_targets.insert(row[0]); }},
    {"cord", 1, 0, [](PackContent& to, const Cells& row) { to.evolution_words.cord_item = row[0]; }},
    {"branching", 2, 0, set_branching},
    {"not_standin", 1, 0, [](PackContent& to, const Cells& row) { to.not_standin.insert(row[0]); }},
};

void add_row(PackContent& content, std::string_view line) {
  Cells cells = base::Split(line, '\t');
  const std::string name = cells.front();
  // With the name gone, cell 0 is the first value, which is how the functions in `kTables` count.
  cells.erase(cells.begin());
  const Table* const table = std::ranges::find(kTables, name, &Table::name);
  if (table == std::end(kTables)) throw Fail("there is no table " + name);

  const std::size_t width = table->filled + table->optional;
  if (cells.size() > width) throw Fail("the row has too many cells");
  // Cells that were left out become empty ones, so a "substitute" row with one value still has a
  // `row[1]`. The loop below then refuses empty cells among the required ones.
  cells.resize(width);
  for (std::size_t i = 0; i < table->filled; ++i) {
    if (cells[i].empty()) throw Fail("the row lacks a cell");
  }
  table->add(content, cells);
}

// No spots or no items at all is accepted, but a list that was begun must be complete: 3 spots of
// 5 species, or 13 items. Surplus rows have already thrown while being added.
void check_counts(const PackContent& content) {
  const std::vector<SpotTable>& spots = content.spots;
  if (!spots.empty() && (spots.size() < std::size(kSpots) || spots.back().adds.size() < std::size(kSpotAdds))) {
    throw Fail(kWrongSpotCount);
  }
  if (!content.items.empty() && content.items.size() < std::size(kItems)) throw Fail(kWrongItemCount);
}

} // namespace

PackContent parse_pack_content(std::string_view text) {
  PackContent content;
  std::size_t line_number = 0;
  try {
    for (std::string& line : base::Split(text, '\n')) {
      // Counted before blank lines and comments are skipped, so that the number in a message
      // matches the file.
      ++line_number;
      // Without this, a file with Windows line ends would keep a carriage return in the last cell
      // of each row, and numbers there would be refused.
      if (line.ends_with('\r')) line.pop_back();
      if (!line.empty() && !line.starts_with('#')) add_row(content, line);
    }
    // Inside the `try`, so a wrong count is also reported with the file's name; the line given is
    // then the last one.
    check_counts(content);
  } catch (const Fail& failure) {
    throw Fail(base::Fmt("The Gen 4 pack's content file, line %zu: %s", line_number, failure.what()));
  }
  return content;
}

} // namespace cmr
