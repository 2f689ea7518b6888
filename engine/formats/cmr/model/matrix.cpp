/*
 * Builds, multiplies, inverts and takes apart affine matrices of twelve doubles, held row by row.
 * `mat_srt` scales the columns that `mat_rot` gives and sets the translation; `mat_decompose`
 * reads the scale back as column lengths and then recovers the angles. The brackets in the sums
 * fix the order of rounding, so regrouping them can change converted files.
 */
#include "engine/formats/cmr/model/matrix.h"

#include "engine/formats/cmr/errors.h"

#include <cmath>
#include <numbers>

namespace cmr {
namespace {

double determinant(const Mat34& m) {
  return (m[0] * (m[10] * m[5] - m[9] * m[6]) - m[1] * (m[4] * m[10] - m[8] * m[6])) +
         m[2] * (m[4] * m[9] - m[8] * m[5]);
}

double column_length(const Mat34& m, std::size_t j) {
  return std::sqrt(m[8 + j] * m[8 + j] + (m[4 + j] * m[4 + j] + m[j] * m[j]));
}

// An axis that is scaled to nothing has no direction, and counts as not turned.
double unscaled(double entry, double scale, double unturned) { return scale == 0 ? unturned : entry / scale; }

} // namespace

double (*mat_rot_sin)(double) = [](double x) { return std::sin(x); };
double (*mat_rot_cos)(double) = [](double x) { return std::cos(x); };

Mat34 mat_mul(const Mat34& a, const Mat34& b) {
  Mat34 out;
  for (std::size_t row = 0; row < 12; row += 4) {
    for (std::size_t j = 0; j < 4; ++j) out[row + j] = (a[row] * b[j] + a[row + 1] * b[4 + j]) + a[row + 2] * b[8 + j];
    // `b` has an unwritten last row of 0, 0, 0, 1, so `a`'s translation enters the last column
    // alone.
    out[row + 3] += a[row + 3];
  }
  return out;
}

Mat34 mat_inv(const Mat34& m) {
  const double det = determinant(m);
  // A uniform scale counts cubed here: 1e-9 gives 1e-27 and passes, 1e-11 gives 1e-33 and fails.
  if (std::abs(det) < 1e-30) fail("matrix cannot be inverted");
  const double o = 1 / det;
  // clang-format off
  Mat34 r = {
      (m[10] * m[5] - m[9] * m[6]) * o, (m[9] * m[2] - m[10] * m[1]) * o, (m[6] * m[1] - m[5] * m[2]) * o, 0,
      (m[8] * m[6] - m[4] * m[10]) * o, (m[10] * m[0] - m[8] * m[2]) * o, (m[2] * m[4] - m[6] * m[0]) * o, 0,
      (m[4] * m[9] - m[8] * m[5]) * o,  (m[1] * m[8] - m[9] * m[0]) * o,  (m[0] * m[5] - m[4] * m[1]) * o, 0};
  // clang-format on
  const Vec3 moved = mat_vec(r, {m[3], m[7], m[11]});
  // Undoing "turn, then move" means taking the move off first. Written as one matrix, that is the
  // old translation turned by the inverse and negated.
  for (std::size_t i = 0; i < 3; ++i) r[4 * i + 3] = -moved[i];
  return r;
}

Vec3 mat_point(const Mat34& m, const Vec3& point) {
  const Vec3 turned = mat_vec(m, point);
  return {turned[0] + m[3], turned[1] + m[7], turned[2] + m[11]};
}

Vec3 mat_vec(const Mat34& m, const Vec3& direction) {
  const auto [x, y, z] = direction;
  return {(m[0] * x + m[1] * y) + m[2] * z, (m[4] * x + m[5] * y) + m[6] * z, (m[8] * x + m[9] * y) + m[10] * z};
}

Mat34 mat_rot(double x, double y, double z) {
  const double sa = mat_rot_sin(x), ca = mat_rot_cos(x);
  const double sb = mat_rot_sin(y), cb = mat_rot_cos(y);
  const double sc = mat_rot_sin(z), cc = mat_rot_cos(z);
  // clang-format off
  return {cb * cc, (sa * sb) * cc - ca * sc, (ca * sb) * cc + sa * sc, 0,
          cb * sc, (sa * sb) * sc + ca * cc, (ca * sb) * sc - sa * cc, 0,
          -sb,     cb * sa,                  cb * ca,                  0};
  // clang-format on
}

Mat34 mat_srt(const Vec3& scale, const Vec3& rotation, const Vec3& translation) {
  Mat34 m = mat_rot(rotation[0], rotation[1], rotation[2]);
  for (std::size_t i = 0; i < 3; ++i) {
    for (std::size_t j = 0; j < 3; ++j) m[4 * i + j] *= scale[j];
    m[4 * i + 3] = translation[i];
  }
  return m;
}

void mat_decompose(const Mat34& m, Vec3& scale, Vec3& rotation, Vec3& translation) {
  // A negative determinant means a mirror, and the X scale takes its sign: a scale of {1, 1, -1}
  // comes back as {-1, 1, 1} with half turns about X and Z.
  const double sx = determinant(m) < 0 ? -column_length(m, 0) : column_length(m, 0);
  const double sy = column_length(m, 1);
  const double sz = column_length(m, 2);
  // `mat_rot` puts -sin(y) here, which is why the angle about Y is the negated arc sine.
  const double lean = unscaled(m[8], sx, 0);
  if (std::abs(lean) < 0.999999) {
    rotation = {std::atan2(unscaled(m[9], sy, 0), unscaled(m[10], sz, 1)), -std::asin(lean),
                std::atan2(unscaled(m[4], sx, 0), unscaled(m[0], sx, 1))};
  } else { // X and Z turn about the same axis
    // The split between X and Z can't be recovered here, so Z is set to 0 and X takes it all: 0.5,
    // a quarter turn and 0.2 come back as 0.3, a quarter turn and 0.
    constexpr double kQuarterTurn = std::numbers::pi / 2;
    rotation = {std::atan2(unscaled(-m[6], sz, -0.0), unscaled(m[5], sy, 1)),
                std::signbit(lean) ? kQuarterTurn : -kQuarterTurn, 0};
  }
  scale = {sx, sy, sz};
  translation = {m[3], m[7], m[11]};
}

} // namespace cmr
