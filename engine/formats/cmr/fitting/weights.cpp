/*
 * Rounds skin weights to whole units by the largest remainder. The heaviest influences are scaled
 * to the number of units in 1 and rounded down, then the units left over go to the shares that
 * lost most. Influences without a unit are dropped.
 */
#include "engine/formats/cmr/fitting/weights.h"

#include "engine/formats/cmr/numbers/arithmetic.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace cmr {
namespace {

struct Share {
  int influence;
  std::int64_t units;
  double fraction; // the part of a unit that rounding down took away
};

// Equal weights keep their given order, so the later ones are dropped first. A negative count
// keeps none.
Weights heaviest(Weights weights, int count) {
  std::ranges::stable_sort(weights, std::greater{}, &Weights::value_type::second);
  weights.resize(std::min(weights.size(), static_cast<std::size_t>(std::max(count, 0))));
  return weights;
}

} // namespace

// Rounding to two decimals keeps repeated steps at 0.1, 0.15, 0.2 instead of letting binary errors
// add up.
double coarser_step(double step) { return py_round(step + 0.05, 2); }

Weights quantise_weights(const Weights& weights, double step, int max_count) {
  const Weights kept = heaviest(weights, max_count);
  double sum = 0;
  for (const auto& [influence, weight] : kept) sum += weight;
  // 1 / 0.34 is about 2.94 and gives 3 units, so the weights become thirds.
  const int units = saturated<int>(std::nearbyint(1.0 / step));

  std::vector<Share> shares;
  std::int64_t remainder = units;
  for (const auto& [influence, weight] : kept) {
    const double scaled = (weight / (sum == 0 ? 1.0 : sum)) * units;
    const int whole = saturated<int>(std::floor(scaled));
    shares.push_back({influence, whole, scaled - whole});
    remainder -= whole;
  }

  // The units left over go to those that lost most.
  std::ranges::stable_sort(shares, std::greater{}, &Share::fraction);
  std::int64_t increments = remainder >= 0 ? remainder : std::ssize(shares) + remainder;
  Weights result;
  for (Share& share : shares) {
    if (increments-- > 0) ++share.units;
    if (share.units > 0) result.emplace_back(share.influence, static_cast<double>(share.units) / units);
  }
  std::ranges::sort(result);
  return result;
}

} // namespace cmr
