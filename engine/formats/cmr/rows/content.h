// The game content that refines the Gen 4 pack: names, texts and rules that no disc holds. Any table may be without
// rows, and the pack is then made in the plainer way that its comment names. One that has rows must be complete.
#pragma once

#include <array>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace cmr {

enum class MoveKind : char {
  same_effect = 'a',   // as an older move
  new_behaviour = 'b', // on a donor's row, carried out by the game program
  copy = 'c',          // of a donor's row
  not_offered = 'd',
};

struct MovePlanEntry {
  MoveKind kind = MoveKind::not_offered;
  std::string donor;
  std::string note;
};

// Keys are the Gen 4 moves' names as the battle game spells them; values name the game's own moves in any spelling.
struct MoveRules {
  std::map<std::string, std::string> substitutes; // by `norm` of the name; without rows, no move has a substitute
  std::map<std::string, MovePlanEntry> plans;     // without rows, no new effect is built yet
  std::set<std::string> implemented;
  std::map<std::string, int> effect_slots;
  std::map<std::string, int> fixed_power;
  std::map<std::string, int> chance;
  std::set<std::string> punches;
  std::set<std::string> ignores_protect;
  std::map<std::string, std::string> anim_donors;
  std::string plain_damage_move; // row 1 when empty
  std::string do_nothing_move;   // the blank row 0 when empty
};

// Spanish, French, German, Italian, Japanese.
using Translations = std::array<std::string, 5>;

struct LangRow {
  std::string group;
  std::string key;
  Translations texts;
};

struct SpotAdd {
  std::string name; // the key of a new species
  int value = 0;    // its chance in percent
  int slot = 0;     // the game's own row that it starts from, and whose rate it takes
};

// A place where wild creatures appear.
struct SpotTable {
  std::string table;
  std::array<int, 3> prob{}; // of the game's own rows, in percent
  std::vector<SpotAdd> adds;
  int max_level = 0;
  std::array<int, 3> rate{};
};

struct NewItem {
  std::string name;
  std::string copy; // the game's own item that it starts from
  int price = 0;
  int coupon = 0;
  std::string doc;
  int shop_place = 0; // its place among the new items
};

struct ItemEvolution {
  int kind = 0;
  std::string param; // an item's name with "_" for spaces, or its number
};

// The names that a few evolutions need. Those of one group are all given or all empty.
struct EvolutionWords {
  // A new species that evolves into one of the game's own while it holds an item.
  std::string held_item_species;
  std::string held_item;
  // Targets, in capitals, that the stone with number 96 brings about.
  std::set<std::string> stone_targets;
  // The item that stands in for a trade.
  std::string cord_item;
  // The species with two new evolutions by item, in small letters, and the item of the second.
  std::string branching_species;
  std::string branching_item;
};

struct PackContent {
  MoveRules moves;
  std::map<int, std::string> type_names; // without rows, as the game's disc has them
  std::set<std::string> babies;          // by `norm` of the name
  std::map<int, std::string> categories; // by national number
  std::vector<SpotTable> spots;          // all three, or none: the pack then has no spot files
  std::map<std::string, int> coupons;    // a machine's price by its move; without rows, the middle price
  std::vector<NewItem> items;
  std::vector<LangRow> lang_rows;                       // without rows, the pack has English texts only
  std::map<std::string, std::string> docs;              // English descriptions by move
  std::map<std::string, ItemEvolution> item_evolutions; // by the target's name in capitals
  EvolutionWords evolution_words;
  std::set<std::string> not_standin; // keys of the models that never serve as templates
};

// Reads the form that content.tsv describes. Throws `Fail` with the number of the first line that is wrong.
PackContent parse_pack_content(std::string_view text);

// Gives the content of the file that the program was built with. Any thread may ask.
const PackContent& built_in_content();

} // namespace cmr
