// Makes the joints of the new model, and the container that names some of them.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/convert/build.h"

#include <algorithm>

namespace n3ds {
namespace {

using cmr::list_at;

// A record of kind 2 names the template's joints; one of kind 1 without any plays the animation on the whole model.
void set_face_record(cmr::Pkx& pkx, std::size_t record, bool is_animated) {
  const std::size_t at = cmr::Pkx::kPartRecordsAt + record * cmr::Pkx::kPartRecordSize;
  std::uint8_t& kind = list_at(pkx.header, at);
  // A record without an animation becomes kind 0 and leaves at the next line. Kinds other than 2
  // stay as the template has them.
  if (!is_animated) kind = 0;
  if (kind != 2) return;
  kind = 1;
  // Byte 1 becomes 0 and the bytes from 2 up to kPartSlotAt become 0xFF, which removes the
  // template's joint numbers. The bytes from kPartSlotAt on are kept.
  for (std::size_t i = 1; i < cmr::Pkx::kPartSlotAt; ++i) list_at(pkx.header, at + i) = i == 1 ? 0 : 0xFF;
}

} // namespace

// Lays the joints out in a fixed order: the root with the template's transform, the body below it,
// the bones, then the joints that carry meshes. Later steps find them through bone_joints and
// mesh_joints.
void add_joints(Build& build) {
  const Skeleton& skeleton = build.skeleton;
  std::vector<cmr::Joint>& joints = build.model.joints;
  const cmr::Joint& root = list_at(build.game.model.joints, 0);
  joints.push_back({.rotation = root.rotation, .scale = root.scale, .translation = root.translation});
  joints.push_back({.parent = 0});
  build.model.skeleton_root = kBodyJoint;

  build.bone_joints.resize(skeleton.count);
  // A parent has to come before its children here, since a child reads its parent's entry in
  // bone_joints as it is added.
  for (const std::size_t bone : dfs_order(skeleton)) {
    const int parent = skeleton.parents[bone];
    build.bone_joints[bone] = static_cast<int>(joints.size());
    joints.push_back({.name = skeleton.names[bone],
                      .parent = parent < 0 ? kBodyJoint : list_at(build.bone_joints, parent),
                      .rotation = skeleton.plain.rot[bone],
                      .scale = skeleton.plain.scale[bone],
                      .translation = skeleton.plain.trans[bone]});
  }
  for (const KqMesh& mesh : build.species.model.meshes) {
    // Meshes of the same name share a joint. The size taken here is the index that the push_back
    // below fills.
    if (build.mesh_joints.try_emplace(mesh.name, static_cast<int>(joints.size())).second) {
      joints.push_back({.name = mesh.name, .parent = kBodyJoint});
    }
  }
}

// Takes each bone's resting place relative to the body and inverts it. Moving or scaling a bone
// joint afterwards makes these matrices stale, so place_joints has to come earlier.
void add_inverse_binds(Build& build) {
  const std::vector<cmr::Mat34> world = build.model.world_static();
  const cmr::Mat34 into_body = cmr::mat_inv(world[kBodyJoint]);
  for (const int joint : build.bone_joints) {
    list_at(build.model.joints, joint).inverse_bind = cmr::mat_inv(cmr::mat_mul(into_body, list_at(world, joint)));
  }
}

cmr::Pkx make_container(const Build& build) {
  const std::vector<Vec3> theirs = idle_joint_positions(build.game), ours = build.bone_positions();
  // Turns a joint number of the template into one of the new model. Zero and negative numbers
  // stay, numbers past the template's joints become the root, the skeleton's root becomes the
  // body, and others go to the nearest bone by idle position.
  const auto map_joint = [&](int joint) {
    if (joint <= 0) return joint;
    if (joint >= std::ssize(theirs)) return 0;
    return joint == build.game.model.skeleton_root ? kBodyJoint : build.nearest_joint(ours, list_at(theirs, joint));
  };
  cmr::Pkx pkx = build.game.pkx;
  pkx.archive.clear();
  pkx.set_head_joint(map_joint(pkx.head_joint()));
  for (std::size_t section = 0; section < pkx.sections.size(); ++section) {
    std::vector<int> joints = pkx.section_joints(section);
    std::ranges::transform(joints, joints.begin(), map_joint);
    pkx.set_section_joints(section, joints);
  }
  for (std::size_t record = 0; record < cmr::Pkx::kPartRecords; ++record) {
    set_face_record(pkx, record, build.face_records.contains(record));
  }
  return pkx;
}

} // namespace n3ds
