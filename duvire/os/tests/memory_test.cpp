#include "duvire/os/config.h"
#include "duvire/os/os.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

TEST(MainMemory, IsMadeOnceAndHandedOutFromBothEnds) {
  duvire::g_config.mem1_size = 1 << 20;
  OSInit();
  std::uint8_t* const start = MEM1Start;
  std::uint8_t* const end = start + (1 << 20);
  OSInit();
  ASSERT_EQ(MEM1Start, start);
  EXPECT_EQ(MEM1End, end);
  EXPECT_EQ(OSGetPhysicalMemSize(), 1U << 20);
  std::uint32_t bus_clock = 0;
  std::memcpy(&bus_clock, OSBaseAddress + 0xF8, sizeof bus_clock);
  EXPECT_EQ(bus_clock, 162'000'000U);
  EXPECT_EQ(OSPhysicalToCached(0x1234), start + 0x1234);
  EXPECT_EQ(OSCachedToPhysical(start + 0x1234), 0x1234U);

  EXPECT_EQ(OSAllocFromArenaLo(10, 32), start + 0x4000);
  EXPECT_EQ(OSGetArenaLo(), start + 0x4020);
  OSSetArenaLo(start + 0x4021);
  EXPECT_EQ(OSAllocFromArenaLo(10, 32), start + 0x4040);
  EXPECT_EQ(OSAllocFromArenaHi(10, 32), end - 32);
  OSSetArenaHi(end - 33);
  EXPECT_EQ(OSAllocFromArenaHi(1, 32), end - 96);
  EXPECT_EQ(OSGetArenaHi(), end - 96);
}

} // namespace
