/*
 * Runs the functions of dm over a geometric sweep of arguments and holds each result against its
 * counterpart in long double, so the verdict is only as sharp as long double is wider than double.
 */
#include "engine/formats/n3ds/numbers/detmath.h"

#include <gmock/gmock.h>

#include <cmath>

namespace {

// The wider type of the standard library decides what the nearest double is.
TEST(DeterministicMaths, GivesTheNearestDouble) {
  // The step from `got` towards 2 * got leads away from zero for either sign, and its size is one
  // unit in the last place. Perfect rounding errs by half of that at most; the further 0.002
  // leaves room for a second rounding in the wide value.
  const auto is_nearest = [](double got, long double exact) {
    return std::fabs(got - exact) <= 0.502L * std::fabs(std::nextafter(got, 2 * got) - got);
  };
  // Ending below 600 keeps exp(-x) above 1e-261, still a normal double, and `unit` below 1, where
  // asin and acos are defined.
  for (double x = 0.003; x < 600; x *= 1.037) {
    const long double wide = x;
    const double unit = x / 600;
    const std::pair<double, long double> results[] = {{dm::sin(-x), std::sin(-wide)},
                                                      {dm::cos(x), std::cos(wide)},
                                                      {dm::exp(-x), std::exp(-wide)},
                                                      {dm::log(x), std::log(wide)},
                                                      {dm::cbrt(x), std::cbrt(wide)},
                                                      {dm::pow(x, 2.5), std::pow(wide, 2.5L)},
                                                      {dm::pow(-x, 3), -wide * wide * wide},
                                                      {dm::hypot(x, 3), std::hypot(wide, 3.0L)},
                                                      {dm::atan2(x, -2), std::atan2(wide, -2.0L)},
                                                      {dm::asin(unit), std::asin(1.0L * unit)},
                                                      {dm::acos(unit), std::acos(1.0L * unit)}};
    for (const auto& result : results) EXPECT_PRED2(is_nearest, result.first, result.second) << x;
  }
}

} // namespace
