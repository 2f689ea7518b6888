// The story's teams, and the levels, items and natures of the creatures that the player meets.
#include "base/fail.h"
#include "base/text.h"
#include "games/zorv/randomizer/passes/run.h"

#include <algorithm>

namespace zorv::randomizer {
namespace {

using engine::randomizer::ScaleLevel;

// Sorts the trainers' team slots into ordinary members and Shadows, then changes the levels, held
// items and natures of the ordinary ones, and the levels of the Zibb Spots. ReadStoryTeams builds
// the grouping, and NormalEntries flattens it into one list without repeats, which the three
// trainer passes walk. Old values come from run.tables and new ones go to run.result.
// TrainerLevels and the log lines read the species through run.Current, so a pass that changes
// species has to run before them.
constexpr std::uint32_t kMatchedLevels = 5, kRandomItems = 1; // choices of their switches
constexpr std::size_t kFewestHeldItems = 5;

// Returns by how many percent the choice of a switch raises levels.
constexpr std::uint32_t RaiseOf(std::uint32_t choice) {
  // Indexed by the switch's choice: 3 gives 30 percent. A choice past the end, such as
  // kMatchedLevels, gives 0.
  constexpr std::array kPercent = {0U, 10U, 20U, 30U, 50U};
  return choice < kPercent.size() ? kPercent[choice] : 0;
}

std::string TeamEntryName(const Run& run, const TeamEntry& entry) {
  return "Trainer " + run.tables.Name("story_trainer", entry.trainer) + ": " +
         run.tables.Name("species", run.Current(kTeamTable, entry.row, "vorlingID"));
}

} // namespace

// A slot's number is a row of the team table for an ordinary member, but a row of the Shadow table
// when the trainer's flag for that slot is set. Each trainer gets a list, even an empty one, so
// that the index in byTrainer is the trainer's number.
StoryTeams ReadStoryTeams(const Tables& tables) {
  StoryTeams teams;
  std::set<std::uint32_t> met;
  const std::uint32_t rows = tables.Count(kTeamTable);
  for (std::uint32_t trainer = 0; trainer < tables.Count(kTrainerTable); ++trainer) {
    Numbers& team = teams.byTrainer.emplace_back();
    for (std::uint32_t slot = 0; slot < kTeamSlots; ++slot) {
      const std::uint32_t member = tables.Get(kTrainerTable, trainer, "vorlingDataID", slot);
      // The shift binds tighter than the mask, so each slot reads its own bit: flags of 5 (binary
      // 101) mark slots 0 and 2.
      const bool is_shadow = tables.Get(kTrainerTable, trainer, "darkVorlingFlags") >> slot & 1;
      if (member == 0) continue;
      if (!is_shadow && member < rows) team.push_back(member);
      // Ordinary members end here. A Shadow goes on only the first time it is met, so one that
      // several trainers use is listed once.
      if (!is_shadow || member >= tables.Count(kShadowTable) || !met.insert(member).second) continue;
      teams.shadowRows.push_back(member);
      // A Shadow without a usable battle row stays in shadowRows but adds no base.
      const std::uint32_t row = tables.Get(kShadowTable, member, "deckVorlingID");
      if (row != 0 && row < rows) teams.shadowBases.insert(row);
    }
  }
  return teams;
}

// Starting from the Shadows' battle rows keeps those out of the list. A row that several trainers
// share goes to the first: if trainers 3 and 7 both have row 40, only {40, 3} comes out, and it is
// changed and told once.
std::vector<TeamEntry> NormalEntries(const Tables& tables, const StoryTeams& teams) {
  std::vector<TeamEntry> entries;
  std::set<std::uint32_t> met = teams.shadowBases;
  for (std::uint32_t trainer = 0; trainer < teams.byTrainer.size(); ++trainer) {
    for (const std::uint32_t row : teams.byTrainer[trainer]) {
      if (met.insert(row).second && tables.Get(kTeamTable, row, "vorlingID") != 0) entries.push_back({row, trainer});
    }
  }
  return entries;
}

void TrainerLevels(const Run& run) {
  const std::uint32_t choice = run.Switch("trainer_levels");
  const bool moves_follow = run.Switch("trainers") && run.Switch("trainers.moves") == 1;
  for (const TeamEntry& entry : NormalEntries(run.tables, run.teams)) {
    const std::uint32_t level = run.tables.Get(kTeamTable, entry.row, "level");
    // The old strength comes from the tables and the new one from the current species, so matched
    // levels make up for the swap between them.
    const std::uint32_t old_strength = run.species.StrengthOf(run.tables.Get(kTeamTable, entry.row, "vorlingID"));
    const std::uint32_t species = run.Current(kTeamTable, entry.row, "vorlingID");
    const std::uint32_t now =
        choice == kMatchedLevels
            ? engine::randomizer::LevelForStrength(level, old_strength, run.species.StrengthOf(species), kHighestLevel)
            : ScaleLevel(level, RaiseOf(choice), kHighestLevel);
    if (now == level) continue;
    run.result.Set(kTeamTable, entry.row, "level", now);
    // Moves are set again only where the run has set the species; other rows keep their moves even
    // though their level changes.
    if (moves_follow && run.result.Find(kTeamTable, entry.row, "vorlingID")) {
      SetMoves(run.tables, run.result, entry.row, species, now);
    }
    run.Tell(TeamEntryName(run, entry) + base::Fmt(" level %u -> %u", level, now));
  }
}

bool TrainerItems(const Run& run, std::string& error) {
  Rng rng = run.Stream("trainer_items");
  // Any other choice takes the items away: each entry gets item 0, and the size of the pool
  // doesn't matter.
  const bool is_random = run.Switch("trainer_items") == kRandomItems;
  const Numbers pool = HeldItemPool(run.tables);
  if (is_random && pool.size() < kFewestHeldItems) {
    return base::Fail(error, base::Fmt("too few held items found on the disc (%zu)", pool.size()));
  }
  const auto name = [&](std::uint32_t item) { return item == 0 ? "nothing" : run.tables.Name("item", item); };
  for (const TeamEntry& entry : NormalEntries(run.tables, run.teams)) {
    const std::uint32_t old = run.tables.Get(kTeamTable, entry.row, "holdItem"), now = is_random ? rng.OneOf(pool) : 0;
    run.result.Set(kTeamTable, entry.row, "holdItem", now);
    if (now != old) run.Tell(TeamEntryName(run, entry) + " holds " + name(now) + " (was " + name(old) + ")");
  }
  return true;
}

void TrainerNatures(const Run& run) {
  Rng rng = run.Stream("trainer_natures");
  // The old nature comes from the disc and can lie outside the table of names, so it is checked
  // before the lookup.
  const auto name = [&](std::uint32_t nature) { return nature < kNatures ? run.tables.Name("nature", nature) : "?"; };
  for (const TeamEntry& entry : NormalEntries(run.tables, run.teams)) {
    if (run.tables.Get(kTeamTable, entry.row, "randomSetting") != 0) continue; // the game draws its nature itself
    const std::uint32_t old = run.tables.Get(kTeamTable, entry.row, "seikakuID"), now = rng.Below(kNatures);
    run.result.Set(kTeamTable, entry.row, "seikakuID", now);
    if (now != old) run.Tell(TeamEntryName(run, entry) + " nature " + name(now) + " (was " + name(old) + ")");
  }
}

void WildLevels(const Run& run) {
  const std::uint32_t percent = RaiseOf(run.Switch("wild_levels"));
  for (const char* const table : kSpotTables) {
    for (std::uint32_t row = 0; row < run.tables.Count(table); ++row) {
      // A row without a species is an empty spot and keeps its levels.
      if (run.tables.Get(table, row, "id") == 0) continue;
      const std::uint32_t old_min = run.tables.Get(table, row, "minLevel"),
                          old_max = run.tables.Get(table, row, "maxLevel");
      const std::uint32_t min = ScaleLevel(old_min, percent, kHighestLevel);
      // The ends are scaled separately, so the upper one is lifted to the lower where it would
      // fall below it; SpotLevels in verify.cpp rejects a reversed range.
      const std::uint32_t max = std::max(min, ScaleLevel(old_max, percent, kHighestLevel));
      run.result.Set(table, row, "minLevel", min);
      run.result.Set(table, row, "maxLevel", max);
      const std::string name = run.tables.Name("species", run.Current(table, row, "id"));
      run.Tell(base::Fmt("Zibb Spot %s #%u (%s): levels %u-%u -> %u-%u", table, row, name.c_str(), old_min, old_max,
                         min, max));
    }
  }
}

} // namespace zorv::randomizer
