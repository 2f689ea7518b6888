#include "engine/formats/cmr/fitting/keys.h"

#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>
#include <cmath>

namespace cmr {
namespace {

constexpr std::uint64_t kStepsPerTest = 4; // for one value against a chord

// Whether the straight line between two samples passes all between them. A deviation that is NaN passes.
bool chord_fits(const std::vector<double>& values, std::size_t from, std::size_t to, double tol) {
  const double rise = values[to] - values[from];
  const auto run = static_cast<double>(to - from);
  for (std::size_t k = 1; from + k < to; ++k) {
    if (std::abs((static_cast<double>(k) * rise) / run + values[from] - values[from + k]) > tol) return false;
  }
  return true;
}

// Gives a tolerance so much smaller that no rounding in `chord_fits` can make up the difference.
double sure_tolerance(const std::vector<double>& values, double tol) {
  double largest = std::abs(tol);
  for (const double value : values) largest = std::max(largest, std::abs(value));
  return largest < 1e100 ? tol - largest * 1e-12 : -HUGE_VAL;
}

// Finds the last sample before the first whose chord from `from` doesn't fit. Testing each chord in full would take the
// square of a long ramp's length, so only those are tested whose slope isn't known to fit. With values so large that
// rounding alone exceeds the tolerance, that is none.
std::size_t chord_end(const std::vector<double>& values, std::size_t from, double tol, double sure_tol) {
  double least_slope = -HUGE_VAL;
  double greatest_slope = HUGE_VAL;
  std::size_t end = from + 1;
  for (; end + 1 < values.size(); ++end) {
    const double rise = values[end] - values[from];
    const auto run = static_cast<double>(end - from);
    least_slope = std::max(least_slope, (rise - sure_tol) / run);
    greatest_slope = std::min(greatest_slope, (rise + sure_tol) / run);
    const double slope = (values[end + 1] - values[from]) / (run + 1);
    const bool in_doubt = slope <= least_slope || slope >= greatest_slope;
    if (!in_doubt) continue;
    count_work(kStepsPerTest * (end + 1 - from));
    if (!chord_fits(values, from, end + 1, tol)) break;
  }
  return end;
}

} // namespace

std::vector<std::pair<int, double>> thin(const std::vector<double>& values, double tol) {
  if (values.empty()) return {};
  const double sure_tol = sure_tolerance(values, tol);
  std::vector<std::pair<int, double>> kept = {{0, values[0]}};
  for (std::size_t at = 0; at + 1 < values.size();) {
    at = chord_end(values, at, tol, sure_tol);
    kept.emplace_back(static_cast<int>(at), values[at]);
  }
  return kept;
}

std::vector<Key> keys_of(const std::vector<double>& values, double tol) {
  if (values.empty()) return {};
  double least = values[0], greatest = values[0];
  for (const double value : values) {
    least = std::min(least, value);
    greatest = std::max(greatest, value);
  }
  if (tol >= greatest - least) {
    return {{.op = kKeyConstant, .value = values[0], .wait = std::ssize(values) - 1},
            {.op = kKeyConstant, .value = values[0]}};
  }
  const std::vector<std::pair<int, double>> points = thin(values, tol);
  std::vector<Key> keys;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const int wait = i + 1 < points.size() ? points[i + 1].first - points[i].first : 0;
    keys.push_back({.op = kKeyLinear, .value = points[i].second, .wait = wait});
  }
  count_work(kStepsPerKey * keys.size());
  return keys;
}

std::vector<Key> vis_keys(const std::vector<char>& flags) {
  std::vector<double> values;
  for (const char flag : flags) values.push_back(flag != 0 ? 1.0 : 0.0);
  return step_keys(values);
}

std::vector<Key> step_keys(const std::vector<double>& values) {
  if (values.empty()) return {};
  std::vector<Key> keys;
  for (const double value : values) {
    if (keys.empty() || std::abs(value - keys.back().value) > 1e-4)
      keys.push_back({.op = kKeyConstant, .value = value});
    ++keys.back().wait;
  }
  // The closing key takes the last sample's frame.
  keys.back().wait = std::max<std::int64_t>(keys.back().wait - 1, 1);
  keys.push_back({.op = kKeyConstant, .value = keys.back().value});
  count_work(kStepsPerKey * keys.size());
  return keys;
}

} // namespace cmr
