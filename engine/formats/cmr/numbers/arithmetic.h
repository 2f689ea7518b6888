// Roundings, orders and sums that are fixed to the last bit, because converted files depend on them.
#pragma once

#include <concepts>
#include <cstddef>
#include <limits>
#include <vector>

namespace cmr {

// The double nearest to the exact value of `x` rounded to so many decimal places, halves to even.
double py_round(double x, int digits);

// The different values, in the order in which one particular hash set lists them.
std::vector<int> pyset_order(const std::vector<int>& values);

// Adds the values in blocks of eight and halves of at most 128.
double pairwise_sum(const double* values, std::size_t count);

// Cuts the number towards zero. What the type can't hold becomes its least or greatest value, and NaN becomes 0.
template <std::integral T>
constexpr T saturated(double x) {
  using Limits = std::numeric_limits<T>;
  if (x >= static_cast<double>(Limits::max())) return Limits::max();
  if (x <= static_cast<double>(Limits::min())) return Limits::min();
  return x == x ? static_cast<T>(x) : 0;
}

} // namespace cmr
