// The registers of the texture environment and of indirect texturing.
#include "duvire/gx/fifo/internal.h"

namespace duvire::gx::fifo {
namespace {

GXState& state = g_gxState;

// A bias of 3 marks a comparison, and the scale's bits then say what is compared.
TevCombiner combiner_of(std::uint32_t value) {
  const std::uint32_t bias = bits(value, 16, 2), subtract = bits(value, 18, 1), scale = bits(value, 20, 2);
  const bool compares = bias == 3;
  return {.op = compares ? GX_TEV_COMP_R8_GT + 2 * scale + subtract : subtract,
          .bias = compares ? 0 : bias,
          .scale = compares ? 0 : scale,
          .dest = bits(value, 22, 2),
          .clamp = bit(value, 19)};
}

void set_order(TevStage& stage, std::uint32_t order) {
  constexpr GXChannelID kChannels[]{GX_COLOR0A0, GX_COLOR1A1,   GX_COLOR0A0,    GX_COLOR1A1,
                                    GX_COLOR0A0, GX_ALPHA_BUMP, GX_ALPHA_BUMPN, GX_COLOR_ZERO};
  stage.texMap = bit(order, 6) ? bits(order, 0, 3) : kNotSet;
  stage.texCoord = bits(order, 3, 3);
  stage.channel = kChannels[bits(order, 7, 3)];
}

} // namespace

void bp_ind_mtx(std::uint8_t reg, std::uint32_t value) {
  const std::uint32_t column = (reg - 6u) % 3;
  IndTexMtx& matrix = state.indTexMtxs[(reg - 6u) / 3];
  const auto element = [&](std::uint32_t first) { return static_cast<float>(signed_bits(value, first, 11)) / 1024; };
  matrix.m[column] = {element(0), element(11)};

  // Each column brings two of the scale's five bits.
  std::uint32_t scale = matrix.rawScale;
  set_field(scale, 2 * column, 2, value >> 22);
  matrix.rawScale = bits<std::uint8_t>(scale, 0, 5);
  matrix.scaleExp = static_cast<std::int8_t>(matrix.rawScale - 17);
}

void bp_tev_ind(std::uint8_t reg, std::uint32_t value) {
  TevStage& stage = state.tevStages[reg - 0x10u];
  stage.indStage = bits(value, 0, 2);
  stage.indFormat = bits(value, 2, 2);
  stage.indBias = bits(value, 4, 3);
  stage.indTexAlphaSel = bits(value, 7, 2);
  stage.indMtx = bits(value, 9, 4);
  stage.indWrapS = bits(value, 13, 3);
  stage.indWrapT = bits(value, 16, 3);
  stage.indExtraFlag = bit(value, 19);
  stage.addPrev = bit(value, 20);
}

void bp_ind_scale(std::uint8_t reg, std::uint32_t value) {
  for (std::uint32_t i = 0; i < 2; ++i) {
    IndirectStageConfig& stage = state.indStages[2 * (reg - 0x25u) + i];
    stage.scaleS = bits(value, 8 * i, 4);
    stage.scaleT = bits(value, 8 * i + 4, 4);
  }
}

void bp_ind_ref(std::uint8_t, std::uint32_t value) {
  for (IndirectStageConfig& stage : state.indStages) {
    stage.texMap = bits(value, 0, 3);
    stage.texCoord = bits(value, 3, 3);
    value >>= 6;
  }
}

void bp_tref(std::uint8_t reg, std::uint32_t value) {
  const std::uint32_t even = 2 * (reg - 0x28u);
  set_order(state.tevStages[even], value);
  set_order(state.tevStages[even + 1], value >> 12);
}

void bp_tev_combiner(std::uint8_t reg, std::uint32_t value) {
  TevStage& stage = state.tevStages[(reg - 0xC0u) / 2];
  if (reg % 2 == 0) {
    stage.colorIn = {bits(value, 12, 4), bits(value, 8, 4), bits(value, 4, 4), bits(value, 0, 4)};
    stage.colorCombiner = combiner_of(value);
  } else {
    stage.rasSwapSel = bits(value, 0, 2);
    stage.texSwapSel = bits(value, 2, 2);
    stage.alphaIn = {bits(value, 13, 3), bits(value, 10, 3), bits(value, 7, 3), bits(value, 4, 3)};
    stage.alphaCombiner = combiner_of(value);
  }
}

void bp_tev_reg(std::uint8_t reg, std::uint32_t value) {
  const bool konstant = bit(value, 23), red_and_alpha = reg % 2 == 0;
  const auto part = [&](std::uint32_t first) {
    return konstant ? color_part(value, first) : static_cast<float>(signed_bits(value, first, 11)) / 255;
  };
  Vec4& color = (konstant ? state.kcolors : state.tevRegs)[(reg - 0xE0u) / 2];
  color[red_and_alpha ? GX_CH_RED : GX_CH_BLUE] = part(0);
  color[red_and_alpha ? GX_CH_ALPHA : GX_CH_GREEN] = part(12);
}

void bp_ksel(std::uint8_t reg, std::uint32_t value) {
  const std::uint32_t number = reg - 0xF6u;
  TevSwap& swap = state.tevSwapTable[number / 2];
  (number % 2 == 0 ? swap.red : swap.blue) = bits(value, 0, 2);
  (number % 2 == 0 ? swap.green : swap.alpha) = bits(value, 2, 2);
  for (std::uint32_t i = 0; i < 2; ++i) {
    TevStage& stage = state.tevStages[2 * number + i];
    stage.kcSel = bits(value, 4 + 10 * i, 5);
    stage.kaSel = bits(value, 9 + 10 * i, 5);
  }
}

} // namespace duvire::gx::fifo
