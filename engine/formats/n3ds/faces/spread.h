// How far values reach when the few outermost ones don't count.
#pragma once

#include <algorithm>
#include <compare>
#include <cstddef>
#include <vector>

namespace n3ds {

class Spread {
public:
  // Reaches from one percentile to another, both given as shares of 1. There must be a value.
  Spread(std::vector<double> values, double low, double high) {
    // A damaged model may hold NaNs, which "<" can't sort.
    std::ranges::sort(values, [](double a, double b) { return std::weak_order(a, b) < 0; });
    low_ = percentile(values, low);
    high_ = percentile(values, high);
  }

  double middle() const { return (high_ + low_) * 0.5; }
  double extent() const { return high_ - low_; }

private:
  static double percentile(const std::vector<double>& sorted, double share) {
    const double place = static_cast<double>(sorted.size() - 1) * share;
    const auto below = static_cast<std::size_t>(place);
    const double a = sorted[below], b = sorted[std::min(below + 1, sorted.size() - 1)];
    const double t = place - static_cast<double>(below);
    return t < 0.5 ? a + (b - a) * t : b - (b - a) * (1 - t);
  }

  double low_;
  double high_;
};

} // namespace n3ds
