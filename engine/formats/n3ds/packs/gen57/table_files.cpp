// Writes the pack's last members: what the randomizer, the battle engine and the game's own tables are told.
#include "base/text.h"
#include "engine/formats/cmr/rows/names.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/data/nuvo.h"
#include "engine/formats/n3ds/packs/abilities.h"
#include "engine/formats/n3ds/packs/gen57/steps.h"
#include "engine/formats/n3ds/packs/model_files.h"

#include <algorithm>

namespace n3ds::gen57 {
namespace {

using cmr::Json;

constexpr std::size_t kBaseStats = 6;

std::string battle_note(const char* what) {
  return base::Fmt("Made by nuvo_models: %s (\"Battle rules\" in docs/modding/mod-folder.md).", what);
}

// Puts spaces between the numbers but none at the ends; an empty list gives an empty text.
std::string join_ints(const std::vector<int>& numbers) {
  std::string text;
  for (const int number : numbers) text += (text.empty() ? "" : " ") + std::to_string(number);
  return text;
}

// Gives 0 for an empty slot, and for a species that isn't one of this pack's.
int row_of_target(Nuvo& dump, const std::string& name) {
  if (name.empty()) return 0;
  const std::vector<std::string>& names = dump.lines("en", kSpeciesNames);
  // The second bound keeps the index inside a list of names that ends before 807.
  for (int nat = kFirstGen57Species; nat <= kLastGen57Species && nat < std::ssize(names); ++nat) {
    // Targets are matched by their English name, and the first match wins, so this relies on no
    // two species sharing a name.
    if (names[static_cast<std::size_t>(nat)] == name) return gen57_species_row(nat);
  }
  return 0;
}

// Gives "sp", the row, the national number and the legend flag, then six lists parted by " | ". An
// example is "sp 520 494 1 72 70 68 62 58 64 | 8 4 | 31 95 | 521 0 0 0 0 | ...", where 521 is the
// row of the species that 494 evolves into. Since the lists have no names, their order is the
// format.
std::string randomizer_line(Nuvo& dump, int nat, const Json& row, bool is_legend) {
  const auto list = [&](std::string_view field) { return join_ints(ints_of(jget(row, field))); };
  std::vector<int> stats = ints_of(jget(row, "basisStatus"));
  // Makes the list six long in any case: further values are cut off, and missing ones become 0.
  stats.resize(kBaseStats);
  std::vector<int> targets;
  // An empty slot is written as 0 and not skipped, so that each target stays in the same place as
  // in the row.
  for (const Json& name : jget(row, "sinka.vorlingDataId").items) targets.push_back(row_of_target(dump, text_of(name)));
  const std::string lists[] = {join_ints(stats),   list("zokuseiDataId"), list("tokuseiDataId"),
                               join_ints(targets), list("waza.level"),    list("waza.dataId")};
  return base::Fmt("sp %d %d %d ", gen57_species_row(nat), nat, is_legend ? 1 : 0) + base::Join(lists, " | ") + '\n';
}

// Goes through `by_nat`, so the lines ascend by national number. A species counts as a legend if
// its number is in the list "legend57".
void write_randomizer_lines(const Build& build, const SpeciesRows& rows) {
  const std::vector<int> legends = ints_of(jget(jget(build.tables, "all"), "legend57"));
  std::string lines;
  for (const auto& [nat, row] : rows.by_nat) {
    lines += randomizer_line(build.dump, nat, row, std::ranges::count(legends, nat) != 0);
  }
  build.files.write("randomizer.txt", lines);
}

// The specs go to the battle engine under a note; the report is written as it is, for people to
// read.
void write_moves(const Build& build, const MovesBuilt& moves) {
  const Json document = noted(battle_note("what the new moves do"), "moves", moves.specs);
  build.files.write("battle/moves.json", document.dump(1, true));
  build.files.write("moves_report.json", moves.report.dump(1, true));
}

// Builds the definitions first, since the text lines need to know which abilities got one. A new
// ability whose id is not in `with_effect` is still listed, marked as having no effect.
void write_abilities(const Build& build) {
  Json definitions, report;
  build_all_abilities(build.dump, build.tables, definitions, report);
  std::set<int> with_effect;
  for (const auto& [name, definition] : definitions.members) {
    // The ids are collected here because the definitions are moved into the document further down
    // and can't be read after that.
    with_effect.insert(static_cast<int>(jget(definition, "id").integer));
  }
  build.files.write("abilities.txt", ability_lines(build.dump, build.tables, new_abilities(build.dump), with_effect));
  const Json document = noted(battle_note("what the new abilities do"), "abilities", std::move(definitions));
  build.files.write("battle/abilities.json", document.dump(1, true));
  build.files.write("abilities_report.json", report.dump(1, true));
}

// Goes by `kLastGen57Species` and not by `build.species`, so a run limited to a few species
// doesn't shorten this file.
void write_hidden_abilities(const Build& build) {
  Json hidden = Json::object();
  for (const auto& [nat, ability] : build_hidden(build.dump, kLastGen57Species)) {
    hidden.set(std::to_string(nat), ability);
  }
  const std::string note =
      battle_note("each species' hidden ability by national number; the rule for who has it is a placeholder");
  build.files.write("battle/hidden_abilities.json", noted(note, "hidden_abilities", std::move(hidden)).dump(0, true));
}

// Puts the head first, then the lines of the cries, the models and the species. The model lines
// cover the whole range 494 to 807, but the species lines only what this run builds.
void write_tables(const Build& build, const Assets& assets) {
  std::string text = kTablesHead + text_of_lines(assets.cries.table_lines) + text_of_lines(assets.models.table_lines);
  for (const int nat : build.species) {
    // The fields of a line are parted by spaces, so a name must not contain one: "Mr. Flé" becomes
    // "Mr._Flé". The file is written as Latin-1, in which the é is the single byte E9.
    const std::string name = cmr::underscored(build.dump.line("en", kSpeciesNames, nat));
    text += base::Fmt("species %d %d %s\n", nat, gen57_species_row(nat), name.c_str());
  }
  build.files.write("tables.txt", text, /*keep_lf=*/false, /*latin1=*/true);
}

// Lists the moves that species learn but that have no row yet, with the row each would get: move
// 740 belongs in row 760. Without such moves the file holds an empty array.
void write_pending_moves(const Build& build, const std::vector<PendingMove>& pending) {
  Json entries = Json::array();
  for (const PendingMove& move : pending) {
    Json& entry = entries.items.emplace_back();
    entry.set("species", move.nat);
    entry.set("level", move.level);
    entry.set("nuvo_move", move.move);
    entry.set("zorv_row", added_move_row(move.move));
  }
  build.files.write("pending_moves.json", entries.dump(-1, true));
}

} // namespace

// Needs the results of all earlier steps. The calls below write separate files and read nothing
// from each other.
void add_table_files(const Build& build, const Assets& assets, const MovesBuilt& moves, const SpeciesRows& rows) {
  write_randomizer_lines(build, rows);
  write_moves(build, moves);
  write_abilities(build);
  write_hidden_abilities(build);
  write_tables(build, assets);
  write_pending_moves(build, rows.pending);
}

} // namespace n3ds::gen57
