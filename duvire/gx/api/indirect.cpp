// The calls for indirect texturing, where one texture moves the coordinates of another.
#include "duvire/gx/api/internal.h"

using namespace duvire::gx;
using namespace duvire::gx::api;

namespace {

constexpr std::uint32_t kIndirectStages = 4;

std::uint32_t wrap_of_tile(std::uint16_t size) {
  for (std::uint32_t wrap = GX_ITW_256; wrap <= GX_ITW_16; ++wrap)
    if (size == 512 >> wrap) return wrap;
  return GX_ITW_0;
}

bool is_loadable(std::uint32_t matrix) { return matrix >= GX_ITM_0 && matrix <= GX_ITM_2; }

} // namespace

void GXSetNumIndStages(std::uint32_t count) {
  set_field(sGXData.genMode, 16, 3, count);
  sGXData.dirtyState |= GXData::kDirtyBpMask | GXData::kDirtyGenMode;
}

void GXSetIndTexOrder(std::uint32_t ind_stage, std::uint32_t coord, std::uint32_t map) {
  if (ind_stage < kIndirectStages) set_field(sGXData.indRef, 6 * ind_stage, 6, field(0, 3, map) | field(3, 3, coord));
  sGXData.dirtyState |= GXData::kDirtyScales | GXData::kDirtyBpMask;
  send_bp(sGXData.indRef);
}

void GXSetIndTexCoordScale(std::uint32_t ind_stage, std::uint32_t scale_s, std::uint32_t scale_t) {
  std::uint32_t& scales = sGXData.indScale[ind_stage < 2 ? 0 : 1];
  if (ind_stage < kIndirectStages) set_field(scales, ind_stage % 2 * 8, 8, field(0, 4, scale_s) | field(4, 4, scale_t));
  send_bp(scales);
}

void GXSetIndTexMtx(std::uint32_t id, const float m[2][3], std::int32_t scale_exp) {
  if (!is_loadable(id)) return;
  const auto fixed = [](float element) { return static_cast<std::uint32_t>(truncated(element * 1024)); };
  const std::uint32_t scale = static_cast<std::uint32_t>(scale_exp) + 17;
  for (std::uint32_t column = 0; column < 3; ++column)
    send_bp(3 * id + 3 + column,
            field(0, 11, fixed(m[0][column])) | field(11, 11, fixed(m[1][column])) | field(22, 2, scale >> 2 * column));
}

void GXSetTevIndirect(std::uint32_t tev_stage, std::uint32_t ind_stage, std::uint32_t format, std::uint32_t bias_sel,
                      std::uint32_t mtx_sel, std::uint32_t wrap_s, std::uint32_t wrap_t, std::uint8_t add_prev,
                      std::uint8_t utc_lod, std::uint32_t alpha_sel) {
  send_bp(0x10 + tev_stage % GX_MAX_TEVSTAGE, field(0, 2, ind_stage) | field(2, 2, format) | field(4, 3, bias_sel) |
                                                  field(7, 2, alpha_sel) | field(9, 4, mtx_sel) | field(13, 3, wrap_s) |
                                                  field(16, 3, wrap_t) | field(19, 1, utc_lod) |
                                                  field(20, 1, add_prev));
}

void GXSetTevDirect(std::uint32_t stage) {
  GXSetTevIndirect(stage, 0, GX_ITF_8, GX_ITB_NONE, GX_ITM_OFF, GX_ITW_OFF, GX_ITW_OFF, false, false, GX_ITBA_OFF);
}

void GXSetTevIndWarp(std::uint32_t tev_stage, std::uint32_t ind_stage, std::uint8_t signed_offset,
                     std::uint8_t replace_mode, std::uint32_t mtx_sel) {
  const std::uint32_t bias = signed_offset ? GX_ITB_STU : GX_ITB_NONE, wrap = replace_mode ? GX_ITW_0 : GX_ITW_OFF;
  GXSetTevIndirect(tev_stage, ind_stage, GX_ITF_8, bias, mtx_sel, wrap, wrap, false, false, GX_ITBA_OFF);
}

void GXSetTevIndRepeat(std::uint32_t stage) {
  GXSetTevIndirect(stage, 0, GX_ITF_8, GX_ITB_NONE, GX_ITM_OFF, GX_ITW_0, GX_ITW_0, true, false, GX_ITBA_OFF);
}

void GXSetTevIndBumpXYZ(std::uint32_t tev_stage, std::uint32_t ind_stage, std::uint32_t mtx_sel) {
  GXSetTevIndWarp(tev_stage, ind_stage, true, false, mtx_sel);
}

void GXSetTevIndBumpST(std::uint32_t tev_stage, std::uint32_t ind_stage, std::uint32_t mtx_sel) {
  const std::uint32_t s_matrix = is_loadable(mtx_sel) ? mtx_sel - GX_ITM_0 + GX_ITM_S0 : 0;
  const std::uint32_t t_matrix = is_loadable(mtx_sel) ? mtx_sel - GX_ITM_0 + GX_ITM_T0 : 0;
  GXSetTevIndWarp(tev_stage, ind_stage, true, true, s_matrix);
  GXSetTevIndirect(tev_stage + 1, ind_stage, GX_ITF_8, GX_ITB_STU, t_matrix, GX_ITW_0, GX_ITW_0, true, false,
                   GX_ITBA_OFF);
  GXSetTevIndirect(tev_stage + 2, ind_stage, GX_ITF_8, GX_ITB_NONE, GX_ITM_OFF, GX_ITW_OFF, GX_ITW_OFF, true, false,
                   GX_ITBA_OFF);
}

void GXSetTevIndTile(std::uint32_t tev_stage, std::uint32_t ind_stage, std::uint16_t tile_size_s,
                     std::uint16_t tile_size_t, std::uint16_t tile_spacing_s, std::uint16_t tile_spacing_t,
                     std::uint32_t format, std::uint32_t mtx_sel, std::uint32_t bias_sel, std::uint32_t alpha_sel) {
  const float spacing[2][3]{{tile_spacing_s / 1024.0f, 0, 0}, {0, tile_spacing_t / 1024.0f, 0}};
  GXSetIndTexMtx(mtx_sel, spacing, 10);
  GXSetTevIndirect(tev_stage, ind_stage, format, bias_sel, mtx_sel, wrap_of_tile(tile_size_s),
                   wrap_of_tile(tile_size_t), false, true, alpha_sel);
}
