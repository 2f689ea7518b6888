// Poses a battle-game model: the matrices of its nodes, its skinned vertices and their boxes, frame by frame.
#pragma once

#include "engine/formats/cmr/battle/matrices.h"
#include "engine/formats/cmr/battle/sdr.h"
#include "engine/formats/cmr/model/model.h"

#include <functional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

namespace cmr {

// Turns a time of the result into a time of the action, both in seconds.
using TimeFunction = std::function<double(double)>;

// Gives the times at which frames 0 to `last_frame` look at an action. The function may be empty.
std::vector<double> sample_times(int last_frame, const TimeFunction& time_fn);

// What is given for each frame and node stands at frame * nodes + node.
struct Pose {
  std::size_t frames = 0;
  std::size_t nodes = 0;
  std::vector<Vec3> scales;
  std::vector<char> animated;  // for each node: a curve moves, turns or scales it
  std::vector<Mat3> rotations; // without scale
  std::vector<Mat4> locals;
  std::vector<char> compensated; // for each node: it was divided by its parent's scale
  std::vector<Vec3> inverse_scales;
  std::vector<char> visible; // the node and all its ancestors are
  std::vector<char> own_visible;
};

// The vertices of one mesh, at frame * count + vertex.
struct PointSet {
  std::size_t node = 0;
  std::size_t count = 0;
  std::vector<Vec3> points;
};

class Eval {
public:
  // The rule says which joints undo their parent's scale: "never", "always", "node8", "under_joint",
  // "joint8_under_joint", "not_joint8_under_joint"; any other text means "joint8". The model must outlive this.
  // Throws when a skin weight names no node.
  Eval(const sdr::Sdr& sdr, std::string_view node_rule);

  bool divide_translation = false; // those joints undo the scale in their translation too

  int frames_of(int action) const;
  // Samples frames 0 to `frames` of an action, all of its own for a negative count; the rest pose for a negative
  // action. Throws when that is more than `check_frames` allows.
  Pose sample(int action, int frames = -1, const TimeFunction& time_fn = {}) const;
  Pose sample_static() const { return sample(-1); }

  // Gives each node's matrix in the model, for the first `frames` frames.
  std::vector<Mat4> world_of(std::span<const Mat4> locals, std::size_t frames) const;
  std::vector<Mat4> world(const Pose& pose) const { return world_of(pose.locals, pose.frames); }

  // Gives one set for each drawn mesh. With a mask, such as a pose's `visible`, the points of hidden meshes are NaN.
  std::vector<PointSet> points(std::span<const Mat4> worlds, std::size_t frames, std::span<const char> mask = {}) const;

private:
  struct SkinGroup {
    std::size_t bone = 0;
    std::vector<std::pair<std::size_t, double>> entries; // vertex, weight
  };
  struct EvMesh {
    std::size_t node = 0;
    std::vector<Vec3> positions;
    bool skinned = false;
    std::vector<SkinGroup> groups;
  };

  EvMesh mesh_of(std::size_t node) const;
  static std::size_t moves_of(const EvMesh& mesh);
  void pose_mesh(const EvMesh& mesh, std::span<const Mat4> worlds, std::span<Vec3> points) const;
  void undo_parent_scale(Pose& pose, std::size_t node) const;

  const sdr::Sdr* sdr_;
  std::vector<char> compensate_;
  std::vector<Mat3> orients_;
  std::vector<Mat4> inverse_binds_;
  std::vector<EvMesh> meshes_;
};

// Gives the box around all points of each frame. NaN doesn't count, and an axis without points gives 0. Throws without
// sets.
std::vector<Box> boxes(std::span<const PointSet> sets, std::size_t frames);

} // namespace cmr
