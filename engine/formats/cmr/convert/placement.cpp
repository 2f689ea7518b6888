// Places and sizes the new model, so that its idle animation fills the boxes of the game's own.
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/numbers/arithmetic.h"

#include <algorithm>
#include <cmath>

namespace cmr {
namespace {

// The mean width, height and depth together; nothing for boxes without extent.
std::optional<double> size_of(const std::vector<Box>& boxes) {
  // A box holds its three lowest coordinates first and its three highest after them, so entry 3 +
  // axis less entry axis is the extent along that axis.
  Vec3 sums{};
  for (const Box& box : boxes) {
    for (std::size_t axis = 0; axis < 3; ++axis) sums[axis] += box[3 + axis] - box[axis];
  }
  const Vec3 mean = divided(sums, static_cast<double>(boxes.size()));
  const double size = mean[2] + (mean[0] + mean[1]);
  // `size_factor` divides by this size, so one that is not a finite number or is nearly zero
  // counts as none.
  if (!std::isfinite(size) || size <= 1e-9) return std::nullopt;
  return size;
}

// Boxes without a usable size come back as an empty list, which makes `place_model` skip the
// fitting. That is why `size_factor` may read the size of `own_idle_boxes` without a check.
std::vector<Box> idle_boxes_of_game(const Pass& pass) {
  if (pass.game.animations.empty()) return {};
  const std::optional<std::vector<Box>>& boxes = list_at(pass.game.animations, pass.idle_slot).boxes;
  return boxes && size_of(*boxes) ? *boxes : std::vector<Box>{};
}

// Multiplies the matrices in the same order as the last line of `place_model`, so what is measured
// here is what the final placement gives. The pass must have an idle action.
std::vector<Box> idle_boxes_under(const Pass& pass, const Mat4& top) {
  return placed_boxes(pass.eval, map_at(pass.action_poses, *pass.idle_action), mm4(pass.base_matrix, top));
}

// Gives the factor that makes the model as large as the game's.
std::optional<double> size_factor(const Pass& pass, const Mat4& top) {
  // If the game's boxes measure 6 and the new model's 4, the factor is 1.5.
  const std::optional<double> size = size_of(idle_boxes_under(pass, top));
  if (!size) return std::nullopt;
  return *size_of(pass.own_idle_boxes) / *size;
}

// Tells how far the boxes are from the game's once they are as large, as a share of their own size.
std::optional<double> idle_box_distance(const Pass& pass, const Joint& top) {
  const Mat4 matrix = matrix_of(top);
  const std::optional<double> factor = size_factor(pass, matrix);
  if (!factor) return std::nullopt;
  // Only the linear part is scaled and the translation stays, just as `match_size` later changes
  // the joint's scale but not its translation.
  const Mat3 sized = scale_columns(linear_part(matrix), {*factor, *factor, *factor});
  const std::vector<Box> boxes = idle_boxes_under(pass, affine(sized, translation_of(matrix)));
  return mean_box_distance(boxes, pass.own_idle_boxes) / largest_side(boxes.front());
}

bool is_identity(const Joint& joint) {
  const auto is_off = [](const Vec3& values, double usual) {
    return std::ranges::any_of(values, [&](double value) { return std::abs(value - usual) > 1e-4; });
  };
  return !is_off(joint.rotation, 0) && !is_off(joint.translation, 0) && !is_off(joint.scale, 1);
}

// The distance must fall below 0.7 of what it was: with 20 % apart under the transform, leaving it
// out has to give less than 14 %. When either distance can't be found, or is no number, the
// transform stays.
void drop_top_transform_if_worse(Pass& pass) {
  if (is_identity(pass.top_joint())) return;
  const Joint identity{.parent = kRootJoint};
  const std::optional<double> with = idle_box_distance(pass, pass.top_joint());
  const std::optional<double> without = idle_box_distance(pass, identity);
  if (!with || !without || !(*without < 0.7 * *with)) return;

  pass.log(sf("INFO: the ZORV transform above the skeleton left out: idle box %.1f %% apart with it, %.1f %% without",
              *with * 100, *without * 100));
  pass.top_joint() = identity;
}

// Has to run after `drop_top_transform_if_worse`, because the factor depends on the top joint that
// is left. A factor of 1.03 is ignored, while 1.2 turns a scale of 1 into 1.2.
void match_size(Pass& pass) {
  const std::optional<double> factor = size_factor(pass, matrix_of(pass.top_joint()));
  if (!factor || std::abs(*factor - 1) <= 0.04) return;

  for (double& scale : pass.top_joint().scale) scale *= *factor;
  pass.log(sf("INFO: size factor %.3f on top of ZORV's own (the CMR model is made in another size)", *factor));
  // Such a factor is still applied; the log only points it out.
  if (*factor > 2.5 || *factor < 0.4) {
    pass.log("NOTE: size factor far from 1: CMR's model or its idle pose is very different from ZORV's");
  }
}

} // namespace

// The order matters: the base matrix and the game's idle boxes are read by both fitting steps, and
// the placement is computed last because either step may change the top joint. With `gen4` set, or
// without an idle action or boxes to compare, the top joint stays as it is.
void place_model(Pass& pass) {
  pass.base_matrix = matrix_of(pass.model.joints[kRootJoint]);
  pass.own_idle_boxes = idle_boxes_of_game(pass);
  if (pass.options.gen4) {
    pass.log("INFO: size: CMR's own (its units are ZORV's: median ZORV/CMR idle box 1.005 over the 387 shared models)");
  } else if (pass.idle_action && !pass.own_idle_boxes.empty()) {
    drop_top_transform_if_worse(pass);
    match_size(pass);
  }
  pass.placement = mm4(pass.base_matrix, matrix_of(pass.top_joint()));
}

std::vector<Box> placed_boxes(const Eval& eval, const Pose& pose, const Mat4& placement) {
  return boxes(eval.points(mul_all(placement, eval.world(pose)), pose.frames, pose.visible), pose.frames);
}

double largest_side(const Box& box) { return std::max({1e-6, box[3] - box[0], box[4] - box[1], box[5] - box[2]}); }

// Averages over all six sides of each frame that both lists have; frames beyond the shorter list
// are left out. Both need at least one frame, since the sum is divided by the number of distances.
// One frame with a single side 0.6 off gives 0.1.
double mean_box_distance(const std::vector<Box>& a, const std::vector<Box>& b) {
  std::vector<double> distances;
  for (std::size_t frame = 0; frame < std::min(a.size(), b.size()); ++frame) {
    for (std::size_t i = 0; i < a[frame].size(); ++i) distances.push_back(std::abs(a[frame][i] - b[frame][i]));
  }
  return pairwise_sum(distances.data(), distances.size()) / static_cast<double>(distances.size());
}

} // namespace cmr
