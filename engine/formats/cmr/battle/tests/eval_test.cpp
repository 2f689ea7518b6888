/*
 * Checks how a battle model is posed, from sampling an action to world matrices, skinned points
 * and one box per frame, and how poses are split into translation, rotation and scale and put
 * together again. The tests of the fixture start from a test-kit model, change its nodes or
 * actions directly and then build an evaluator from it. Per-frame results are flat lists, indexed
 * by frame times the number of nodes or points, plus the item. The last three tests need no model
 * and give the angle, box and matrix functions hand-made input.
 */
#include "engine/formats/cmr/battle/eval.h"

#include "engine/formats/cmr/battle/decompose.h"
#include "engine/formats/cmr/battle/frames.h"
#include "testkit/models/models.h"

#include <gmock/gmock.h>

#include <cfloat>
#include <climits>
#include <numbers>

namespace cmr {
namespace {

using namespace testing;

// These are places in `sdr.actions` and also the keys of a node's `anims`.
constexpr int kWait = 0, kDamage = 1, kTackle = 2;
// These are places in `sdr.nodes`, and so in the lists of a pose, not the numbers by which skin
// weights name a node.
constexpr std::size_t kRoot = 0, kHips = 1, kHead = 2, kGlass = 6;
constexpr double kPi = std::numbers::pi;

// Compares element by element to within 1e-6; a different number of elements fails as well.
template <typename Numbers>
auto Near(const Numbers& numbers) {
  return Pointwise(DoubleNear(1e-6), numbers);
}

class Evaluator : public Test {
protected:
  // Builds a new evaluator on each call, so a test changes `sdr` first and calls this after.
  Eval eval(const char* rule = "joint8_under_joint") const { return {sdr, rule}; }

  sdr::Sdr sdr{testkit::BattleModel{.shear = true}.Make()};
};

TEST_F(Evaluator, SkinsAndBoxesAnAction) {
  const Pose pose = eval().sample(kTackle);
  EXPECT_EQ(pose.frames, 31u);
  EXPECT_THAT(pose.animated, ElementsAre(0, 1, 0, 0, 0, 0, 0, 0));
  const std::vector<PointSet> sets = eval().points(eval().world(pose), pose.frames);
  ASSERT_THAT(sets, SizeIs(3)) << "no touch box";
  for (std::size_t i = 0; i < sets[1].count; ++i) {
    Vec3 at_rest = sdr.nodes[5].mesh.verts[i].position;
    EXPECT_THAT(sets[1].points[i], Near(at_rest));
    at_rest[0] += 3;
    // Frame 30 is the last of 31. By then the mesh of node 5 has moved 3 along x from its place in
    // frame 0.
    EXPECT_THAT(sets[1].points[30 * sets[1].count + i], Near(at_rest));
  }
  // A box is three lowest coordinates, then three highest. This one joins all three sets in the
  // last frame.
  EXPECT_THAT(boxes(sets, pose.frames).back(), Near(Box{-0.5, 0, -0.5, 3.5, 2.403675, 0.5}));
}

TEST_F(Evaluator, HiddenNodesHideAllBelowThem) {
  // The root borrows the curves that hide the glass in this action. The head has none of its own,
  // so it stays visible by itself and is hidden only through the root.
  sdr.nodes[kRoot].anims[kDamage] = sdr.nodes[kGlass].anims[kDamage];
  const Pose pose = eval().sample(kDamage);
  EXPECT_TRUE(pose.own_visible[7 * pose.nodes + kHead]);
  EXPECT_FALSE(pose.visible[7 * pose.nodes + kHead]);
  const std::vector<Box> frames = boxes(eval().points(eval().world(pose), pose.frames, pose.visible), pose.frames);
  EXPECT_EQ(frames[7], Box{});
  EXPECT_NE(frames[0], Box{});
}

TEST_F(Evaluator, TheRuleSaysWhichJointsUndoTheirParentsScale) {
  // The scale is barely off 1 and still counts as one to undo. Without it no rule would show a
  // difference, as a parent's scale of 1 leaves nothing to undo.
  sdr.nodes[kRoot].scale = sdr.nodes[kHips].scale = sdr.nodes[kHead].scale = {1, 1, 1.00002};
  // The hips carry the joint flag, yet both rules that ask for a joint above pass them over: the
  // flag alone isn't enough there.
  sdr.nodes[kHips].joint_flags = 8;
  sdr.nodes[3].flags = 8;
  const std::pair<const char*, std::vector<char>> hips_head_and_tip[] = {
      {"never", {0, 0, 0}},       {"always", {1, 1, 1}},
      {"node8", {0, 0, 1}},       {"joint8_under_joint", {0, 1, 0}},
      {"under_joint", {0, 1, 1}}, {"not_joint8_under_joint", {0, 0, 1}},
      {"other", {1, 1, 0}}};
  for (const auto& [rule, expected] : hips_head_and_tip) {
    const std::vector<char> compensated = eval(rule).sample_static().compensated;
    // Cuts out nodes 1 to 3: hips, head and tip.
    EXPECT_EQ(std::vector(&compensated[1], &compensated[4]), expected) << rule;
  }
}

TEST_F(Evaluator, UndoesScaleByRowsButNotAScaleOfNothing) {
  EXPECT_FALSE(eval("always").sample(kWait).compensated[kHead]);
  sdr.nodes[kHips].scale = {5e-9, 4, 1};
  Eval evaluator = eval();
  // A scale as near to zero as 5e-9 is inverted to 1 instead of a huge number; 4 becomes 0.25 as
  // usual.
  EXPECT_EQ(evaluator.sample_static().inverse_scales[kHead], (Vec3{1, 0.25, 1}));
  // Entry 7 is the y of the translation. It stays 1 by default, and is multiplied by the inverse
  // scale of 0.25 only once `divide_translation` is set.
  EXPECT_EQ(evaluator.sample_static().locals[kHead][7], 1);
  evaluator.divide_translation = true;
  EXPECT_EQ(evaluator.sample_static().locals[kHead][7], 0.25);
}

TEST_F(Evaluator, JointsHaveOrientsAndOtherNodesPivots) {
  for (const std::size_t node : {kRoot, kHips}) {
    sdr.nodes[node].translate = {};
    sdr.nodes[node].rotate = {0, 0, kPi / 2};
    sdr.nodes[node].orient = {kPi / 2, 0, 0};
    sdr.nodes[node].scale = {2, 2, 2};
    sdr.nodes[node].has_matrix = true;
    sdr.nodes[node].matrix = {1, 0, 0, 0, 10, 0, 0, 0, 100};
  }
  const Pose pose = eval().sample_static();
  // The root ignores its orient and takes the matrix as vectors of three. The first, {1, 0, 0}, is
  // scaled and turned to {0, 2, 0}; the second, {0, 10, 0}, is only turned, to {-10, 0, 0}; the
  // third, {0, 0, 100}, is added as it is. The sum is {-10, 2, 100}.
  EXPECT_THAT(pose.locals[kRoot], Near(affine({0, -2, 0, 2, 0, 0, 0, 0, 2}, {-10, 2, 100})));
  // The hips do the reverse: they ignore the matrix, and the orient is applied after the rotation.
  EXPECT_THAT(pose.locals[kHips], Near(affine({0, -2, 0, 0, 0, -2, 2, 0, 0}, {})));
}

TEST_F(Evaluator, RefusesLengthsThatNoModelHas) {
  const auto frames_for = [&](double seconds) {
    sdr.actions[kWait].length = seconds;
    return eval().frames_of(kWait);
  };
  EXPECT_EQ(frames_for(NAN), 1);
  EXPECT_EQ(frames_for(-1e30), 1);
  // At 30 frames a second these lengths are 7.5 and 22.5 frames. The results of 8 and 22 show that
  // halves go to the even number.
  EXPECT_EQ(frames_for(0.25), 8);
  EXPECT_EQ(frames_for(0.75), 22);
  // Too large a length stops at the highest `int` instead of overflowing, and it is `sample` that
  // then refuses it.
  EXPECT_EQ(frames_for(1e30), INT_MAX);
  EXPECT_THAT([&] { eval().sample(kWait); }, ThrowsMessage<std::runtime_error>(HasSubstr("at most 65534")));
  EXPECT_NO_THROW(check_frames(65534, 152));

  sdr.nodes[kGlass].mesh.verts.resize(1000);
  // The frame count alone would pass here; it is refused together with the number of vertices, and
  // below with the number of nodes.
  EXPECT_THAT([&] { eval().sample(kWait, 10'000); }, ThrowsMessage<std::runtime_error>(HasSubstr("too much")));
  sdr.nodes[kGlass].mesh.verts.clear();
  sdr.nodes.resize(145); // each takes more memory than a vertex
  EXPECT_THAT([&] { eval().sample(kWait, 10'000); }, ThrowsMessage<std::runtime_error>(HasSubstr("too much")));
}

TEST_F(Evaluator, AWeightMustNameANode) {
  // Node 98 comes first but has a weight of 0, and the error names 99. It is raised as the
  // evaluator is built, before any sampling.
  sdr.nodes[5].mesh.weights[0] = {{98, 0}, {99, 1}};
  EXPECT_THAT([&] { eval(); }, ThrowsMessage<std::runtime_error>(StrEq("KeyError: node number 99")));
}

TEST_F(Evaluator, ASplitNodeLosesNoShear) {
  const Pose pose = eval().sample(kTackle);
  EXPECT_THAT(shear_error(pose), ElementsAre(0, 0, Gt(0.05), 0, 0, 0, 0, 0));
  const std::size_t sheared = 15 * pose.nodes + kHead;
  // Translation, rotation and scale can't express a shear, so the head doesn't come back as it
  // was. Below, it does once the same `split` is given to both functions.
  EXPECT_THAT(compose_local(decompose(pose, {}), {})[sheared], Not(Near(pose.locals[sheared])));

  const std::set<int> split{kHead};
  const std::vector<Mat4> locals = compose_local(decompose(pose, split), split);
  ASSERT_EQ(locals.size(), pose.locals.size());
  for (std::size_t i = 0; i < locals.size(); ++i) EXPECT_THAT(locals[i], Near(pose.locals[i])) << i;
}

TEST_F(Evaluator, AMirrorGoesIntoTheXScale) {
  // Undoing this scale mirrors the head along z. A mirror along z equals one along x followed by a
  // half turn about y, so the minus sign can move to x and the rotation takes up the rest.
  sdr.nodes[kHips].scale = {2, 2, -2};
  const Pose pose = eval().sample_static();
  const Decomp decomp = decompose(pose, {});
  EXPECT_THAT(decomp.scales[kHead], Near(Vec3{-0.5, 0.5, 0.5}));
  EXPECT_THAT(compose_local(decomp, {})[kHead], Near(pose.locals[kHead]));
}

TEST(ContinuousEuler, RunsOnThroughHalfAndQuarterTurns) {
  std::vector<Mat3> rotations;
  // Two nodes take turns in the list, 30 frames each, so entries 58 and 59 are both of frame 29,
  // where the angle is 0.3 * 29 = 8.7. Angles that wrapped at a half turn would fail here.
  for (int k = 0; k < 30; ++k) rotations.insert(rotations.end(), {rot3(0, 0, 0.3 * k), rot3(0, -0.3 * k, 0)});
  const std::vector<Vec3> angles = continuous_euler(rotations, 2);
  EXPECT_THAT(angles[58], Near(Vec3{0, 0, 8.7}));
  EXPECT_THAT(angles[59], Near(Vec3{0, -8.7, 0}));
  // At a quarter turn about y, x and z turn about the same axis and only their combination is
  // fixed: 0.5 and 0.2 become 0.7 about x, with z at 0.
  EXPECT_THAT(continuous_euler({{rot3(0.5, -kPi / 2, 0.2)}}, 1)[0], Near(Vec3{0.7, -kPi / 2, 0}));
}

TEST(Boxes, AreFiniteAndKeepTheSignOfZero) {
  const PointSet set{.count = 3, .points = {{0.0, NAN, INFINITY}, {-0.0, NAN, -INFINITY}, {0.0, NAN, 1}}};
  const Box box = boxes({&set, 1}, 1).at(0);
  // NaN coordinates give 0, and infinite ones the largest finite number of their sign.
  EXPECT_EQ(box, (Box{0, 0, -DBL_MAX, 0, 0, DBL_MAX}));
  // The comparison above takes -0.0 and 0.0 as equal, so the signs are checked apart: the low end
  // must be the negative zero.
  EXPECT_TRUE(std::signbit(box[0]) && !std::signbit(box[3]));
  EXPECT_THAT([] { boxes({}, 1); }, ThrowsMessage<std::runtime_error>(StrEq("need at least one array to concatenate")));
}

TEST(BattleMatrices, ProductsAreFusedAndSystemsPivot) {
  const double small = std::ldexp(1, -30);
  const Mat4 left{-1, 1 + small}, right{1, 0, 0, 0, 1 - small};
  // The exact sum is -1 + (1 - 2^-60). Rounding the product first would make it 1 and the sum 0;
  // only a fused step keeps the -2^-60.
  EXPECT_EQ(mm4(left, right)[0], -small * small);
  EXPECT_EQ(fused_product({-1, 1 + small}, {1, 1 - small, 0})[0], -small * small);

  // The first entry is 0, so elimination has to swap rows before it can divide.
  const Mat3 m{0, 2, 1, 1, 0, 0, 3, 1, 4};
  EXPECT_NEAR(det3(m), -7, 1e-12);
  EXPECT_THAT(solve3(m, {7, 1, 17}), Near(Vec3{1, 2, 3}));
  // The middle column is all zeros, so the determinant is exactly 0 and the system has no single
  // solution.
  const Mat3 flat{1, 0, 2, 3, 0, 4, 5, 0, 6};
  EXPECT_EQ(det3(flat), 0);
  EXPECT_THAT([&] { solve3(flat, {}); }, ThrowsMessage<std::runtime_error>(StrEq("Singular matrix")));
}

} // namespace
} // namespace cmr
