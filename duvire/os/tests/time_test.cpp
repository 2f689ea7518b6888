#include "duvire/os/time.h"

#include "duvire/os/os.h"

#include <gtest/gtest.h>

#include <cmath>
#include <ctime>

namespace duvire::time {
namespace {

using namespace std::chrono_literals;
using internal::PauseReason;
using internal::set_pause_reason;

native_clock::time_point g_now;

class ClockTest : public testing::Test {
protected:
  ClockTest() {
    g_now = native_clock::time_point(1000s);
    internal::set_now_function([] { return g_now; });
  }
  ~ClockTest() override { internal::set_now_function(nullptr); }

  static game_clock::duration after(native_clock::duration passed) {
    g_now += passed;
    return game_clock::now().time_since_epoch();
  }
};

TEST_F(ClockTest, FollowsItsScaleWithoutJumps) {
  EXPECT_EQ(after(1s), 1s);
  set_scale(2);
  EXPECT_EQ(after(1s), 3s);
  for (const float ignored : {-1.0F, NAN, INFINITY}) set_scale(ignored);
  EXPECT_EQ(scale(), 2);
  set_scale(20);
  EXPECT_EQ(after(1s), 19s);
  set_scale(0);
  EXPECT_EQ(after(1s), 19s);
}

TEST_F(ClockTest, StandsUntilEveryReasonIsGone) {
  g_now += 1s;
  set_pause_reason(PauseReason::NoSurface, true);
  set_pause_reason(PauseReason::NoSurface, true);
  set_pause_reason(PauseReason::WindowPaused, true);
  set_scale(0.5);
  set_pause_reason(PauseReason::NoSurface, false);
  EXPECT_EQ(after(5s), 1s);
  set_pause_reason(PauseReason::WindowPaused, false);
  EXPECT_EQ(after(2s), 2s);
}

TEST_F(ClockTest, TheConsolesTimeIsGameTimeInTicks) {
  const std::int64_t start = OSGetTime();
  set_scale(2);
  g_now += 24h * 365 * 20; // far beyond where nanoseconds times ticks fit 64 bits
  EXPECT_EQ(OSGetTime() - start, std::int64_t{2} * 86400 * 365 * 20 * OS_TICKS_PER_SECOND);
  EXPECT_EQ(OSGetTick(), static_cast<std::uint32_t>(OSGetTime()));
  g_now = native_clock::time_point(-1ns);
  EXPECT_EQ(OSGetNativeTime(), -1);
}

// This test has a process of its own, because the zone is read only once.
TEST(ConsoleTimeDeathTest, StartsAtTheLocalWallClock) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto check = [] {
    setenv("TZ", "EAST-5:30", 1);
    tzset();
    const std::int64_t local = std::time(nullptr) + 5 * 3600 + 1800 - 946'684'800;
    const auto is_near = [local](std::int64_t ticks) { return std::abs(ticks / OS_TICKS_PER_SECOND - local) < 600; };
    std::exit(is_near(OSGetTime()) && is_near(OSGetSystemTime()) ? 0 : 1);
  };
  EXPECT_EXIT(check(), testing::ExitedWithCode(0), "");
}

TEST(Calendar, ConvertsBothWays) {
  constexpr std::int64_t kSecond = OS_TICKS_PER_SECOND;
  constexpr std::int64_t kDay = 86400 * kSecond;
  using Fields = std::array<std::int32_t, 10>;
  const std::pair<std::int64_t, Fields> cases[] = {
      {0, {0, 0, 0, 1, 0, 2000, 6, 0, 0, 0}},
      {59 * kDay + 3723 * kSecond + 81 * 502, {3, 2, 1, 29, 1, 2000, 2, 59, 1, 4}},
      {-kSecond, {59, 59, 23, 31, 11, 1999, 5, 364, 0, 0}},
      {-10962 * kDay, {0, 0, 0, 27, 11, 1969, 6, 360, 0, 0}},
      {36584 * kDay, {0, 0, 0, 1, 2, 2100, 1, 59, 0, 0}},
  };
  for (const auto& [ticks, fields] : cases) {
    CalendarTime time;
    OSTicksToCalendarTime(ticks, &time);
    EXPECT_EQ(std::bit_cast<Fields>(time), fields) << ticks;
    EXPECT_EQ(OSCalendarTimeToTicks(&time), ticks);
  }

  CalendarTime time;
  OSTicksToCalendarTime(-1, &time);
  EXPECT_EQ(time.year, 2000) << "less than a microsecond is cut towards zero";
  time.hour = 25;
  time.sec = -1;
  EXPECT_EQ(OSCalendarTimeToTicks(&time), kDay + 3599 * kSecond);
}

} // namespace
} // namespace duvire::time
