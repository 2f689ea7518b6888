// Matrices of bones, row by row, for points that stand on their right.
#pragma once

#include "engine/formats/cmr/model/matrix.h"

#include <array>

namespace n3ds {

using cmr::Vec3;
using M3 = std::array<Vec3, 3>;
using M4 = std::array<std::array<double, 4>, 4>;

M4 m4_identity();
M4 m4_mul(const M4& a, const M4& b);
// Gives false, and leaves `*out` alone, for a singular matrix.
bool m4_inv(const M4& a, M4* out);
Vec3 m4_point(const M4& m, const Vec3& point);

// Turns by radians about X, then Y, then Z.
M3 rot_mat(double x, double y, double z);
// The vector is the axis, and its length half the angle.
M3 axis_angle_mat(const Vec3& v);
Vec3 euler_from_mat(const M3& m);

} // namespace n3ds
