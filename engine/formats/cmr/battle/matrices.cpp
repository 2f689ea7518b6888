/*
 * Small matrix arithmetic on row-major arrays, for column vectors: in a product, the right matrix
 * acts first. `det3` and `solve3` share one elimination with row exchanges, while the products go
 * through fused multiply-adds, which round once per step.
 */
#include "engine/formats/cmr/battle/matrices.h"

#include "engine/formats/cmr/errors.h"

#include <algorithm>
#include <cmath>

namespace cmr {
namespace {

// Makes the matrix upper triangular, with the same steps on `b`. Gives the sign of the row exchanges, or 0 when a
// column has no pivot.
int eliminate(Mat3& m, Vec3& b) {
  int sign = 1;
  for (std::size_t column = 0; column < 3; ++column) {
    std::size_t pivot = column;
    // Takes the largest entry left in the column, which keeps the factors below at 1 or less.
    for (std::size_t row = column + 1; row < 3; ++row) {
      if (std::abs(m[3 * row + column]) > std::abs(m[3 * pivot + column])) pivot = row;
    }
    if (m[3 * pivot + column] == 0) return 0;
    if (pivot != column) {
      std::swap_ranges(&m[3 * pivot], &m[3 * pivot] + 3, &m[3 * column]);
      std::swap(b[pivot], b[column]);
      sign = -sign;
    }
    for (std::size_t row = column + 1; row < 3; ++row) {
      const double factor = m[3 * row + column] / m[3 * column + column];
      // Starts right of the pivot, so the entries below the diagonal keep old values. Callers may
      // read only the diagonal and what is above it.
      for (std::size_t k = column + 1; k < 3; ++k) m[3 * row + k] -= factor * m[3 * column + k];
      b[row] -= factor * b[column];
    }
  }
  return sign;
}

// Where the processor can't fuse, the library does: fifteen times slower, with the same result.
#if defined(__x86_64__) && defined(__linux__)
__attribute__((target_clones("fma", "default")))
#endif
void fused_4x4(const double* a, const double* b, double* product) {
  for (std::size_t i = 0; i < 16; i += 4) {
    double row[4] = {};
    for (std::size_t k = 0; k < 4; ++k) {
      for (std::size_t j = 0; j < 4; ++j) row[j] = std::fma(a[i + k], b[4 * k + j], row[j]);
    }
    std::copy_n(row, 4, product + i);
  }
}

} // namespace

Mat4 mm4(const Mat4& a, const Mat4& b) {
  Mat4 product;
  fused_4x4(a.data(), b.data(), product.data());
  return product;
}

Vec3 fused_product(const Mat3& m, const Vec3& v) {
  Vec3 product{};
  // Entry i stands in row i / 3 and column i % 3: m[5] times v[2] goes into product[1].
  for (std::size_t i = 0; i < m.size(); ++i) product[i / 3] = std::fma(m[i], v[i % 3], product[i / 3]);
  return product;
}

std::vector<Mat4> mul_all(const Mat4& left, std::vector<Mat4> matrices) {
  for (Mat4& matrix : matrices) matrix = mm4(left, matrix);
  return matrices;
}

// The turn about x comes first, then y, then z. `euler_of` in decompose.cpp reads the angles back
// from these very entries.
Mat3 rot3(double x, double y, double z) {
  const double sa = std::sin(x), ca = std::cos(x);
  const double sb = std::sin(y), cb = std::cos(y);
  const double sc = std::sin(z), cc = std::cos(z);
  // clang-format off
  return {cb * cc, (sb * sa) * cc - ca * sc, (sb * ca) * cc + sa * sc,
          sc * cb, (sb * sa) * sc + ca * cc, (sb * ca) * sc - sa * cc,
          -sb,     cb * sa,                  cb * ca};
  // clang-format on
}

double det3(Mat3 m) {
  Vec3 unused{};
  int sign = eliminate(m, unused);
  if (sign == 0) return 0.0;

  // The size comes from a sum of logarithms and the sign is kept apart: a diagonal of 2, -3, 4
  // without exchanges gives about -24.
  double log_sum = 0.0;
  for (const double diagonal : {m[0], m[4], m[8]}) {
    log_sum += std::log(std::abs(diagonal));
    if (diagonal < 0) sign = -sign;
  }
  return std::exp(log_sum) * sign;
}

Vec3 solve3(Mat3 m, Vec3 b) {
  if (eliminate(m, b) == 0) fail("Singular matrix");
  // Solves from the last row upwards, as each row needs the unknowns found below it.
  const double z = b[2] / m[8];
  const double y = (b[1] - m[5] * z) / m[4];
  return {((b[0] - m[1] * y) - m[2] * z) / m[0], y, z};
}

} // namespace cmr
