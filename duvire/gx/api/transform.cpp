// The calls for projection, matrices and viewport.
#include "duvire/gx/api/internal.h"

using namespace duvire::gx;
using namespace duvire::gx::api;

namespace {

void send_projection() {
  const auto& p = sGXData.projMtx;
  send_xf(0x1020, p[0], p[1], p[2], p[3], p[4], p[5], sGXData.projType);
}

void write_3x4(std::uint32_t address, const float m[3][4]) {
  fifo::write_xf(address, m[0][0], m[0][1], m[0][2], m[0][3], m[1][0], m[1][1], m[1][2], m[1][3], m[2][0], m[2][1],
                 m[2][2], m[2][3]);
}

void write_indexed(GXCommand command, std::uint16_t index, std::uint32_t words, std::uint32_t address) {
  fifo::write(std::uint8_t{command}, index, static_cast<std::uint16_t>((words - 1) << 12 | field(0, 12, address)));
}

std::uint32_t normal_matrix_address(std::uint32_t id) { return 0x400 + id * 3; }

float screen_depth(float z) { return std::clamp(sGXData.zScale * z + sGXData.zOffset, 0.0f, kMostDepth); }

void send_viewport() {
  const GXData& gx = sGXData;
  const float near = screen_depth(gx.vpNearz), far = screen_depth(gx.vpFarz);
  const float half_width = gx.vpWd * 0.5f, half_height = gx.vpHt * 0.5f;
  send_xf(0x101A, half_width, -half_height, far - near, gx.vpLeft + half_width + kScreenOrigin,
          gx.vpTop + half_height + kScreenOrigin, far);
}

} // namespace

void GXSetProjection(const float m[4][4], std::uint32_t type) {
  const int offset_column = type == GX_ORTHOGRAPHIC ? 3 : 2;
  sGXData.projType = type;
  sGXData.projMtx = {m[0][0], m[0][offset_column], m[1][1], m[1][offset_column], m[2][2], m[2][3]};
  send_projection();
}

void GXSetProjectionv(const float v[7]) {
  sGXData.projType = v[0] == 0 ? GX_PERSPECTIVE : GX_ORTHOGRAPHIC;
  std::copy_n(v + 1, sGXData.projMtx.size(), sGXData.projMtx.begin());
  send_projection();
}

void GXLoadPosMtxImm(const float m[3][4], std::uint32_t id) { write_3x4(id * 4, m); }

void GXLoadPosMtxIndx(std::uint16_t index, std::uint32_t id) {
  write_indexed(GX_CMD_LOAD_POS_MTX_INDEXED, index, 12, id * 4);
}

void GXLoadNrmMtxImm(const float m[3][4], std::uint32_t id) {
  fifo::write_xf(normal_matrix_address(id), m[0][0], m[0][1], m[0][2], m[1][0], m[1][1], m[1][2], m[2][0], m[2][1],
                 m[2][2]);
}

void GXLoadNrmMtxIndx3x3(std::uint16_t index, std::uint32_t id) {
  write_indexed(GX_CMD_LOAD_NRM_MTX_INDEXED, index, 9, normal_matrix_address(id));
}

void GXLoadTexMtxImm(const float m[][4], std::uint32_t id, std::uint32_t type) {
  const std::uint32_t address = id < GX_PTTEXMTX0 ? id * 4 : 0x500 + (id - GX_PTTEXMTX0) * 4;
  if (type == GX_MTX2x4)
    fifo::write_xf(address, m[0][0], m[0][1], m[0][2], m[0][3], m[1][0], m[1][1], m[1][2], m[1][3]);
  else
    write_3x4(address, m);
}

void GXSetCurrentMtx(std::uint32_t id) {
  set_field(sGXData.mtxIndexA, 0, 6, id);
  __GXSetMatrixIndex(GX_VA_PNMTXIDX);
}

void GXSetViewport(float left, float top, float width, float height, float near_z, float far_z) {
  GXSetViewportJitter(left, top, width, height, near_z, far_z, 1);
}

void GXSetViewportJitter(float left, float top, float width, float height, float near_z, float far_z,
                         std::uint32_t field) {
  sGXData.vpLeft = left;
  sGXData.vpTop = field == 0 ? top - 0.5f : top;
  sGXData.vpWd = width;
  sGXData.vpHt = height;
  sGXData.vpNearz = near_z;
  sGXData.vpFarz = far_z;
  send_viewport();
}

void GXSetZScaleOffset(float scale, float offset) {
  // The scale is one more than at the start, as on the console.
  sGXData.zScale = scale * kMostDepth + 1;
  sGXData.zOffset = offset * kMostDepth;
  send_viewport();
}

void GXProject(float x, float y, float z, const float mtx[3][4], const float pm[7], const float vp[6], float* sx,
               float* sy, float* sz) {
  const auto eye = [&](const float* row) { return row[0] * x + row[1] * y + row[2] * z + row[3]; };
  const float ex = eye(mtx[0]), ey = eye(mtx[1]), ez = eye(mtx[2]);

  const bool perspective = pm[0] == 0;
  const float offset_factor = perspective ? ez : 1, w = perspective ? -1 / ez : 1;
  const float xc = ex * pm[1] + offset_factor * pm[2];
  const float yc = ey * pm[3] + offset_factor * pm[4];
  const float zc = ez * pm[5] + pm[6];

  const float left = vp[0], top = vp[1], width = vp[2], height = vp[3], near = vp[4], far = vp[5];
  *sx = xc * w * width * 0.5f + left + width * 0.5f;
  *sy = top - yc * w * height * 0.5f + height * 0.5f;
  *sz = zc * w * (far - near) + far;
}
