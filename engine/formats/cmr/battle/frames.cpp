/*
 * Rounds lengths to whole frames and refuses counts that are too large, before anyone allocates by
 * them.
 */
#include "engine/formats/cmr/battle/frames.h"

#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/numbers/arithmetic.h"

#include <algorithm>
#include <cmath>

namespace cmr {
namespace {

constexpr int kMostFrames = 65534; // a model file counts an animation's boxes, one more than its frames, in 16 bits
constexpr std::size_t kMostValues = 10'000'000;

} // namespace

int nearest_int(double value) { return saturated<int>(std::nearbyint(value)); }

// A length of 0.05 s is 1.5 frames and gives 2; 0.01 s rounds to 0 and is raised to 1.
int frames_in(double seconds) { return std::max(1, nearest_int(seconds * kFramesPerSecond)); }

int length_in_frames(const Animation& animation) {
  double end = 0;
  for (const auto& [joint, object] : animation.joints) end = std::max(end, object.end_frame);
  return nearest_int(end);
}

void check_frames(int frames, std::size_t values_per_frame) {
  if (frames > kMostFrames) {
    fail(base::Fmt("an animation of %d frames: at most %d fit", frames, kMostFrames));
  }
  // A negative count would become a huge one in the cast.
  check_frame_values(static_cast<std::size_t>(std::max(frames, 0)), values_per_frame);
}

void check_frame_values(std::size_t frames, std::size_t values_per_frame) {
  // Dividing avoids a product that could overflow. With 1000 values a frame, 10000 frames pass and
  // 10001 throw.
  if (values_per_frame == 0 || frames <= kMostValues / values_per_frame) return;
  fail(base::Fmt("%zu frames of %zu points each: too much to convert", frames, values_per_frame));
}

} // namespace cmr
