// Sums whose order is fixed, because converted files depend on their last bit.
#pragma once

#include "engine/formats/cmr/model/matrix.h"
#include "engine/formats/cmr/numbers/arithmetic.h"

#include <cmath>
#include <span>

namespace n3ds {

inline double np_sum(std::span<const double> values) { return cmr::pairwise_sum(values.data(), values.size()); }

// Gives 0 for no values.
inline double mean(std::span<const double> values) {
  return values.empty() ? 0 : np_sum(values) / static_cast<double>(values.size());
}

// Adds from first to last, making up for what each addition rounds away.
inline double py_sum(std::span<const double> values) {
  double sum = 0, lost = 0;
  for (const double value : values) {
    const double next = sum + value;
    lost += std::fabs(value) > std::fabs(sum) ? (value - next) + sum : (sum - next) + value;
    sum = next;
  }
  return lost != 0 && std::isfinite(lost) ? sum + lost : sum;
}

constexpr cmr::Vec3 minus(const cmr::Vec3& a, const cmr::Vec3& b) { return {a[0] - b[0], a[1] - b[1], a[2] - b[2]}; }
constexpr cmr::Vec3 plus(const cmr::Vec3& a, const cmr::Vec3& b) { return {a[0] + b[0], a[1] + b[1], a[2] + b[2]}; }
constexpr cmr::Vec3 times(const cmr::Vec3& a, double factor) { return {a[0] * factor, a[1] * factor, a[2] * factor}; }
constexpr cmr::Vec3 over(const cmr::Vec3& a, double divisor) {
  return {a[0] / divisor, a[1] / divisor, a[2] / divisor};
}
constexpr double dot(const cmr::Vec3& a, const cmr::Vec3& b) { return (a[0] * b[0] + a[1] * b[1]) + a[2] * b[2]; }
constexpr double squared_distance(const cmr::Vec3& a, const cmr::Vec3& b) { return dot(minus(a, b), minus(a, b)); }
inline double length(const cmr::Vec3& a) { return std::sqrt(dot(a, a)); }

// Gives a normal that is twice as long as the triangle's area.
constexpr cmr::Vec3 face_normal(const cmr::Vec3& a, const cmr::Vec3& b, const cmr::Vec3& c) {
  const cmr::Vec3 u = minus(b, a), v = minus(c, a);
  return {u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]};
}

// Gives the remainder from 0 up to `period`, for negative values too.
inline double wrapped(double value, double period) {
  const double rest = std::fmod(value, period);
  return rest < 0 ? rest + period : rest;
}

} // namespace n3ds
