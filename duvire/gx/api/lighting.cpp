// The calls for light objects and colour channels.
#include <cmath>

#include "duvire/gx/api/internal.h"

using namespace duvire::gx;
using namespace duvire::gx::api;

namespace {

// A specular light stands this far away, against its direction.
constexpr float kFarAway = -1048576;

std::uint32_t packed(GXColor color) { return duvire::swap_bytes(std::bit_cast<std::uint32_t>(color)); }

// A colour channel leaves the alpha as it is, and an alpha channel the colour.
void send_channel_color(std::array<std::uint32_t, 2>& colors, std::uint32_t address, GXChannelID chan, GXColor color) {
  const std::uint32_t index = chan > GX_COLOR1A1 ? 1 : chan % 2;
  const std::uint32_t taken = chan <= GX_COLOR1 ? 0xFFFFFF00 : chan <= GX_ALPHA1 ? 0xFF : 0xFFFFFFFF;
  colors[index] = (colors[index] & ~taken) | (packed(color) & taken);
  send_xf(address + index, colors[index]);
}

std::array<float, 3> spot_attenuation(float cutoff_degrees, std::uint32_t spot_fn) {
  if (cutoff_degrees <= 0 || cutoff_degrees > 90) spot_fn = GX_SP_OFF;
  const float cr = std::cos(cutoff_degrees * 3.1415927f / 180), d = (1 - cr) * (1 - cr);
  switch (spot_fn) {
  case GX_SP_FLAT:
    return {-1000 * cr, 1000, 0};
  case GX_SP_COS:
    return {-cr / (1 - cr), 1 / (1 - cr), 0};
  case GX_SP_COS2:
    return {0, -cr / (1 - cr), 1 / (1 - cr)};
  case GX_SP_SHARP:
    return {cr * (cr - 2) / d, 2 / d, -1 / d};
  case GX_SP_RING1:
    return {-4 * cr / d, 4 * (1 + cr) / d, -4 / d};
  case GX_SP_RING2:
    return {1 - 2 * cr * cr / d, 4 * cr / d, -2 / d};
  default:
    return {1, 0, 0};
  }
}

std::array<float, 2> distance_attenuation(float distance, float brightness, std::uint32_t dist_fn) {
  if (distance < 0 || brightness < 0 || brightness >= 1) dist_fn = GX_DA_OFF;
  const float lost = 1 - brightness, linear = brightness * distance, square = linear * distance;
  switch (dist_fn) {
  case GX_DA_GENTLE:
    return {lost / linear, 0};
  case GX_DA_MEDIUM:
    return {0.5f * lost / linear, 0.5f * lost / square};
  case GX_DA_STEEP:
    return {0, lost / square};
  default:
    return {0, 0};
  }
}

} // namespace

void GXInitLightAttn(GXLightObj* light, float a0, float a1, float a2, float k0, float k1, float k2) {
  GXInitLightAttnA(light, a0, a1, a2);
  GXInitLightAttnK(light, k0, k1, k2);
}

void GXInitLightAttnA(GXLightObj* light, float a0, float a1, float a2) {
  light->a0 = a0;
  light->a1 = a1;
  light->a2 = a2;
}

void GXInitLightAttnK(GXLightObj* light, float k0, float k1, float k2) {
  light->k0 = k0;
  light->k1 = k1;
  light->k2 = k2;
}

void GXInitLightSpot(GXLightObj* light, float cutoff_degrees, std::uint32_t spot_fn) {
  const auto [a0, a1, a2] = spot_attenuation(cutoff_degrees, spot_fn);
  GXInitLightAttnA(light, a0, a1, a2);
}

void GXInitLightDistAttn(GXLightObj* light, float ref_distance, float ref_brightness, std::uint32_t dist_fn) {
  const auto [k1, k2] = distance_attenuation(ref_distance, ref_brightness, dist_fn);
  GXInitLightAttnK(light, 1, k1, k2);
}

void GXInitLightPos(GXLightObj* light, float x, float y, float z) {
  light->px = x;
  light->py = y;
  light->pz = z;
}

void GXInitLightDir(GXLightObj* light, float nx, float ny, float nz) {
  light->dx = -nx;
  light->dy = -ny;
  light->dz = -nz;
}

void GXInitSpecularDir(GXLightObj* light, float nx, float ny, float nz) {
  const float hz = 1 - nz, length_squared = nx * nx + ny * ny + hz * hz;
  const float scale = length_squared != 0 ? 1 / std::sqrt(length_squared) : 0;
  GXInitSpecularDirHA(light, nx, ny, nz, -nx * scale, -ny * scale, hz * scale);
}

void GXInitSpecularDirHA(GXLightObj* light, float nx, float ny, float nz, float hx, float hy, float hz) {
  GXInitLightPos(light, nx * kFarAway, ny * kFarAway, nz * kFarAway);
  GXInitLightDir(light, -hx, -hy, -hz);
}

void GXInitLightColor(GXLightObj* light, GXColor color) { light->color = color; }

void GXLoadLightObjImm(const GXLightObj* light, std::uint32_t light_id) {
  const std::uint32_t slot = static_cast<std::uint32_t>(std::bit_width(light_id >> 1));
  const GXLightObj& l = *light;
  fifo::write_xf(0x600 + 16 * slot, 0u, 0u, 0u, packed(l.color), l.a0, l.a1, l.a2, l.k0, l.k1, l.k2, l.px, l.py, l.pz,
                 l.dx, l.dy, l.dz);
}

void GXSetChanAmbColor(GXChannelID chan, GXColor color) {
  send_channel_color(sGXData.chanColorAmb, 0x100A, chan, color);
}

void GXSetChanMatColor(GXChannelID chan, GXColor color) {
  send_channel_color(sGXData.chanColorMat, 0x100C, chan, color);
}

void GXSetNumChans(std::uint32_t count) {
  set_field(sGXData.genMode, 4, 3, count);
  sGXData.dirtyState |= GXData::kDirtyGenMode;
  fifo::write_xf(0x1009, count & 0xFF);
}

void GXSetChanCtrl(GXChannelID chan, std::uint8_t enable, std::uint32_t amb_src, std::uint32_t mat_src,
                   std::uint32_t light_mask, std::uint32_t diff_fn, std::uint32_t attn_fn) {
  const std::uint32_t control = field(0, 1, mat_src) | field(1, 1, enable) | field(2, 4, light_mask) |
                                field(6, 1, amb_src) | field(7, 2, attn_fn == GX_AF_SPEC ? 0 : diff_fn) |
                                field(9, 1, attn_fn != GX_AF_NONE) | field(10, 1, attn_fn != GX_AF_SPEC) |
                                field(11, 4, light_mask >> 4);
  if (chan <= GX_ALPHA1) {
    send_xf(0x100Eu + chan, control);
  } else if (chan <= GX_COLOR1A1) {
    send_xf(0x100Eu + chan % 2, control);
    send_xf(0x1010u + chan % 2, control);
  }
}
