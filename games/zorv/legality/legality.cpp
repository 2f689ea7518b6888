#include "games/zorv/legality/legality.h"

#include "base/text.h"

#include <algorithm>
#include <functional>

namespace zorv::legality {
namespace {

constexpr std::uint32_t kHighestLevel = 100, kHighestIndividual = 31, kHighestEffort = 255;

bool HasNoEnd(const std::u16string& name) { return name.size() >= save::layout::vorling::kNameUnits; }

} // namespace

const Rules::Species* Rules::FindSpecies(std::uint32_t number) const {
  return number < species.size() && species[number].listed ? &species[number] : nullptr;
}

save::TableCounts Rules::Counts() const {
  return {.species = static_cast<std::uint32_t>(species.size()),
          .moves = static_cast<std::uint32_t>(move_pp.size()),
          .items = static_cast<std::uint32_t>(hold_effects.size())};
}

bool ExpectedStats(const Rules& rules, const save::Vorling& vorling, Stats& stats) {
  const Rules::Species* const species = rules.FindSpecies(vorling.species);
  if (species == nullptr || NatureOf(vorling) >= rules.natures.size()) return false;
  const Rules::Nature& nature = rules.natures[NatureOf(vorling)];
  if (std::ranges::count(nature, 0, &Rules::Factor::over) != 0) return false;

  for (std::size_t i = 0; i < stats.size(); ++i) {
    const std::uint32_t gift = std::min<std::uint32_t>(vorling.individual[i], kHighestIndividual);
    const std::uint32_t training = std::min<std::uint32_t>(vorling.effort[i], kHighestEffort) / 4;
    const std::uint32_t grown = (2U * species->base_stats[i] + gift + training) * vorling.level / 100;
    const std::uint32_t stat =
        i == 0 ? grown + vorling.level + 10 : (grown + 5) * nature[i - 1].times / nature[i - 1].over;
    stats[i] = static_cast<std::uint16_t>(std::min(stat, 0xFFFFU));
  }
  return true;
}

std::string Result::Text(std::string_view separator) const { return base::Join(findings, separator); }

Result Check(const save::Vorling& vorling, const Rules& rules) {
  Result result;
  const auto find = [&](bool is_wrong, std::string sentence) {
    if (is_wrong) result.findings.push_back(std::move(sentence));
  };
  const std::string unknown = save::UnknownOf(vorling, rules.Counts());
  const bool is_creature = rules.FindSpecies(vorling.species) != nullptr;
  find(!unknown.empty(), "This game doesn't know its " + unknown + ".");
  find(!is_creature && vorling.species < rules.species.size(),
       base::Fmt("This game has no species #%u.", vorling.species));
  find(std::ranges::none_of(vorling.moves, &save::Move::id), "It knows no move.");
  find(vorling.level < 1 || vorling.level > kHighestLevel, base::Fmt("Its level, %u, isn't 1 to 100.", vorling.level));
  find(HasNoEnd(vorling.nickname), "Its nickname is too long.");
  find(HasNoEnd(vorling.first_trainer), "Its first trainer's name is too long.");
  find(vorling.hp > vorling.stats[0], "It has more HP than its maximum.");

  if (Stats expected; ExpectedStats(rules, vorling, expected)) {
    find(!std::ranges::equal(vorling.stats, expected, std::less_equal()), "Its stats are higher than they can be.");
  } else {
    find(is_creature, "This game doesn't know its nature.");
  }
  return result;
}

} // namespace zorv::legality
