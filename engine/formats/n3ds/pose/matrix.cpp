/*
 * Builds, multiplies, inverts and takes apart the matrices that place bones. Points are columns,
 * so in a product the right matrix acts first. The functions share no state, and rot_mat and
 * euler_from_mat are each other's counterpart.
 */
#include "engine/formats/n3ds/pose/matrix.h"

#include "engine/formats/n3ds/numbers/detmath.h"
#include "engine/formats/n3ds/numbers/sums.h"

#include <numbers>
#include <utility>

namespace n3ds {

M4 m4_identity() { return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}}; }

M4 m4_mul(const M4& a, const M4& b) {
  M4 product;
  for (std::size_t i = 0; i < 4; ++i) {
    for (std::size_t j = 0; j < 4; ++j) {
      product[i][j] = ((a[i][0] * b[0][j] + a[i][1] * b[1][j]) + a[i][2] * b[2][j]) + a[i][3] * b[3][j];
    }
  }
  return product;
}

// Gauss-Jordan elimination: the row steps that turn `left` into the identity turn `right` into the
// inverse. Since `a` is copied first, `out` may point to it.
bool m4_inv(const M4& a, M4* out) {
  M4 left = a, right = m4_identity();
  for (std::size_t c = 0; c < 4; ++c) {
    std::size_t best = c;
    for (std::size_t r = c + 1; r < 4; ++r) {
      // The largest entry of the column becomes the pivot, which limits rounding errors and finds
      // a usable row when the diagonal holds 0.
      if (std::fabs(left[r][c]) > std::fabs(left[best][c])) best = r;
    }
    const double pivot = left[best][c];
    // Only an exact 0 counts as singular; a nearly singular matrix passes with huge entries.
    if (pivot == 0) return false;
    for (M4* half : {&left, &right}) {
      std::swap((*half)[best], (*half)[c]);
      for (double& entry : (*half)[c]) entry /= pivot;
    }
    for (std::size_t r = 0; r < 4; ++r) {
      // Copied, because the loop below overwrites left[r][c].
      const double factor = left[r][c];
      if (r == c || factor == 0) continue;
      for (std::size_t k = 0; k < 4; ++k) {
        left[r][k] -= left[c][k] * factor;
        right[r][k] -= right[c][k] * factor;
      }
    }
  }
  *out = right;
  return true;
}

// Takes the bottom row to be 0, 0, 0, 1 and doesn't divide by it.
Vec3 m4_point(const M4& m, const Vec3& point) {
  const auto row = [&](std::size_t i) { return dot({m[i][0], m[i][1], m[i][2]}, point) + m[i][3]; };
  return {row(0), row(1), row(2)};
}

M3 rot_mat(double x, double y, double z) {
  const double sx = dm::sin(x), cx = dm::cos(x), sy = dm::sin(y), cy = dm::cos(y), sz = dm::sin(z), cz = dm::cos(z);
  return {{{cy * cz, (sy * sx) * cz - cx * sz, (sy * cx) * cz + sx * sz},
           {cy * sz, (sy * sx) * sz + cz * cx, (sy * cx) * sz - cz * sx},
           {-sy, cy * sx, cy * cx}}};
}

M3 axis_angle_mat(const Vec3& v) {
  const double angle = 2 * length(v);
  // Without a length there is no axis to divide out. As an example above the limit, (0, 0, pi / 4)
  // is a quarter turn about Z.
  if (angle <= 1e-12) return {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  const double c = dm::cos(angle), s = dm::sin(angle), t = 1 - c;
  const auto [x, y, z] = over(v, 0.5 * angle);
  return {{{c + (t * x) * x, (t * x) * y - s * z, s * y + (t * x) * z},
           {s * z + (t * x) * y, c + (t * y) * y, (t * y) * z - s * x},
           {(t * x) * z - s * y, s * x + (t * y) * z, (t * z) * z + c}}};
}

Vec3 euler_from_mat(const M3& m) {
  // Near a quarter turn about Y, X and Z turn about the same line, so Z is set to 0 and X takes
  // the whole turn. The negated test sends NaN here too.
  const bool locked = !(std::fabs(m[2][0]) < 0.999999);
  if (locked) return {dm::atan2(-m[1][2], m[1][1]), std::copysign(std::numbers::pi / 2, -m[2][0]), 0};
  return {dm::atan2(m[2][1], m[2][2]), -dm::asin(m[2][0]), dm::atan2(m[1][0], m[0][0])};
}

} // namespace n3ds
