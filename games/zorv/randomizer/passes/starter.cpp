// Which creature the player begins with.
#include "base/fail.h"
#include "base/text.h"
#include "games/zorv/randomizer/passes/run.h"

#include <algorithm>

namespace zorv::randomizer {
namespace {

// Plans what the player starts with: one creature or a choice of three, and a second one where the
// base has it. Starter first stores a fresh plan in run.result, and the other steps fill it
// through a reference. Candidates narrows the pool, PlanOffers draws from it and marks the
// families it used, and PlanSecond draws from what is left. TellPlan comes last, since it reads
// the finished plan. A failure stops the chain and leaves the plan partly filled.
constexpr std::array kLaterKin = {470U, 471U}; // the national numbers of what the starter evolves into in Gen 4

bool IsSimilar(const Run& run) { return run.Switch("starter.similar") == 0; }

// Looks only at the third slot, which stands for three moves as long as NaturalMoves fills its
// slots from the front.
bool KnowsThreeMoves(const Run& run, std::uint32_t species, std::uint32_t level) {
  return NaturalMoves(run.tables, species, level)[2] != 0;
}

Numbers Candidates(const Run& run, const StarterBase& base) {
  // The flag is true only when the pick need not be similar and the legendaries switch admits them
  // all; either condition alone leaves it false.
  Numbers candidates = PoolFor(run.species, !IsSimilar(run) && run.Switch("legendaries") == kAnyLegendaries);
  std::erase_if(candidates, [&](std::uint32_t species) {
    // Dropping the second starter's old species here also keeps the first draw from landing on it.
    return species == kStarterSpecies || (base.HasSecond() && species == base.secondSpecies) ||
           !KnowsThreeMoves(run, species, base.level);
  });
  return candidates;
}

// Draws one of the species' family, or returns the species itself when the pool has none.
std::uint32_t OneOfFamily(Rng& rng, const Species& species, std::uint32_t member, std::span<const std::uint32_t> more) {
  // A member past the table gives an empty family, so the lambda below doesn't run and can't index
  // out of range; the member itself is then returned.
  Numbers family = member < species.size() ? species.pool : Numbers();
  std::erase_if(family, [&](std::uint32_t other) {
    // A row stays if it shares the member's family or if its national number is in `more`; it goes
    // only when both tests fail.
    return species.family[other] != species.family[member] && std::ranges::count(more, species.national[other]) == 0;
  });
  return family.empty() ? member : rng.OneOf(family);
}

// Chooses the creatures on offer, and returns the marks of their families.
std::vector<bool> PlanOffers(const Run& run, const Numbers& candidates, StarterPlan& plan) {
  Rng rng = run.Stream("starter");
  const Numbers& family = run.species.family;
  std::vector<bool> offered(family.size());
  plan.count = plan.choice == StarterChoice::kOneOfThree ? 3 : 1;
  for (std::uint32_t i = 0; i < plan.count; ++i) {
    // The family choice reads neither the candidates nor the marks.
    const std::uint32_t pick = plan.choice == StarterChoice::kFamily
                                   ? OneOfFamily(rng, run.species, kStarterSpecies, kLaterKin)
                                   : Pick(rng, candidates, run.species, kStarterSpecies, IsSimilar(run), &offered);
    plan.species[i] = pick;
    plan.moves[i] = plan.naturalMoves ? NaturalMoves(run.tables, pick, plan.level) : plan.base.moves;
    // Marks the whole family, not just the pick: if row 10 of family 4 is drawn, each row of
    // family 4 is marked for the next Pick and for the second starter.
    for (std::size_t row = 0; row < family.size(); ++row) offered[row] = offered[row] || family[row] == family[pick];
  }
  return offered;
}

// Takes its candidates by value because it thins them out further.
bool PlanSecond(const Run& run, Numbers candidates, StarterPlan& plan, std::string& error) {
  Rng rng = run.Stream("starter2");
  const StarterBase& base = plan.base;
  plan.hasSecond = true;
  plan.secondLevel = base.secondLevel;
  if (plan.choice == StarterChoice::kFamily) {
    plan.secondSpecies = OneOfFamily(rng, run.species, base.secondSpecies, {});
  } else {
    // The candidates were tested at the first starter's level. A species that gets its third move
    // at 12 passes at level 15 but fails here at level 10.
    std::erase_if(candidates, [&](std::uint32_t species) { return !KnowsThreeMoves(run, species, plan.secondLevel); });
    if (candidates.empty()) return base::Fail(error, "no species is left for the second starter");
    // A strength of 0 gives nothing to compare with, so the first starter's species stands in;
    // Starter has already made sure that its strength isn't 0.
    const std::uint32_t like = run.species.StrengthOf(base.secondSpecies) != 0 ? base.secondSpecies : kStarterSpecies;
    // No marks are passed, because Starter took the offered families out of this list.
    plan.secondSpecies = Pick(rng, candidates, run.species, like, IsSimilar(run), nullptr);
  }
  plan.secondMoves =
      plan.naturalMoves ? NaturalMoves(run.tables, plan.secondSpecies, plan.secondLevel) : base.secondMoves;
  return true;
}

// Skips empty slots wherever they stand, so {33, 0, 45, 0} gives two names.
std::string MovesText(const Tables& tables, const Moves& moves) {
  std::vector<std::string> names;
  for (const std::uint32_t move : moves) {
    if (move != 0) names.push_back(tables.Name("move", move));
  }
  return names.empty() ? "no moves" : base::Join(names, ", ");
}

void TellPlan(const Run& run, const StarterPlan& plan) {
  const auto name = [&](std::uint32_t species) { return run.tables.Name("species", species); };
  const auto change = [&](std::uint32_t old, std::uint32_t now, std::uint32_t level, const Moves& moves) {
    return run.Change("species", old, now) +
           base::Fmt(" (level %u; moves %s)", level, MovesText(run.tables, moves).c_str());
  };
  if (plan.choice == StarterChoice::kOneOfThree) {
    const std::array names = {name(plan.species[0]), name(plan.species[1]), name(plan.species[2])};
    run.Tell("Starter: you choose one of " + base::Join(names, ", ") +
             base::Fmt(" (level %u) instead of ", plan.level) + name(kStarterSpecies));
    for (std::size_t i = 0; i < names.size(); ++i)
      run.Tell("  " + names[i] + ": " + MovesText(run.tables, plan.moves[i]));
  } else {
    run.Tell("Starter: " + change(kStarterSpecies, plan.species[0], plan.level, plan.moves[0]));
  }
  if (plan.hasSecond) {
    run.Tell("Second starter: " +
             change(plan.base.secondSpecies, plan.secondSpecies, plan.secondLevel, plan.secondMoves));
  }
}

} // namespace

bool Starter(const Run& run, const StarterBase& base, std::string& error) {
  // Replaces the whole plan, so nothing of an earlier one remains. The reference points into
  // run.result, and later steps write there directly.
  StarterPlan& plan = run.result.starter = {.planned = true,
                                            .choice = StarterChoice{run.Switch("starter.choice")},
                                            .level = base.level,
                                            .naturalMoves = run.Switch("starter.moves") == 0,
                                            .base = base};
  if (run.species.StrengthOf(kStarterSpecies) == 0) {
    return base::Fail(error, base::Fmt("%s (species %u) is not in this disc's table", kStarterName, kStarterSpecies));
  }
  const Numbers candidates = Candidates(run, base);
  // Applies to the family choice too, although that choice doesn't draw from the candidates.
  if (candidates.empty()) return base::Fail(error, "no species is left for the starter");
  const std::vector<bool> offered = PlanOffers(run, candidates, plan);
  if (base.HasSecond() && !PlanSecond(run, engine::randomizer::Unmarked(candidates, &offered), plan, error))
    return false;
  TellPlan(run, plan);
  return true;
}

} // namespace zorv::randomizer
