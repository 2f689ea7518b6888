/*
 * Computes roundings, set orders and sums whose results depend on the exact sequence of steps. The
 * set order comes from a table of slots that is filled by probing, rebuilt when it gets crowded
 * and finally read from front to back. Regrouping the additions or changing the probing would
 * alter results, even where the mathematics stays the same.
 */
#include "engine/formats/cmr/numbers/arithmetic.h"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <optional>

namespace cmr {
namespace {

using Slots = std::vector<std::optional<int>>;

// Finds the slot that holds the value, or else the empty one where it belongs.
std::optional<int>& slot_for(Slots& slots, int value) {
  // Neighbours are tried only if all nine fit in the table, so a table of 8 goes slot by slot:
  // with 10 in slot 2, the value 2 moves on to (2 * 5 + 1) & 7 = 3. The mask needs a power of two
  // as size, and the search needs an empty slot to end for a new value.
  constexpr std::uint64_t kNeighbours = 9;
  const std::uint64_t mask = slots.size() - 1;
  auto perturb = static_cast<std::uint64_t>(value);
  for (std::uint64_t first = perturb & mask;; first = (first * 5 + 1 + perturb) & mask) {
    const std::uint64_t last = first + kNeighbours <= mask ? first + kNeighbours : first;
    for (std::uint64_t i = first; i <= last; ++i) {
      if (!slots[i] || slots[i] == value) return slots[i];
    }
    perturb >>= 5;
  }
}

Slots grown(const Slots& old, std::size_t used) {
  Slots slots(std::bit_ceil(used * (used > 50000 ? 2 : 4) + 1));
  // Values go in by old slot, not by first arrival, which decides who wins a contested slot.
  for (const std::optional<int>& value : old) {
    if (value) slot_for(slots, *value) = value;
  }
  return slots;
}

} // namespace

double py_round(double x, int digits) {
  // Printing works on the exact binary value, where scaling by a power of ten would round twice or
  // overflow. The largest double takes 309 digits before the point; if the text doesn't fit, x
  // comes back unchanged.
  char text[512];
  const auto [end, error] =
      std::to_chars(std::begin(text), std::end(text), x, std::chars_format::fixed, std::max(digits, 0));
  if (error == std::errc{} && std::isfinite(x)) std::from_chars(text, end, x);
  return x;
}

std::vector<int> pyset_order(const std::vector<int>& values) {
  Slots slots(8);
  std::size_t used = 0;
  for (const int value : values) {
    std::optional<int>& slot = slot_for(slots, value);
    if (slot) continue;
    slot = value;
    // In 8 slots the fifth value triggers this, as 25 >= 21, and 5 * 4 + 1 gives 32 slots.
    if (++used * 5 >= (slots.size() - 1) * 3) slots = grown(slots, used);
  }
  std::vector<int> order;
  for (const std::optional<int>& value : slots) {
    if (value) order.push_back(*value);
  }
  return order;
}

double pairwise_sum(const double* values, std::size_t count) {
  constexpr std::size_t kLanes = 8;
  if (count > 128) {
    // Cut down to a multiple of eight, so that the first half leaves no remainder: 300 splits into
    // 144 and 156.
    const std::size_t half = count / 2 / kLanes * kLanes;
    return pairwise_sum(values, half) + pairwise_sum(values + half, count - half);
  }
  const std::size_t in_blocks = count / kLanes * kLanes;
  double sum = 0;
  if (in_blocks > 0) {
    std::array<double, kLanes> r;
    std::copy_n(values, kLanes, r.begin());
    for (std::size_t i = kLanes; i < in_blocks; ++i) r[i % kLanes] += values[i];
    sum = ((r[0] + r[1]) + (r[2] + r[3])) + ((r[4] + r[5]) + (r[6] + r[7]));
  }
  for (std::size_t i = in_blocks; i < count; ++i) sum += values[i];
  return sum;
}

} // namespace cmr
