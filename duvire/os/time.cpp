#include "duvire/os/time.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <shared_mutex>

namespace duvire::time {
namespace {

constexpr double kMaxScale = 16.0;

native_clock::time_point steady_now() {
  return native_clock::time_point(std::chrono::steady_clock::now().time_since_epoch());
}

internal::NowFunction s_nativeNow = steady_now;

// Game time runs evenly from the anchors on, so every change of pace moves them first.
struct ClockState {
  std::shared_mutex mutex;
  native_clock::time_point anchor_native = steady_now();
  game_clock::time_point anchor_game{};
  double scale = 1.0;
  std::uint32_t pause_reasons = 0;

  game_clock::time_point game_time_at(native_clock::time_point now) const {
    if (pause_reasons != 0 || scale == 0) return anchor_game;
    return anchor_game + std::chrono::duration_cast<game_clock::duration>(scale * (now - anchor_native));
  }

  void rebase() {
    const auto now = native_clock::now();
    anchor_game = game_time_at(now);
    anchor_native = now;
  }
};

ClockState& state() {
  static ClockState clock;
  return clock;
}

} // namespace

native_clock::time_point native_clock::now() { return s_nativeNow(); }

game_clock::time_point game_clock::now() {
  ClockState& clock = state();
  const std::shared_lock lock(clock.mutex);
  return clock.game_time_at(native_clock::now());
}

void set_scale(float scale) {
  if (!std::isfinite(scale) || scale < 0) return;
  const double limited = std::min<double>(kMaxScale, scale);

  ClockState& clock = state();
  const std::unique_lock lock(clock.mutex);
  if (limited == clock.scale) return;
  clock.rebase();
  clock.scale = limited;
}

float scale() {
  ClockState& clock = state();
  const std::shared_lock lock(clock.mutex);
  return static_cast<float>(clock.scale);
}

namespace internal {

void set_pause_reason(PauseReason reason, bool paused) {
  const auto bit = static_cast<std::uint32_t>(reason);
  ClockState& clock = state();
  const std::unique_lock lock(clock.mutex);
  if (((clock.pause_reasons & bit) != 0) == paused) return;
  clock.rebase();
  clock.pause_reasons ^= bit;
}

void set_now_function(NowFunction now) {
  s_nativeNow = now != nullptr ? now : steady_now;
  reset();
}

void reset() {
  ClockState& clock = state();
  const std::unique_lock lock(clock.mutex);
  clock.anchor_native = native_clock::now();
  clock.anchor_game = {};
  clock.scale = 1.0;
  clock.pause_reasons = 0;
}

} // namespace internal
} // namespace duvire::time
