/*
 * Gives a curve's value at a time, either from keys with their own interpolation or from evenly
 * spaced samples. Past the end both ways give the last value.
 */
#include "engine/formats/cmr/battle/curve.h"

#include "engine/formats/cmr/errors.h"

#include <algorithm>
#include <cmath>

namespace cmr::sdr {
namespace {

double tangent(const Curve& curve, std::uint32_t index) {
  return index < curve.tangents.size() ? curve.tangents[index] : 0.0;
}

double between(const Curve& curve, const Curve::Key& from, const Curve::Key& to, double t) {
  const double y0 = list_at(curve.values, from.value);
  const double y1 = list_at(curve.values, to.value);
  // The later key decides how its stretch runs: 0 holds the earlier value, 1 is a straight line,
  // others are cubic Hermite.
  if (to.interp == 0) return y0;

  const double duration = to.time - from.time;
  const double s = (t - from.time) / duration;
  if (to.interp == 1) return (y1 - y0) * s + y0;

  const double s2 = s * s;
  const double s3 = s * s2;
  // Tangents are slopes over time, hence the factor duration. Halfway, b and c are 0.5 and a and e
  // are ±0.125 × duration.
  const double a = ((s3 - (s2 + s2)) + s) * duration;
  const double b = ((s3 + s3) - 3 * s2) + 1;
  const double c = 3 * s2 - (s3 + s3);
  const double e = (s3 - s2) * duration;
  return e * tangent(curve, to.in_tangent) + ((tangent(curve, from.out_tangent) * a + b * y0) + c * y1);
}

double keyed_value(const Curve& curve, double t) {
  const std::vector<Curve::Key>& keys = curve.keys;
  if (keys.empty()) fail("curve without keys");
  // Written as a negation so that NaN also ends here.
  if (!(t > keys.front().time)) return list_at(curve.values, keys.front().value);

  // The search starts at the second key, so next - 1 always exists.
  const auto next = std::ranges::upper_bound(keys.begin() + 1, keys.end(), t, {}, &Curve::Key::latest);
  if (next == keys.end()) return list_at(curve.values, keys.back().value);
  return between(curve, *(next - 1), *next, t);
}

double sampled_value(const Curve& curve, double t) {
  const double place = curve.rate * t;
  const double whole = std::trunc(place);
  // The subtraction needs at least one value, which Curve::at checks first.
  if (whole >= static_cast<double>(curve.values.size() - 1)) return curve.values.back();
  if (!(whole >= 0)) return curve.values.front();

  const auto i = static_cast<std::size_t>(whole);
  // With rate 2 and t 1.25 the place is 2.5, halfway between values 2 and 3.
  return (curve.values[i + 1] - curve.values[i]) * (place - static_cast<double>(i)) + curve.values[i];
}

} // namespace

double Curve::at(double t) const {
  if (values.empty()) return 0.0;
  return has_keys ? keyed_value(*this, t) : sampled_value(*this, t);
}

} // namespace cmr::sdr
