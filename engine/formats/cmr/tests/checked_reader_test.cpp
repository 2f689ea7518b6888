/*
 * Pins down the edges of the bounds-checked reader, of the allowance for work and nesting, and of
 * the look-ups, including the exact texts of some failures.
 */
#include "engine/formats/cmr/checked_reader.h"

#include "engine/formats/cmr/tests/failure.h"

#include <gmock/gmock.h>

#include <map>

namespace cmr {
namespace {

TEST(CheckedReader, ThrowsItsOwnersText) {
  const base::Bytes bytes = {'a', 0, 'b', 'c'};
  const CheckedLittleEndian in(bytes, "cut short");
  EXPECT_EQ(in.u16(2), 0x6362);
  EXPECT_EQ(failure_of([&] { in.u16(3); }), "cut short");
  // Offset 1 plus this length wraps round to 0, so a check that simply adds them would let it
  // through.
  EXPECT_EQ(failure_of([&] { in.bytes(1, ~std::uint64_t{0}); }), "cut short");
  EXPECT_EQ(in.text(0), "a");
  // Text needs a closing zero byte: "bc" runs into the end without one, and offset 4 is the end
  // itself.
  EXPECT_EQ(in.text(2), std::nullopt);
  EXPECT_EQ(in.text(4), std::nullopt);
}

TEST(Allowance, GrowsWithALargeFile) {
  for (const auto& [file_size, allowed] :
       {std::pair<std::uint64_t, std::uint64_t>{10, 64 << 20}, {8 << 20, 128 << 20}}) {
    Allowance allowance(file_size);
    allowance.draw(allowed - 16);
    // The visit fits exactly into the 16 that are left, after which not even 1 can be drawn.
    allowance.visit_at_level(1000);
    EXPECT_THROW(allowance.draw(1), std::runtime_error);
  }
  EXPECT_THROW(Allowance(0).visit_at_level(1001), std::runtime_error);
}

TEST(LookUps, SayTheSameWithEveryCompiler) {
  const std::map<int, int> map = {{1, 2}};
  const std::vector<int> list = {7};
  EXPECT_EQ(map_at(map, 1) + list_at(list, 0), 9);
  EXPECT_EQ(failure_of([&] { map_at(map, 2); }), "map::at:  key not found");
  EXPECT_EQ(failure_of([&] { list_at(list, -1); }), kNoSuchItem);
  EXPECT_THROW(list_at(list, 1U), std::out_of_range);
}

} // namespace
} // namespace cmr
