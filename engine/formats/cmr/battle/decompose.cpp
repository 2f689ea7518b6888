/*
 * Takes a pose's local matrices apart into scale, angles and translation, and multiplies such
 * parts together again. `decompose` copies the parts that the pose already has and chains the
 * angles from frame to frame. A node that was divided by its parent's scale then either gets an
 * added entry that holds the division, or is measured again from its matrix. `compose_local` goes
 * the other way and needs the same split set, since the set's ascending order says which added
 * entry belongs to which node. `shear_error` rebuilds the matrices without a split and compares.
 */
#include "engine/formats/cmr/battle/decompose.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace cmr {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kLeastLength = 1e-8;

Vec3 euler_of(const Mat3& m) {
  // Rounding can leave m[6] a little beyond 1, where the arcsine would be NaN.
  const double y = -std::asin(std::clamp(m[6], -1.0, 1.0));
  if (std::abs(m[6]) < 0.999999) return {std::atan2(m[7], m[8]), y, std::atan2(m[3], m[0])};
  // With y at a quarter turn, x and z turn about the same axis, and the entries used above are all
  // close to 0. So z becomes 0 and x takes the whole turn: x = 50, y = 90, z = 20 degrees come
  // back as 30, 90, 0.
  return {std::atan2(-m[5], m[4]), y, 0};
}

Vec3 wrapped(Vec3 angles, const Vec3& previous) {
  // Takes off the whole turns between an angle and the previous one: -3.1 after 3.1 is -6.2 away,
  // which rounds to -1 turn, so it becomes about 3.18.
  for (std::size_t i = 0; i < 3; ++i) angles[i] -= std::nearbyint((angles[i] - previous[i]) / (2 * kPi)) * (2 * kPi);
  return angles;
}

// Every rotation has two sets of angles, and each angle any number of full turns.
Vec3 nearest_angles(const Vec3& angles, const Vec3& previous) {
  const auto cost = [&](const Vec3& v) {
    return std::abs(v[2] - previous[2]) + (std::abs(v[0] - previous[0]) + std::abs(v[1] - previous[1]));
  };
  const Vec3 plain = wrapped(angles, previous);
  const Vec3 flipped = wrapped({angles[0] + kPi, kPi - angles[1], angles[2] + kPi}, previous);
  return cost(plain) > cost(flipped) ? flipped : plain;
}

Vec3 column_lengths(const Mat3& m) {
  return {length_of({m[0], m[3], m[6]}), length_of({m[1], m[4], m[7]}), length_of({m[2], m[5], m[8]})};
}

// A node that was divided by its parent's scale is no longer its own scale and rotation: measure them anew.
void measure_node(const Pose& pose, std::size_t node, Decomp& decomp) {
  std::vector<Vec3> scales(pose.frames);
  std::vector<Mat3> rotations(pose.frames);
  for (std::size_t k = 0; k < pose.frames; ++k) {
    const Mat3 m = linear_part(pose.locals[k * pose.nodes + node]);
    Vec3& scale = scales[k] = column_lengths(m);
    // Lengths are never negative, so a mirroring shows only in the determinant. The x axis takes
    // it: a diagonal of -2, 3, 4 gives just that scale and no rotation.
    if (det3(m) < 0) scale[0] = -scale[0];
    for (std::size_t i = 0; i < m.size(); ++i) rotations[k][i] = scale[i % 3] == 0 ? m[i] : m[i] / scale[i % 3];
  }
  const std::vector<Vec3> eulers = continuous_euler(rotations, 1);
  for (std::size_t k = 0; k < pose.frames; ++k) {
    // A column of almost no length has no direction to measure. Such a frame keeps the scale and
    // angles that `decompose` copied from the pose.
    if (!std::ranges::all_of(scales[k], [](double s) { return std::abs(s) > kLeastLength; })) continue;
    decomp.scales[k * decomp.nodes + node] = scales[k];
    decomp.eulers[k * decomp.nodes + node] = eulers[k];
  }
}

Mat4 matrix_of(const Decomp& decomp, std::size_t at) {
  const auto [x, y, z] = decomp.eulers[at];
  return affine(scale_columns(rot3(x, y, z), decomp.scales[at]), decomp.translations[at]);
}

double shear_between(const Mat3& exact, const Mat3& rebuilt) {
  double difference = 0;
  for (std::size_t i = 0; i < exact.size(); ++i) difference = std::max(difference, std::abs(exact[i] - rebuilt[i]));
  // Starts above 0, so that a matrix of zeros doesn't divide by 0.
  double size = kLeastLength;
  for (const double length : column_lengths(exact)) size = std::max(size, length);
  return difference / size;
}

} // namespace

std::vector<Vec3> continuous_euler(std::span<const Mat3> rotations, std::size_t n) {
  std::vector<Vec3> eulers(rotations.size());
  for (std::size_t i = 0; i < rotations.size(); ++i) {
    const Vec3 angles = euler_of(rotations[i]);
    eulers[i] = i < n ? angles : nearest_angles(angles, eulers[i - n]);
  }
  return eulers;
}

Decomp decompose(const Pose& pose, const std::set<int>& split) {
  const std::vector<Vec3> eulers = continuous_euler(pose.rotations, pose.nodes);
  const std::size_t entries = pose.nodes + split.size();
  const std::vector<Vec3> zeros(pose.frames * entries);
  Decomp decomp{pose.frames, entries, zeros, zeros, zeros};

  for (std::size_t k = 0; k < pose.frames; ++k) {
    const std::size_t from = k * pose.nodes;
    const std::size_t to = k * entries;
    for (std::size_t node = 0; node < pose.nodes; ++node) {
      decomp.scales[to + node] = pose.scales[from + node];
      decomp.eulers[to + node] = eulers[from + node];
      decomp.translations[to + node] = translation_of(pose.locals[from + node]);
    }
    std::size_t added = to + pose.nodes;
    for (const int member : split) {
      const auto node = static_cast<std::size_t>(member);
      decomp.scales[added] = pose.inverse_scales[from + node];
      // The added entry still holds zeros here, so the swap moves the translation up to it and
      // leaves the node with none. Its angles stay 0.
      std::swap(decomp.translations[added++], decomp.translations[to + node]);
    }
  }
  for (std::size_t node = 0; node < pose.nodes; ++node) {
    if (pose.compensated[node] && !split.contains(static_cast<int>(node))) measure_node(pose, node, decomp);
  }
  return decomp;
}

std::vector<Mat4> compose_local(const Decomp& decomp, const std::set<int>& split) {
  const std::size_t nodes = decomp.nodes - split.size();
  std::vector<Mat4> locals(decomp.frames * nodes);
  for (std::size_t k = 0; k < decomp.frames; ++k) {
    std::size_t entry = k * decomp.nodes;
    for (std::size_t node = 0; node < nodes; ++node) locals[k * nodes + node] = matrix_of(decomp, entry++);
    for (const int node : split) {
      Mat4& local = locals[k * nodes + static_cast<std::size_t>(node)];
      // The added joint stands above the node, so its matrix goes on the left.
      local = mm4(matrix_of(decomp, entry++), local);
    }
  }
  return locals;
}

std::vector<double> shear_error(const Pose& pose) {
  const Decomp decomp = decompose(pose, {});
  std::vector<double> errors(pose.nodes);
  // Without a split there are no added entries, so `at` counts through the pose and its parts
  // alike.
  for (std::size_t at = 0; at < pose.locals.size(); ++at) {
    const std::size_t node = at % pose.nodes;
    if (!pose.compensated[node]) continue;
    const double error = shear_between(linear_part(pose.locals[at]), linear_part(matrix_of(decomp, at)));
    errors[node] = std::max(errors[node], error);
  }
  return errors;
}

} // namespace cmr
