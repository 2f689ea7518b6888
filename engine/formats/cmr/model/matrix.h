// Affine matrices. Converted files must come out the same everywhere, so the order of every sum and product is fixed.
#pragma once

#include <array>

namespace cmr {

using Vec2 = std::array<double, 2>;
using Vec3 = std::array<double, 3>;
// Three rows of four; entries 3, 7 and 11 are the translation.
using Mat34 = std::array<double, 12>;

// What `mat_rot` and `mat_srt` take their sines and cosines from: the standard library's, unless a program sets its own
// before it starts its threads.
extern double (*mat_rot_sin)(double);
extern double (*mat_rot_cos)(double);

// `b` is applied first.
Mat34 mat_mul(const Mat34& a, const Mat34& b);
// Throws for a matrix that is singular, or nearly.
Mat34 mat_inv(const Mat34& m);

Vec3 mat_point(const Mat34& m, const Vec3& point);
// Leaves out the translation.
Vec3 mat_vec(const Mat34& m, const Vec3& direction);

// Angles are radians, applied about X, then Y, then Z.
Mat34 mat_rot(double x, double y, double z);
Mat34 mat_srt(const Vec3& scale, const Vec3& rotation, const Vec3& translation);
// Undoes what `mat_srt` does. A mirror goes into the X scale.
void mat_decompose(const Mat34& m, Vec3& scale, Vec3& rotation, Vec3& translation);

} // namespace cmr
