#include "platform/memory/memory.h"

#include "duvire/os/os.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <sys/mman.h>

namespace {

std::uintptr_t Allocate(std::size_t size, std::size_t alignment) {
  return reinterpret_cast<std::uintptr_t>(PortMem_LowAlloc(size, alignment));
}

bool IsZero(std::uintptr_t address, std::size_t size) {
  const auto* bytes = reinterpret_cast<const std::uint8_t*>(address);
  return std::all_of(bytes, bytes + size, [](std::uint8_t byte) { return byte == 0; });
}

// Every case runs in a process of its own, because reserved memory stays reserved.
class MemoryDeathTest : public testing::Test {
protected:
  void SetUp() override { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

template <typename Check>
void ExitWith(const Check& check) {
  check();
  std::fputs(testing::Test::HasFailure() ? "FAILED" : "fine", stderr);
  std::exit(testing::Test::HasFailure() ? 1 : 0);
}

TEST_F(MemoryDeathTest, HandsOutZeroedMemoryBelow4GiB) {
  const auto check = [] {
    const std::uintptr_t first = Allocate(0, 0);
    const std::uintptr_t second = Allocate(0, 0);
    EXPECT_EQ(second, first + 16);
    const std::uintptr_t wide = Allocate(1, 64);
    EXPECT_EQ(Allocate(1, 64), wide + 64);
    const std::uintptr_t large = Allocate(0x12345, 0x10000); // larger than one step of the committed memory
    EXPECT_EQ(large % 0x10000, 0U);
    EXPECT_TRUE(IsZero(large, 0x12345));
    std::memset(reinterpret_cast<void*>(large), 1, 0x12345);
    EXPECT_LT(large, 0x80000000U);
    EXPECT_FALSE(PortMem_LowIsOrdinary());
  };
  EXPECT_EXIT(ExitWith(check), testing::ExitedWithCode(0), "^fine$");
}

TEST_F(MemoryDeathTest, EndsTheProcessWhenTheRangeIsUsedUp) {
  const auto use_up = [] {
    Allocate(0x10000000 - 16, 0);
    Allocate(16, 0); // this just fits
    Allocate(0, 0);
  };
  EXPECT_DEATH(use_up(), "^\\[platform/sdk\\] out of memory for game data \\(0 bytes\\)");
  EXPECT_DEATH(Allocate(SIZE_MAX, 0), "out of memory for game data \\(18446744073709551615 bytes\\)");
}

TEST_F(MemoryDeathTest, OtherProgramsDoWithOrdinaryMemory) {
  const auto check = [] {
    setenv("PORT_TEST_NO_LOW_MEMORY", "1", 1);
    for (const std::size_t alignment : {0, 16, 4096}) {
      const std::uintptr_t memory = Allocate(100, alignment);
      EXPECT_EQ(memory % std::max<std::size_t>(alignment, 16), 0U);
      EXPECT_TRUE(IsZero(memory, 100));
    }
    unsetenv("PORT_TEST_NO_LOW_MEMORY");
    Allocate(1, 0);
    EXPECT_TRUE(PortMem_LowIsOrdinary()); // it stays so
  };
  EXPECT_EXIT(
      ExitWith(check), testing::ExitedWithCode(0),
      "^\\[platform/sdk\\] no free 256 MB range below 4 GB: this program \\(not the game\\) uses ordinary memory "
      "for game data\nfine$");
}

TEST_F(MemoryDeathTest, TheGameNeedsTheLowRange) {
  const auto run = [] {
    setenv("PORT_TEST_NO_LOW_MEMORY", "1", 1);
    if (!PortMem_ReserveMEM1()) Allocate(1, 0);
  };
  EXPECT_DEATH(run(), "no free 256 MB range below 4 GB for game data \\(see /proc/self/maps\\)");
}

// AddressSanitizer keeps its own data where the console's memory belongs.
#ifndef __SANITIZE_ADDRESS__

TEST_F(MemoryDeathTest, TheGameGetsTheConsolesMemory) {
  const auto check = [] {
    EXPECT_EQ(PortMem_MEM1(), nullptr);
    ASSERT_TRUE(PortMem_ReserveMEM1());
    EXPECT_TRUE(PortMem_ReserveMEM1()); // a second call changes nothing
    ASSERT_EQ(PortMem_MEM1(), reinterpret_cast<void*>(0x80000000));
    *reinterpret_cast<volatile std::uint8_t*>(0x80001000) = 0x5A;
    EXPECT_EQ(*reinterpret_cast<volatile std::uint8_t*>(0xC0001000), 0x5A);
    *reinterpret_cast<volatile std::uint8_t*>(0xE0003FFF) = 1;

    PortMem_InitOS(0);
    EXPECT_EQ(*reinterpret_cast<std::uint32_t*>(0x80000028), 0x01800000U);
    EXPECT_EQ(*reinterpret_cast<std::uint32_t*>(0x800000F8), 162'000'000U);
    EXPECT_EQ(*reinterpret_cast<std::uint32_t*>(0x800000FC), 486'000'000U);
    EXPECT_EQ(OSGetArenaLo(), reinterpret_cast<void*>(0x80003100));
    EXPECT_EQ(OSGetArenaHi(), reinterpret_cast<void*>(0x81800000));
    PortMem_InitOS(0x80500000);
    EXPECT_EQ(OSGetArenaLo(), reinterpret_cast<void*>(0x80500000));
    EXPECT_EQ(MEM1End - MEM1Start, 0x1800000);
  };
  EXPECT_EXIT(ExitWith(check), testing::ExitedWithCode(0), "^fine$");
}

TEST_F(MemoryDeathTest, NeverReplacesWhatLiesInItsPlaces) {
  const auto check = [] {
    const auto take = [](std::uintptr_t address) {
      void* wanted = reinterpret_cast<void*>(address);
      return mmap(wanted, 4096, PROT_READ, MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED_NOREPLACE, -1, 0) == wanted;
    };
    ASSERT_TRUE(take(0xC0000000) && take(0x70001000));
    EXPECT_TRUE(PortMem_ReserveMEM1());
    EXPECT_EQ(Allocate(1, 0), 0x60000000U);
  };
  EXPECT_EXIT(ExitWith(check), testing::ExitedWithCode(0),
              "^\\[platform/sdk\\] no uncached view of game memory at 0xC0000000 \\(range taken\\)\nfine$");
}

TEST_F(MemoryDeathTest, TheOsLayerStartsWithoutTheConsolesMemory) {
  PortMem_InitOS(0);
  EXPECT_EQ(MEM1Start, nullptr);
  EXPECT_EQ(OSGetArenaHi(), nullptr);
}

#endif

} // namespace
