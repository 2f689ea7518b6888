/*
 * Checks skeletons, posed points, retiming and decimation on input small enough to work out by
 * hand. Most motions come from `motion_of`, which moves one channel of one bone, so the expected
 * figures follow from a single key or slope. `near` allows for rounding, and `failure_of` compares
 * the text of a failure. The decimation tests build their meshes in loops and check counts of
 * faces and edges.
 */
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/pose/decimate.h"
#include "engine/formats/n3ds/pose/measures.h"

#include <gmock/gmock.h>

#include <numbers>

namespace n3ds {
namespace {

using cmr::failure_of;
using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;

auto near(const Vec3& point) { return testing::Pointwise(DoubleNear(1e-9), point); }

// Channels are numbered as in `Pose`: 1 is the y scale, 5 the z rotation and 7 the y translation.
// Each key is a frame, a value and a slope.
KqMotion motion_of(const char* bone, std::size_t channel, KqKeys keys, bool axis = false) {
  KqMotion motion{.frames = 10, .bones = {{bone, axis}}};
  motion.bones[0].channels[channel] = std::move(keys);
  return motion;
}

TEST(HandheldSkeleton, ParentsComeFirst) {
  // The first bone names itself as its parent and the last one an unknown bone; both count as
  // roots. "d" hangs from the first "b", so index 3 follows 1 and not 4.
  EXPECT_THAT(dfs_order(Skeleton({{"a", "a"}, {"b", "a"}, {"c", "a"}, {"d", "b"}, {"b", "none"}})),
              ElementsAre(0, 1, 3, 2, 4));
  EXPECT_EQ(failure_of([] { Skeleton({{"b", "a"}, {"a"}}); }), "a bone's bind matrix cannot be inverted");
  // A scale of 0 on one axis flattens the bone, so its bind matrix has no inverse either.
  EXPECT_THROW(Skeleton({{.scale = {1, 0, 1}}}), Fail);
}

TEST(HandheldSkeleton, ACompensatingBoneIsMovedButNotStretched) {
  for (const std::uint32_t flags : {0U, kBoneCompensatesScale}) {
    // The parent stretches y by 3, which puts the origin of "b" at 3. With the flag the point lies
    // 1 above that, at 4; without it the whole offset is stretched, (1 + 1) * 3 = 6.
    const Skeleton skeleton({{"a"}, {.name = "b", .parent = "a", .flags = flags, .translation = {0, 1, 0}}});
    const M4 world = skeleton.world(skeleton.sample_motion(motion_of("a", 1, {{0, 3, 0}}), 0))[1];
    EXPECT_THAT(m4_point(world, {1, 1, 0}), near({1, flags ? 4.0 : 6.0, 0}));
  }
}

TEST(HandheldSkeleton, RotationVectorsBecomeAnglesThatDoNotJump) {
  const Skeleton skeleton(std::vector<KqBone>{{"a"}});
  const std::vector<Pose> poses =
      skeleton.sample_at(motion_of("a", 5, {{0, 0, 0.3}, {10, 3, 0.3}}, true), {0, 4, 8, 10});
  // The vector is half as long as the angle: at 0.3 a frame it is 1.2 at frame 4, which is a turn
  // of 2.4. Frame 8 read by itself could as well be 4.8 less a whole turn, about -1.48, but it has
  // to follow 2.4.
  for (const auto& [sample, angle] : {std::pair{1U, 2.4}, {2U, 4.8}, {3U, 6.0}})
    EXPECT_THAT(poses[sample].rot[0], near({0, 0, angle}));
  EXPECT_THAT(euler_from_mat(rot_mat(0.1, -0.2, 0.3)), near({0.1, -0.2, 0.3}));
  // With y at a quarter turn, x and z turn about the same axis, so many pairs give this matrix.
  // The expected one has z at 0.
  EXPECT_THAT(euler_from_mat(rot_mat(0.4, std::numbers::pi / 2, 0)), near({0.4, std::numbers::pi / 2, 0}));
  EXPECT_EQ(failure_of([&] { skeleton.sample_at({}, std::vector<double>(2'000'001)); }), "motion with too many poses");
}

TEST(HandheldPose, SkinsAndStaysOnTheFloor) {
  const Skeleton skeleton({{"a"}, {"b"}});
  const Pose pose = skeleton.sample_motion(motion_of("b", 7, {{0, 4, 0}}), 0);
  const std::vector<int> palette = {1};
  KqVerts verts{{{"pos", {1, 3, {1, 0, 0}}}, {"bidx", {1, 3, {0, 256, 999}}}, {"bw", {1, 3, {0.25, 0.75, 0}}}}, 1};
  // Index 0 goes through the palette to "b", which is raised by 4, and has a weight of 0.25: y
  // becomes 1. The share of index 256 stays where it was, and 999 does no harm at a weight of 0.
  EXPECT_THAT(skin_points(skeleton, skeleton.world(pose), palette, verts), ElementsAre(Vec3{1, 1, 0}));
  // The posed point stands at 1. A hover of 1 leaves it there; a shift of -3 would put it at -2,
  // and the offset of 2 brings it back to 0.
  for (const auto& [shift, hover, offset] : {std::array{0.0, 0.0, -0.85}, {0, 1, 0}, {-3, 1, 2}}) {
    EXPECT_THAT(ground_offsets(skeleton, std::vector(5, pose), {{&palette, &verts}}, shift, hover),
                Each(DoubleNear(offset, 1e-9)));
  }
  EXPECT_EQ(failure_of([&] { skin_points(skeleton, skeleton.world(pose), {2}, verts); }),
            "skin bone index out of range");
  // A NaN makes every ordered comparison false, so a range check has to be written to refuse it
  // before it becomes an index.
  verts.attrs["bidx"].data[0] = std::nan("");
  EXPECT_EQ(failure_of([&] { skin_points(skeleton, skeleton.world(pose), palette, verts); }),
            "skin index out of range");
}

TEST(HandheldPose, RolesAreRetimed) {
  const std::vector<double> energy = {0, 1, 0, 0};
  // A warp lists the source frame of each sample, so 4 frames give 5 samples. The counts of 2.0
  // further down tell how long the frame after the energy's peak is held.
  EXPECT_THAT(role_warp("other", 4, 100, energy), ElementsAre(0, 1, 2, 3, 4));
  EXPECT_EQ(role_warp("idle", 4, 1, energy).size(), 6U);
  EXPECT_EQ(std::ranges::count(role_warp("hit", 4, 20, energy), 2.0), 2);
  EXPECT_EQ(std::ranges::count(role_warp("phys", 4, 100, energy), 2.0), 8);
  EXPECT_EQ(role_warp("faint", 4, 100, energy).size(), 86U);
  EXPECT_EQ(role_warp("phys", 100, 20, std::vector(100, 1.0)).size(), 18U);
  EXPECT_THAT(role_warp("hit", 4, 0, energy), ElementsAre(4));
}

TEST(Decimation, KeepsTheRimThePeakAndAWholeSurface) {
  constexpr int kSide = 9, kPeak = 40;
  std::vector<Vec3> points;
  std::vector<Triangle> faces;
  for (int v = 0; v < kSide * kSide; ++v) {
    points.push_back({1.0 * (v % kSide), 1.0 * (v / kSide), v == kPeak ? 1.0 : 0});
    if (v % kSide > 0 && v > kSide)
      faces.insert(faces.end(), {{v - 1, v - kSide - 1, v}, {v, v - kSide - 1, v - kSide}});
  }
  // The grid has 8 * 8 cells of two triangles, 128 in all, and its peak is the middle vertex.
  const DecimateResult result = decimate(points, {}, {}, faces, 60, 4, 2);
  EXPECT_EQ(result.faces.size(), 60U);
  EXPECT_THAT(result.kept, testing::Contains(kPeak));
  std::set<std::pair<int, int>> edges;
  for (const auto& [a, b, c] : result.faces) edges.insert({{a, b}, {b, c}, {c, a}});
  // 60 triangles have 180 directed edges. That all are distinct means that no two faces run along
  // an edge in the same direction.
  EXPECT_EQ(edges.size(), 180U);
  // An edge without its opposite lies on the rim. The rim keeps its 4 * 8 = 32 edges.
  EXPECT_EQ(std::ranges::count_if(edges,
                                  [&](const auto& edge) {
                                    return !edges.contains({edge.second, edge.first});
                                  }),
            32);
  EXPECT_EQ(decimate(points, {}, {}, faces, 128, 4, 2).faces, faces);
  points.pop_back();
  EXPECT_THROW(decimate(points, {}, {}, faces, 60, 4, 2), std::out_of_range);
}

TEST(Decimation, GivesUpOnAHubWhereEveryMergeIsRefused) {
  constexpr int kHub = 3000;
  std::vector<Triangle> fan;
  // All triangles share the vertex `kHub`, and the last one wraps around to vertex 0, so the fan
  // has no gap.
  for (int v = 0; v < kHub; ++v) fan.push_back({v, (v + 1) % kHub, kHub});
  EXPECT_EQ(failure_of([&] { decimate(std::vector<Vec3>(kHub + 1), {}, {}, fan, 30, 4, 2); }),
            "mesh too tangled to slim");
}

} // namespace
} // namespace n3ds
