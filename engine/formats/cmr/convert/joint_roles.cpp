// The game names joints by number: the head, where effects attach, what turns towards the camera. These roles go to the
// joints of the new skeleton that stand nearest in the idle pose.
#include "base/text.h"
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/errors.h"

#include <algorithm>

namespace cmr {
namespace {

constexpr std::uint32_t kCameraFacingBits = 0xE00;

// The index belongs to the new model, while the name is that of the battle-game node.
struct JointPoint {
  int joint = 0;
  std::string name;
  Vec3 position{};
};

using JointPoints = std::vector<JointPoint>;

// Finds the first of the nearest points. Throws when there is none.
const JointPoint& nearest(const JointPoints& points, const Vec3& target, auto position_of) {
  // Squared distances rank the points just as well and need no root.
  const auto distance = [&](const JointPoint& point) {
    const Vec3 way = minus(std::invoke(position_of, point), target);
    return dot(way, way);
  };
  return list_at(points, std::ranges::min_element(points, {}, distance) - points.begin());
}

// The nodes of the battle-game model in the first frame of the idle animation.
class IdleNodes {
public:
  explicit IdleNodes(const Pass& pass) : pass_(pass) {
    // Without an idle action the rest pose stands in. The placement is multiplied in so that the
    // nodes can be compared with the game's joints in one space.
    const Pose& pose = pass.idle_action ? map_at(pass.action_poses, *pass.idle_action) : pass.rest_pose;
    idle_world_ = mul_all(pass.placement, pass.eval.world_of(pose.locals, 1));
  }

  JointPoints where(auto test) const {
    JointPoints points;
    // World matrices, nodes and `joint_of_node` share one index.
    for (std::size_t i = 0; i < idle_world_.size(); ++i) {
      const sdr::Node& node = pass_.sdr.nodes[i];
      if (test(node)) points.push_back({pass_.joint_of_node[i], node.name, translation_of(idle_world_[i])});
    }
    return points;
  }

private:
  const Pass& pass_;
  std::vector<Mat4> idle_world_;
};

// A box around points, in which creatures of different sizes can be compared.
class PointBox {
public:
  explicit PointBox(const JointPoints& points) {
    // Without points the box keeps its low corner at 0 and its extent at 1, so `place_of` still
    // divides by something.
    if (points.empty()) return;
    for (std::size_t axis = 0; axis < 3; ++axis) {
      const auto along = [&](const JointPoint& point) { return point.position[axis]; };
      low_[axis] = along(*std::ranges::min_element(points, {}, along));
      // The lower bound keeps a flat box from causing a division by 0.
      extent_[axis] = std::max(1e-6, along(*std::ranges::max_element(points, {}, along)) - low_[axis]);
    }
  }

  Vec3 place_of(const JointPoint& point) const {
    const Vec3 way = minus(point.position, low_);
    // Width and depth run from -0.5 to 0.5 about the middle, height from 0 at the bottom to 1. In
    // a box from (-2, 0, -1) with extent (4, 2, 2), the point (0, 1, 1) becomes (0, 0.5, 0.5).
    return {way[0] / extent_[0] - 0.5, way[1] / extent_[1], way[2] / extent_[2] - 0.5};
  }

private:
  Vec3 low_{};
  Vec3 extent_{1, 1, 1};
};

// Finds the new joint for a joint of the game's model.
class JointMatcher {
public:
  JointMatcher(const Pass& pass, const IdleNodes& nodes, const std::vector<Mat34>& own_idle_world)
      : pass_(pass), own_idle_world_(own_idle_world), joint_points_(nodes.where(is_joint_or_plain)),
        face_points_(nodes.where(is_joint_or_effect)), effect_points_(nodes.where(is_effect)),
        point_box_(face_points_) {
    // A model without effect nodes uses the wider set, so the list is empty only when that set is
    // empty too.
    if (effect_points_.empty()) effect_points_ = face_points_;
  }

  int operator()(int own) const {
    // A negative number means no joint and is passed on. The fixed cases must come before the
    // search, as a number past the end has no position to measure from.
    if (own < 0) return own;
    if (own == 0 || std::cmp_greater_equal(own, own_idle_world_.size())) return kRootJoint;
    if (own == pass_.game.skeleton_root) return kTopJoint;
    if (pass_.options.gen4) return as_on_standin(own, *pass_.options.gen4);

    const Vec3 position = translation_of(list_at(own_idle_world_, own));
    // Notes the nearest effect node by name and by place in the box, the same two things
    // `as_on_standin` reads. The joint returned below is searched for among other nodes and may
    // differ.
    if (pass_.options.stats && !effect_points_.empty()) {
      const JointPoint& effect = nearest(effect_points_, position, &JointPoint::position);
      pass_.options.stats->joint_places[own] = {effect.name, point_box_.place_of(effect)};
    }
    return nearest(joint_points_, position, &JointPoint::position).joint;
  }

private:
  static bool is_effect(const sdr::Node& node) { return node.name.starts_with("ef_"); }
  static bool is_joint_or_effect(const sdr::Node& node) { return node.kind == sdr::kJointNode || is_effect(node); }
  static bool is_joint_or_plain(const sdr::Node& node) {
    return node.kind == sdr::kJointNode || node.kind == sdr::kPlainNode;
  }

  // Finds the bone of the same name as the stand-in's, or else the one in the same part of the body.
  int as_on_standin(int own, const Gen4Info& gen4) const {
    const auto recorded = gen4.joint_places.find(own);
    if (recorded == gen4.joint_places.end()) fail("KeyError");
    const auto& [name, place] = recorded->second;
    // A shared name decides at once. Otherwise places inside the box are compared, not positions,
    // so that a difference in size doesn't matter.
    const auto named = std::ranges::find(face_points_, name, &JointPoint::name);
    if (named != face_points_.end()) return named->joint;
    if (effect_points_.empty()) return -1;
    return nearest(effect_points_, place, [&](const JointPoint& point) { return point_box_.place_of(point); }).joint;
  }

  const Pass& pass_;
  const std::vector<Mat34>& own_idle_world_;
  JointPoints joint_points_;
  JointPoints face_points_;
  JointPoints effect_points_;
  PointBox point_box_;
};

// Only a rigid mesh with a picture is worth turning.
JointPoints billboard_points(const sdr::Sdr& sdr, const IdleNodes& nodes) {
  // A negative texture index means that the part has no picture.
  const auto is_textured = [&](const sdr::Part& part) { return list_at(sdr.materials, part.material).texture >= 0; };
  return nodes.where([&](const sdr::Node& node) {
    return node.has_drawn_mesh() && !node.mesh.skinned && std::ranges::any_of(node.mesh.parts, is_textured);
  });
}

void copy_camera_facing(Pass& pass, const JointPoints& billboards, const std::vector<Mat34>& own_idle_world) {
  if (billboards.empty() || pass.options.gen4) return;
  for (std::size_t own = 0; own < own_idle_world.size(); ++own) {
    // A joint without flags counts as having none of these bits.
    const std::uint32_t facing = pass.game.joints[own].flags.value_or(0) & kCameraFacingBits;
    if (facing == 0) continue;
    const JointPoint& point = nearest(billboards, translation_of(own_idle_world[own]), &JointPoint::position);
    // When two of the game's joints are nearest to the same node, the later one's bits replace the
    // earlier one's.
    list_at(pass.model.joints, point.joint).extra_flags = facing;
    pass.log(sf("INFO: camera-facing: ZORV joint %d (0x%X) -> %s", static_cast<int>(own), facing, point.name.c_str()));
  }
}

const char* joint_name(const Pass& pass, int joint) {
  // A negative number is valid here and gets no name, while one past the end throws.
  if (joint < 0) return "";
  if (std::cmp_greater_equal(joint, pass.model.joints.size())) fail("list index out of range");
  return list_at(pass.model.joints, joint).name.c_str();
}

void move_head_joint(Pass& pass, const JointMatcher& match) {
  const int own = pass.pkx.head_joint();
  pass.pkx.set_head_joint(match(own));
  // Read back so that the log shows what was really stored.
  const int stored = pass.pkx.head_joint();
  pass.log(sf("head joint: ZORV %d -> %d (%s)", own, stored, joint_name(pass, stored)));
}

void move_section_joints(Pass& pass, const JointMatcher& match) {
  std::map<int, int> moved;
  for (std::size_t section = 0; section < pass.pkx.sections.size(); ++section) {
    std::vector<int> joints = pass.pkx.section_joints(section);
    for (int& joint : joints) {
      // Each joint is matched once, however many sections name it, and so appears once in the log.
      if (!moved.contains(joint)) moved.emplace(joint, match(joint));
      joint = moved[joint];
    }
    pass.pkx.set_section_joints(section, joints);
  }
  std::vector<std::string> items;
  for (const auto& [own, joint] : moved) items.push_back(sf("%d -> %d %s", own, joint, joint_name(pass, joint)));
  pass.log("attachment joints, ZORV -> ours: " + base::Join(items, ", "));
}

} // namespace

void carry_joint_roles(Pass& pass) {
  // A model without animations passes null to `pose_at`.
  const Animation* own_idle = pass.game.animations.empty() ? nullptr : &list_at(pass.game.animations, pass.idle_slot);
  const std::vector<Mat34> own_idle_world = pose_at(pass.game, own_idle, 0);
  const IdleNodes nodes(pass);
  copy_camera_facing(pass, billboard_points(pass.sdr, nodes), own_idle_world);

  const JointMatcher match(pass, nodes, own_idle_world);
  move_head_joint(pass, match);
  move_section_joints(pass, match);
}

} // namespace cmr
