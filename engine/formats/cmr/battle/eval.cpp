/*
 * Samples the curves of a model's nodes into local matrices, chains those into model matrices, and
 * moves the mesh points with them. The constructor prepares what doesn't change with time, in
 * lists that run parallel to the model's nodes, and sorts skin weights by bone. `sample` then
 * fills a pose node by node, `world_of` multiplies down the tree, `points` poses the meshes, and
 * `boxes` measures the result. Both `sample` and `world_of` read a parent's results while they
 * work on its child, so parents must stand before their children in the node list. Work is counted
 * ahead of the large loops.
 */
#include "engine/formats/cmr/battle/eval.h"

#include "engine/formats/cmr/battle/frames.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <string>

namespace cmr {
namespace {

constexpr std::uint64_t kStepsPerNewPoint = 4; // a new point's memory must be found

constexpr double kNan = std::numeric_limits<double>::quiet_NaN();
constexpr Mat4 kIdentity4{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

bool undoes_parent_scale(const sdr::Sdr& sdr, const sdr::Node& node, std::string_view rule) {
  if (node.kind != sdr::kJointNode) return false;
  const bool under_joint = node.parent >= 0 && list_at(sdr.nodes, node.parent).kind == sdr::kJointNode;
  const bool joint8 = (node.joint_flags & 8) != 0;
  if (rule == "never") return false;
  if (rule == "always") return true;
  // This tests the node's own flags; the rules named after joint8 test `joint_flags`.
  if (rule == "node8") return (node.flags & 8) != 0;
  if (rule == "under_joint") return under_joint;
  if (rule == "joint8_under_joint") return joint8 && under_joint;
  if (rule == "not_joint8_under_joint") return !joint8 && under_joint;
  return joint8;
}

// One node in one frame, as its curves leave it.
struct NodeState {
  std::array<Vec3, 3> channels; // by `sdr::Target`
  bool visible = true;
};

// Says whether any of the curves moves the node.
bool apply_curves(const std::vector<sdr::Curve>& curves, std::span<const double> times, std::span<NodeState> states) {
  bool moves = false;
  for (const sdr::Curve& curve : curves) {
    // A curve without values would give 0 and overwrite the node's rest value.
    if (curve.values.empty()) continue;
    const bool is_channel = curve.target <= sdr::kScale && curve.component >= 1 && curve.component <= 3;
    // A visibility curve doesn't count as movement, but a channel curve does even if its value
    // stays the same.
    moves |= is_channel;
    count_work(kStepsPerCurveValue * times.size());
    for (std::size_t k = 0; k < times.size(); ++k) {
      const double value = curve.at(times[k]);
      if (curve.target == sdr::kVisibility) states[k].visible = value >= 0.5;
      if (!is_channel) continue;
      // Where two curves drive the same component, the later one wins.
      states[k].channels[static_cast<std::size_t>(curve.target)][static_cast<std::size_t>(curve.component - 1)] = value;
    }
  }
  return moves;
}

// Here and below, adding 0.0 turns -0.0 into 0.0.
Mat3 plain_product(const Mat3& a, const Mat3& b) {
  Mat3 product;
  for (std::size_t row = 0; row < 9; row += 3) {
    for (std::size_t c = 0; c < 3; ++c) {
      // The grouping of the sum decides its last bits; another order can give a slightly different
      // matrix.
      product[row + c] = ((a[row] * b[c] + a[row + 1] * b[3 + c]) + a[row + 2] * b[6 + c]) + 0.0;
    }
  }
  return product;
}

double pivot_term(const double* row, const double* pivot) {
  return (row[1] * pivot[1] + (row[2] * pivot[2] + row[0] * pivot[0])) + 0.0;
}

// A node that is no joint keeps three pivots in its matrix: one turned and scaled, one turned, one as it is.
Mat4 local_matrix(const sdr::Node& node, const NodeState& state, const Mat3& rotation) {
  static constexpr Mat34 kNoPivots{};
  const Mat34& pivots = node.has_matrix && node.kind != sdr::kJointNode ? node.matrix : kNoPivots;
  const Mat3 scaled = scale_columns(rotation, state.channels[sdr::kScale]);
  Vec3 place = state.channels[sdr::kTranslation];
  for (std::size_t r = 0; r < 3; ++r) {
    // With no rotation, a scale of 2, a translation of 5 and x pivots of -1, 0 and 1, the place is
    // 5 + 1 + 0 - 2 = 4. A point at x = 1 then lands on 2 + 4 = 6, its old place plus the
    // translation: the node scales about x = 1.
    place[r] = ((place[r] + pivots[6 + r]) + pivot_term(&rotation[3 * r], &pivots[3])) +
               pivot_term(&scaled[3 * r], &pivots[0]);
  }
  return affine(scaled, place);
}

Pose blank_pose(std::size_t frames, std::size_t nodes) {
  const std::size_t size = frames * nodes;
  // The inverse scales start at 1, so a node that is never divided has nothing to undo if it is
  // split later.
  return {.frames = frames,
          .nodes = nodes,
          .scales = std::vector<Vec3>(size),
          .animated = std::vector<char>(nodes),
          .rotations = std::vector<Mat3>(size),
          .locals = std::vector<Mat4>(size),
          .compensated = std::vector<char>(nodes),
          .inverse_scales = std::vector<Vec3>(size, {1, 1, 1}),
          .visible = std::vector<char>(size),
          .own_visible = std::vector<char>(size)};
}

void pose_node(Pose& pose, std::size_t index, const sdr::Node& node, const Mat3& orient,
               std::span<const NodeState> states) {
  for (std::size_t k = 0; k < pose.frames; ++k) {
    const std::size_t first = k * pose.nodes;
    const NodeState& state = states[k];
    const auto [x, y, z] = state.channels[sdr::kRotation];
    // Only a joint has its fixed orientation put in front of the animated rotation.
    const Mat3 rotation = node.kind == sdr::kJointNode ? plain_product(orient, rot3(x, y, z)) : rot3(x, y, z);
    pose.scales[first + index] = state.channels[sdr::kScale];
    pose.rotations[first + index] = rotation;
    pose.locals[first + index] = local_matrix(node, state, rotation);
    pose.own_visible[first + index] = state.visible;
    // Reads the parent's entry of the same frame, which must be filled by now.
    const bool parent_visible = node.parent < 0 || pose.visible[first + static_cast<std::size_t>(node.parent)];
    pose.visible[first + index] = state.visible && parent_visible;
  }
}

bool is_ever_scaled(const Pose& pose, std::size_t node) {
  // Steps from frame to frame at the same node. One scaled frame is enough to have the node's
  // children compensated over the whole action.
  for (std::size_t at = node; at < pose.scales.size(); at += pose.nodes) {
    if (std::ranges::any_of(pose.scales[at], [](double s) { return std::abs(s - 1.0) > 1e-5; })) return true;
  }
  return false;
}

// Moves a point by the upper three rows of the matrix; the last row is left out, as these matrices
// are affine.
Vec3 moved(const Mat4& m, const Vec3& p) {
  const auto row = [&](std::size_t r) {
    return ((m[r + 1] * p[1] + m[r + 3]) + (m[r + 2] * p[2] + m[r] * p[0])) + 0.0;
  };
  return {row(0), row(4), row(8)};
}

// The least and the greatest of the values that are numbers, where -0.0 is below 0.0.
class Span {
public:
  void add(double value) {
    // A NaN fails every comparison here and in the next line, so it moves neither end. For equal
    // values the sign bit decides: -0.0 replaces 0.0 as the least, and 0.0 replaces -0.0 as the
    // greatest.
    if (value <= low_ && (value < low_ || std::signbit(value))) low_ = value;
    if (value >= high_ && (value > high_ || !std::signbit(value))) high_ = value;
  }
  double low() const { return finite(low_); }
  double high() const { return finite(high_); }

private:
  using Limits = std::numeric_limits<double>;

  // The ends start crossed, at plus and minus infinity, and stay so until a number is added; that
  // is how an empty span is known. Infinite ends are cut to the largest finite doubles.
  double finite(double end) const { return low_ > high_ ? 0.0 : std::clamp(end, Limits::lowest(), Limits::max()); }

  double low_ = Limits::infinity();
  double high_ = -Limits::infinity();
};

} // namespace

std::vector<double> sample_times(int last_frame, const TimeFunction& time_fn) {
  std::vector<double> times;
  // The last frame is included: a `last_frame` of 2 gives three times, 0, 1/30 and 2/30 of a
  // second.
  for (int frame = 0; frame <= last_frame; ++frame) {
    const double t = frame / kFramesPerSecond;
    times.push_back(time_fn ? time_fn(t) : t);
  }
  return times;
}

Eval::Eval(const sdr::Sdr& sdr, std::string_view node_rule) : sdr_(&sdr) {
  for (std::size_t i = 0; i < sdr.nodes.size(); ++i) {
    const sdr::Node& node = sdr.nodes[i];
    // A root has no parent scale to undo, whatever the rule says.
    compensate_.push_back(node.parent >= 0 && undoes_parent_scale(sdr, node, node_rule));
    orients_.push_back(rot3(node.orient[0], node.orient[1], node.orient[2]));
    inverse_binds_.push_back(node.has_bind ? to_mat4(node.inverse_bind) : kIdentity4);
    if (node.has_drawn_mesh()) meshes_.push_back(mesh_of(i));
  }
}

Eval::EvMesh Eval::mesh_of(std::size_t node) const {
  const sdr::Mesh& source = sdr_->nodes[node].mesh;
  EvMesh mesh{.node = node, .skinned = source.skinned};
  for (const sdr::Mesh::Vert& vert : source.verts) mesh.positions.push_back(vert.position);
  if (!source.skinned) return mesh;

  std::map<int, std::size_t> group_of_bone;
  for (std::size_t vertex = 0; vertex < source.verts.size(); ++vertex) {
    for (const auto& [number, weight] : source.weights[vertex]) {
      // Written this way round, the test drops a NaN weight as well as zero and negative ones.
      if (!(weight > 0)) continue;
      const auto bone = sdr_->by_number.find(number);
      if (bone == sdr_->by_number.end()) fail("KeyError: node number " + std::to_string(number));
      // `emplace` leaves a known bone's entry alone and gives back its group. A new bone gets the
      // index of the group that the next line appends, so groups stand in the order in which the
      // vertices first name their bones.
      const auto [group, is_new] = group_of_bone.emplace(bone->second, mesh.groups.size());
      if (is_new) mesh.groups.push_back({.bone = static_cast<std::size_t>(bone->second)});
      mesh.groups[group->second].entries.emplace_back(vertex, weight);
    }
  }
  return mesh;
}

int Eval::frames_of(int action) const { return frames_in(list_at(sdr_->actions, action).length); }

Pose Eval::sample(int action, int frames, const TimeFunction& time_fn) const {
  // The rest pose is the single frame 0, and `frames` doesn't matter for it.
  const int last_frame = action < 0 ? 0 : frames < 0 ? frames_of(action) : frames;
  std::size_t vertices = 0;
  for (const EvMesh& mesh : meshes_) vertices += mesh.positions.size();
  // Must come before `sample_times` and `blank_pose`, which allocate by the frame count.
  check_frames(last_frame, kValuesPerNode * sdr_->nodes.size() + vertices);

  const std::vector<double> times = sample_times(last_frame, time_fn);
  count_work(kStepsPerPose * times.size() * sdr_->nodes.size());
  Pose pose = blank_pose(times.size(), sdr_->nodes.size());
  std::vector<NodeState> states;
  for (std::size_t i = 0; i < pose.nodes; ++i) {
    const sdr::Node& node = sdr_->nodes[i];
    // The order follows `sdr::Target`. Each node starts from its rest values in all frames, so a
    // channel without a curve keeps them.
    states.assign(pose.frames, {.channels = {node.translate, node.rotate, node.scale}});
    if (const auto curves = node.anims.find(action); curves != node.anims.end()) {
      pose.animated[i] = apply_curves(curves->second, times, states);
    }
    pose_node(pose, i, node, orients_[i], states);
    // Comes after `pose_node`, which writes the matrix that is divided here. The parent's scales
    // were stored on an earlier turn of the loop.
    if (compensate_[i]) undo_parent_scale(pose, i);
  }
  return pose;
}

void Eval::undo_parent_scale(Pose& pose, std::size_t node) const {
  const auto parent = static_cast<std::size_t>(sdr_->nodes[node].parent);
  if (!is_ever_scaled(pose, parent)) return;

  pose.compensated[node] = true;
  const std::size_t columns = divide_translation ? 4 : 3;
  for (std::size_t first = 0; first < pose.locals.size(); first += pose.nodes) {
    for (std::size_t row = 0; row < 3; ++row) {
      const double scale = pose.scales[first + parent][row];
      // A parent scale of almost 0 can't be undone and counts as 1.
      const double divisor = std::abs(scale) < 1e-8 ? 1.0 : scale;
      // Dividing rows puts the inverse scale on the left, next to the parent's matrix, where the
      // two cancel. For a parent scaled by 2 along x, row 0 is halved and the inverse scale is
      // 0.5. The fourth column is the translation.
      for (std::size_t c = 0; c < columns; ++c) pose.locals[first + node][4 * row + c] /= divisor;
      pose.inverse_scales[first + node][row] = 1.0 / divisor;
    }
  }
}

std::vector<Mat4> Eval::world_of(std::span<const Mat4> locals, std::size_t frames) const {
  count_work(kStepsPerPose * frames * sdr_->nodes.size());
  std::vector<Mat4> worlds;
  worlds.reserve(frames * sdr_->nodes.size());
  for (std::size_t frame = 0; frame < frames; ++frame) {
    const std::size_t first = worlds.size();
    for (const sdr::Node& node : sdr_->nodes) {
      // The matrices pushed so far give the index of the next local one, as both lists have the
      // same layout.
      const Mat4& local = locals[worlds.size()];
      worlds.push_back(node.parent < 0 ? local : mm4(worlds[first + static_cast<std::size_t>(node.parent)], local));
    }
  }
  return worlds;
}

// Counts the points that the mesh's joints move in a frame.
std::size_t Eval::moves_of(const EvMesh& mesh) {
  std::size_t moves = mesh.positions.size();
  for (const SkinGroup& group : mesh.groups) moves += group.entries.size();
  return moves;
}

// Poses one frame. The points start as zeros.
void Eval::pose_mesh(const EvMesh& mesh, std::span<const Mat4> worlds, std::span<Vec3> points) const {
  if (!mesh.skinned) {
    const Mat4 world = worlds[mesh.node];
    std::ranges::transform(mesh.positions, points.begin(), [&](const Vec3& p) { return moved(world, p); });
    return;
  }
  for (const SkinGroup& group : mesh.groups) {
    // The inverse bind takes a point from the model's space into the bone's, and the bone's matrix
    // takes it to its posed place.
    const Mat4 skin = mm4(worlds[group.bone], inverse_binds_[group.bone]);
    for (const auto& [vertex, weight] : group.entries) {
      const Vec3 share = moved(skin, mesh.positions[vertex]);
      Vec3& point = points[vertex];
      // Adds up the bones' weighted shares: 4 at weight 0.75 and 8 at 0.25 make 5. Weights aren't
      // normalized, and a vertex without any stays at the origin.
      point = {share[0] * weight + point[0], share[1] * weight + point[1], share[2] * weight + point[2]};
    }
  }
}

std::vector<PointSet> Eval::points(std::span<const Mat4> worlds, std::size_t frames, std::span<const char> mask) const {
  const std::size_t nodes = sdr_->nodes.size();
  std::vector<PointSet> sets;
  for (const EvMesh& mesh : meshes_) {
    const std::size_t count = mesh.positions.size();
    count_work(frames * (kStepsPerPoint * moves_of(mesh) + kStepsPerNewPoint * count));
    PointSet& set = sets.emplace_back(PointSet{mesh.node, count, std::vector<Vec3>(frames * count)});
    for (std::size_t frame = 0; frame < frames; ++frame) {
      const std::span<Vec3> of_frame = std::span(set.points).subspan(frame * count, count);
      // An empty mask hides nothing. Otherwise it is laid out like the pose, at frame * nodes +
      // node.
      if (!mask.empty() && !mask[frame * nodes + mesh.node]) {
        std::ranges::fill(of_frame, Vec3{kNan, kNan, kNan});
      } else {
        pose_mesh(mesh, worlds.subspan(frame * nodes, nodes), of_frame);
      }
    }
  }
  return sets;
}

std::vector<Box> boxes(std::span<const PointSet> sets, std::size_t frames) {
  if (sets.empty()) fail("need at least one array to concatenate");
  std::vector<Box> result;
  result.reserve(frames);
  for (std::size_t frame = 0; frame < frames; ++frame) {
    Span x, y, z;
    for (const PointSet& set : sets) {
      // A set holds its frames one after another, so this slice is one frame of one mesh.
      for (const Vec3& point : std::span(set.points).subspan(frame * set.count, set.count)) {
        x.add(point[0]);
        y.add(point[1]);
        z.add(point[2]);
      }
    }
    result.push_back({x.low(), y.low(), z.low(), x.high(), y.high(), z.high()});
  }
  return result;
}

} // namespace cmr
