#include "platform/disc/dol.h"

#include "testkit/dol.h"

#include <gmock/gmock.h>

#include <numeric>

namespace {

using testing::Each;
using testing::ElementsAre;

constexpr std::uint32_t kMemory = 0x80000000;

// A program of two sections side by side, and one within the range of zeros.
base::Bytes Program() {
  testkit::Dol dol;
  dol.text = {{kMemory + 0x10, {1, 2, 3, 4}}, {kMemory + 0x14, {5, 6, 7, 8}}};
  dol.data = {{kMemory + 0x24, {9, 9}}};
  dol.bss_address = kMemory + 0x20;
  dol.bss_size = 0x10;
  return testkit::MakeDol(dol);
}

// The length of a program that ends one byte after the start of the last section.
std::size_t CutShort(const base::Bytes& dol) {
  constexpr std::uint64_t kFirstDataSection = 4 * 7;
  return base::BigEndian(dol).U32(kFirstDataSection) + 1;
}

TEST(Dol, ReadsWithinOneSection) {
  const base::Bytes dol = Program();
  std::uint8_t out[4];
  ASSERT_TRUE(PortDol_Read(dol.data(), dol.size(), kMemory + 0x12, out, 2));
  EXPECT_THAT(std::vector(out, out + 2), ElementsAre(3, 4));
  EXPECT_FALSE(PortDol_Read(dol.data(), dol.size(), kMemory + 0x12, out, 4)) << "goes on in the next section";
  EXPECT_FALSE(PortDol_Read(dol.data(), dol.size(), kMemory + 0x20, out, 1)) << "lies in no section";
  EXPECT_FALSE(PortDol_Read(dol.data(), CutShort(dol), kMemory + 0x24, out, 2)) << "the file is cut short";
  EXPECT_FALSE(PortDol_Read(dol.data(), 0xFF, kMemory + 0x10, out, 1));
  EXPECT_FALSE(PortDol_Read(nullptr, 0, kMemory + 0x10, out, 1));
}

TEST(Dol, LaysOutSectionsAndZeros) {
  const base::Bytes dol = Program();
  std::vector<std::uint8_t> memory(0x40, 0xEE);
  std::uint32_t end = 0;
  ASSERT_TRUE(PortDol_Load(dol.data(), dol.size(), memory.data(), kMemory, 0x40, &end));
  EXPECT_EQ(end, kMemory + 0x30);
  EXPECT_THAT(std::span(memory).first(0x10), Each(0xEE));
  EXPECT_THAT(std::span(memory).subspan(0x10, 8), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8));
  EXPECT_THAT(std::span(memory).subspan(0x20, 8), ElementsAre(0, 0, 0, 0, 9, 9, 0, 0));
  EXPECT_THAT(std::span(memory).subspan(0x28, 8), Each(0));
  EXPECT_THAT(std::span(memory).subspan(0x30), Each(0xEE));
}

TEST(Dol, RefusesWhatDoesNotFit) {
  const base::Bytes dol = Program();
  std::vector<std::uint8_t> memory(0x40);
  EXPECT_FALSE(PortDol_Load(dol.data(), dol.size(), memory.data(), kMemory, 0x2F, nullptr))
      << "the zeros end behind it";
  EXPECT_FALSE(PortDol_Load(dol.data(), dol.size(), memory.data(), kMemory + 0x11, 0x2F, nullptr));
  EXPECT_FALSE(PortDol_Load(dol.data(), CutShort(dol), memory.data(), kMemory, 0x40, nullptr));
}

} // namespace
