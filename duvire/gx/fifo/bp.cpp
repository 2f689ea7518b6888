// The registers of the rasteriser and the pixel engine, and the table of all BP registers.
#include <cmath>

#include "duvire/gx/fifo/internal.h"
#include "duvire/gx/fifo/registers.h"
#include "duvire/gx/state/mapping.h"

namespace duvire::gx::fifo {
namespace {

GXState& state = g_gxState;

void bp_gen_mode(std::uint8_t, std::uint32_t value) {
  constexpr GXCullMode kCullModes[]{GX_CULL_NONE, GX_CULL_BACK, GX_CULL_FRONT, GX_CULL_ALL};
  state.numTexGens = std::min<std::uint8_t>(bits<std::uint8_t>(value, 0, 4), GX_MAX_TEXCOORD);
  state.numChans = bits<std::uint8_t>(value, 4, 3);
  state.numTevStages = bits<std::uint8_t>(value, 10, 4) + 1;
  state.cullMode = kCullModes[bits(value, 14, 2)];
  state.numIndStages = std::min(bits<std::uint8_t>(value, 16, 3), static_cast<std::uint8_t>(state.indStages.size()));
  state.xfKnown[kXfNumChans] = state.xfKnown[kXfNumTexGens] = false;
}

void bp_scissor(std::uint8_t, std::uint32_t) {
  const std::uint32_t first = state.bpRegs[0x20], last = state.bpRegs[0x21], offset = state.bpRegs[0x59];
  const int top = bits<int>(first, 0, 11), left = bits<int>(first, 12, 11);
  const int bottom = bits<int>(last, 0, 11), right = bits<int>(last, 12, 11);
  set_logical_scissor({.x = left + 2 * signed_bits(offset, 0, 9),
                       .y = top + 2 * signed_bits(offset, 10, 9),
                       .width = std::max(right - left + 1, 0),
                       .height = std::max(bottom - top + 1, 0)});
}

void bp_line_point_size(std::uint8_t, std::uint32_t value) {
  state.lineWidth = bits<std::uint8_t>(value, 0, 8);
  state.pointSize = bits<std::uint8_t>(value, 8, 8);
  state.lineTexOffset = bits(value, 16, 3);
  state.pointTexOffset = bits(value, 19, 3);
  state.lineHalfAspect = bit(value, 22);
}

void bp_z_mode(std::uint8_t, std::uint32_t value) {
  state.depthCompare = bit(value, 0);
  state.depthFunc = bits(value, 1, 3);
  state.depthUpdate = bit(value, 4);
}

void bp_cmode0(std::uint8_t, std::uint32_t value) {
  state.blendMode = bit(value, 11)  ? GX_BM_SUBTRACT
                    : bit(value, 0) ? GX_BM_BLEND
                    : bit(value, 1) ? GX_BM_LOGIC
                                    : GX_BM_NONE;
  state.colorUpdate = bit(value, 3);
  state.alphaUpdate = bit(value, 4);
  state.blendFacDst = bits(value, 5, 3);
  state.blendFacSrc = bits(value, 8, 3);
  state.blendOp = bits(value, 12, 4);
}

std::uint32_t pixel_format() {
  const std::uint32_t code = bits(state.bpRegs[0x43], 0, 3), subtype = bits(state.bpRegs[0x42], 9, 2);
  if (code <= GX_PF_Z24) return code;
  if (code == 5) return GX_PF_YUV420;
  if (code != 4) {
    Log.warn("command_processor: unsupported PE pixel format {}", code);
    return GX_PF_RGB8_Z24;
  }
  if (GX_PF_Y8 + subtype <= GX_PF_V8) return GX_PF_Y8 + subtype;
  Log.warn("command_processor: unsupported cmode1 pixel subtype {}", subtype);
  return GX_PF_Y8;
}

void bp_cmode1(std::uint8_t, std::uint32_t value) {
  state.dstAlpha = bit(value, 8) ? bits(value, 0, 8) : kNoDstAlpha;
  state.pixelFmt = pixel_format();
}

void bp_pe_ctrl(std::uint8_t, std::uint32_t value) {
  state.pixelFmt = pixel_format();
  state.zFmt = bits(value, 3, 3);
  state.zCompLoc = bit(value, 6);
}

void bp_clear_ra(std::uint8_t, std::uint32_t value) {
  state.clearColor[0] = color_part(value, 0);
  state.clearColor[3] = color_part(value, 8);
}

void bp_clear_bg(std::uint8_t, std::uint32_t value) {
  state.clearColor[2] = color_part(value, 0);
  state.clearColor[1] = color_part(value, 8);
}

void bp_clear_depth(std::uint8_t, std::uint32_t value) { state.clearDepth = bits(value, 0, 24); }

void bp_fog_range_base(std::uint8_t, std::uint32_t value) {
  state.fogRangeCenter = static_cast<std::int16_t>(bits(value, 0, 10) - kScreenOrigin);
  if (state.fogRangeEnabled != bit(value, 10)) state.stateDirty |= DirtyPipeline;
  state.fogRangeEnabled = bit(value, 10);
}

void bp_fog_range_k(std::uint8_t reg, std::uint32_t value) {
  const std::uint32_t first = 2 * (reg - 0xE9u);
  state.fogRangeAdjust[first] = bits<std::uint16_t>(value, 0, 12);
  state.fogRangeAdjust[first + 1] = bits<std::uint16_t>(value, 12, 12);
}

// The fog's registers keep the top 20 bits of a float.
float fog_float(std::uint32_t value) { return std::bit_cast<float>(value << 12); }
int fog_shift() { return bits<int>(state.fogRawBShift, 0, 5); }

void update_fog_a() {
  state.fogA = std::ldexp(fog_float(state.fogRawA), state.fogType & GX_FOG_ORTHOGRAPHIC ? 0 : fog_shift());
}

void update_fog_b() { state.fogB = std::ldexp(bits<float>(state.fogRawB, 0, 24) / kFogBUnit, fog_shift() - 1); }

void bp_fog0(std::uint8_t, std::uint32_t value) {
  state.fogRawA = value;
  update_fog_a();
}

void bp_fog1(std::uint8_t, std::uint32_t value) {
  state.fogRawB = value;
  update_fog_b();
}

void bp_fog2(std::uint8_t, std::uint32_t value) {
  state.fogRawBShift = value;
  update_fog_a();
  update_fog_b();
}

void bp_fog3(std::uint8_t, std::uint32_t value) {
  state.fogType = bits(value, 21, 3) | (bit(value, 20) ? GX_FOG_ORTHOGRAPHIC : GX_FOG_NONE);
  state.fogC = fog_float(value);
  update_fog_a();
}

void bp_fog_color(std::uint8_t, std::uint32_t value) { state.fogColor = unpack_color(value << 8 | 0xFF); }

void bp_alpha_compare(std::uint8_t, std::uint32_t value) {
  state.alphaCompare = {.comp0 = bits(value, 16, 3),
                        .ref0 = bits<std::uint8_t>(value, 0, 8),
                        .logicOp = bits(value, 22, 2),
                        .comp1 = bits(value, 19, 3),
                        .ref1 = bits<std::uint8_t>(value, 8, 8)};
}

constexpr bool kAlways = true;

constexpr auto kBpRegs = register_table<256>({
    {0x00, 0x00, {bp_gen_mode, DirtyPipeline}},
    {0x06, 0x0E, {bp_ind_mtx, DirtyUniforms}},
    {0x10, 0x1F, {bp_tev_ind, DirtyPipeline}},
    {0x20, 0x21, {bp_scissor}},
    {0x22, 0x22, {bp_line_point_size, DirtyUniforms}},
    {0x25, 0x26, {bp_ind_scale, DirtyPipeline}},
    {0x27, 0x27, {bp_ind_ref, DirtyPipeline}},
    {0x28, 0x2F, {bp_tref, DirtyPipeline}},
    {0x30, 0x3F, {bp_su_scale, DirtyUniforms}},
    {0x40, 0x40, {bp_z_mode, DirtyPipeline}},
    {0x41, 0x41, {bp_cmode0, DirtyPipeline}},
    {0x42, 0x42, {bp_cmode1, DirtyPipeline}},
    {0x43, 0x43, {bp_pe_ctrl, DirtyPipeline}},
    {0x49, 0x4B, {bp_copy_setup, 0, kAlways}},
    {0x4F, 0x4F, {bp_clear_ra}},
    {0x50, 0x50, {bp_clear_bg}},
    {0x51, 0x51, {bp_clear_depth}},
    {0x52, 0x52, {bp_efb_copy, 0, kAlways}},
    {0x59, 0x59, {bp_scissor}},
    {0x65, 0x65, {bp_tlut_load, DirtyTextures, kAlways}},
    {0x80, 0x8B, {bp_tex, DirtyTextures}},
    {0x94, 0x97, {bp_tex, DirtyTextures}},
    {0x98, 0x9B, {bp_tex_tlut, DirtyTextures, kAlways}},
    {0xA0, 0xAB, {bp_tex, DirtyTextures}},
    {0xB4, 0xB7, {bp_tex, DirtyTextures}},
    {0xB8, 0xBB, {bp_tex_tlut, DirtyTextures, kAlways}},
    {0xC0, 0xDF, {bp_tev_combiner, DirtyPipeline}},
    {0xE0, 0xE7, {bp_tev_reg, DirtyUniforms}},
    {0xE8, 0xE8, {bp_fog_range_base, DirtyUniforms}},
    {0xE9, 0xED, {bp_fog_range_k, DirtyUniforms}},
    {0xEE, 0xEE, {bp_fog0, DirtyUniforms}},
    {0xEF, 0xEF, {bp_fog1, DirtyUniforms}},
    {0xF0, 0xF0, {bp_fog2, DirtyUniforms}},
    {0xF1, 0xF1, {bp_fog3, DirtyPipeline | DirtyUniforms}},
    {0xF2, 0xF2, {bp_fog_color, DirtyUniforms}},
    {0xF3, 0xF3, {bp_alpha_compare, DirtyPipeline}},
    {0xF6, 0xFD, {bp_ksel, DirtyPipeline}},
});

} // namespace

void handle_bp(std::uint32_t command) {
  constexpr std::uint32_t kWholeValue = 0xFFFFFF;
  const std::uint8_t reg = bits<std::uint8_t>(command, 24, 8);
  if (reg == GXState::kBpMask) {
    state.bpRegs[reg] = command & kWholeValue;
    return;
  }

  // Even a write that is dropped uses the mask up.
  const std::uint32_t kept = kWholeValue & ~std::exchange(state.bpRegs[GXState::kBpMask], kWholeValue);
  const std::uint32_t value = (command & ~kept) | (state.bpRegs[reg] & kept);
  const RegisterEntry& entry = kBpRegs[reg];
  if (shadow(state.bpRegs, state.bpKnown, reg, value) || entry.always) entry.dispatch(reg, value);
}

Vec4 unpack_color(std::uint32_t value) {
  return {color_part(value, 24), color_part(value, 16), color_part(value, 8), color_part(value, 0)};
}

} // namespace duvire::gx::fifo
