/*
 * Turns a list of bones and a motion into poses and world matrices. The constructor links parents
 * by name, rewrites the rest pose so that each matrix is simply its parent's times its own, and
 * inverts the bind matrices. sample_motion lays a motion's tracks over the untouched rest pose and
 * rewrites the result the same way; sample_at does so for many times and makes the angles
 * continuous. The walks over bones rely on parents standing before their children, which the
 * constructor enforces.
 */
#include "engine/formats/n3ds/pose/skeleton.h"

#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/numbers/sums.h"

#include <algorithm>
#include <numbers>

namespace n3ds {
namespace {

struct Transform {
  Vec3 scale;
  Vec3 rot;
  Vec3 trans;
};

M4 compose(const Vec3& scale, const M3& rotation, const Vec3& trans) {
  M4 m = m4_identity();
  for (std::size_t i = 0; i < 3; ++i) {
    // Scale acts before the rotation, so it multiplies columns; split relies on this to read it
    // back from their lengths.
    m[i] = {rotation[i][0] * scale[0], rotation[i][1] * scale[1], rotation[i][2] * scale[2], trans[i]};
  }
  return m;
}

M4 local4(const Transform& bone) {
  return compose(bone.scale, rot_mat(bone.rot[0], bone.rot[1], bone.rot[2]), bone.trans);
}

// A mirror goes into the X scale.
Transform split(const M4& m) {
  Transform parts{.trans = {m[0][3], m[1][3], m[2][3]}};
  M3 n;
  for (std::size_t j = 0; j < 3; ++j) {
    // The lower limit keeps a flattened axis from dividing by 0.
    parts.scale[j] = std::max(1e-9, length({m[0][j], m[1][j], m[2][j]}));
    for (std::size_t i = 0; i < 3; ++i) n[i][j] = m[i][j] / parts.scale[j];
  }
  const double determinant =
      ((n[1][1] * n[2][2] - n[2][1] * n[1][2]) * n[0][0] - (n[1][0] * n[2][2] - n[1][2] * n[2][0]) * n[0][1]) +
      (n[1][0] * n[2][1] - n[2][0] * n[1][1]) * n[0][2];
  // Angles can't express a mirror. For the diagonal (1, -1, 1) the X scale becomes -1, and what
  // remains is a half turn about Z.
  if (determinant < 0) {
    parts.scale[0] = -parts.scale[0];
    for (Vec3& row : n) row[0] = -row[0];
  }
  parts.rot = euler_from_mat(n);
  return parts;
}

double largest_size(const Vec3& v) { return std::max({std::fabs(v[0]), std::fabs(v[1]), std::fabs(v[2])}); }

bool is_finite(const M4& m) {
  return std::ranges::all_of(
      m, [](const auto& row) { return std::ranges::all_of(row, [](double x) { return std::isfinite(x); }); });
}

// The parent's scale moves the bone but doesn't stretch it.
M4 compensated_world(const M4& parent_world, const Vec3& parent_scale, M4 local) {
  M4 undo = m4_identity(), move = m4_identity();
  for (std::size_t k = 0; k < 3; ++k) {
    undo[k][k] = 1.0 / parent_scale[k];
    // The translation is taken out of `local` so that it isn't applied twice. With a parent scale
    // of 2 and a bone at x = 3, the move of 6 survives the undone scale, while the bone keeps its
    // own size.
    move[k][3] = parent_scale[k] * std::exchange(local[k][3], 0);
  }
  return m4_mul(m4_mul(m4_mul(parent_world, undo), move), local);
}

// Finds what brings a bone to `world` under its plain parent; where that is far-fetched, its own values less the
// parent's scale.
Transform plain_transform(const M4& plain_parent, const M4& world, const Vec3& parent_scale, M4 local) {
  for (std::size_t j = 0; j < 3; ++j) {
    // Dividing rows takes the parent's scale off along the parent's axes and leaves the
    // translation alone.
    for (std::size_t k = 0; k < 3; ++k) local[j][k] /= parent_scale[j];
  }
  const Transform fallback = split(local);
  M4 inverse;
  if (!m4_inv(plain_parent, &inverse)) return fallback;
  const M4 needed = m4_mul(inverse, world);
  const Transform exact = split(needed);
  // The exact answer may be at most twice as large as the fallback, or as 1 if that is more. With
  // a fallback of 0.5 the limit is 2, so a scale of 2.5 is refused.
  return is_finite(needed) && largest_size(exact.scale) <= 2 * std::max(1.0, largest_size(fallback.scale)) ? exact
                                                                                                           : fallback;
}

void turn_into_angles(Pose& pose) {
  for (std::size_t bone = 0; bone < pose.axis.size(); ++bone) {
    // Clearing the flag makes a second call harmless; otherwise angles would be read as an axis.
    if (std::exchange(pose.axis[bone], 0)) pose.rot[bone] = euler_from_mat(axis_angle_mat(pose.rot[bone]));
  }
}

// Gives the whole turns to add to a step between two angles, so that it takes the short way.
double turns_missing(double step) {
  constexpr double kPi = std::numbers::pi;
  if (std::fabs(step) < kPi) return 0;
  // A step of 1.5 pi has the short way -0.5 pi and so gives -2 pi. A step of exactly pi keeps its
  // direction.
  const double shortest = wrapped(step + kPi, 2 * kPi) - kPi;
  return (shortest == -kPi && step > 0 ? kPi : shortest) - step;
}

void unwrap(std::vector<Pose>& poses, std::size_t bone, std::size_t component) {
  double before = poses.front().rot[bone][component], added = 0;
  for (Pose& pose : std::span(poses).subspan(1)) {
    double& angle = pose.rot[bone][component];
    added += turns_missing(angle - before);
    // Must remember the raw angle, since `added` already carries all earlier turns. From 3 to -3
    // the step of -6 adds 2 pi, which gives about 3.28.
    before = angle;
    angle += added;
  }
}

void add_subtrees(const Skeleton& skeleton, int parent, std::vector<std::size_t>& order) {
  for (std::size_t bone = 0; bone < skeleton.count; ++bone) {
    if (skeleton.parents[bone] != parent) continue;
    order.push_back(bone);
    add_subtrees(skeleton, static_cast<int>(bone), order);
  }
}

} // namespace

void check_sample_count(std::size_t samples, std::size_t tracks) {
  constexpr std::size_t kMost = 2'000'000;
  // Divides the limit instead of multiplying the counts, which could overflow. 100 tracks allow
  // 20,000 samples.
  if (samples > kMost / std::max<std::size_t>(tracks, 1)) throw Fail("motion with too many poses");
}

Skeleton::Skeleton(const std::vector<KqBone>& bones) : count(bones.size()), inv_bind(count) {
  // All names must be known before the parents are looked up. The first bone with a name wins.
  for (std::size_t i = 0; i < count; ++i) by_name.try_emplace(bones[i].name, i);
  for (const KqBone& bone : bones) {
    const auto parent = by_name.find(bone.parent);
    const bool is_root = parent == by_name.end() || bone.parent == bone.name;
    names.push_back(bone.name);
    parents.push_back(is_root ? -1 : static_cast<int>(parent->second));
    // Never set for a root, so code that sees the flag may index the parent without a test.
    ssc.push_back(!is_root && (bone.flags & kBoneCompensatesScale) != 0);
    rest.scale.push_back(bone.scale);
    rest.rot.push_back(bone.rotation);
    rest.trans.push_back(bone.translation);
  }
  rest.axis.resize(count);
  // `rest` keeps its original values, because motions replace some of them before the parents'
  // scales are worked out.
  plain = rest;
  ssc_to_plain(plain);
  bind_world = world(plain);
  for (std::size_t i = 0; i < count; ++i) {
    // cmp_greater compares by value, so the -1 of a root doesn't turn into a huge number.
    const bool before_its_parent = std::cmp_greater(parents[i], i);
    if (before_its_parent || !m4_inv(bind_world[i], &inv_bind[i]))
      throw Fail("a bone's bind matrix cannot be inverted");
  }
}

bool Skeleton::needs_ssc(const std::vector<Vec3>& scale) const {
  for (std::size_t i = 0; i < count; ++i) {
    if (ssc[i] && largest_size(minus(scale[static_cast<std::size_t>(parents[i])], {1, 1, 1})) > 1e-4) return true;
  }
  return false;
}

void Skeleton::ssc_to_plain(Pose& pose) const {
  // A pose left alone here may still hold axis rotations, which is why world handles both kinds.
  if (!needs_ssc(pose.scale)) return;
  turn_into_angles(pose);
  // The loop overwrites scales, but children need the one that their parent had at first.
  const std::vector<Vec3> own_scale = pose.scale;
  // One list holds where the bones belong, the other where the rewritten values put them. Solving
  // against the second lets a child make up for a parent's inexact fit.
  std::vector<M4> true_world(count), plain_world(count);
  for (std::size_t i = 0; i < count; ++i) {
    M4 local = local4({pose.scale[i], pose.rot[i], pose.trans[i]});
    if (parents[i] < 0) {
      true_world[i] = plain_world[i] = local;
      continue;
    }
    const auto parent = static_cast<std::size_t>(parents[i]);
    // A parent scale near 0 can't be divided out, so such a bone is treated as an ordinary one.
    if (ssc[i] && std::ranges::all_of(own_scale[parent], [](double factor) { return std::fabs(factor) > 0.05; })) {
      true_world[i] = compensated_world(true_world[parent], own_scale[parent], local);
      const Transform bone = plain_transform(plain_world[parent], true_world[i], own_scale[parent], local);
      pose.scale[i] = bone.scale;
      pose.rot[i] = bone.rot;
      pose.trans[i] = bone.trans;
      // Rebuilt from the stored values, so that plain_world shows what world will later give.
      local = local4(bone);
    } else {
      true_world[i] = m4_mul(true_world[parent], local);
    }
    plain_world[i] = m4_mul(plain_world[parent], local);
  }
}

std::vector<M4> Skeleton::world(const Pose& pose) const {
  std::vector<M4> matrices(count);
  for (std::size_t i = 0; i < count; ++i) {
    const M4 local = pose.axis[i] ? compose(pose.scale[i], axis_angle_mat(pose.rot[i]), pose.trans[i])
                                  : local4({pose.scale[i], pose.rot[i], pose.trans[i]});
    matrices[i] = parents[i] < 0 ? local : m4_mul(matrices[static_cast<std::size_t>(parents[i])], local);
  }
  return matrices;
}

Pose Skeleton::sample_motion(const KqMotion& motion, double frame) const {
  Pose pose = rest;
  for (const KqMotionBone& track : motion.bones) {
    const auto found = by_name.find(track.name);
    // Tracks for bones that this skeleton lacks are passed over.
    if (found == by_name.end()) continue;
    const std::size_t bone = found->second;
    pose.axis[bone] = track.axis;
    // The rest angles make no sense as an axis, so they must go before the channels are read.
    if (track.axis) pose.rot[bone] = {};
    for (std::size_t c = 0; c < track.channels.size(); ++c) herp(track.channels[c], frame, &pose.channel(bone, c));
  }
  // Waits for all tracks, since a parent's scale affects its children.
  ssc_to_plain(pose);
  return pose;
}

std::vector<Pose> Skeleton::sample_at(const KqMotion& motion, const std::vector<double>& times) const {
  check_sample_count(times.size(), std::max(count, motion.bones.size()));
  std::vector<Pose> poses;
  for (const double time : times) turn_into_angles(poses.emplace_back(sample_motion(motion, time)));
  // unwrap reads the first pose, hence the test for an empty list.
  for (std::size_t bone = 0; bone < count && !poses.empty(); ++bone) {
    for (std::size_t component = 0; component < 3; ++component) unwrap(poses, bone, component);
  }
  return poses;
}

std::vector<std::size_t> dfs_order(const Skeleton& skeleton) {
  std::vector<std::size_t> order;
  // Starting from -1 takes in every root, and siblings follow in index order.
  add_subtrees(skeleton, -1, order);
  return order;
}

} // namespace n3ds
