/*
 * Converts one record of the handheld game into a row of the species table, with a summary for the
 * report and notes on what had to be approximated. build_row reads the personal record, the
 * level-up list and the evolutions of `src`, maps them to the game's own numbers and cuts or pads
 * the lists to fixed lengths. The set from evolved_species has to exist before that, as it decides
 * the level of an evolution whose method can't be carried over. One reduced learnset feeds the
 * move slots, the teachable flags and the summary, so these agree.
 */
#include "engine/formats/n3ds/packs/species_row.h"

#include "base/text.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/data/nuvo.h"
#include "engine/formats/n3ds/packs/files.h"

#include <algorithm>
#include <cmath>

namespace n3ds {
namespace {

using cmr::Json;

constexpr std::size_t kLearnsetSlots = 20;
constexpr std::size_t kEvolutionSlots = 5;
constexpr int kNormalType = 0;

// The game's kinds of evolution that aren't the handheld method less one.
constexpr int kByFriendship = 1, kByLevel = 4, kByTrade = 5;

struct Evolution {
  int kind = 0; // 0 in an empty slot
  int parameter = 0;
  Json target = 0;
};

// A type without a counterpart is replaced by the other one, and a single type fills both places.
// Types 17 and 9 give 10 and 10, and 17 twice gives 0 and 0. Only a missing first type leaves a
// note: 16 and 17 give 17 and 17 without one.
std::vector<int> types_of(const PersonalRec& record, std::vector<std::string>& notes) {
  std::optional<int> first = type_zorv(record.type1);
  const std::optional<int> second = type_zorv(record.type2);
  if (!first) {
    first = second.value_or(kNormalType);
    notes.emplace_back("Fairy type: shown as the other type (Normal when Fairy only); Modern types shows the real one");
  }
  return {*first, second.value_or(*first)};
}

// Gives the game's move numbers, each move once, by level.
LevelUpList learnset_of(const LevelUpList& listed, int nat, std::vector<PendingMove>* pending) {
  LevelUpList learnset;
  std::set<int> known;
  // The first mention of a move wins even when a later one has a lower level, because duplicates
  // go before the sort: 355 at level 30 and then at 1 stays at 30.
  for (const auto& [listed_level, handheld_move] : listed) {
    const int level = std::max(listed_level, 1);
    const std::optional<int> move = move_zorv(handheld_move);
    if (!move) {
      if (pending && handheld_move > 0) pending->push_back({.nat = nat, .level = level, .move = handheld_move});
    } else if (known.insert(*move).second) {
      learnset.emplace_back(level, *move);
    }
  }
  // Sorts by level and then by move number. This has to precede the cut to 20 slots, so that the
  // moves learned last are the ones lost.
  std::ranges::sort(learnset);
  learnset.resize(std::min(learnset.size(), kLearnsetSlots));
  return learnset;
}

// A method that the game lacks becomes a level, which is `usual_level` when the record has none.
Evolution evolution_of(const EvoRec& record, const std::string& target, int usual_level,
                       std::vector<std::string>& notes) {
  const auto level_or = [&](int level) { return record.level != 0 ? record.level : level; };
  switch (record.method) {
  case 1:
  case 2:
  case 3:
    return {kByFriendship, 0, target};
  case 4:
    return {kByLevel, record.level, target};
  case 5:
    return {kByTrade, 0, target};
  case 9:
  case 10:
  case 11:
    return {record.method - 1, record.param, target};
  case 12:
  case 13:
    // These kinds carry a level in place of the parameter, and fall back to 20 rather than to
    // usual_level.
    return {record.method - 1, level_or(20), target};
  }
  const int level = level_or(usual_level);
  notes.push_back("evolution to " + target +
                  base::Fmt(": NUVO method %d (%d) has no ZORV kind -> level %d", record.method, record.param, level));
  return {kByLevel, level, target};
}

std::vector<Evolution> evolutions_of(const RowContext& ctx, int nat, int src, std::vector<std::string>& notes) {
  // A creature that is itself the product of an evolution gets the later level.
  const int usual_level = ctx.evolved.contains(nat) ? 40 : 22;
  std::vector<Evolution> evolutions;
  for (const EvoRec& record : ctx.dump.evolutions(src)) {
    evolutions.push_back(evolution_of(record, ctx.dump.line("en", kSpeciesNames, record.species), usual_level, notes));
  }
  // Drops what follows the fifth evolution, or pads with empty slots, whose target is the number 0
  // and not a name.
  evolutions.resize(kEvolutionSlots);
  return evolutions;
}

// A creature can be taught what it learns by itself, and nothing else.
Json teachable_flags(const std::vector<int>& moves, const LevelUpList& learnset) {
  Json flags = Json::array();
  for (const int move : moves) {
    // The count is 0 or 1, since learnset_of keeps each move once. A move that was cut from the
    // learnset counts as not learned.
    flags.items.emplace_back(std::ranges::count(learnset, move, &LevelUpList::value_type::second));
  }
  return flags;
}

// Gives one field of every record.
template <typename Record, typename Field>
Json column(const std::vector<Record>& records, Field Record::*field) {
  Json values = Json::array();
  for (const Record& record : records) values.items.emplace_back(record.*field);
  return values;
}

Json summary_of(const PersonalRec& record, const LevelUpList& learnset) {
  Json moves = Json::array();
  for (const auto& [level, move] : learnset) moves.items.push_back(jints({level, move}));
  Json summary;
  // These are the handheld type numbers, before types_of maps them.
  summary.set("types", jints({record.type1, record.type2}));
  summary.set("abilities", jints({record.ability1, record.ability2, record.ability_hidden}));
  summary.set("mapped", jints({record.ability1, record.ability2}));
  summary.set("bst", record.hp + record.atk + record.def + record.spe + record.spa + record.spd);
  summary.set("moves", std::move(moves));
  return summary;
}

} // namespace

std::set<int> evolved_species(Nuvo& dump) {
  std::set<int> evolved;
  for (int species = 1; species <= kLastGen57Species; ++species) {
    for (const EvoRec& evolution : dump.evolutions(species)) evolved.insert(evolution.species);
  }
  return evolved;
}

RowBridge build_row(const RowContext& ctx, int nat, int copy, int src, int pkx, std::vector<PendingMove>* pending) {
  RowBridge made;
  const PersonalRec record = ctx.dump.personal(src);
  const std::vector<int> types = types_of(record, made.notes);
  const LevelUpList learnset = learnset_of(ctx.dump.levelup(src), nat, pending);
  const std::vector<Evolution> evolutions = evolutions_of(ctx, nat, src, made.notes);
  // Only this copy is padded with level 0 and move 0. The flags and the summary use the unpadded
  // list, where a 0 would pass for a move.
  LevelUpList slots = learnset;
  slots.resize(kLearnsetSlots);

  Json& row = made.row;
  row.set("copy", copy);
  row.set("growDataId", record.growth);
  row.set("get", record.catch_rate);
  row.set("sexRatio", record.gender);
  row.set("giveExp", std::min(record.base_exp, 255));
  row.set("initFriend", record.friendship);
  // With the default rounding mode, lrint takes halves to the even number: 25 gives 2 and 35 gives
  // 4. A height of 4 would round to 0 and is raised to 1.
  row.set("height", std::max(std::lrint(record.height / 10.0), 1L));
  row.set("weight", record.weight);
  row.set("numVorling", nat);
  row.set("numZukan", nat);
  row.set("zokuseiDataId", jints(types));
  row.set("tokuseiDataId", jints({record.ability1, record.ability2}));
  row.set("wazaMcn", teachable_flags(ctx.tables.tm_moves, learnset));
  row.set("teachWaza", teachable_flags(ctx.tables.tutors, learnset));
  row.set("itemDataId", jints({0, 0}));
  // In both groups of six `spe` comes last, unlike in the sum of summary_of.
  row.set("basisStatus", jints({record.hp, record.atk, record.def, record.spa, record.spd, record.spe, record.ev_hp,
                                record.ev_atk, record.ev_def, record.ev_spa, record.ev_spd, record.ev_spe}));
  row.set("sinka.kind", column(evolutions, &Evolution::kind));
  row.set("sinka.buff", column(evolutions, &Evolution::parameter));
  row.set("sinka.vorlingDataId", column(evolutions, &Evolution::target));
  row.set("waza.level", column(slots, &LevelUpList::value_type::first));
  row.set("waza.dataId", column(slots, &LevelUpList::value_type::second));
  row.set("pkxDataId", pkx);
  made.summary = summary_of(record, learnset);
  return made;
}

RowBridge build_row_bridge(Nuvo& dump, const ZorvTablesCache& tables, const std::set<int>& evolved, int nat, int src,
                           int pkx, int copy) {
  // The int arguments come in a different order in the two functions, and a swap would still
  // compile. With null for `pending`, moves without a counterpart are dropped silently.
  return build_row({.dump = dump, .tables = tables, .evolved = evolved}, nat, copy, src, pkx, nullptr);
}

} // namespace n3ds
