/*
 * Pins results that a simpler method would get slightly wrong. The cases are ties, table
 * collisions, sums at the edge of precision and numbers beyond a type's range.
 */
#include "engine/formats/cmr/numbers/arithmetic.h"

#include <gmock/gmock.h>

#include <cmath>

namespace cmr {
namespace {

using testing::ElementsAre;

// 0.125 is a true tie and goes to the even 0.12, while 2.675 is stored slightly below its decimal
// form and goes down.
TEST(Arithmetic, RoundsTheExactValueHalvesToEven) {
  const struct {
    double x;
    int digits;
    double rounded;
  } cases[] = {{0.125, 2, 0.12}, {0.375, 2, 0.38},     {2.675, 2, 2.67},      {-0.125, 2, -0.12},     {0.5, 0, 0},
               {1.5, 0, 2},      {0.03125, 4, 0.0312}, {1.7e308, 4, 1.7e308}, {HUGE_VAL, 2, HUGE_VAL}};
  for (const auto& [x, digits, rounded] : cases) EXPECT_EQ(py_round(x, digits), rounded) << x;
  // Equality can't tell -0.0 from 0.0, so the sign is checked by itself.
  EXPECT_TRUE(std::signbit(py_round(-0.001, 2)));
  EXPECT_TRUE(std::isnan(py_round(NAN, 2)));
}

// In 8 slots, 18 finds slots 2 and 3 taken and lands in 0; 3 then goes from 3 past 0 to 1.
TEST(Arithmetic, ListsASetInTheOrderOfItsSlots) {
  EXPECT_THAT(pyset_order({}), ElementsAre());
  EXPECT_THAT(pyset_order({5, 5, 5}), ElementsAre(5));
  EXPECT_THAT(pyset_order({10, 2, 18, 3}), ElementsAre(18, 3, 10, 2));
  EXPECT_THAT(pyset_order({7, 15, 23}), ElementsAre(15, 23, 7));
  // The fifth value makes the table grow, and in a larger one neighbours are tried first.
  EXPECT_THAT(pyset_order({10, 2, 18, 3, 34, 66}), ElementsAre(2, 3, 34, 66, 10, 18));
}

// With 8 values only the one in the huge number's neighbouring lane is lost, as the others are
// first summed to 2 and 4. With 128, lane 0 loses 15 ones and the 112 in the other lanes survive.
TEST(Arithmetic, SumsInLanesAndHalves) {
  // Ones that are added one by one to a number like this are lost.
  constexpr double kHuge = 0x1p53;
  const auto ones_kept = [](std::size_t count) {
    std::vector<double> values(count, 1);
    values[0] = kHuge;
    return pairwise_sum(values.data(), count) - kHuge;
  };
  EXPECT_EQ(pairwise_sum(nullptr, 0), 0);
  EXPECT_EQ(ones_kept(7), 0);
  EXPECT_EQ(ones_kept(8), 6);
  EXPECT_EQ(ones_kept(128), 112);
  EXPECT_EQ(ones_kept(160), 150); // 80 and 80
}

TEST(Arithmetic, SaturatesInsteadOfOverflowing) {
  EXPECT_EQ(saturated<int>(-2.9), -2);
  EXPECT_EQ(saturated<int>(1e10), INT32_MAX);
  // The greatest 64-bit integer becomes 2^63 as a double, so the limit must be caught by >= before
  // the cast.
  EXPECT_EQ(saturated<std::int64_t>(0x1p63), INT64_MAX);
  EXPECT_EQ(saturated<unsigned>(-1), 0U);
  EXPECT_EQ(saturated<int>(NAN), 0);
}

} // namespace
} // namespace cmr
