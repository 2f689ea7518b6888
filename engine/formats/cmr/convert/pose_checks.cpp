// Poses every action twice, as the battle game does and as the game's joints will, and reports how far apart they are.
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/errors.h"

#include <algorithm>
#include <cmath>

namespace cmr {
namespace {

// Both are in percent of the height.
constexpr double kErrorWorthSplitting = 1.0;
constexpr double kErrorThatShows = 3.0;

// Starts at zero and is replaced only by a larger distance, so the first of equal ones is kept,
// and the name stays empty when nothing differs.
struct WorstMatch {
  double distance = 0;
  std::string action;
  int frame = 0;
};

// Gives the largest distance along any axis. A frame of a mesh with a point that is no number says nothing, and gives
// -1.
double largest_distance(const PointSet& source, const PointSet& converted, std::size_t frame) {
  double largest = -1;
  // The points lie frame after frame: with 10 points to a frame, frame 2 covers the indices 20 to
  // 29.
  for (std::size_t i = frame * source.count; i < (frame + 1) * source.count; ++i) {
    for (const double difference : minus(source.points[i], converted.points[i])) {
      // `std::max` would keep the old value when compared with NaN and so hide the bad point,
      // hence the explicit test. The -1 can't exceed the worst distance, so `compare_points`
      // passes over the frame.
      if (std::isnan(difference)) return -1;
      largest = std::max(largest, std::abs(difference));
    }
  }
  return largest;
}

// Both sides go through the same hierarchy, placement and meshes. What differs is the local
// matrices: the source's own, against those put together again from the decomposed tracks.
void compare_points(const Pass& pass, int action, const Pose& pose, const Decomp& decomp, WorstMatch& worst) {
  const auto points_of = [&](std::span<const Mat4> locals) {
    return pass.eval.points(mul_all(pass.placement, pass.eval.world_of(locals, pose.frames)), pose.frames);
  };
  const std::vector<PointSet> source = points_of(pose.locals);
  const std::vector<PointSet> converted = points_of(compose_local(decomp, pass.split));
  for (std::size_t set = 0; set < source.size(); ++set) {
    for (std::size_t frame = 0; frame < pose.frames; ++frame) {
      const double distance = largest_distance(source[set], converted[set], frame);
      if (distance > worst.distance)
        worst = {distance, list_at(pass.sdr.actions, action).name, static_cast<int>(frame)};
    }
  }
}

// The set gathers a node once however many actions shear it, and gives the ascending order that
// `ConvertInfo` promises.
std::vector<int> sheared_nodes(const Pass& pass) {
  std::set<int> sheared;
  for (const auto& [action, pose] : pass.action_poses) {
    for (int node = 0; const double error : shear_error(pose)) {
      if (error > 0.003) sheared.insert(node);
      ++node;
    }
  }
  return {sheared.begin(), sheared.end()};
}

// Asks only when the caller left a place for the answer and nothing is split yet, so a pass that
// already has splits can't ask again. Without a sheared node there is nothing to name, and the
// pass goes on whatever its error.
bool asks_for_split(Pass& pass, double pose_error) {
  if (!pass.options.info || !pass.split.empty() || !(pose_error > kErrorWorthSplitting)) return false;
  std::vector<int> sheared = sheared_nodes(pass);
  if (sheared.empty()) return false;
  *pass.options.info = {std::move(sheared), pose_error};
  return true;
}

void check_idle_boxes(const Pass& pass) {
  if (pass.own_idle_boxes.empty() || pass.options.gen4 || !pass.idle_action) return;
  const double mean = mean_box_distance(map_at(pass.action_tracks, *pass.idle_action).boxes, pass.own_idle_boxes);
  pass.log(sf("CHECK: idle box against ZORV's own model: %.1f %% of the height apart on average",
              mean / pass.pose_height * 100));
}

} // namespace

// Gives false when the pass should be given up in favour of one with split joints; `options.info`
// then holds the nodes and the error. Otherwise it gives true, even if the pose is reported as
// wrong. The tracks and boxes of every action are left in `action_tracks`.
bool check_poses(Pass& pass) {
  if (pass.action_poses.empty()) return true;

  WorstMatch worst;
  for (const auto& [action, pose] : pass.action_poses) {
    const ActionTracks& tracks =
        pass.action_tracks[action] = {decompose(pose, pass.split), placed_boxes(pass.eval, pose, pass.placement)};
    compare_points(pass, action, pose, tracks.decomp, worst);
    // A negative height means that none is known yet. The first action supplies one for the time
    // being, and the idle action, wherever it comes in the order, replaces it for good.
    if (pass.pose_height < 0 || action == pass.idle_action) pass.pose_height = largest_side(tracks.boxes.front());
  }

  // A distance of 0.05 on a model 2 high is 2.5 %: enough to ask for a split, but not enough to be
  // called wrong.
  const double pose_error = worst.distance * 100 / pass.pose_height;
  if (asks_for_split(pass, pose_error)) return false;
  pass.log(sf("CHECK: converted pose against the source, largest distance %.2f %% of the height (%s frame %d)",
              pose_error, worst.action.c_str(), worst.frame));
  if (pose_error > kErrorThatShows) {
    pass.log("WRONG: pose differs from the source by more than 3 % of the height (scale compensation shear)");
  }
  check_idle_boxes(pass);
  return true;
}

} // namespace cmr
