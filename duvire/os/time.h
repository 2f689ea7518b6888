// The game's clock: it may run faster or slower than real time, and stands while there is a reason to pause.
#pragma once

#include <chrono>
#include <cstdint>

namespace duvire::time {

// Counts real time.
struct native_clock {
  using duration = std::chrono::nanoseconds;
  using rep = duration::rep;
  using period = duration::period;
  using time_point = std::chrono::time_point<native_clock>;
  static constexpr bool is_steady = true;

  static time_point now();
};

// Counts game time, which starts at 0 and never jumps.
struct game_clock {
  using duration = std::chrono::nanoseconds;
  using rep = duration::rep;
  using period = duration::period;
  using time_point = std::chrono::time_point<game_clock>;
  static constexpr bool is_steady = false;

  static time_point now();
};

// The scale is at most 16, and 0 stops the clock. A negative value or one that isn't finite is ignored.
void set_scale(float scale);
float scale();

namespace internal {

enum class PauseReason : std::uint32_t { WindowPaused = 1, NoSurface = 2, Backgrounded = 4 };

void set_pause_reason(PauseReason reason, bool paused);

// Puts another source of real time in place (null: the system's), and resets. Call it only while no other thread reads
// a clock.
using NowFunction = native_clock::time_point (*)();
void set_now_function(NowFunction now);

// Sets the clock to time 0 and scale 1, and lets it run.
void reset();

} // namespace internal
} // namespace duvire::time
