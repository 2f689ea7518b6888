// The calls for the texture environment: combiner stages, their colours and the alpha test.
#include "duvire/gx/api/internal.h"

using namespace duvire::gx;
using namespace duvire::gx::api;

namespace {

using Inputs = std::array<std::uint32_t, 4>;

std::uint32_t& color_combiner(std::uint32_t stage) { return sGXData.tevColor[stage % GX_MAX_TEVSTAGE]; }
std::uint32_t& alpha_combiner(std::uint32_t stage) { return sGXData.tevAlpha[stage % GX_MAX_TEVSTAGE]; }
// Two stages share each register of selectors.
std::uint32_t& selectors(std::uint32_t stage) { return sGXData.ksel[stage % GX_MAX_TEVSTAGE / 2]; }

// A comparison has no bias and no scale: a bias of 3 marks it, and the scale's bits say what is compared.
void send_operation(std::uint32_t& combiner, std::uint32_t op, std::uint32_t bias, std::uint32_t scale,
                    std::uint8_t clamp, std::uint32_t out_reg) {
  const bool compares = static_cast<std::int32_t>(op) > 1;
  send_field(combiner, 16, 8,
             field(0, 2, compares ? 3 : bias) | field(2, 1, op) | field(3, 1, clamp) |
                 field(4, 2, compares ? op >> 1 : scale) | field(6, 2, out_reg));
}

template <typename Color>
void send_color(std::uint32_t id, Color color, bool konstant) {
  const auto pair = [&](int low, int high) {
    return field(0, 11, static_cast<std::uint32_t>(low)) | field(12, 11, static_cast<std::uint32_t>(high)) |
           field(23, 1, konstant);
  };
  send_bp(0xE0 + id % 4 * 2, pair(color.r, color.a));
  send_bp(0xE1 + id % 4 * 2, pair(color.b, color.g));
}

std::uint32_t channel_code(std::uint32_t channel) {
  constexpr std::array<std::uint32_t, 9> kCodes{0, 1, 0, 1, 0, 1, 7, 5, 6};
  return kCodes[channel < kCodes.size() ? channel : std::uint32_t{GX_COLOR_ZERO}];
}

} // namespace

void GXSetTevOp(std::uint32_t stage, std::uint32_t mode) {
  const std::uint32_t color = stage == GX_TEVSTAGE0 ? GX_CC_RASC : GX_CC_CPREV;
  const std::uint32_t alpha = stage == GX_TEVSTAGE0 ? GX_CA_RASA : GX_CA_APREV;
  const std::array<Inputs, 2> presets[]{
      {{{GX_CC_ZERO, GX_CC_TEXC, color, GX_CC_ZERO}, {GX_CA_ZERO, GX_CA_TEXA, alpha, GX_CA_ZERO}}}, // GX_MODULATE
      {{{color, GX_CC_TEXC, GX_CC_TEXA, GX_CC_ZERO}, {GX_CA_ZERO, GX_CA_ZERO, GX_CA_ZERO, alpha}}}, // GX_DECAL
      {{{color, GX_CC_ONE, GX_CC_TEXC, GX_CC_ZERO}, {GX_CA_ZERO, GX_CA_TEXA, alpha, GX_CA_ZERO}}},  // GX_BLEND
      {{{GX_CC_ZERO, GX_CC_ZERO, GX_CC_ZERO, GX_CC_TEXC},
        {GX_CA_ZERO, GX_CA_ZERO, GX_CA_ZERO, GX_CA_TEXA}}},                                         // GX_REPLACE
      {{{GX_CC_ZERO, GX_CC_ZERO, GX_CC_ZERO, color}, {GX_CA_ZERO, GX_CA_ZERO, GX_CA_ZERO, alpha}}}, // GX_PASSCLR
  };
  if (mode <= GX_PASSCLR) {
    const auto& [c, a] = presets[mode];
    GXSetTevColorIn(stage, c[0], c[1], c[2], c[3]);
    GXSetTevAlphaIn(stage, a[0], a[1], a[2], a[3]);
  }
  GXSetTevColorOp(stage, GX_TEV_ADD, GX_TB_ZERO, GX_CS_SCALE_1, true, GX_TEVPREV);
  GXSetTevAlphaOp(stage, GX_TEV_ADD, GX_TB_ZERO, GX_CS_SCALE_1, true, GX_TEVPREV);
}

void GXSetTevColorIn(std::uint32_t stage, std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
  send_field(color_combiner(stage), 0, 16, field(12, 4, a) | field(8, 4, b) | field(4, 4, c) | field(0, 4, d));
}

void GXSetTevAlphaIn(std::uint32_t stage, std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
  send_field(alpha_combiner(stage), 4, 12, field(9, 3, a) | field(6, 3, b) | field(3, 3, c) | field(0, 3, d));
}

void GXSetTevColorOp(std::uint32_t stage, std::uint32_t op, std::uint32_t bias, std::uint32_t scale, std::uint8_t clamp,
                     std::uint32_t out_reg) {
  send_operation(color_combiner(stage), op, bias, scale, clamp, out_reg);
}

void GXSetTevAlphaOp(std::uint32_t stage, std::uint32_t op, std::uint32_t bias, std::uint32_t scale, std::uint8_t clamp,
                     std::uint32_t out_reg) {
  send_operation(alpha_combiner(stage), op, bias, scale, clamp, out_reg);
}

void GXSetTevColor(std::uint32_t id, GXColor color) { send_color(id, color, false); }
void GXSetTevColorS10(std::uint32_t id, GXColorS10 color) { send_color(id, color, false); }
void GXSetTevKColor(std::uint32_t id, GXColor color) { send_color(id, color, true); }

void GXSetTevKColorSel(std::uint32_t stage, std::uint32_t sel) {
  send_field(selectors(stage), 4 + stage % 2 * 10, 5, sel);
}
void GXSetTevKAlphaSel(std::uint32_t stage, std::uint32_t sel) {
  send_field(selectors(stage), 9 + stage % 2 * 10, 5, sel);
}

void GXSetTevSwapMode(std::uint32_t stage, std::uint32_t ras_sel, std::uint32_t tex_sel) {
  send_field(alpha_combiner(stage), 0, 4, field(0, 2, ras_sel) | field(2, 2, tex_sel));
}

void GXSetTevSwapModeTable(std::uint32_t table, std::uint32_t red, std::uint32_t green, std::uint32_t blue,
                           std::uint32_t alpha) {
  send_field(sGXData.ksel[table % 4 * 2], 0, 4, field(0, 2, red) | field(2, 2, green));
  send_field(sGXData.ksel[table % 4 * 2 + 1], 0, 4, field(0, 2, blue) | field(2, 2, alpha));
}

void GXSetTevOrder(std::uint32_t stage, std::uint32_t coord, std::uint32_t map, std::uint32_t color) {
  stage %= GX_MAX_TEVSTAGE;
  const std::uint32_t map_number = map & ~std::uint32_t{GX_TEX_DISABLE};
  const bool textured = map == map_number && map != GX_TEXMAP_NULL;
  const std::uint32_t order = field(0, 3, map_number < GX_MAX_TEXMAP ? map_number : 0) |
                              field(3, 3, coord < GX_MAX_TEXCOORD ? coord : 0) | field(6, 1, textured) |
                              field(7, 3, channel_code(color));
  sGXData.tevTexMap[stage] = map;
  sGXData.dirtyState |= GXData::kDirtyScales;
  send_field(sGXData.tref[stage / 2], stage % 2 * 12, 10, order);
}

void GXSetNumTevStages(std::uint8_t count) {
  set_field(sGXData.genMode, 10, 4, count - 1u);
  sGXData.dirtyState |= GXData::kDirtyGenMode;
}

void GXSetAlphaCompare(std::uint32_t comp0, std::uint8_t ref0, std::uint32_t op, std::uint32_t comp1,
                       std::uint8_t ref1) {
  send_bp(0xF3u, ref0 | field(8, 8, ref1) | field(16, 3, comp0) | field(19, 3, comp1) | field(22, 2, op));
}

void GXSetZTexture(std::uint32_t, std::uint32_t, std::uint32_t) {}
