// The console's OS calls for memory, time and addresses. They check no arguments.
#pragma once

#include "platform/os_layer/os_layer.h"

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

// `OSInit` takes these steps. It may come before `duvire_initialize`; then the memory is there after both. Without a
// `mem1_size` in the configuration there is no memory and no arena.
void DuvireOSInitMemory(void);
void DuvireFillBootInfo(void);
void DuvireInitClock(void);
void DuvireInitArena(void);

uint32_t OSGetPhysicalMemSize(void);

void* OSGetArenaLo(void);
void* OSGetArenaHi(void);
// `alignment` is a power of two.
void* OSAllocFromArenaLo(uint32_t size, uint32_t alignment);
void* OSAllocFromArenaHi(uint32_t size, uint32_t alignment);

void* OSPhysicalToCached(uint32_t address);
void* OSPhysicalToUncached(uint32_t address);
uint32_t OSCachedToPhysical(const void* pointer);
uint32_t OSUncachedToPhysical(const void* pointer);
void* OSCachedToUncached(void* pointer);
void* OSUncachedToCached(void* pointer);

// Times count ticks since the start of the year 2000, local time.
enum { OS_TICKS_PER_SECOND = 40500000 };

typedef struct CalendarTime {
  int32_t sec;
  int32_t min;
  int32_t hour;
  int32_t mday; // from 1
  int32_t mon;  // from 0
  int32_t year;
  int32_t wday; // 0 is Sunday
  int32_t yday; // from 0
  int32_t msec;
  int32_t usec;
} CalendarTime;

// Starts at the wall clock's time and goes on with the game's clock.
int64_t OSGetTime(void);
// Returns the low half of `OSGetTime`.
uint32_t OSGetTick(void);
// Returns real time, from no particular start.
int64_t OSGetNativeTime(void);
// Returns the wall clock's time, which no pause stops.
int64_t OSGetSystemTime(void);

// The calendar is right for about 900 years around 2000.
void OSTicksToCalendarTime(int64_t ticks, CalendarTime* time);
// Fields of the time of day that are out of range carry over. `wday` and `yday` aren't read.
int64_t OSCalendarTimeToTicks(const CalendarTime* time);

#ifdef __cplusplus
}
#endif
