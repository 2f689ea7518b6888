// The console's time base and calendar, on top of the game's clock.
#include "duvire/os/internal.h"
#include "duvire/os/log.h"
#include "duvire/os/os.h"
#include "duvire/os/time.h"

#include <chrono>
#include <ctime>

namespace {

namespace chrono = std::chrono;

constexpr duvire::Module Log{"duvire::os"};

constexpr std::size_t kBusClockWord = 0xF8;
constexpr std::uint32_t kBusClock = 162'000'000;
constexpr chrono::sys_days kEpoch = chrono::year{2000} / 1 / 1;

using Ticks = chrono::duration<std::int64_t, std::ratio<1, OS_TICKS_PER_SECOND>>;

// Rounds down. Whole seconds are split off first, so that nothing overflows.
template <typename Duration>
std::int64_t to_ticks(Duration duration) {
  const auto seconds = chrono::floor<chrono::seconds>(duration);
  return (seconds + chrono::duration_cast<Ticks>(duration - seconds)).count();
}

chrono::sys_time<chrono::microseconds> wall_clock() {
  return chrono::floor<chrono::microseconds>(chrono::system_clock::now());
}

// Local time minus UTC.
chrono::seconds zone_offset(chrono::sys_seconds now) {
  const std::time_t unix_seconds = now.time_since_epoch().count();
  std::tm local{};
  if (localtime_r(&unix_seconds, &local) == nullptr) Log.fatal("localtime_r failed in system_time_to_local_time");
  const chrono::sys_days date = chrono::year{local.tm_year + 1900} / (local.tm_mon + 1) / local.tm_mday;
  return date + chrono::hours{local.tm_hour} + chrono::minutes{local.tm_min} + chrono::seconds{local.tm_sec} - now;
}

std::int64_t game_ticks() { return to_ticks(duvire::time::game_clock::now().time_since_epoch()); }

struct Epochs {
  chrono::seconds local_offset;
  std::int64_t game_offset; // the ticks at game time 0
};

Epochs initialize_epochs() {
  const auto now = wall_clock();
  const chrono::seconds local_offset = zone_offset(chrono::floor<chrono::seconds>(now));
  return {local_offset, to_ticks(now + local_offset - kEpoch) - game_ticks()};
}

// The epochs stay as at the first call: the console's clock follows no later change of the time zone.
const Epochs& epochs() {
  static const Epochs fixed = initialize_epochs();
  return fixed;
}

} // namespace

void DuvireInitClock() {
  epochs();
  duvire::store_boot_word(kBusClockWord, kBusClock);
}

int64_t OSGetTime() {
  const std::int64_t offset = epochs().game_offset;
  return offset + game_ticks();
}

uint32_t OSGetTick() { return static_cast<uint32_t>(OSGetTime()); }

int64_t OSGetNativeTime() { return to_ticks(duvire::time::native_clock::now().time_since_epoch()); }

int64_t OSGetSystemTime() { return to_ticks(wall_clock() + epochs().local_offset - kEpoch); }

void OSTicksToCalendarTime(int64_t ticks, CalendarTime* time) {
  const auto moment = kEpoch + chrono::duration_cast<chrono::microseconds>(Ticks{ticks});
  const auto day = chrono::floor<chrono::days>(moment);
  const chrono::year_month_day date{day};
  const chrono::hh_mm_ss clock{moment - day};
  *time = {
      .sec = static_cast<int32_t>(clock.seconds().count()),
      .min = static_cast<int32_t>(clock.minutes().count()),
      .hour = static_cast<int32_t>(clock.hours().count()),
      .mday = static_cast<int32_t>(unsigned{date.day()}),
      .mon = static_cast<int32_t>(unsigned{date.month()}) - 1,
      .year = int{date.year()},
      .wday = static_cast<int32_t>(chrono::weekday{day}.c_encoding()),
      .yday = static_cast<int32_t>((day - chrono::sys_days{date.year() / 1 / 1}).count()),
      .msec = static_cast<int32_t>(clock.subseconds().count() / 1000),
      .usec = static_cast<int32_t>(clock.subseconds().count() % 1000),
  };
}

int64_t OSCalendarTimeToTicks(const CalendarTime* time) {
  const chrono::sys_days date = chrono::year{time->year} / chrono::month{static_cast<unsigned>(time->mon) + 1} /
                                chrono::day{static_cast<unsigned>(time->mday)};
  const chrono::microseconds since_epoch = date - kEpoch + chrono::hours{time->hour} + chrono::minutes{time->min} +
                                           chrono::seconds{time->sec} + chrono::milliseconds{time->msec} +
                                           chrono::microseconds{time->usec};
  return chrono::duration_cast<Ticks>(since_epoch).count();
}
