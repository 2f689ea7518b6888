/*
 * Turns a model's joints into world matrices, at rest or at one frame of an animation. `pose_at`
 * walks the list once and multiplies each joint's local matrix onto its parent's world matrix,
 * which must already be in `world`; this is why parents stand before their children.
 */
#include "engine/formats/cmr/model/model.h"

#include "engine/formats/cmr/errors.h"

#include <algorithm>

namespace cmr {
namespace {

Mat34 local_matrix(const Joint& joint, const AnimObj* motion, double t) {
  if (!motion) return mat_srt(joint.scale, joint.rotation, joint.translation);

  Vec3 scale = joint.scale, rotation = joint.rotation, translation = joint.translation;
  for (const Track& track : motion->tracks) {
    const auto drive = [&](Vec3& values, int x_type) {
      if (track.keys.empty() || track.type < x_type || track.type > x_type + 2) return;
      // The track's value replaces the rest value. Past the end frame the last pose holds: with an
      // end of 40.5, frame 60 is read at 40.5.
      list_at(values, track.type - x_type) = track_value(track, std::min(t, motion->end_frame));
    };
    drive(rotation, kTrackRotationX);
    drive(translation, kTrackTranslationX);
    drive(scale, kTrackScaleX);
  }
  return mat_srt(scale, rotation, translation);
}

} // namespace

std::vector<Mat34> Model::world_static() const { return pose_at(*this, nullptr, 0); }

std::vector<Mat34> pose_at(const Model& model, const Animation* animation, double t) {
  const std::size_t count = model.joints.size();
  const auto motions = animation ? entries_by_joint(animation->joints, count) : std::vector<const AnimObj*>(count);
  std::vector<Mat34> world;
  world.reserve(count);
  for (std::size_t i = 0; i < count; ++i) {
    const Joint& joint = model.joints[i];
    const Mat34 local = local_matrix(joint, motions[i], t);
    world.push_back(joint.parent < 0 ? local : mat_mul(list_at(world, joint.parent), local));
  }
  return world;
}

} // namespace cmr
