// The bones of a model as a plain hierarchy, and the poses that motions give them.
#pragma once

#include "engine/formats/n3ds/model/model.h"
#include "engine/formats/n3ds/model/motion.h"
#include "engine/formats/n3ds/pose/matrix.h"

#include <cstddef>
#include <map>
#include <string>
#include <vector>

namespace n3ds {

// Each list has an entry for every bone.
struct Pose {
  std::vector<Vec3> scale;
  std::vector<Vec3> rot;
  std::vector<Vec3> trans;
  std::vector<char> axis; // the bone's `rot` is a rotation vector, not angles

  // Channels are in the order of a motion's: 0 to 2 are the scale, then the rotation, then the translation.
  double& channel(std::size_t bone, std::size_t c) { return (c < 3 ? scale : c < 6 ? rot : trans)[bone][c % 3]; }
  double channel(std::size_t bone, std::size_t c) const { return (c < 3 ? scale : c < 6 ? rot : trans)[bone][c % 3]; }
};

// Throws when so many samples of so many bones or tracks are more than a conversion may hold.
void check_sample_count(std::size_t samples, std::size_t tracks);

// It is read-only once it is built.
struct Skeleton {
  // Throws when a bind matrix has no inverse, as for a bone that stands before its parent.
  explicit Skeleton(const std::vector<KqBone>& bones);

  // Whether a bone that undoes its parent's scale has a scale to undo.
  bool needs_ssc(const std::vector<Vec3>& scale) const;
  // Changes a pose so that it looks the same when every bone inherits its parent's scale, as in the game.
  void ssc_to_plain(Pose& pose) const;

  std::vector<M4> world(const Pose& pose) const;

  // Gives a plain pose. A frame outside the keys takes the nearest key.
  Pose sample_motion(const KqMotion& motion, double frame) const;
  // Gives angles for every bone, which don't jump by whole turns from one sample to the next.
  std::vector<Pose> sample_at(const KqMotion& motion, const std::vector<double>& times) const;

  std::size_t count = 0;
  std::vector<std::string> names;
  std::map<std::string, std::size_t> by_name; // the first of each name
  std::vector<int> parents;                   // -1 for a root
  std::vector<char> ssc;                      // the bone undoes its parent's scale
  Pose plain;                                 // the bind pose
  Pose rest;                                  // the bind pose as the model has it
  std::vector<M4> bind_world;
  std::vector<M4> inv_bind;
};

// Gives every bone before its children, and children in the order of the model.
std::vector<std::size_t> dfs_order(const Skeleton& skeleton);

} // namespace n3ds
