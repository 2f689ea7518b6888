// Makes the joints of the new model: two from the game's model on top, then one for each node.
#include "base/text.h"
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/errors.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace cmr {
namespace {

// A set gathers the kinds, so the note names each one once and in rising order: nodes of kinds 7,
// 1, 6, 4 and 1 give "1, 4, 7", with 6 taken out as known. Only the log is touched; such nodes get
// their joints in add_node_joints like the others.
void note_unknown_kinds(const Pass& pass) {
  constexpr std::uint32_t kOtherPlainNode = 6;
  std::set<std::uint32_t> kinds;
  for (const sdr::Node& node : pass.sdr.nodes) kinds.insert(node.kind);
  for (const std::uint32_t known : {+sdr::kPlainNode, +sdr::kJointNode, +sdr::kMeshNode, kOtherPlainNode}) {
    kinds.erase(known);
  }
  if (kinds.empty()) return;

  std::vector<std::string> numbers;
  for (const std::uint32_t kind : kinds) numbers.push_back(std::to_string(kind));
  pass.log("NOTE: node kind [" + base::Join(numbers, ", ") + "] (not known what it is): kept as a plain joint");
}

// Copies just the transform of the game's joint 0, so its name and other fields stay at their
// defaults. With gen4 options the root is a plain default joint.
Joint root_joint(const Pass& pass) {
  if (pass.options.gen4) return {};
  const Joint& own = list_at(pass.game.joints, 0);
  return {.rotation = own.rotation, .scale = own.scale, .translation = own.translation};
}

// The determinant grows with the cube of a uniform scale: scaling by 2 gives 8, whose cube root is
// 2. The floor of 1e-12 keeps the divisor at 1e-4 or more for a flattened matrix. Mirroring and
// uneven scale stay in the result.
Mat3 without_uniform_scale(Mat3 m) {
  const double scale = std::cbrt(std::max(1e-12, std::abs(det3(m))));
  for (double& entry : m) entry /= scale;
  return m;
}

bool is_near_identity(const Mat3& turn, const Vec3& place) {
  return length_of(place) < 0.01 &&
         std::ranges::equal(turn, kIdentity3, [](double a, double b) { return std::abs(a - b) < 0.01; });
}

// For two rotations the sum of products is 1 + 2 cos(angle): 3 means 0 degrees, 1 means 90. The
// clamp is needed because rounding can push the cosine just past 1, where acos gives NaN.
double degrees_between(const Mat3& a, const Mat3& b) {
  double trace = 0;
  for (std::size_t i = 0; i < a.size(); ++i) trace += a[i] * b[i];
  return std::acos(std::clamp((trace - 1) * 0.5, -1.0, 1.0)) * 180 / std::numbers::pi;
}

// Finds a node before the first joint that stands where the transform leads, and is turned much like it.
const sdr::Node* node_holding(const Pass& pass, const Mat34& transform) {
  const Mat3 wanted_turn = without_uniform_scale(linear_part(transform));
  const Vec3 wanted_place = translation_of(transform);
  // A tenth of the distance plus a little: for a transform that leads 2 away this is 0.21, so a
  // node at 2.2 still counts as being there.
  const double tolerance = length_of(wanted_place) * 0.1 + 0.01;
  for (std::size_t i = 0; i < pass.sdr.nodes.size() && pass.sdr.nodes[i].kind != sdr::kJointNode; ++i) {
    const Mat3 turn = without_uniform_scale(linear_part(pass.rest_world[i]));
    const Vec3 place = translation_of(pass.rest_world[i]);
    // A node that does nothing would otherwise match a transform that does next to nothing.
    if (is_near_identity(turn, place)) continue;
    const bool is_there = tolerance > length_of(minus(place, wanted_place));
    if (is_there && degrees_between(turn, wanted_turn) < 20) return &pass.sdr.nodes[i];
  }
  return nullptr;
}

Joint joint_above_skeleton(const Pass& pass) {
  Joint top{.parent = kRootJoint};
  if (pass.game.skeleton_root <= 0 || pass.options.gen4) return top;

  const std::vector<Mat34> world = pass.game.world_static();
  // This joint hangs below the new root, which already carries the root's own transform. Taking
  // that out here keeps it from being applied twice.
  const Mat34 transform = mat_mul(mat_inv(world.front()), list_at(world, pass.game.skeleton_root));
  if (const sdr::Node* node = node_holding(pass, transform)) {
    pass.log("INFO: CMR node " + node->name + " already holds the ZORV transform above the skeleton: not added twice");
  } else {
    mat_decompose(transform, top.scale, top.rotation, top.translation);
  }
  return top;
}

int add_joint(Pass& pass, Joint joint) {
  pass.model.joints.push_back(std::move(joint));
  return static_cast<int>(pass.model.joints.size()) - 1;
}

// The entry must lie within joint_of_decomp, which add_node_joints sizes beforehand.
int add_joint_for_entry(Pass& pass, std::size_t entry, const std::string& name, int parent) {
  const Decomp& rest = pass.rest_decomp;
  return pass.joint_of_decomp[entry] = add_joint(pass, {.name = name,
                                                        .parent = parent,
                                                        .rotation = rest.eulers[entry],
                                                        .scale = rest.scales[entry],
                                                        .translation = rest.translations[entry]});
}

void add_node_joints(Pass& pass) {
  const std::vector<sdr::Node>& nodes = pass.sdr.nodes;
  pass.joint_of_decomp.resize(pass.rest_decomp.nodes);
  // The rest pose has one entry for each node, then one more for each split node in node order.
  // With 8 nodes and node 2 split, the extra entry is number 8.
  std::size_t next_split_entry = nodes.size();
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    // joint_of_node holds only the nodes already done, so a parent has to come before its children
    // in the list.
    int parent = nodes[i].parent < 0 ? kTopJoint : list_at(pass.joint_of_node, nodes[i].parent);
    // The extra joint has no name and goes between the parent and the node's own joint, so
    // children still hang from the node's own.
    if (pass.split.contains(static_cast<int>(i))) parent = add_joint_for_entry(pass, next_split_entry++, "", parent);
    pass.joint_of_node.push_back(add_joint_for_entry(pass, i, nodes[i].name, parent));
  }
}

// A skinned mesh gets a second joint under the top one, with the node's name and no transform.
// Adding these last leaves the numbers of the node joints as they were.
void add_mesh_joints(Pass& pass) {
  for (std::size_t i = 0; i < pass.sdr.nodes.size(); ++i) {
    const sdr::Node& node = pass.sdr.nodes[i];
    if (node.mesh.skinned) pass.mesh_joint_of_node[i] = add_joint(pass, {.name = node.name, .parent = kTopJoint});
  }
}

} // namespace

// The three rest values come first because the later steps read them. The root and the joint above
// the skeleton must be added in this order, before all others, since nodes refer to them by the
// fixed numbers kRootJoint and kTopJoint. The world transforms are taken once the joint list is
// complete.
void build_skeleton(Pass& pass) {
  note_unknown_kinds(pass);
  pass.rest_pose = pass.eval.sample_static();
  pass.rest_world = pass.eval.world(pass.rest_pose);
  pass.rest_decomp = decompose(pass.rest_pose, pass.split);

  add_joint(pass, root_joint(pass));
  pass.model.skeleton_root = add_joint(pass, joint_above_skeleton(pass));
  add_node_joints(pass);
  add_mesh_joints(pass);
  pass.model_world = pass.model.world_static();
}

} // namespace cmr
