// Makes every random decision. Players share seeds, so no number that comes out of here may ever change.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

namespace engine::randomizer {

// Generates numbers with xoshiro256**, seeded by SplitMix64.
class Rng {
public:
  explicit Rng(std::uint64_t seed);
  // Each pass draws from a stream of its own, so that switching one on leaves the others' results alone.
  static Rng Stream(std::uint64_t seed, std::string_view name);

  std::uint64_t Next();
  // Gives 0 to n - 1. Draws nothing when there is no choice.
  std::uint32_t Below(std::size_t n);
  // Draws whatever the percentage is.
  bool Chance(std::uint32_t percent) { return Below(100) < percent; }

  // Gives 0 for an empty list.
  std::uint32_t OneOf(std::span<const std::uint32_t> list) { return list.empty() ? 0 : list[Below(list.size())]; }
  void Shuffle(std::span<std::uint32_t> list);

private:
  std::array<std::uint64_t, 4> state_;
};

// Picks a species of the pool whose strength is near the target, in a window that widens until one fits. A species that
// is marked in `exclude` is taken only when no other fits.
std::uint32_t PickSimilar(Rng& rng, std::span<const std::uint32_t> pool, std::span<const std::uint32_t> strength,
                          std::uint32_t target, std::uint32_t start_percent, const std::vector<bool>* exclude);

// Gives the pool's species that aren't marked.
std::vector<std::uint32_t> Unmarked(std::span<const std::uint32_t> pool, const std::vector<bool>* marks);

// Raises a level by the percentage and by at least one, up to `max`. Level 0 stays.
std::uint32_t ScaleLevel(std::uint32_t level, std::uint32_t percent, std::uint32_t max);

// Gives the level at which a creature of the new strength is about as hard to beat; within a quarter of the old level.
std::uint32_t LevelForStrength(std::uint32_t level, std::uint32_t old_strength, std::uint32_t new_strength,
                               std::uint32_t max);

} // namespace engine::randomizer
