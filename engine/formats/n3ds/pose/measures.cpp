/*
 * Skins vertices to find how far poses stand from the floor, and retimes motions by where they
 * move most. ground_offsets measures the lowest skinned point of some poses and fills in the rest
 * between them. For timing, the result of motion_energy goes into role_warp, which finds the
 * active stretch, picks a pace for the role and turns it into a list of motion times. Nothing is
 * kept between calls.
 */
#include "engine/formats/n3ds/pose/measures.h"

#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/numbers/sums.h"

#include <algorithm>
#include <numeric>
#include <optional>

namespace n3ds {
namespace {

// Makes each bone's matrix from bind pose to posed space on first use and keeps it. It only refers
// to the skeleton and the world matrices, so both must outlive it.
class SkinMatrices {
public:
  SkinMatrices(const Skeleton& skeleton, const std::vector<M4>& world)
      : skeleton_(skeleton), world_(world), made_(skeleton.count) {}

  const M4& of(int bone) {
    const auto index = static_cast<std::size_t>(bone);
    // A negative bone has become a huge index by now, so this one test catches it as well.
    if (index >= made_.size()) throw Fail("skin bone index out of range");
    if (!made_[index]) made_[index] = m4_mul(world_[index], skeleton_.inv_bind[index]);
    return *made_[index];
  }

private:
  const Skeleton& skeleton_;
  const std::vector<M4>& world_;
  std::vector<std::optional<M4>> made_;
};

// The slots just behind the palette are bone 0.
int bone_in_slot(const std::vector<int>& palette, double slot) {
  // The cast cuts towards zero, so anything above -1 is valid, and NaN fails the test. With a
  // palette of 10, slot 9.7 reads entry 9, slot 12 gives bone 0 and slot 266 throws.
  if (!(slot > -1 && slot < static_cast<double>(palette.size() + 256))) throw Fail("skin index out of range");
  const auto index = static_cast<std::size_t>(slot);
  return index < palette.size() ? palette[index] : 0;
}

bool is_used(const Arr& weights, int column) {
  for (int row = 0; row < weights.rows; ++row) {
    if (weights.row(row)[column] != 0) return true;
  }
  return false;
}

double lowest_point(const Skeleton& skeleton, const Pose& pose, const std::vector<SubRef>& subs) {
  const std::vector<M4> world = skeleton.world(pose);
  std::optional<double> lowest;
  for (const SubRef& sub : subs) {
    for (const Vec3& point : skin_points(skeleton, world, *sub.palette, *sub.verts)) {
      // Y points up.
      if (!lowest || point[1] < *lowest) lowest = point[1];
    }
  }
  return lowest.value_or(0);
}

// Follows the line through points with rising `xs`, from the first on; level behind the last.
double interpolate(const std::vector<double>& xs, const std::vector<double>& ys, double x) {
  // Takes the first x beyond the wanted one, so a repeated x is passed over and the division below
  // never meets a width of 0. `x` must not lie before xs[0], or `next - 1` would wrap. With xs {0,
  // 3, 6} and ys {0, 6, 3}, x = 4 gives 1 * -1 + 6 = 5.
  const auto next = static_cast<std::size_t>(std::ranges::upper_bound(xs, x) - xs.begin());
  if (next == xs.size()) return ys.back();
  const std::size_t k = next - 1;
  return (x - xs[k]) * ((ys[next] - ys[k]) / (xs[next] - xs[k])) + ys[k];
}

// Gives the value so many places from `index`, or the first or last one.
double beside(const std::vector<double>& values, std::size_t index, int places) {
  return *(values.begin() +
           std::clamp<std::ptrdiff_t>(static_cast<std::ptrdiff_t>(index) + places, 0, std::ssize(values) - 1));
}

// The ends count double for their missing neighbour, which keeps the sum: {0, 4, 0} becomes {1, 2,
// 1}.
std::vector<double> smooth121(const std::vector<double>& x) {
  std::vector<double> smooth;
  for (std::size_t k = 0; k < x.size(); ++k)
    smooth.push_back((beside(x, k, -1) * 0.25 + x[k] * 0.5) + beside(x, k, 1) * 0.25);
  return smooth;
}

// A wider blur that turns {0, 0, 9, 0, 0} into {1, 2, 3, 2, 1}.
std::vector<double> smooth12321(const std::vector<double>& x) {
  constexpr double kFar = 1.0 / 9, kNear = 2.0 / 9, kOwn = 3.0 / 9;
  std::vector<double> smooth;
  for (std::size_t k = 0; k < x.size(); ++k) {
    smooth.push_back((((beside(x, k, -2) * kFar + beside(x, k, -1) * kNear) + x[k] * kOwn) + beside(x, k, 1) * kNear) +
                     beside(x, k, 2) * kFar);
  }
  return smooth;
}

double total_change(const std::vector<Vec3>& from, const std::vector<Vec3>& to) {
  std::vector<double> changes;
  for (std::size_t bone = 0; bone < from.size(); ++bone) {
    for (const double change : minus(to[bone], from[bone])) changes.push_back(std::fabs(change));
  }
  return np_sum(changes);
}

// The frames in which a motion does most.
struct Action {
  int first;
  int last;
  int peak;
};

Action action_of(const std::vector<double>& energy, int n) {
  const auto peak = std::ranges::max_element(energy);
  // Active means at least 35% of the peak. {0, 1, 4, 2, 1} has the threshold 1.4, so first is 2,
  // last is 3 and peak is 2. Without any movement nothing reaches 0.35 and the whole motion
  // counts.
  const double threshold = peak != energy.end() && *peak > 0 ? 0.35 * *peak : 0.35;
  std::vector<int> active;
  for (std::size_t i = 0; i < energy.size(); ++i) {
    if (energy[i] >= threshold) active.push_back(static_cast<int>(i));
  }
  if (active.empty()) active = {0, n - 1};
  return {active.front(), active.back(), static_cast<int>(peak - energy.begin())};
}

struct Pace {
  std::vector<double> weights; // how many frames of the game each frame of the motion takes
  int held = 0;                // the frame at which it pauses
  double hold = 0;             // how long it pauses there
  double share = 0.9;          // how much of the game's frames it may fill
};

// A weight above 1 slows the motion and one below 1 speeds it up, so roles differ in which stretch
// they hurry through and where they pause.
Pace pace_of(std::string_view role, int n, int frames, const Action& action) {
  const auto weights = [n](auto weight_of) {
    std::vector<double> all;
    for (int i = 0; i < n; ++i) all.push_back(weight_of(i));
    return all;
  };
  if (role == "hit") {
    return {weights([&](int i) { return i <= action.peak ? 0.9 : 2.4; }), action.peak,
            std::max(std::trunc(0.05 * frames), 2.0), 0.75};
  }
  // The huge share means that an idle motion isn't squeezed into the game's frames.
  if (role == "idle") return {.weights = weights([](int) { return 1.25; }), .share = 1e9};
  if (role == "special" || role == "phys") {
    return {weights([&](int i) { return i < action.first   ? 1.8
                                        : i <= action.last ? 0.95
                                                           : 1.7; }), action.last,
            std::max(std::trunc(0.08 * frames), 3.0)};
  }
  if (role == "faint") {
    Pace pace{weights([&](int i) { return i <= action.last ? 1.35 : 1.5; }), n - 1};
    // Rests on the last frame until 85% of the time is filled. With 100 frames and 30 weights of
    // 1.35, which make 40.5, the pause is trunc(44.5) = 44.
    pace.hold = std::max(std::trunc(0.85 * frames - np_sum(pace.weights)), 0.0);
    return pace;
  }
  return {weights([](int) { return 1.0; })};
}

} // namespace

std::vector<Vec3> skin_points(const Skeleton& skeleton, const std::vector<M4>& world, const std::vector<int>& palette,
                              const KqVerts& verts) {
  SkinMatrices skin(skeleton, world);
  const Arr& positions = verts.get("pos");
  // The points start at zero because the weighted pulls are added up in them.
  std::vector<Vec3> points(static_cast<std::size_t>(positions.rows));
  // Without skin data the whole submesh follows the bone in slot 0.
  if (!verts.has("bidx") || !verts.has("bw")) {
    int row = 0;
    for (Vec3& point : points) point = m4_point(skin.of(bone_in_slot(palette, 0)), positions.vec3(row++));
    return points;
  }
  const Arr &slots = verts.get("bidx"), &weights = verts.get("bw");
  for (int c = 0; c < std::min(slots.cols, weights.cols); ++c) {
    // Slots of a column without weight are not looked up, so bad numbers there don't throw.
    if (!is_used(weights, c)) continue;
    int row = 0;
    for (Vec3& point : points) {
      const Vec3 pulled = m4_point(skin.of(bone_in_slot(palette, slots.row(row)[c])), positions.vec3(row));
      point = plus(point, times(pulled, weights.row(row++)[c]));
    }
  }
  return points;
}

std::vector<double> ground_offsets(const Skeleton& skeleton, const std::vector<Pose>& poses,
                                   const std::vector<SubRef>& subs, double shift, double hover) {
  std::vector<double> measured, lowest, offsets;
  for (std::size_t i = 0; i < poses.size(); ++i) {
    // Skinning every vertex is costly, so only each third pose and the last are measured: 0, 3, 6
    // and 7 of eight.
    if (i % 3 != 0 && i + 1 != poses.size()) continue;
    measured.push_back(static_cast<double>(i));
    lowest.push_back(lowest_point(skeleton, poses[i], subs));
  }
  for (std::size_t i = 0; i < poses.size(); ++i) {
    const double clearance = interpolate(measured, lowest, static_cast<double>(i)) + shift;
    const double lift = clearance < 0 ? -clearance : 0;
    // A clearance of -0.2 lifts by 0.2. A clearance of 1 lowers by 0.85 without hover and leaves a
    // floating creature where it is.
    offsets.push_back(hover <= kLeastHover ? lift - std::max(clearance, 0.0) * 0.85 : lift);
  }
  return smooth12321(offsets);
}

std::vector<double> motion_energy(const Skeleton& skeleton, const KqMotion& motion) {
  // One sample more than the motion's length, because each energy is the difference between two
  // neighbours.
  std::vector<double> frames(static_cast<std::size_t>(motion.length()) + 1), energy;
  std::iota(frames.begin(), frames.end(), 0.0);
  const std::vector<Pose> poses = skeleton.sample_at(motion, frames);
  for (std::size_t i = 1; i < poses.size(); ++i) {
    // Dividing by 50 sets distances against radians. The angles come unwrapped from sample_at, so
    // passing a full turn doesn't look like a burst of movement.
    energy.push_back(total_change(poses[i - 1].trans, poses[i].trans) / 50 +
                     total_change(poses[i - 1].rot, poses[i].rot));
  }
  return smooth121(smooth121(energy));
}

std::vector<double> role_warp(std::string_view role, int n, int frames, const std::vector<double>& energy) {
  Pace pace = pace_of(role, n, frames, action_of(energy, n));
  // Makes changes of speed gradual without changing the total time.
  pace.weights = smooth121(smooth121(pace.weights));
  const double needed = np_sum(pace.weights) + pace.hold, room = pace.share * frames;
  // Motions are only shortened to fit, never stretched. With 120 needed and room for 90, weights
  // shrink to 0.75 and a pause of 10 to 7.
  if (needed > room) {
    for (double& weight : pace.weights) weight *= room / needed;
    pace.hold = std::trunc(room / needed * pace.hold);
  }

  // Matching points of game time and motion time. Weights {2, 2} with a pause of 3 at frame 0 give
  // game {0, 2, 5, 7} and source {0, 1, 1, 2}, so the motion stands still from 2 to 5.
  std::vector<double> game = {0}, source = {0}, result;
  int frame = 0;
  for (const double weight : pace.weights) {
    game.push_back(game.back() + weight);
    source.push_back(frame + 1);
    // The comparison comes first so that `frame` rises on every pass.
    if (frame++ != pace.held || pace.hold == 0) continue;
    game.push_back(game.back() + pace.hold);
    source.push_back(frame);
  }
  // Includes the end; if rounding goes past the last point, interpolate repeats the final motion
  // time.
  for (int i = 0; i <= std::nearbyint(game.back()); ++i) result.push_back(interpolate(game, source, i));
  return result;
}

} // namespace n3ds
