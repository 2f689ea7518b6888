/*
 * Works out a camera target and radius for a creature by measuring the handheld model and carrying
 * the result over to the converted one. A subject is chosen first: the head by its bones, else the
 * top part, or the whole body for a wide view. Its vertices give a middle and a half size, which
 * are scaled, put through the body joint and moved along with the subject's bone into the first
 * animated pose. The depth-first bone order ties the two models together, so both must list their
 * bones alike. The archive cutter and the key for stored views serve the same work but share no
 * state with it.
 */
#include "engine/formats/n3ds/faces/head_view.h"

#include "base/text.h"
#include "engine/formats/cmr/checked_reader.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/fsys_format.h"
#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/faces/head_points.h"
#include "engine/formats/n3ds/faces/spread.h"
#include "engine/formats/n3ds/numbers/sums.h"
#include "engine/formats/n3ds/support/fingerprint.h"

#include <algorithm>
#include <optional>

namespace n3ds {
namespace {

// A subject with fewer vertices is given up for the next way of finding one.
constexpr std::size_t kFewestPoints = 20;
constexpr double kTopPartFrom = 0.7; // a share of the height
constexpr double kDepthWeight = 0.8;
constexpr double kMargin = 1.45;
constexpr double kWideFactor = 2.2;
constexpr std::size_t kLongestHow = 127;

// The joints of the bones follow the body's, depth first.
constexpr std::size_t kFirstBoneJoint = kBodyJoint + 1;

// The numbers stand in the order of FaceView: x, y, z, r, yaw, pitch.
std::optional<FaceView> hand_camera(int species) {
  switch (species) {
  case 398:
    return FaceView{-0.9, 17.4, 0.0, 3.4, 18.0, 6.0, "hand camera: its head"};
  case 452:
    return FaceView{-1.0, 7.8, 0.0, 9.0, 0.0, 0.0, "hand camera: its head and claws"};
  case 442:
    return FaceView{0.0, 2.2, 0.0, 6.5, 18.0, 6.0, "hand camera: its swirl and keystone"};
  default:
    return std::nullopt;
  }
}

// What is to be in the picture, on the handheld model.
struct Subject {
  std::vector<Vec3> points;
  std::size_t bone = 0; // the bone with which it moves
  std::string how;
};

std::optional<Subject> head_of(const KqModel& model, const Skeleton& skeleton) {
  const std::optional<std::size_t> bone = head_bone(skeleton);
  if (!bone) return std::nullopt;
  std::vector<Vec3> points = head_points(model, subtree(skeleton, *bone, true));
  // When the head proper has too few vertices, the thin parts are let in before the head bone is
  // given up.
  if (points.size() < kFewestPoints) points = head_points(model, subtree(skeleton, *bone, false));
  if (points.size() < kFewestPoints) return std::nullopt;
  // The text is made before the points are moved away, since it needs their count.
  const std::string how = base::Fmt("bone %s, %zu vertices", skeleton.names[*bone].c_str(), points.size());
  return Subject{std::move(points), *bone, how.substr(0, kLongestHow)};
}

// Takes all that is above a share of the height.
std::optional<Subject> top_part_of(const KqModel& model, const Skeleton& skeleton, double from) {
  std::set<std::size_t> all_bones;
  for (std::size_t bone = 0; bone < skeleton.count; ++bone) all_bones.insert(bone);
  std::vector<Vec3> points = head_points(model, all_bones);
  if (points.size() < kFewestPoints) return std::nullopt;

  const auto [lowest, highest] = std::ranges::minmax(points, {}, [](const Vec3& point) { return point[1]; });
  // With heights from 2 to 12 and a share of 0.7, the cut is 2 + 10 * 0.7 = 9. A share of 0 puts
  // the cut at the lowest point and keeps the whole body.
  const double cut = lowest[1] + (highest[1] - lowest[1]) * from;
  // Written as "not at least", so that a height that is not a number is dropped too.
  std::erase_if(points, [&](const Vec3& point) { return !(point[1] >= cut); });
  if (points.size() < kFewestPoints) return std::nullopt;

  const auto waist = skeleton.by_name.find("Waist");
  const std::string how = base::Fmt("top part, %zu vertices", points.size());
  // The top part has no bone of its own, so it rides on "Waist", or on bone 1 where that name is
  // lacking.
  return Subject{std::move(points), waist != skeleton.by_name.end() ? waist->second : 1, how};
}

struct Frame {
  Vec3 middle;
  double half;
};

// Each axis is measured by itself, and the largest extent decides the size. Depth counts for less:
// extents of 4, 6 and 10 give max(4, 6, 8) = 8, so half is 4.
Frame frame_of(const std::vector<Vec3>& points) {
  Vec3 middle, extent;
  for (std::size_t axis = 0; axis < 3; ++axis) {
    std::vector<double> values;
    for (const Vec3& point : points) values.push_back(point[axis]);
    const Spread spread(std::move(values), 0.05, 0.95);
    middle[axis] = spread.middle();
    extent[axis] = spread.extent();
  }
  return {middle, 0.5 * std::max({extent[0], extent[1], kDepthWeight * extent[2]})};
}

// Says how much longer the joints are than their bones.
double baked_scale(const cmr::Model& port, const Skeleton& skeleton, const std::vector<std::size_t>& order) {
  // Compares sums rather than single bones, so bones of zero length do no harm. Joints that add up
  // to 30 over bones that add up to 10 give 3. The loop ends with the shorter list, and a sum of
  // zero gives 1, which leaves sizes alone.
  double joints = 0, bones = 0;
  for (std::size_t k = 0; k < order.size() && kFirstBoneJoint + k < port.joints.size(); ++k) {
    joints += length(port.joints[kFirstBoneJoint + k].translation);
    bones += length(skeleton.plain.trans[order[k]]);
  }
  return joints > 0 && bones > 0 ? joints / bones : 1;
}

// Says where a point that rides on a bone is when the first animation that moves joints begins.
Vec3 posed(const Vec3& point, std::size_t bone, const std::vector<std::size_t>& order, const cmr::Model& port,
           const std::vector<cmr::Mat34>& at_rest) {
  const auto animation =
      std::ranges::find_if(port.animations, [](const cmr::Animation& each) { return !each.joints.empty(); });
  // Without such an animation the model stays at rest, and so does the point.
  if (animation == port.animations.end()) return point;

  const auto place = std::ranges::find(order, bone);
  // The place of the bone in the depth-first order gives its joint, not its number in the
  // skeleton. The next line must check both before the joint is used as an index.
  const std::size_t joint = kFirstBoneJoint + static_cast<std::size_t>(place - order.begin());
  if (place == order.end() || joint >= at_rest.size()) cmr::fail("joint number out of range");
  const std::vector<cmr::Mat34> moved = cmr::pose_at(port, &*animation, 0.0);
  // The inverse takes the point from its resting place into the joint's own space, and the moved
  // joint then brings it back into the world.
  return cmr::mat_point(cmr::mat_mul(moved[joint], cmr::mat_inv(at_rest[joint])), point);
}

} // namespace

double framing_share(int species) {
  static const std::pair<double, std::set<int>> kShares[] = {
      {0.6, {408, 409, 441, 590, 591}},
      {1.0, {421, 455, 456, 468, 476, 488, 517, 518, 524, 535, 546, 550, 562, 568, 577, 602, 607,
             608, 609, 611, 618, 626, 710, 712, 748, 761, 764, 773, 779, 780, 788, 790, 805}},
      {0.5, {430}},
      {0.45, {479}},
      {0.3, {483}}};
  for (const auto& [share, members] : kShares) {
    if (members.contains(species)) return share;
  }
  return 0;
}

base::Bytes fsys_pkx(base::ByteView archive) {
  constexpr std::uint64_t kSmallestArchive = 0x70;
  constexpr std::uint32_t kMagic = 0x46535953; // "FSYS"
  constexpr std::uint32_t kModelType = 15;
  const cmr::CheckedBigEndian in(archive, "fsys cut");
  if (in.size() < kSmallestArchive || in.u32(0) != kMagic) cmr::fail("not an fsys");

  // Held in 64 bits, so that adding 4 * i to a 32-bit table offset can't wrap around before the
  // reader checks it.
  const std::uint64_t count = in.u32(fsys::kCount), table = in.u32(fsys::kUsualLayout + fsys::kLayoutTable);
  for (std::uint64_t i = 0; i < count; ++i) {
    const std::uint64_t entry = in.u32(table + 4 * i);
    // The first record of the model type wins; later ones are not looked at.
    if (in.u32(entry + fsys::kRecordType) != kModelType) continue;
    const std::uint64_t offset = in.u32(entry + fsys::kRecordOffset), size = in.u32(entry + fsys::kRecordUnpackedSize);
    if (!in.holds(offset, size)) cmr::fail("fsys entry cut");
    const base::ByteView model = in.bytes(offset, size);
    // Copies the bytes, so the result doesn't depend on the archive staying in memory.
    return {model.begin(), model.end()};
  }
  cmr::fail("no model in the fsys");
}

std::string view_key(int species, const std::string& hash, bool wide) {
  // Stored views were made with these very texts, which know only three kinds of share.
  const double share = framing_share(species);
  // Shares of 0.5, 0.45 and 0.3 are all written as 0.6. Species 430 with the hash "ab" gives
  // "ab|[('share', 0.6)]|f|1" before hashing. Any change to these texts makes the stored views
  // invalid.
  const char* const share_text = share == 0 ? "[]" : share == 1 ? "[('share', 1.0)]" : "[('share', 0.6)]";
  const std::string text = hash + "|" + share_text + (wide ? "|w|1" : "|f|1");
  return short_hash(base::Bytes(text.begin(), text.end()));
}

std::string short_hash(base::ByteView bytes) { return sha1_hex(bytes).substr(0, 20); }

bool face_view(const KqModel& model, base::ByteView pkx, int species, bool wide, FaceView* out, bool gen4) {
  // A view set by hand is given before either model is looked at. It holds for close views of gen4
  // models only.
  if (const std::optional<FaceView> by_hand = hand_camera(species); by_hand && gen4 && !wide) {
    *out = *by_hand;
    return true;
  }
  const Skeleton skeleton(model.bones);
  std::optional<Subject> subject = wide ? std::nullopt : head_of(model, skeleton);
  // A wide view comes here directly, with a share of 0. A close one comes here only when no head
  // was found.
  if (!subject) subject = top_part_of(model, skeleton, wide ? 0.0 : kTopPartFrom);
  if (!subject) return false;

  const cmr::Model port = cmr::hsd_read_pkx(pkx, false).model;
  const std::vector<cmr::Mat34> at_rest = port.world_static();
  // The body joint is read next, so there must be more joints than its number.
  if (at_rest.size() <= kBodyJoint) cmr::fail("the model has no root joint");
  const cmr::Mat34& body = at_rest[kBodyJoint];

  const std::vector<std::size_t> order = dfs_order(skeleton);
  const Frame frame = frame_of(subject->points);
  const double scale = gen4 ? baked_scale(port, skeleton, order) : 1;
  // The order matters: the size is corrected in the handheld model's space, then the body joint
  // places the point in the world, and only then is it moved with its bone.
  const Vec3 middle = posed(cmr::mat_point(body, times(frame.middle, scale)), subject->bone, order, port, at_rest);
  // Entries 0, 4 and 8 are one column of the body's matrix, and its length is the scale the body
  // adds. With scales of 1, a half of 2 gives a radius of 2.9, or 6.38 when wide. Yaw and pitch
  // keep their defaults.
  const double radius = frame.half * scale * length({body[0], body[4], body[8]}) * kMargin * (wide ? kWideFactor : 1);
  *out = {.x = middle[0], .y = middle[1], .z = middle[2], .r = radius, .how = subject->how};
  return true;
}

} // namespace n3ds
