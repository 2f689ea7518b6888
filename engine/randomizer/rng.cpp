/*
 * Turns a seed into repeatable draws, and uses them to pick species of similar strength; the level
 * functions at the end are plain integer arithmetic. Results depend on how many numbers were drawn
 * before and on the order of the pool, so an added draw or a reordered list changes what follows.
 */
#include "engine/randomizer/rng.h"

#include "base/hash.h"

#include <algorithm>
#include <bit>

namespace engine::randomizer {
namespace {

// Gives the species in the narrowest window around the target that holds any; none when even the widest is empty.
std::vector<std::uint32_t> Nearest(std::span<const std::uint32_t> pool, std::span<const std::uint32_t> strength,
                                   std::uint64_t target, std::uint64_t start_percent) {
  std::vector<std::uint32_t> fitting;
  for (std::uint64_t width = start_percent; fitting.empty() && width <= start_percent + 1000; width += 10) {
    // Target 100 with width 10 gives 90 to 110, then 80 to 120. From width 100 on the lower end is
    // 0, as the unsigned subtraction would wrap.
    const std::uint64_t lowest = width < 100 ? target * (100 - width) / 100 : 0, highest = target * (100 + width) / 100;
    std::ranges::copy_if(pool, std::back_inserter(fitting), [&](std::uint32_t species) {
      const std::uint32_t its = species < strength.size() ? strength[species] : 0;
      return lowest <= its && its <= highest;
    });
  }
  return fitting;
}

} // namespace

Rng::Rng(std::uint64_t seed) {
  for (std::uint64_t& word : state_) {
    std::uint64_t z = seed += 0x9E3779B97F4A7C15;
    z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9;
    z = (z ^ z >> 27) * 0x94D049BB133111EB;
    word = z ^ z >> 31;
  }
}

Rng Rng::Stream(std::uint64_t seed, std::string_view name) {
  // The rotated hash of the name is mixed into the seed, so the same seed and name always give the
  // same stream.
  return Rng(seed ^ std::rotl(base::Fnv1a(base::kFnvSuiteStart, name), 17));
}

std::uint64_t Rng::Next() {
  auto& [s0, s1, s2, s3] = state_;
  // Both values need s1 as it was before the steps below change it.
  const std::uint64_t result = std::rotl(s1 * 5, 7) * 9, shifted = s1 << 17;
  s2 ^= s0;
  s3 ^= s1;
  s1 ^= s2;
  s0 ^= s3;
  s2 ^= shifted;
  s3 = std::rotl(s3, 45);
  return result;
}

std::uint32_t Rng::Below(std::size_t n) {
  if (n < 2) return 0;
  // A multiple of n: for n = 100 the 16 highest draws are thrown away and drawn again.
  const std::uint64_t limit = UINT64_MAX - UINT64_MAX % n; // above it, small results would come once more
  std::uint64_t drawn = Next();
  while (drawn >= limit) drawn = Next();
  return static_cast<std::uint32_t>(drawn % n);
}

void Rng::Shuffle(std::span<std::uint32_t> list) {
  for (std::size_t n = list.size(); n >= 2; --n) std::swap(list[n - 1], list[Below(n)]);
}

std::vector<std::uint32_t> Unmarked(std::span<const std::uint32_t> pool, const std::vector<bool>* marks) {
  std::vector<std::uint32_t> left;
  std::ranges::copy_if(pool, std::back_inserter(left), [&](std::uint32_t species) {
    // Species past the end of the marks count as unmarked. The pool's order is kept.
    return marks == nullptr || species >= marks->size() || !(*marks)[species];
  });
  return left;
}

std::uint32_t PickSimilar(Rng& rng, std::span<const std::uint32_t> pool, std::span<const std::uint32_t> strength,
                          std::uint32_t target, std::uint32_t start_percent, const std::vector<bool>* exclude) {
  std::vector<std::uint32_t> fitting = Nearest(Unmarked(pool, exclude), strength, target, start_percent);
  // Exclusion gives way before nearness does: the whole pool is searched again before any species
  // at all is taken.
  if (fitting.empty()) fitting = Nearest(pool, strength, target, start_percent);
  return fitting.empty() ? rng.OneOf(pool) : rng.OneOf(fitting);
}

std::uint32_t ScaleLevel(std::uint32_t level, std::uint32_t percent, std::uint32_t max) {
  // Levels at or above `max` leave here, which also keeps the clamp's lower bound, level + 1,
  // within `max`.
  if (level == 0 || percent == 0 || level >= max) return level;
  // Rounds to the nearest: level 3 with 10 percent gives 380 / 100 = 3, which the clamp lifts to
  // 4.
  const std::uint64_t raised = (level * (std::uint64_t{100} + percent) + 50) / 100;
  return static_cast<std::uint32_t>(std::clamp<std::uint64_t>(raised, level + 1, max));
}

std::uint32_t LevelForStrength(std::uint32_t level, std::uint32_t old_strength, std::uint32_t new_strength,
                               std::uint32_t max) {
  if (old_strength == new_strength || level == 0 || old_strength == 0 || new_strength == 0) return level;
  const std::uint64_t old = level;
  const std::uint64_t scaled = (old * old_strength + new_strength / 2) / new_strength;
  // The lower bound is rounded up and the upper one down, so levels 1 to 3 don't move. Level 40
  // going from strength 300 to 600 scales to 20 and is held at 30.
  const std::uint64_t near = std::clamp(scaled, (3 * old + 3) / 4, old + old / 4);
  return near > max ? std::max(level, max) : static_cast<std::uint32_t>(near);
}

} // namespace engine::randomizer
