// The calls for fog, blending, depth, the pixel format, culling and the scissor.
#include "duvire/gx/api/internal.h"
#include "duvire/os/log.h"

using namespace duvire::gx;
using namespace duvire::gx::api;

namespace {

constexpr duvire::Module Log{"duvire::gx"};

// The fog's numbers in the form the registers take them. An empty Fog, all zeros, is the answer of
// `orthographic_fog` when its range has no depth.
struct Fog {
  float a = 0;
  std::uint32_t b_mantissa = 0, b_exponent = 0;
  float c = 0;
};

// Equal ends would divide by zero, so they give an empty Fog. With start 2, end 4, near 1 and far
// 5, a is 4 / 2 = 2 and c is 1 / 2 = 0.5.
Fog orthographic_fog(float start, float end, float near, float far) {
  if (end == start || far == near) return {};
  return {.a = (far - near) / (end - start), .c = (start - near) / (end - start)};
}

Fog perspective_fog(float start, float end, float near, float far) {
  float a = 0, b = 0.5f, c = 0;
  if (end != start && far != near) {
    a = near * far / ((end - start) * (far - near));
    b = far / (far - near);
    c = start / (end - start);
  }
  // The exponent starts at 1 and follows each halving or doubling, which brings a positive b
  // between 0.5 and 1. The second loop asks for b above 0, as doubling 0 would never end.
  std::uint32_t exponent = 1;
  for (; b > 1; ++exponent) b *= 0.5f;
  for (; b > 0 && b < 0.5f; --exponent) b *= 2;
  // The exponent is unsigned and may have been counted below 0. The remainder keeps the shift
  // count in the next line under 32.
  exponent %= 32;
  return {a / static_cast<float>(1 << exponent), static_cast<std::uint32_t>(truncated(b * kFogBUnit)), exponent, c};
}

// The fog's registers keep the top 20 bits of a float.
std::uint32_t short_float(float value) { return std::bit_cast<std::uint32_t>(value) >> 12; }

// Only the second field is sent, so the register goes out once, with both coordinates new.
void send_scissor_corner(std::uint32_t& corner, std::uint32_t x, std::uint32_t y) {
  set_field(corner, 0, 11, y + kScreenOrigin);
  send_field(corner, 12, 11, x + kScreenOrigin);
}

} // namespace

void GXSetFog(std::uint32_t type, float start_z, float end_z, float near_z, float far_z, GXColor color) {
  const bool orthographic = type & GX_FOG_ORTHOGRAPHIC;
  const Fog fog = (orthographic ? orthographic_fog : perspective_fog)(start_z, end_z, near_z, far_z);
  send_bp(0xEEu, short_float(fog.a));
  send_bp(0xEFu, fog.b_mantissa);
  send_bp(0xF0u, fog.b_exponent);
  // `short_float` fills bits 0 to 19, which leaves bit 20 for the projection and bits 21 to 23 for
  // the low three bits of the type. Type 13 goes out as 5 with bit 20 set.
  send_bp(0xF1u, short_float(fog.c) | field(20, 1, orthographic) | field(21, 3, type));
  GXSetFogColor(color);
}

void GXSetFogColor(GXColor color) { send_bp(0xF2u, field(16, 8, color.r) | field(8, 8, color.g) | color.b); }

// The ten entries go out in pairs, 12 bits each, to registers 0xE9 to 0xED. When `enable` is 0 the
// loop doesn't run and `table` isn't read.
void GXSetFogRangeAdj(std::uint8_t enable, std::uint16_t center, const std::uint16_t table[10]) {
  for (std::uint32_t pair = 0; enable && pair < 5; ++pair)
    send_bp(0xE9 + pair, field(0, 12, table[2 * pair]) | field(12, 12, table[2 * pair + 1]));
  send_bp(0xE8u, field(0, 10, center + kScreenOrigin) | field(10, 1, enable != 0));
}

// Fills the copy in `cmode0` first and sends it with the last field, so no half-changed mode goes
// out. Subtracting sets bit 0 as well as its own bit 11. Bits 2 to 4 belong to the three calls
// below and keep their values.
void GXSetBlendMode(std::uint32_t mode, std::uint32_t src_factor, std::uint32_t dst_factor, std::uint32_t logic_op) {
  set_field(sGXData.cmode0, 0, 1, mode == GX_BM_BLEND || mode == GX_BM_SUBTRACT);
  set_field(sGXData.cmode0, 1, 1, mode == GX_BM_LOGIC);
  set_field(sGXData.cmode0, 5, 3, dst_factor);
  set_field(sGXData.cmode0, 8, 3, src_factor);
  set_field(sGXData.cmode0, 11, 1, mode == GX_BM_SUBTRACT);
  send_field(sGXData.cmode0, 12, 4, logic_op);
}

void GXSetDither(std::uint8_t enable) { send_field(sGXData.cmode0, 2, 1, enable); }
void GXSetColorUpdate(std::uint8_t enable) { send_field(sGXData.cmode0, 3, 1, enable); }
void GXSetAlphaUpdate(std::uint8_t enable) { send_field(sGXData.cmode0, 4, 1, enable); }

void GXSetZMode(std::uint8_t compare, std::uint32_t func, std::uint8_t update) {
  send_field(sGXData.zMode, 0, 5, field(0, 1, compare) | field(1, 3, func) | field(4, 1, update));
}

void GXSetZCompLoc(std::uint8_t before_tex) { send_field(sGXData.peCtrl, 6, 1, before_tex); }

void GXSetPixelFmt(std::uint32_t pix_fmt, std::uint32_t z_fmt) {
  // Y8, U8 and V8 share a code, and are told apart in another register.
  constexpr std::array<std::uint32_t, 8> kCodes{0, 1, 2, 3, 4, 4, 4, 5};
  // This has to come before `kCodes` is indexed, since the table ends at 7.
  if (pix_fmt >= kCodes.size()) Log.fatal("GXSetPixelFmt: unsupported pixel format {}", pix_fmt);

  const std::uint32_t formats = kCodes[pix_fmt] | field(3, 3, z_fmt);
  if (bits(sGXData.peCtrl, 0, 6) != formats) {
    send_field(sGXData.peCtrl, 0, 6, formats);
    set_field(sGXData.genMode, 9, 1, pix_fmt == GX_PF_RGB565_Z16);
    // `genMode` is only changed in the copy here; the flag leaves the sending to
    // `__GXSetDirtyState`.
    sGXData.dirtyState |= GXData::kDirtyGenMode;
  }
  // This stands outside the comparison above because going from Y8 to V8 leaves `formats` the
  // same, and only this field tells the two apart.
  if (kCodes[pix_fmt] == kCodes[GX_PF_Y8]) send_field(sGXData.cmode1, 9, 2, pix_fmt - GX_PF_Y8);
  sGXData.lastWriteBp = 1;
}

void GXSetDstAlpha(std::uint8_t enable, std::uint8_t alpha) {
  send_field(sGXData.cmode1, 0, 9, alpha | field(8, 1, enable));
}

void GXSetFieldMask(std::uint8_t odd_mask, std::uint8_t even_mask) {
  send_bp(0x44u, field(0, 1, even_mask) | field(1, 1, odd_mask));
}

void GXSetFieldMode(std::uint8_t field_mode, std::uint8_t half_aspect) {
  send_field(sGXData.linePointSize, 22, 1, half_aspect);
  __GXFlushTextureState();
  send_bp(0x68u, field_mode);
  __GXFlushTextureState();
}

// The second corner lies inside the box, hence the - 1. Height 0 puts it one line above the top.
// At top 0 the unsigned sum wraps, and adding the origin brings it back.
void GXSetScissor(std::uint32_t left, std::uint32_t top, std::uint32_t width, std::uint32_t height) {
  send_scissor_corner(sGXData.scissor0, left, top);
  send_scissor_corner(sGXData.scissor1, left + width - 1, top + height - 1);
}

void GXSetScissorBoxOffset(std::int32_t x_offset, std::int32_t y_offset) {
  // The register holds half the offset, counted so that 0 takes the screen's origin away from the corners.
  const auto code = [](std::int32_t offset) { return (static_cast<std::uint32_t>(offset) + 2048 - kScreenOrigin) / 2; };
  send_bp(0x59u, field(0, 10, code(x_offset)) | field(10, 10, code(y_offset)));
}

void GXSetCullMode(std::uint32_t mode) {
  // The register has front and back the other way round.
  set_field(sGXData.genMode, 14, 2, mode == GX_CULL_FRONT || mode == GX_CULL_BACK ? mode ^ 3 : mode);
  // As in `GXSetPixelFmt`, nothing is sent until the dirty state is.
  sGXData.dirtyState |= GXData::kDirtyGenMode;
}

void GXSetClipMode(std::uint32_t mode) {
  fifo::write_xf(0x1005, mode);
  sGXData.lastWriteBp = 1;
}

void GXSetCoPlanar(std::uint32_t enable) {
  set_field(sGXData.genMode, 19, 1, enable);
  // Register 0xFE limits the write that follows it to the bits given, so of `genMode` only bit 19
  // is taken. The two writes must stay together and in this order.
  fifo::write_bp(0xFE, field(19, 1, true));
  fifo::write_bp(sGXData.genMode);
}

void GXPokeAlphaRead(std::uint32_t mode) { sGXData.alphaReadMode = mode; }
