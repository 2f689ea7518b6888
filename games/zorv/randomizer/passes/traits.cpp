// What a species can do: its abilities, and the machines that it learns from. The packs' species keep theirs.
#include "base/text.h"
#include "games/zorv/randomizer/passes/run.h"

#include <algorithm>

namespace zorv::randomizer {
namespace {

// Redraws the abilities of the disc's species and which machines each can learn from. Both passes
// take their rows from SpeciesOfDisc, draw from a stream of their own and write only to
// run.result, so neither needs the other to run first.
constexpr char kAbilities[] = "tokuseiDataId", kLearns[] = "wazaMcn";

// The binary search needs the pool in ascending order. With 412 species on the disc, a pool ending
// in 410, 411, 415 is cut after 411.
Numbers SpeciesOfDisc(const Run& run) {
  const Numbers& pool = run.species.pool;
  return {pool.begin(), std::ranges::lower_bound(pool, run.tables.disc().Count(kSpeciesTable))};
}

// Gathers both slots into a set, so a common ability is as likely to be drawn as a rare one.
Numbers AbilitiesOf(const Tables& tables, const Numbers& species) {
  std::set<std::uint32_t> found;
  for (const std::uint32_t row : species) {
    found.insert({tables.Get(kSpeciesTable, row, kAbilities, 0), tables.Get(kSpeciesTable, row, kAbilities, 1)});
  }
  std::erase_if(found, [](std::uint32_t ability) { return ability == 0 || IsBannedAbility(ability); });
  return {found.begin(), found.end()};
}

// Needs at least one ability, which its caller checks. With exactly one, both halves are equal,
// and the size test keeps the loop from running forever.
std::array<std::uint32_t, 2> DrawTwo(Rng& rng, const Numbers& abilities) {
  std::array pair = {rng.OneOf(abilities), rng.OneOf(abilities)};
  while (abilities.size() >= 2 && pair[1] == pair[0]) pair[1] = rng.OneOf(abilities);
  return pair;
}

} // namespace

void Abilities(const Run& run) {
  Rng rng = run.Stream("abilities");
  const Numbers species = SpeciesOfDisc(run), abilities = AbilitiesOf(run.tables, species);
  if (abilities.empty()) return;
  std::map<std::uint32_t, std::array<std::uint32_t, 2>> drawn;
  for (const std::uint32_t row : species) {
    // With the family switch on, the first row met draws for its whole family and later rows reuse
    // that pair.
    const auto [pair, is_new] = drawn.try_emplace(run.Switch("abilities.family") ? run.species.family[row] : row);
    if (is_new) pair->second = DrawTwo(rng, abilities);
    const auto [first, second] = pair->second;
    // A species with one ability keeps its second slot empty, and the second half of the pair is
    // dropped.
    const bool has_second = run.tables.Get(kSpeciesTable, row, kAbilities, 1) != 0;
    run.result.Set(kSpeciesTable, row, Field(kAbilities, 0), first);
    if (has_second) run.result.Set(kSpeciesTable, row, Field(kAbilities, 1), second);
    run.Tell("Abilities " + run.tables.Name("species", row) + ": " + std::to_string(first) +
             (has_second ? base::Fmt(" / %u", second) : ""));
  }
}

// Each machine stays about as common as it was.
void TmCompat(const Run& run) {
  Rng rng = run.Stream("tm_compat");
  const engine::mods::DataField* const field = run.tables.disc().FindField(kSpeciesTable, kLearns);
  const Numbers species = SpeciesOfDisc(run);
  for (std::uint32_t machine = 0; field != nullptr && machine < field->count; ++machine) {
    const auto learns = [&](std::uint32_t row) { return run.tables.Get(kSpeciesTable, row, kLearns, machine) != 0; };
    // Whole percent, rounded down: 130 learners among 386 species give 33, and 3 give 0. The floor
    // of 1 avoids dividing by zero when there are no species.
    const auto chance =
        static_cast<std::uint32_t>(std::ranges::count_if(species, learns) * 100 / std::max(std::ssize(species), 1L));
    const std::string key = Field(kLearns, machine);
    for (const std::uint32_t row : species) run.result.Set(kSpeciesTable, row, key, rng.Chance(chance));
    run.Tell(base::Fmt("TM %u: learned by about %u%% of species", machine + 1, chance));
  }
}

} // namespace zorv::randomizer
