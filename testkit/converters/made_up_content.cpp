/*
 * Builds the text of a content file, one row per fact, in which the first cell names the kind of
 * fact and tabs part the cells. MadeUpContent hands one File through the Add functions, which
 * append their rows and read nothing back. They still depend on each other by number: the coupons
 * give out moves that AddMoveTexts describes, and the evolutions name items that AddItems makes. A
 * range changed in one place may therefore need a change in another.
 */
#include "testkit/converters/made_up_content.h"

#include "base/text.h"

#include <initializer_list>
#include <utility>
#include <vector>

namespace testkit {
namespace {

using base::Fmt;
using std::to_string;

// Moves 355 to 467 are 113 in all; the last 56, from 412 on, are the ones that get a plan.
constexpr int kFirstMove = 355, kFirstNewEffect = 412, kLastMove = 467;

std::string Move(int number) { return Fmt("Move%04d", number); }
std::string Species(int number) { return Fmt("Mon%04d", number); }

// Repeats each value as often as the number behind it says.
std::vector<int> Repeated(std::initializer_list<std::pair<int, std::size_t>> runs) {
  std::vector<int> values;
  for (const auto& [value, count] : runs) values.insert(values.end(), count, value);
  return values;
}

struct File {
  // Cells are joined as they are, so a tab or line break inside one would split the row.
  void Row(std::initializer_list<std::string> cells) { text += base::Join(cells, "\t") + "\n"; }
  void Translate(const std::string& group, const std::string& key, const std::string& words) {
    Row({"lang", group, key, "SP " + words, "FR " + words, "GE " + words, "IT " + words, "JP " + words});
  }

  std::string text;
};

void AddPlans(File& file) {
  for (int move = kFirstNewEffect; move <= kLastMove; ++move) {
    // Spreads the donors over moves 10 to 24: 412 % 15 is 7, so move 412 works like Move0017. From
    // 449 on the donor is Move0001.
    const std::string donor = Move(move < 449 ? 10 + move % 15 : 1);
    file.Row({"plan", Move(move), move < kLastMove ? "b" : "c", donor, "Works like " + donor + "."});
    if (move < kLastMove) file.Row({"implemented", Move(move)});
  }
  std::vector<int> slots = Repeated({{63, 11}, {110, 8}, {61, 7}, {96, 2}, {131, 2}, {141, 2}});
  slots.insert(slots.end(), {12, 14, 15, 21, 22, 55, 56, 64, 74});
  // The 32 repeated slots and the 9 single ones go to moves 412 to 452 in this order: 412 to 422
  // get 63, and 444 gets 12. A slot put in between shifts the moves behind it.
  for (int move = kFirstNewEffect; const int slot : slots) file.Row({"effect_slot", Move(move++), to_string(slot)});
  file.Row({"plain_damage_move", Move(1)});
  file.Row({"do_nothing_move", Move(150)});
}

void AddMoveRules(File& file) {
  for (int move = kFirstMove; move <= kLastMove; ++move) {
    // Move 355 is replaced by Move0055. From 448 on the row is still written, but its last cell is
    // empty.
    file.Row({"substitute", Move(move), move < 448 ? Move(move - 300) : ""});
    if (move < 388 || (move >= kFirstNewEffect && move < 452)) file.Row({"anim_donor", Move(move), Move(move - 200)});
  }
  // Seven powers for moves 412 to 418: four times 60, twice 50, once 65.
  for (int move = kFirstNewEffect; const int power : Repeated({{60, 4}, {50, 2}, {65, 1}})) {
    file.Row({"fixed_power", Move(move++), to_string(power)});
  }
  file.Row({"chance", Move(420), "31"});
  for (const int move : {355, 356, 421}) file.Row({"punch", Move(move)});
  for (const int move : {422, 423}) file.Row({"ignores_protect", Move(move)});
  for (int type = 0; type < 18; ++type) file.Row({"type", to_string(type), type == 9 ? "???" : Fmt("Sort%02d", type)});
}

void AddMoveTexts(File& file) {
  const auto describe = [&](int move) {
    file.Row({"doc", Move(move), "Does just what " + Move(move) + " always does."});
    file.Translate("move_doc", Move(move), Fmt("move{00}%d", move));
    file.Translate("item_doc_move", Move(move), Fmt("move{00}number{00}%d", move));
  };
  for (int move = kFirstMove; move <= kLastMove; ++move) {
    file.Translate("move_name", Move(move), Fmt("MOVE%04d", move));
    describe(move);
  }
  // Covers the older moves that AddCoupons gives out, 203 to 239 in steps of three, and 200 too.
  // They get descriptions but no translated name.
  for (int move = 200; move < 242; move += 3) describe(move);
}

// Adds coupons for the moves of the battle disc's machines from 51 on.
void AddCoupons(File& file) {
  int machine = 1;
  for (const int price : Repeated({{4500, 2}, {4000, 6}, {3500, 10}, {3000, 9}, {2500, 5}, {2000, 5}, {1500, 4}})) {
    // Machine 1 teaches Move0356, while machine 3, like the others divisible by three, teaches the
    // older Move0203. The runs of prices add up to 41 machines.
    file.Row({"coupon", Move(machine + (machine % 3 == 0 ? 200 : kFirstMove)), to_string(price)});
    ++machine;
  }
}

void AddItems(File& file) {
  // The runs add up to thirteen items, the number that the text below names. Items 1 to 4 and 13
  // copy Item0080.
  for (int item = 1; const int copy : Repeated({{80, 4}, {10, 1}, {11, 1}, {12, 6}, {80, 1}})) {
    const std::string name = Fmt("New Item%02d", item);
    file.Row({"item", name, Fmt("Item%04d", copy), Fmt("A made-up item,{00}number %d{00}of thirteen.", item)});
    file.Translate("item_name", name, Fmt("ITEM%02d", item));
    file.Translate("item_doc", name, Fmt("item{00}%d", item));
    ++item;
  }
}

void AddSpecies(File& file) {
  for (int species = 387; species <= 493; ++species) {
    // The made-up game already has these two species, in its rows 413 and 414.
    if (species == 438 || species == 446) continue;
    file.Row({"category", to_string(species), Fmt("Kind%04d", species)});
    file.Translate("species_name", Species(species), Fmt("MON%04d", species));
    file.Translate("species_category", Species(species), Fmt("KIND%04d", species));
  }
  for (int species = 387; species < 402; ++species) file.Row({"spot", Species(species)});
  for (int species = 402; species < 410; ++species) file.Row({"baby", Species(species)});
  for (int model = 901; model < 905; ++model) file.Row({"not_standin", Fmt("mon%03d", model)});
}

void AddEvolutions(File& file) {
  // Row 0 evolves into MON0390, rows 1 to 14 into MON0461 to MON0474. Row 5 gives its item as the
  // number 98 instead of a name, and row 12 starts over at New_Item01. The remainder never leads
  // to New_Item13, which is left for the "cord" row.
  for (int i = 0; const int kind : Repeated({{7, 6}, {19, 1}, {18, 1}, {17, 2}, {6, 5}})) {
    file.Row({"item_evolution", Fmt("MON%04d", i == 0 ? 390 : 460 + i), to_string(kind),
              i == 5 ? "98" : Fmt("New_Item%02d", 1 + i % 12)});
    ++i;
  }
  file.Row({"held_item_evolution", Species(440), "New_Item05"});
  for (const char* target : {"MON0391", "MON0478"}) file.Row({"stone_target", target});
  file.Row({"cord", "New_Item13"});
  file.Row({"branching", "mon0133", "New_Item04"});
}

// Adds translations that the pack doesn't read.
void AddOtherTranslations(File& file) {
  for (int ability = 77; ability <= 123; ++ability) {
    file.Translate("ability_name", Fmt("Ability%04d", ability), Fmt("ABILITY%04d", ability));
    file.Translate("ability_doc", Fmt("Ability%04d", ability), Fmt("ability %d", ability));
  }
  for (int message = 1; message <= 50; ++message) file.Translate("message", Fmt("Message%04d", message), "{0F}!");
  file.Translate("sort18", "Sort18", "SORT18");
}

} // namespace

std::string MadeUpContent() {
  File file;
  // The list needs functions of one type, so a new one must take a File& and return nothing too.
  for (const auto add :
       {AddPlans, AddMoveRules, AddMoveTexts, AddCoupons, AddItems, AddSpecies, AddEvolutions, AddOtherTranslations}) {
    add(file);
  }
  return file.text;
}

} // namespace testkit
