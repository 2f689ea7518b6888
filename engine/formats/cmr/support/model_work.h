// What the conversion of one model may cost: a damaged file of a few kilobytes can ask for hours and for all memory.
#pragma once

#include <cstdint>

namespace cmr {

// While a `ModelWork` exists, all that its thread counts adds up. One that is made inside another counts with it.
class ModelWork {
public:
  explicit ModelWork(std::uint64_t attempts = 1); // each attempt may take `kMostSteps`
  ~ModelWork();
  ModelWork(const ModelWork&) = delete;
  ModelWork& operator=(const ModelWork&) = delete;

private:
  bool is_outermost_;
};

// A step takes about 2 ns. A creature of 3,000 triangles with 17 animations takes a twentieth of these.
inline constexpr std::uint64_t kMostSteps = 5'000'000'000;

// The costs of what a model can ask for again and again.
inline constexpr std::uint64_t kStepsPerPoint = 2;       // each point that a joint moves
inline constexpr std::uint64_t kStepsPerPose = 20;       // each node in each frame
inline constexpr std::uint64_t kStepsPerCurveValue = 30; // each value of a battle-game model's curve
inline constexpr std::uint64_t kStepsPerKey = 200;       // each key, which is kept in memory and written several times

// Call this before a loop over what a file can ask for in plenty, or again and again. Throws when the steps are more
// than any real model takes; without a `ModelWork` each call is looked at on its own.
void count_work(std::uint64_t steps);

} // namespace cmr
