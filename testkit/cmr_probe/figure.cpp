/*
 * Freezes a model at one frame of an animation, as plain triangles, and writes such triangles as
 * .obj text. Meshes that are hidden at the frame drop out first. The matrices of all joints are
 * worked out once, and then place the vertices of the remaining meshes, by one joint or by a blend
 * of several.
 */
#include "testkit/cmr_probe/figure.h"

#include "base/text.h"
#include "engine/formats/cmr/errors.h"

#include <algorithm>

namespace cmr_probe {
namespace {

using cmr::list_at;
using cmr::Mat34;
using cmr::Vec3;

constexpr int kVisibilityTrack = 11;

// A visibility track decides before the joint's own flag does, which counts when there is no
// animation, motion or track. Past its end, a motion holds its last frame.
bool Shows(const cmr::Model& model, int joint, const cmr::Animation* animation, double frame) {
  if (const cmr::AnimObj* motion = animation ? cmr::entry_of(animation->joints, joint) : nullptr) {
    const auto track = std::ranges::find(motion->tracks, kVisibilityTrack, &cmr::Track::type);
    if (track != motion->tracks.end()) return cmr::track_value(*track, std::min(frame, motion->end_frame)) > 0.5;
  }
  return !list_at(model.joints, joint).hidden;
}

// Keeps a reference to the model, which has to outlive it.
class Skeleton {
public:
  Skeleton(const cmr::Model& model, const cmr::Animation* animation, double frame)
      : model_(model), rest_(model.world_static()), world_(cmr::pose_at(model, animation, frame)) {}

  Vec3 Place(const cmr::Mesh& mesh, const cmr::Vertex& vertex) const {
    if (mesh.rigid || !vertex.weights) return cmr::mat_point(list_at(world_, mesh.joint), vertex.position);
    Vec3 sum = {};
    for (const auto& [joint, weight] : *vertex.weights) {
      // Goes from the bind pose into the joint's space, and from there to the posed joint. Weights
      // 0.75 and 0.25 with x at 4 and 8 give 5; they aren't normalised, so they should add up to
      // 1.
      const Vec3 point = cmr::mat_point(list_at(world_, joint), cmr::mat_point(InverseBind(joint), vertex.position));
      for (std::size_t axis = 0; axis < 3; ++axis) sum[axis] += weight * point[axis];
    }
    return sum;
  }

private:
  Mat34 InverseBind(int joint) const {
    if (const std::optional<Mat34>& stored = list_at(model_.joints, joint).inverse_bind) return *stored;
    // With every joint at rest, the joint's own matrix cancels out and the skeleton root's
    // remains.
    return cmr::mat_mul(cmr::mat_inv(list_at(rest_, joint)), list_at(rest_, model_.skeleton_root));
  }

  const cmr::Model& model_;
  std::vector<Mat34> rest_;
  std::vector<Mat34> world_;
};

} // namespace

Figure Posed(const cmr::Model& model, const cmr::Animation* animation, double frame) {
  const Skeleton skeleton(model, animation, frame);
  Figure figure;
  for (const cmr::Mesh& mesh : model.meshes) {
    if (!Shows(model, mesh.joint, animation, frame)) continue;
    // The number in a made-up name counts the shapes so far, so hidden meshes shift it from the
    // mesh's index.
    Shape shape{.name = mesh.name.empty() ? base::Fmt("mesh%zu", figure.size()) : mesh.name,
                .triangles = mesh.triangles,
                .colour = mesh.material.value_or(0)};
    for (const cmr::Vertex& vertex : mesh.vertices) shape.points.push_back(skeleton.Place(mesh, vertex));
    figure.push_back(std::move(shape));
  }
  return figure;
}

std::string ToObj(const Figure& figure) {
  std::string text;
  // An .obj file counts vertices from 1 and through all objects: after a shape of 4 points, the
  // next one starts at 5.
  int first = 1;
  for (const Shape& shape : figure) {
    text += "o " + base::FileNameFor(shape.name) + "\n";
    for (const auto& [x, y, z] : shape.points) text += base::Fmt("v %.6g %.6g %.6g\n", x, y, z);
    for (const auto& [a, b, c] : shape.triangles) text += base::Fmt("f %d %d %d\n", first + a, first + b, first + c);
    first += static_cast<int>(shape.points.size());
  }
  return text;
}

} // namespace cmr_probe
