// Vectors and matrices of the graphics state. Matrices are stored row by row.
#pragma once

#include <array>

namespace duvire::gx {

using Vec4 = std::array<float, 4>;
using Mat3x4 = std::array<float, 12>;
using Mat4x4 = std::array<float, 16>;

struct PnMtx {
  Mat3x4 pos;
  Mat3x4 nrm; // the fourth column stays zero
};

} // namespace duvire::gx
