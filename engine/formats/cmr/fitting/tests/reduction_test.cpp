/*
 * Checks how skin weights are rounded to a step and how the values of a channel, one per frame,
 * are thinned to keys. The thinning is compared with a slow search over the same chords, so both
 * must agree even where rounding decides. The count of work steps is tested too, since it has to
 * end a conversion that would take too long.
 */
#include "engine/formats/cmr/fitting/keys.h"
#include "engine/formats/cmr/fitting/weights.h"
#include "engine/formats/cmr/support/model_work.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>

namespace cmr {
namespace {

using testing::ElementsAre, testing::HasSubstr, testing::SizeIs, testing::ThrowsMessage;
using Keys = std::vector<Key>;

TEST(Weights, GoToTheLargestRemainders) {
  // A step of 0.1 makes 10 units: 0.33, 0.34 and 0.33 round down to 3 each, and the unit left goes
  // to 0.34, which lost most. Of five equal weights the last is dropped.
  const struct {
    Weights given;
    double step;
    Weights quantised;
  } cases[] = {
      {{{3, 0.5}, {1, 0.3}, {2, 0.2}}, 0.1, {{1, 0.3}, {2, 0.2}, {3, 0.5}}},
      {{{1, 0.33}, {2, 0.34}, {3, 0.33}}, 0.1, {{1, 0.3}, {2, 0.4}, {3, 0.3}}},
      {{{5, 0.25}, {4, 0.25}, {3, 0.25}, {2, 0.25}, {1, 0.25}}, 0.1, {{2, 0.2}, {3, 0.2}, {4, 0.3}, {5, 0.3}}},
      {{{1, 0}, {2, 0}}, 0.1, {{1, 0.1}, {2, 0.1}}},
      {{{1, 0.6}, {2, 0.4}}, 0.34, {{1, 2 / 3.0}, {2, 1 / 3.0}}},
      {{{1, 0.98}, {2, 0.02}}, 0.1, {{1, 1}}},
      {{}, 0.1, {}},
  };
  for (const auto& [given, step, quantised] : cases) EXPECT_EQ(quantise_weights(given, step, 4), quantised);
}

TEST(KeyReduction, KeepsTheEndsOfStraightStretches) {
  EXPECT_EQ(keys_of({1, 1.5, 1.25}, 0.5), (Keys{{1, 1, 0, 2}, {1, 1, 0, 0}}));
  EXPECT_EQ(keys_of({0, 1, 2, 3, 4, 5, 6, 7, 8, 9}, 0.001), (Keys{{2, 0, 0, 9}, {2, 9, 0, 0}}));
  // The last number of a key is the frames until the next one, so the peak at frame 3 needs keys
  // at frames 0, 2, 3, 4 and 6.
  EXPECT_EQ(keys_of({0, 0, 0, 5, 0, 0, 0}, 0.1),
            (Keys{{2, 0, 0, 2}, {2, 0, 0, 1}, {2, 5, 0, 1}, {2, 0, 0, 2}, {2, 0, 0, 0}}));
}

// What `thin` must give, found by testing every chord in full.
std::vector<int> thinned_slowly(const std::vector<double>& v, double tol) {
  const auto fits = [&](std::size_t a, std::size_t b) {
    for (std::size_t k = 1; a + k < b; ++k) {
      // A NaN makes this comparison false, so it counts as fitting.
      if (std::abs(static_cast<double>(k) * (v[b] - v[a]) / static_cast<double>(b - a) + v[a] - v[a + k]) > tol)
        return false;
    }
    return true;
  };
  std::vector<int> kept = {0};
  for (std::size_t a = 0, b = 1; b < v.size(); ++b) {
    // A frame is kept when the chord can't reach one frame further, and the next chord starts
    // there.
    if (b + 1 == v.size() || !fits(a, b + 1)) kept.push_back(static_cast<int>(a = b));
  }
  return kept;
}

TEST(KeyReduction, ShortCutsChangeNothing) {
  std::mt19937 random(1);
  for (int round = 0; round < 3000; ++round) {
    // Steps of the tolerance itself leave many a chord to the rounding.
    std::vector<double> values(30);
    for (std::size_t i = 0; i < values.size(); ++i) {
      values[i] = round * 0.7 + 0.3 * static_cast<double>(i) + (random() % 4 == 0 ? 0.1 : 0);
    }
    // Multiplied by 2 or more inside the chord test, 1e308 overflows to infinity.
    if (round % 3 == 0) values[random() % 30] = std::array{std::nan(""), HUGE_VAL, -HUGE_VAL, 1e308}[random() % 4];
    std::vector<int> kept;
    for (const auto& [frame, value] : thin(values, 0.1)) kept.push_back(frame);
    ASSERT_EQ(kept, thinned_slowly(values, 0.1)) << round;
  }
}

TEST(KeyReduction, OfAllChannelsOfAModelCannotTakeForever) {
  std::vector<double> far(2000);
  for (std::size_t i = 0; i < far.size(); ++i) far[i] = 0x1p60 * static_cast<double>(i);
  EXPECT_THAT(keys_of(far, 0.001), SizeIs(2));

  const ModelWork work;
  // This leaves 12 million steps. One reduction fits into them and a second doesn't, although each
  // opens a count inside the outer one.
  count_work(kMostSteps - 12'000'000);
  const auto reduce = [&] {
    const ModelWork counts_with_the_outer_one;
    keys_of(far, 0.001);
  };
  EXPECT_NO_THROW(reduce());
  EXPECT_THAT(reduce, ThrowsMessage<std::runtime_error>(HasSubstr("too much to convert")));
}

TEST(KeyReduction, StepsEndOnTheLastFrame) {
  EXPECT_EQ(vis_keys({1, 2, 0, 0, 0}), (Keys{{1, 1, 0, 2}, {1, 0, 0, 2}, {1, 0, 0, 0}}));
  // Even a single frame gets a stretch of length 1 before the closing key.
  EXPECT_EQ(vis_keys({1}), (Keys{{1, 1, 0, 1}, {1, 1, 0, 0}}));
  // A step is measured from the value held, not from the frame before: 0.0001 still counts as 0,
  // and 0.00015 begins a new stretch.
  EXPECT_EQ(step_keys({0, 0.00005, 0.0001, 0.00015}), (Keys{{1, 0, 0, 3}, {1, 0.00015, 0, 1}, {1, 0.00015, 0, 0}}));
}

} // namespace
} // namespace cmr
