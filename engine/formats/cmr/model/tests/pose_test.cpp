/*
 * Checks the path from keys to posed joints: matrices, then track values, then whole skeletons.
 * Products of sines and cosines are compared within 1e-12. Track values and poses use numbers that
 * doubles hold exactly, so those are compared for equality.
 */
#include "engine/formats/cmr/model/model.h"
#include "engine/formats/cmr/tests/failure.h"

#include <gmock/gmock.h>

#include <numbers>

namespace cmr {
namespace {

constexpr double kQuarterTurn = std::numbers::pi / 2;

auto Near(const auto& values) { return testing::Pointwise(testing::DoubleNear(1e-12), values); }

// The order shows in the point: (0, 1, 0) is scaled to (0, 2, 0), turned about X to (0, 0, 2),
// about Y to (2, 0, 0), about Z back to (0, 2, 0), then moved by 10. A vector isn't moved.
TEST(Matrix, ScalesThenTurnsAboutXYZThenMoves) {
  const Mat34 m = mat_srt({1, 2, 1}, {kQuarterTurn, kQuarterTurn, kQuarterTurn}, {10, 0, 0});
  EXPECT_THAT(mat_point(m, {0, 1, 0}), Near(Vec3{10, 2, 0}));
  EXPECT_THAT(mat_vec(m, {1, 0, 0}), Near(Vec3{0, 0, -1}));
}

TEST(Matrix, InvertsUnlessSingular) {
  const Mat34 m = mat_srt({1, 2, 3}, {0.3, -0.7, 2}, {4, 5, 6});
  EXPECT_THAT(mat_mul(mat_inv(m), m), Near(mat_rot(0, 0, 0)));
  EXPECT_EQ(failure_of([] { mat_inv(mat_srt({1, 1e-31, 1}, {}, {})); }), "matrix cannot be inverted");
}

// A mirrored matrix gives its minus sign to X. With Y at a quarter turn, X and Z turn about the
// same axis, so the whole turn is reported as X and Z is 0. A zero scale yields zero rotation.
TEST(Matrix, DecomposesIntoWhatItWasMadeOf) {
  const std::pair<Vec3, Vec3> cases[] = {{{1, 2, 3}, {0.3, -0.7, 2}},
                                         {{-1, 2, 3}, {0.3, -0.7, 2}},
                                         {{1, 2, 3}, {0.3, kQuarterTurn, 0}},
                                         {{1, 2, 3}, {0.3, -kQuarterTurn, 0}},
                                         {{0, 0, 0}, {0, 0, 0}}};
  for (const auto& [scale, rotation] : cases) {
    Vec3 s, r, t;
    mat_decompose(mat_srt(scale, rotation, {4, 5, 6}), s, r, t);
    EXPECT_THAT(s, Near(scale));
    EXPECT_THAT(r, Near(rotation));
    EXPECT_EQ(t, (Vec3{4, 5, 6}));
  }
}

// The keys stand at 10, 12, 16 and 20, since each wait counts from its own key. At 18, halfway
// along the spline, the mean 5 gains 4 * (1 - -1) / 8 from the slopes and gives 6. Times outside
// the keys take the nearest end value.
TEST(Track, InterpolatesAsTheKeyBeforeSays) {
  const Track track{
      .start = 10,
      .keys = {{kKeyConstant, 1, 0, 2}, {kKeyLinear, 2, 0, 4}, {kKeySpline, 4, 1, 4}, {kKeySpline, 6, -1, 9}}};
  for (const auto& [t, value] :
       {std::pair{0.0, 1.0}, {11.9, 1.0}, {13.0, 2.5}, {18.0, 6.0}, {17.0, 5.0625}, {99.0, 6.0}}) {
    EXPECT_EQ(track_value(track, t), value) << t;
  }
  EXPECT_EQ(track_value({}, 1), 0);
}

// The slope 7 replaces the start slope if the next key brings its own end slope, 2 or a flat 0.
// Before a constant key it becomes the end slope instead. The slope key's wait of 99 doesn't
// count.
TEST(Track, GivesASlopeKeyToTheStartOrTheEndOfItsSegment) {
  const auto slopes = [](int op_before, int op_after) {
    const Seg seg = track_segments({.keys = {{op_before, 0, 1, 4}, {kKeySlope, 0, 7, 99}, {op_after, 8, 2, 0}}}).at(0);
    return std::tuple(seg.op, seg.length, seg.d0, seg.d1);
  };
  EXPECT_EQ(slopes(kKeySpline, kKeySpline), std::tuple(kKeySlope, 4, 7, 2));
  EXPECT_EQ(slopes(kKeySpline, kKeyFlatSpline), std::tuple(kKeySlope, 4, 7, 0));
  EXPECT_EQ(slopes(kKeySpline, kKeyConstant), std::tuple(kKeySlope, 4, 1, 7));
}

TEST(Pose, ChildrenFollowTheirAnimatedParentUntilTheEndFrame) {
  const Model model{.joints = {{}, {.parent = 0, .translation = {0, 1, 0}}}};
  const std::vector<Key> ramp = {{kKeyLinear, 0, 0, 10}, {kKeyLinear, 10}};
  Animation animation;
  animation.set_joint(0, {.tracks = {{.type = kTrackRotationX, .keys = ramp}}});
  // A second call for the same joint replaces the first, so the rotation must not show below. The
  // ramps equal the frame number: at frame 2 the parent's Y scale and Z shift are both 2. The X
  // scale track has no keys and must leave the scale at 1, not 0.
  AnimObj& stored = animation.set_joint(0, {.end_frame = 4});
  stored.tracks = {
      {.type = 7, .keys = ramp}, {.type = 9, .keys = ramp}, {.type = 4, .keys = ramp}, {.type = kTrackScaleX}};
  ASSERT_EQ(animation.joints.size(), 1U);

  EXPECT_EQ(mat_point(model.world_static()[1], {1, 0, 0}), (Vec3{1, 1, 0}));
  EXPECT_EQ(mat_point(pose_at(model, &animation, 2)[1], {1, 0, 0}), (Vec3{1, 2, 2}));
  EXPECT_EQ(mat_point(pose_at(model, &animation, 9)[1], {1, 0, 0}), (Vec3{1, 4, 4}));
}

} // namespace
} // namespace cmr
