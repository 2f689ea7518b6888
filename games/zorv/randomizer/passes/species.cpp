// Which creatures live in the wild, fight for trainers and are Shadows.
#include "base/text.h"
#include "games/zorv/randomizer/passes/run.h"

#include <algorithm>

namespace zorv::randomizer {
namespace {

// Numbers from the tables can lie beyond the known species; these are ignored instead of written
// out of bounds.
void Mark(std::vector<bool>& marks, std::uint32_t species) {
  if (species < marks.size()) marks[species] = true;
}

// Returns the species of the pool that share a type with `old`, or the whole pool when they are fewer than three.
Numbers SharingAType(const Tables& tables, const Numbers& pool, std::uint32_t old) {
  const auto types_of = [&](std::uint32_t species) {
    return std::array{tables.Get(kSpeciesTable, species, "zokuseiDataId", 0),
                      tables.Get(kSpeciesTable, species, "zokuseiDataId", 1)};
  };
  // One type in common is enough, in either of the two places: types 3 and 7 match 7 and 12.
  const auto types = types_of(old);
  Numbers sharing = pool;
  std::erase_if(sharing, [&](std::uint32_t species) {
    const auto its = types_of(species);
    return std::ranges::find_first_of(its, types) == its.end();
  });
  return sharing.size() >= 3 ? sharing : pool;
}

// Several Shadows can lead to the same row of the team table, which is why the callers keep track
// of rows and not of Shadows.
std::uint32_t BattleRowOf(const Tables& tables, std::uint32_t shadow) {
  return tables.Get(kShadowTable, shadow, "deckVorlingID");
}

// Returns the Shadows that get a new species. The species of all others are marked as taken.
Numbers ShadowsToReplace(const Run& run, std::uint32_t listed, std::vector<bool>& taken) {
  const Tables& tables = run.tables;
  const std::uint32_t kept = run.Switch("shadow.keep_aerolith") ? run.species.aerolith : 0;
  Numbers shadows;
  std::set<std::uint32_t> battle_rows;
  for (const std::uint32_t shadow : run.teams.shadowRows) {
    const std::uint32_t row = BattleRowOf(tables, shadow);
    // The test for 0 keeps a row without a creature from passing for the kept one when the switch
    // is off.
    if (kept != 0 && tables.Get(kTeamTable, row, "vorlingID") == kept) {
      Mark(taken, kept);
    } else {
      shadows.push_back(shadow);
      battle_rows.insert(row);
    }
  }
  // Shadows outside the trainers' teams keep their species, as does the one kept above. Marking
  // them lets the new species avoid them. A row in `battle_rows` is about to change, so its old
  // species stays free.
  for (std::uint32_t shadow = 1; shadow < listed; ++shadow) {
    const std::uint32_t row = BattleRowOf(tables, shadow);
    if (row != 0 && !battle_rows.contains(row)) Mark(taken, tables.Get(kShadowList, shadow, "vorlingID"));
  }
  return shadows;
}

} // namespace

std::uint32_t Pick(Rng& rng, const Numbers& pool, const Species& species, std::uint32_t old, bool similar,
                   const std::vector<bool>* exclude) {
  constexpr std::uint32_t kFirstWindow = 10; // percent
  // A strength of 0 gives nothing to compare with, so such a species gets an even draw although
  // `similar` is set.
  if (const std::uint32_t strength = species.StrengthOf(old); similar && strength != 0) {
    return PickSimilar(rng, pool, species.strength, strength, kFirstWindow, exclude);
  }
  // The marks are a wish and not a ban: once the whole pool is marked, the draw is from all of it,
  // so callers can get a species they have excluded.
  const Numbers left = engine::randomizer::Unmarked(pool, exclude);
  return rng.OneOf(left.empty() ? pool : left);
}

void WildSpecies(const Run& run) {
  Rng rng = run.Stream("wild");
  const Numbers pool = run.Pool();
  const bool same_everywhere = run.Switch("wild.scope") == 1;
  std::vector<bool> used(run.species.size());
  std::map<std::uint32_t, std::uint32_t> replacements;
  for (const char* const table : kSpotTables) {
    // With separate replacements, a species should be new only within its own table. With one
    // replacement for the whole game, the marks stay across tables, so that two old species don't
    // become the same one while others are left.
    if (!same_everywhere) used.assign(used.size(), false);
    for (std::uint32_t row = 0; row < run.tables.Count(table); ++row) {
      const std::uint32_t old = run.tables.Get(table, row, "id");
      if (old == 0) continue;
      // With the same replacement everywhere, only the first appearance of a species draws. If 16
      // becomes 40 in the first table, each later 16 becomes 40 without using the stream.
      // Otherwise each row draws anew and overwrites the entry.
      if (!same_everywhere || !replacements.contains(old)) {
        const Numbers candidates = run.Switch("wild.types") ? SharingAType(run.tables, pool, old) : pool;
        replacements[old] = Pick(rng, candidates, run.species, old, run.Switch("wild.similar"), &used);
      }
      const std::uint32_t now = replacements[old];
      Mark(used, now);
      run.result.Set(table, row, "id", now);
      run.Tell(base::Fmt("Zibb Spot %s #%u: ", table, row) + run.Change("species", old, now));
    }
  }
}

void TrainerSpecies(const Run& run) {
  Rng rng = run.Stream("trainers");
  const Numbers pool = run.Pool();
  std::set<std::uint32_t> handled; // trainers can share a row
  for (std::uint32_t trainer = 0; trainer < run.teams.byTrainer.size(); ++trainer) {
    const Numbers& team = run.teams.byTrainer[trainer];
    std::vector<bool> in_team(run.species.size());
    // Rows shared with an earlier trainer already have their new species. They are marked before
    // the first draw, wherever they stand in the team, so that the other rows can avoid them.
    for (const std::uint32_t row : team) {
      if (handled.contains(row)) Mark(in_team, run.Current(kTeamTable, row, "vorlingID"));
    }
    for (const std::uint32_t row : team) {
      // Rows behind Shadows are left to `ShadowSpecies`. A row is entered as handled here even if
      // the checks below then skip it.
      if (run.teams.shadowBases.contains(row) || !handled.insert(row).second) continue;
      const std::uint32_t old = run.tables.Get(kTeamTable, row, "vorlingID"),
                          level = run.tables.Get(kTeamTable, row, "level");
      if (old == 0 || old >= run.species.size()) continue;
      const std::vector<bool>* const exclude = run.Switch("trainers.no_dupes") ? &in_team : nullptr;
      const std::uint32_t now = Pick(rng, pool, run.species, old, run.Switch("trainers.similar"), exclude);
      Mark(in_team, now);
      run.result.Set(kTeamTable, row, "vorlingID", now);
      if (run.Switch("trainers.moves") == 1) SetMoves(run.tables, run.result, row, now, level);
      run.Tell("Trainer " + run.tables.Name("story_trainer", trainer) + ": " + run.Change("species", old, now) +
               base::Fmt(" (level %u)", level));
    }
  }
}

void ShadowSpecies(const Run& run) {
  const Tables& tables = run.tables;
  Rng rng = run.Stream("shadow");
  const Numbers pool = run.Pool();
  // Comes from the full list of species, since `run.Pool()` asks for legendaries only when they
  // may appear anywhere.
  Numbers legendaries = run.species.pool;
  std::erase_if(legendaries, [&](std::uint32_t species) { return !run.species.IsLegendary(species); });
  const bool keeps_legendaries = run.Switch("legendaries") == kLegendariesInPlace && !legendaries.empty();
  // The same number is used as a row in both tables, so the shorter one sets the limit.
  const std::uint32_t listed = std::min(tables.Count(kShadowList), tables.Count(kShadowTable));

  std::vector<bool> taken(run.species.size());
  std::map<std::uint32_t, std::uint32_t> replacements; // the new species by battle row
  // `taken` is filled by the call before the first draw and then grows with each new species, so
  // Shadows repeat one only when `Pick` has no other left.
  for (const std::uint32_t shadow : ShadowsToReplace(run, listed, taken)) {
    const std::uint32_t row = BattleRowOf(tables, shadow);
    const std::uint32_t old = tables.Get(kTeamTable, row, "vorlingID"), level = tables.Get(kTeamTable, row, "level");
    // The first Shadow with a battle row decides its species. A second draw for the same row would
    // overwrite it and leave the first species marked for nothing.
    if (replacements.contains(row) || old == 0 || old >= run.species.size()) continue;
    const Numbers& candidates = keeps_legendaries && run.species.IsLegendary(old) ? legendaries : pool;
    const std::uint32_t now = replacements[row] =
        Pick(rng, candidates, run.species, old, run.Switch("shadow.similar"), &taken);
    Mark(taken, now);
    run.result.Set(kTeamTable, row, "vorlingID", now);
    SetMoves(tables, run.result, row, now, level);
    run.Tell(base::Fmt("Shadow #%u: %s (level %u)", shadow, run.Change("species", old, now).c_str(), level));
  }
  // The list has a copy of the species, which must follow the battle row. Both values compared are
  // the old ones, as changes go to `result`. If both were 20 and the row became 31, the list gets
  // 31; an entry that said 25 beside a 20 keeps its 25.
  for (std::uint32_t shadow = 0; shadow < listed; ++shadow) {
    const std::uint32_t row = BattleRowOf(tables, shadow);
    const bool was_in_step = tables.Get(kShadowList, shadow, "vorlingID") == tables.Get(kTeamTable, row, "vorlingID");
    if (was_in_step && replacements.contains(row)) run.result.Set(kShadowList, shadow, "vorlingID", replacements[row]);
  }
}

} // namespace zorv::randomizer
