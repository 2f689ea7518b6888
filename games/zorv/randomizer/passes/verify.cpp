// Reads a finished result once more against the disc and the switches. Each section gives the first rule that is
// broken, or nothing.
#include "base/fail.h"
#include "base/text.h"
#include "games/zorv/randomizer/passes/run.h"

#include <algorithm>

namespace zorv::randomizer {
namespace {

using base::Fmt;
using Broken = std::optional<std::string>;

// Checks the finished result and stops at the first broken rule. Verify runs the sections in turn;
// each compares the disc's values in run.tables with those after the run from run.Current, and
// mostly passes over what didn't change, so that oddities of the disc itself don't fail the run.
// What was allowed is worked out again with helpers such as NormalEntries and HeldItemPool, which
// the passes use too, so a change to one of them moves both sides. Nothing here writes to the
// result. Holds searches by halves and needs an ascending list.
bool Holds(const Numbers& ascending, std::uint32_t number) { return std::ranges::binary_search(ascending, number); }

// An untouched table gives one shared empty map, so callers can loop over the reference or test it
// for emptiness without a special case.
const Result::Rows& ChangesOf(const Run& run, std::string_view table) {
  static const Result::Rows none;
  const auto rows = run.result.tables.find(table);
  return rows == run.result.tables.end() ? none : rows->second;
}

// Finds two Shadows of one species. Rows that share a battle row are one Shadow, and twins that the disc itself has
// aren't the run's doing.
class Twins {
public:
  // Unchanged Shadows have to be added as well, or a new species that matches an untouched Shadow
  // would be missed.
  void Add(std::uint32_t species, std::uint32_t battle_row, bool changed) {
    battle_rows_[species].insert(battle_row);
    if (changed) changed_.insert(species);
  }
  // With species 25 on rows 8 and 9, this is true if either was changed; on row 8 twice, the set
  // holds one row and it is false. The lookup can't throw, since Add fills battle_rows_ for each
  // species that it puts in changed_.
  bool Found() const {
    return std::ranges::any_of(changed_, [&](std::uint32_t species) { return battle_rows_.at(species).size() > 1; });
  }

private:
  std::map<std::uint32_t, std::set<std::uint32_t>> battle_rows_;
  std::set<std::uint32_t> changed_;
};

Broken Shadows(const Run& run) {
  const std::uint32_t legendaries = run.Switch("legendaries");
  Twins twins;
  for (const std::uint32_t shadow : run.teams.shadowRows) {
    const std::uint32_t row = run.tables.Get(kShadowTable, shadow, "deckVorlingID");
    const std::uint32_t old = run.tables.Get(kTeamTable, row, "vorlingID"),
                        now = run.Current(kTeamTable, row, "vorlingID");
    // Comes before the skip below, because Twins needs the unchanged Shadows too.
    twins.Add(now, row, now != old);
    if (now == old) continue;
    const bool is_legendary = run.species.IsLegendary(now);
    if (!Holds(run.species.pool, now)) return Fmt("Shadow #%u got a species outside the pool", shadow);
    if (is_legendary && legendaries == kNoLegendaries) return "a legendary Shadow with legendaries off";
    // With legendaries kept in place, one may only replace another, so the old species decides.
    if (is_legendary && legendaries == kLegendariesInPlace && !run.species.IsLegendary(old)) {
      return "a legendary Shadow where the disc had none";
    }
    // The test for 0 keeps an empty row from matching when the table has no such species and the
    // number is 0.
    if (old != 0 && old == run.species.aerolith && run.Switch("shadow.keep_aerolith")) return "Shadow Aerolith changed";
  }
  if (twins.Found()) return "two Shadows of the same species";
  return {};
}

Broken ShadowList(const Run& run) {
  const Tables& tables = run.tables;
  Twins twins;
  // One number indexes both tables, so the loop ends with the shorter; entry 0 is left out.
  for (std::uint32_t shadow = 1; shadow < std::min(tables.Count(kShadowList), tables.Count(kShadowTable)); ++shadow) {
    const std::uint32_t row = tables.Get(kShadowTable, shadow, "deckVorlingID");
    if (row == 0) continue;
    const std::uint32_t old = tables.Get(kShadowList, shadow, "vorlingID"),
                        now = run.Current(kShadowList, shadow, "vorlingID");
    // The list has to follow the battle row only where the two agreed on the disc; an entry that
    // already differed there may go on differing.
    if (old == tables.Get(kTeamTable, row, "vorlingID") && now != run.Current(kTeamTable, row, "vorlingID")) {
      return Fmt("Shadow #%u's species in the Shadow list differs from its battle Vorling", shadow);
    }
    twins.Add(now, row, now != old);
  }
  if (twins.Found()) return "two Shadow list entries of the same species";
  return {};
}

Broken Machines(const Run& run) {
  // Without a change there is nothing to check, not even moves that the disc itself teaches twice.
  if (ChangesOf(run, kMachineTable).empty()) return {};
  const Tables& tables = run.tables;
  const bool no_one_hit_ko = run.Switch("tm_moves") == kNoOneHitKo;
  const TmMoves moves = ReadTmMoves(tables, no_one_hit_ko);
  std::set<std::uint32_t> taught;
  for (std::uint32_t machine = 0; machine < tables.Count(kMachineTable); ++machine) {
    const std::uint32_t old = tables.Get(kMachineTable, machine, "wazaID"),
                        now = run.Current(kMachineTable, machine, "wazaID");
    const std::string name = MachineName(machine);
    // Stands before the skip of unchanged machines, so a new move that repeats an untouched
    // machine's is found. Machines without a move don't count as repeats.
    if (now != 0 && !taught.insert(now).second) return "two TMs teach the same move";
    if (now == old) continue;
    if (!TmMoveUsable(tables, now)) return name + " got a move that can't be used";
    if (no_one_hit_ko && OneHitKo(tables, now)) return name + " got a one-hit-KO move with those ruled out";
    // Also guards the lookup below, where at() would throw for a machine that has no item.
    if (!moves.machineItem.contains(machine) || tables.Get(kMoveTable, old, "hidenFlag") != 0) {
      return "a machine that is no TM changed";
    }
    if (run.Current(kItemTable, moves.machineItem.at(machine), "doc") != TmDescription(tables, moves, now)) {
      return name + "'s description is not its new move's";
    }
  }
  return {};
}

Broken Teams(const Run& run) {
  std::set<std::uint32_t> normal;
  // These are the rows that the trainer passes walk, so a Shadow's battle row whose level was
  // changed fails below.
  for (const TeamEntry& entry : NormalEntries(run.tables, run.teams)) normal.insert(entry.row);
  const Numbers held = HeldItemPool(run.tables);
  for (const auto& [row, fields] : ChangesOf(run, kTeamTable)) {
    for (const auto& [key, value] : fields) {
      // Other fields, such as the species, may change on Shadow rows too and are left to other
      // sections.
      if (key != "level" && key != "seikakuID" && key != "holdItem") continue;
      if (!normal.contains(row))
        return Fmt("story_vorling #%u: %s changed outside a trainer's normal slot", row, key.c_str());
      if (key == "level" && (value == 0 || value > kHighestLevel)) return "a level outside 1-100";
      // Item 0 means that nothing is held, which is what taking the items away leaves.
      if (key == "holdItem" && value != 0 && !Holds(held, value)) return "a held item outside the pool";
      if (key == "seikakuID" && value >= kNatures) return "a nature that doesn't exist";
    }
  }
  return {};
}

Broken Goods(const Run& run) {
  if (ChangesOf(run, kGoodsTable).empty()) return {};
  const Shops shops = ReadShops(run.tables, run.Switch("shops"));
  std::set<std::uint32_t> changeable, pool; // `pool` holds item rows, since an item can have two numbers
  for (const Numbers& rows : shops.lists) changeable.insert(rows.begin(), rows.end());
  // Both sides are turned into item rows, so an item named by its other number still counts as in
  // the pool.
  for (const std::uint32_t item : shops.pool) pool.insert(ItemEntry(run.tables, item));
  for (const auto& [row, fields] : ChangesOf(run, kGoodsTable)) {
    const std::uint32_t item = run.Current(kGoodsTable, row, "value");
    if (!changeable.contains(row)) return Fmt("shopGoods #%u is not a Mart's ordinary item but changed", row);
    if (item == 0 || !pool.contains(ItemEntry(run.tables, item))) return "a shop got an item outside the pool";
  }
  return {};
}

Broken Tutors(const Run& run) {
  if (ChangesOf(run, kTutorTable).empty()) return {};
  // Read from the result, so the tutors are compared with what the machines teach after the run
  // rather than before it.
  const std::set<std::uint32_t> by_machines = MachineMoves(run.tables, run.result);
  std::set<std::uint32_t> taught;
  for (std::uint32_t tutor = 0; tutor < run.tables.Count(kTutorTable); ++tutor) {
    const std::uint32_t old = run.tables.Get(kTutorTable, tutor, "id"), now = run.Current(kTutorTable, tutor, "id");
    if (now != 0 && !taught.insert(now).second) return "two tutor entries teach the same move";
    if (now == old) continue;
    // An entry that was empty on the disc has to stay empty, whatever move it got.
    if (old == 0 || !TmMoveUsable(run.tables, now)) return "a tutor entry got a move that can't be used";
    if (by_machines.contains(now)) return "a tutor move that a TM teaches";
    if (run.Switch("tutor_moves") == kNoOneHitKo && OneHitKo(run.tables, now)) {
      return "a one-hit-KO tutor move with those ruled out";
    }
  }
  return {};
}

Broken SpotLevels(const Run& run) {
  for (const char* const table : kSpotTables) {
    // Ranges in a table that the run left alone aren't judged.
    if (ChangesOf(run, table).empty()) continue;
    for (std::uint32_t row = 0; row < run.tables.Count(table); ++row) {
      const std::uint32_t min = run.Current(table, row, "minLevel"), max = run.Current(table, row, "maxLevel");
      // Since min is at least 1 and max at most kHighestLevel, the middle test puts both in range:
      // 5-4 fails and 5-5 passes.
      const bool is_sound = min != 0 && min <= max && max <= kHighestLevel;
      if (!is_sound && run.tables.Get(table, row, "id") != 0) return "a Zibb Spot level outside 1-100";
    }
  }
  return {};
}

// Judges one changed field by itself, without looking at other rows. The table and the key
// together tell what the value is; one that fits none of the cases passes.
Broken OneChange(const Run& run, const std::string& table, std::uint32_t row, const std::string& key,
                 std::uint32_t value) {
  const bool in_team = table == kTeamTable && key == "vorlingID",
             in_spot = key == "id" && table.starts_with("esabavorlingdata");
  if (in_team || in_spot) {
    const bool is_ruled_out = run.species.IsLegendary(value) && run.Switch("legendaries") != kAnyLegendaries;
    if (!Holds(run.species.pool, value)) return Fmt("%s #%u got a species outside the pool", table.c_str(), row);
    if (is_ruled_out && in_spot) return "a legendary in a Zibb Spot";
    // The Shadows' battle rows are excused here because Shadows has its own rules for them, which
    // can allow a legendary in place of another.
    if (is_ruled_out && !run.teams.shadowBases.contains(row))
      return "a legendary trainer Vorling with legendaries limited";
  }
  // The key carries its slot, as Field builds it in traits.cpp, so the prefix covers both
  // abilities.
  if (key.starts_with("tokuseiDataId") && IsBannedAbility(value)) return "a banned ability";
  // Asks about the item that lay in the box before the change, not the new one.
  if (table == kBoxTable && key == "item" && IsKeyItem(run.tables, run.tables.Get(table, row, key)))
    return "a key item moved";
  return {};
}

Broken EveryChange(const Run& run) {
  for (const auto& [table, rows] : run.result.tables) {
    for (const auto& [row, fields] : rows) {
      for (const auto& [key, value] : fields) {
        if (Broken broken = OneChange(run, table, row, key, value)) return broken;
      }
    }
  }
  return {};
}

Broken Offers(const Run& run, const StarterPlan& plan) {
  const bool is_drawn = plan.choice != StarterChoice::kFamily;
  // The same two conditions under which Candidates in starter.cpp admits legendaries; the two have
  // to change together.
  const bool may_be_legendary = run.Switch("legendaries") == kAnyLegendaries && run.Switch("starter.similar") != 0;
  std::set<std::uint32_t> families;
  for (std::uint32_t i = 0; i < plan.count; ++i) {
    const std::uint32_t species = plan.species[i];
    if (!Holds(run.species.pool, species)) return "the starter is a species outside the pool";
    // The family choice is exempt, since the old starter can be drawn from its own family.
    if (is_drawn && species == kStarterSpecies) return Fmt("a randomized starter is %s", kStarterName);
    if (is_drawn && plan.hasSecond && species == plan.secondSpecies) return "both starters are the same species";
    if (is_drawn && run.species.IsLegendary(species) && !may_be_legendary)
      return "a legendary starter with those ruled out";
    // Catches a repeated species as well, since it would bring the same family twice. With a
    // single offer it can't fail.
    if (!families.insert(run.species.family[species]).second) return "two of the three starters from one family";
    if (plan.moves[i][0] == 0) return "a starter without a first move";
    if (!plan.naturalMoves && plan.moves[i] != plan.base.moves) {
      return Fmt("a starter's moves are not %s's own with \"kept\"", kStarterName);
    }
  }
  return {};
}

Broken Starters(const Run& run) {
  if (!run.Switch("starter")) return {};
  const StarterPlan& plan = run.result.starter;
  // Comes before Offers, which trusts the count to walk the plan's species and moves.
  if (!plan.planned || plan.count != (plan.choice == StarterChoice::kOneOfThree ? 3 : 1)) {
    return "the starter plan is not as the switches say";
  }
  if (Broken broken = Offers(run, plan)) return broken;
  if (plan.hasSecond != plan.base.HasSecond()) return "the second starter is not as the game has it";
  if (!plan.hasSecond) return {};
  // The family choice is exempt because OneOfFamily returns the old species when the pool has none
  // of its family.
  if (plan.choice != StarterChoice::kFamily && !Holds(run.species.pool, plan.secondSpecies)) {
    return "the second starter is a species outside the pool";
  }
  if (plan.secondMoves[0] == 0) return "a second starter without a first move";
  return {};
}

} // namespace

bool Verify(const Run& run, std::string& error) {
  // The order decides which message is given when several rules are broken, since the first one
  // ends the check.
  for (const auto section : {Shadows, ShadowList, Machines, Teams, Goods, Tutors, SpotLevels, EveryChange, Starters}) {
    if (const Broken broken = section(run)) return base::Fail(error, "generator check failed: " + *broken);
  }
  return true;
}

} // namespace zorv::randomizer
