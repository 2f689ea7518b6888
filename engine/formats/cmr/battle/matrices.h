// The 3x3 and 4x4 matrices of the conversion, row by row. The order of every sum is part of the result.
#pragma once

#include "engine/formats/cmr/model/matrix.h"

#include <array>
#include <cmath>
#include <vector>

namespace cmr {

using Mat3 = std::array<double, 9>;
using Mat4 = std::array<double, 16>;

inline constexpr Mat3 kIdentity3{1, 0, 0, 0, 1, 0, 0, 0, 1};

// These two sum up each entry by a chain of fused multiply-adds.
Mat4 mm4(const Mat4& a, const Mat4& b);
Vec3 fused_product(const Mat3& m, const Vec3& v);
// Gives `left` times each of the matrices.
std::vector<Mat4> mul_all(const Mat4& left, std::vector<Mat4> matrices);

// Turns about x, then y, then z.
Mat3 rot3(double x, double y, double z);
double det3(Mat3 m);
// Gives the x of m x = b. Throws "Singular matrix".
Vec3 solve3(Mat3 m, Vec3 b);

inline Mat3 scale_columns(Mat3 m, const Vec3& scale) {
  for (std::size_t i = 0; i < m.size(); ++i) m[i] *= scale[i % 3];
  return m;
}

inline Mat4 affine(const Mat3& m, const Vec3& t) {
  return {m[0], m[1], m[2], t[0], m[3], m[4], m[5], t[1], m[6], m[7], m[8], t[2], 0, 0, 0, 1};
}

// These two take a 3x4 matrix or a 4x4 one.
template <std::size_t kSize>
Mat3 linear_part(const std::array<double, kSize>& m) {
  return {m[0], m[1], m[2], m[4], m[5], m[6], m[8], m[9], m[10]};
}
template <std::size_t kSize>
Vec3 translation_of(const std::array<double, kSize>& m) {
  return {m[3], m[7], m[11]};
}

inline Mat4 to_mat4(const Mat34& m) { return affine(linear_part(m), translation_of(m)); }

inline Vec3 minus(const Vec3& a, const Vec3& b) { return {a[0] - b[0], a[1] - b[1], a[2] - b[2]}; }
inline double dot(const Vec3& a, const Vec3& b) { return (a[0] * b[0] + a[1] * b[1]) + a[2] * b[2]; }
inline double length_of(const Vec3& v) { return std::sqrt(dot(v, v)); }
inline Vec3 divided(const Vec3& v, double divisor) { return {v[0] / divisor, v[1] / divisor, v[2] / divisor}; }

} // namespace cmr
