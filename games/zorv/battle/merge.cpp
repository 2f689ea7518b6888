// Settles what several files say of the same moves and abilities.
#include "games/zorv/battle/defs.h"

#include <map>
#include <set>

namespace zorv::battle {
namespace {

// 124 to 255 are 132 numbers to give out.
constexpr std::int32_t kFirstFreeAbility = 124;
constexpr std::int32_t kLastAbility = 255;

void MergeMoves(Defs& defs) {
  std::vector<MoveDef> merged;
  std::map<std::int32_t, std::size_t> places; // by move number
  for (MoveDef& move : defs.moves) {
    // merged.size() is read before the push below, so for a new number it is the index where the
    // move will land. For a known number emplace changes nothing, and `place` leads to the earlier
    // move.
    const auto [place, is_new] = places.emplace(move.number, merged.size());
    if (is_new) {
      merged.push_back(std::move(move));
      continue;
    }
    MoveDef& earlier = merged[place->second];
    defs.problems.push_back(move.source + ": the move \"" + move.name + "\" is defined by \"" + earlier.source +
                            "\" too; the later one is used");
    // Keeps the earlier move's place in the list. The message needs the texts of both moves, so it
    // has to be built before this.
    earlier = std::move(move);
  }
  defs.moves = std::move(merged);
}

// Numbers that authors chose come before those that are given out here.
void NumberAbilities(Defs& defs) {
  std::set<std::int32_t> in_use;
  // All chosen numbers are gathered first, so that one given out can't clash with one chosen
  // further down: with 125 chosen last, the second unnumbered ability gets 126.
  for (const AbilityDef& ability : defs.abilities) in_use.insert(ability.number);

  std::vector<AbilityDef> kept;
  std::set<std::int32_t> taken;
  std::int32_t free = kFirstFreeAbility;
  for (AbilityDef& ability : defs.abilities) {
    if (ability.number == 0) {
      while (in_use.contains(free)) ++free;
      if (free > kLastAbility) {
        defs.problems.push_back(ability.source + ": no free ability number for \"" + ability.name + "\"");
        continue;
      }
      // No need to note it in `taken`: the loop above has skipped all chosen numbers.
      ability.number = free++;
    } else if (!taken.insert(ability.number).second) {
      defs.problems.push_back(ability.source + ": the ability number " + std::to_string(ability.number) + " of \"" +
                              ability.name + "\" is already used by another ability; left out");
      continue;
    }
    kept.push_back(std::move(ability));
  }
  defs.abilities = std::move(kept);
}

} // namespace

void Finish(Defs& defs) {
  MergeMoves(defs);
  NumberAbilities(defs);
}

} // namespace zorv::battle
