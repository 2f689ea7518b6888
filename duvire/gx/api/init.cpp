// Brings the shadow, and through the stream the decoded state, to their start values.
#include "duvire/gx/api/internal.h"

using namespace duvire::gx;
using namespace duvire::gx::api;

GXData duvire::gx::api::sGXData;
GXData* __gx = &sGXData;

namespace {

constexpr GXColor kBlack{0, 0, 0, 0}, kWhite{255, 255, 255, 255};
constexpr float kIdentity[3][4]{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};

GXFifoObj sFifoObject;

constexpr std::uint32_t numbered(std::uint32_t reg) { return reg << 24; }

void number_registers(GXData& gx) {
  gx.bpMask = numbered(0x0F) | 0xFF;
  gx.scissor0 = numbered(0x20);
  gx.scissor1 = numbered(0x21);
  gx.linePointSize = numbered(0x22);
  gx.indScale = {numbered(0x25), numbered(0x26)};
  gx.indRef = numbered(0x27);
  gx.zMode = numbered(0x40);
  gx.cmode0 = numbered(0x41);
  gx.cmode1 = numbered(0x42);
  gx.peCtrl = numbered(0x43);
  for (std::uint32_t i = 0; i < 8; ++i) {
    gx.tref[i] = numbered(0x28 + i);
    gx.suScaleS[i] = numbered(0x30 + 2 * i);
    gx.suScaleT[i] = numbered(0x31 + 2 * i);
    gx.ksel[i] = numbered(0xF6 + i);
  }
  for (std::uint32_t stage = 0; stage < GX_MAX_TEVSTAGE; ++stage) {
    gx.tevColor[stage] = numbered(0xC0 + 2 * stage);
    gx.tevAlpha[stage] = numbered(0xC1 + 2 * stage);
  }
}

// Bits and registers that the console needs and that no call changes.
void send_fixed_values(GXData& gx) {
  gx.vatA.fill(1u << 30);
  gx.vatB.fill(1u << 31);
  for (std::uint32_t format = 0; format < GX_MAX_VTXFMT; ++format) fifo::write_cp(0x80 + format, gx.vatB[format]);
  fifo::write_xf(0x1000, 0x3Fu);
  fifo::write_xf(0x1012, 1u);
  fifo::write_bp(0x58, 0x0F);
}

void init_geometry() {
  for (std::uint32_t coord = 0; coord < GX_MAX_TEXCOORD; ++coord)
    GXSetTexCoordGen2(coord, GX_TG_MTX2x4, GX_TG_TEX0 + coord, GX_IDENTITY, false, GX_PTIDENTITY);
  GXSetNumTexGens(1);
  GXClearVtxDesc();
  GXInvalidateVtxCache();
  GXSetLineWidth(6, 0);
  GXSetPointSize(6, 0);
  for (std::uint32_t coord = 0; coord < GX_MAX_TEXCOORD; ++coord) GXEnableTexOffsets(coord, false, false);
}

void init_transforms(const GXRenderModeObj& mode) {
  GXLoadPosMtxImm(kIdentity, GX_PNMTX0);
  GXLoadNrmMtxImm(kIdentity, GX_PNMTX0);
  GXSetCurrentMtx(GX_PNMTX0);
  GXLoadTexMtxImm(kIdentity, GX_IDENTITY, GX_MTX3x4);
  GXLoadTexMtxImm(kIdentity, GX_PTIDENTITY, GX_MTX3x4);
  sGXData.zScale = kMostDepth;
  GXSetViewport(0, 0, mode.fb_width, mode.xfb_height, 0, 1);
  GXSetCoPlanar(false);
  GXSetCullMode(GX_CULL_BACK);
  GXSetClipMode(GX_CLIP_ENABLE);
  GXSetScissor(0, 0, mode.fb_width, mode.efb_height);
  GXSetScissorBoxOffset(0, 0);
}

void init_channels() {
  GXSetNumChans(0);
  for (const GXChannelID channel : {GX_COLOR0A0, GX_COLOR1A1}) {
    GXSetChanCtrl(channel, false, GX_SRC_REG, GX_SRC_VTX, GX_LIGHT_NULL, GX_DF_NONE, GX_AF_NONE);
    GXSetChanAmbColor(channel, kBlack);
    GXSetChanMatColor(channel, kWhite);
  }
}

void init_tev() {
  GXInvalidateTexAll();
  for (std::uint32_t stage = 0; stage < GX_MAX_TEXMAP; ++stage) GXSetTevOrder(stage, stage, stage, GX_COLOR0A0);
  for (std::uint32_t stage = GX_MAX_TEXMAP; stage < GX_MAX_TEVSTAGE; ++stage)
    GXSetTevOrder(stage, GX_TEXCOORD_NULL, GX_TEXMAP_NULL, GX_COLOR_NULL);
  GXSetNumTevStages(1);
  GXSetTevOp(GX_TEVSTAGE0, GX_REPLACE);
  GXSetAlphaCompare(GX_ALWAYS, 0, GX_AOP_AND, GX_ALWAYS, 0);
  GXSetZTexture(0, GX_TF_Z8, 0);
  for (std::uint32_t stage = 0; stage < GX_MAX_TEVSTAGE; ++stage) {
    GXSetTevKColorSel(stage, GX_TEV_KCSEL_1_4);
    GXSetTevKAlphaSel(stage, GX_TEV_KASEL_1);
    GXSetTevSwapMode(stage, 0, 0);
  }
  GXSetTevSwapModeTable(0, GX_CH_RED, GX_CH_GREEN, GX_CH_BLUE, GX_CH_ALPHA);
  for (const std::uint32_t channel : {GX_CH_RED, GX_CH_GREEN, GX_CH_BLUE})
    GXSetTevSwapModeTable(1 + channel, channel, channel, channel, GX_CH_ALPHA);
  for (std::uint32_t stage = 0; stage < GX_MAX_TEVSTAGE; ++stage) GXSetTevDirect(stage);
  GXSetNumIndStages(0);
  for (std::uint32_t stage = 0; stage < 4; ++stage) GXSetIndTexCoordScale(stage, 0, 0);
}

void init_pixels(const GXRenderModeObj& mode) {
  GXSetFog(GX_FOG_NONE, 0, 1, 0.1f, 1, kBlack);
  GXSetFogRangeAdj(false, 0, nullptr);
  GXSetBlendMode(GX_BM_NONE, GX_BL_SRCALPHA, GX_BL_INVSRCALPHA, GX_LO_CLEAR);
  GXSetColorUpdate(true);
  GXSetAlphaUpdate(true);
  GXSetZMode(true, GX_LEQUAL, true);
  GXSetZCompLoc(true);
  GXSetDither(true);
  GXSetDstAlpha(false, 0);
  GXSetPixelFmt(GX_PF_RGB8_Z24, GX_ZC_LINEAR);
  GXSetFieldMask(true, true);
  GXSetFieldMode(mode.field_rendering, mode.vi_height == 2 * mode.xfb_height);
}

void init_display_copy(const GXRenderModeObj& mode) {
  GXSetDispCopySrc(0, 0, mode.fb_width, mode.efb_height);
  GXSetDispCopyDst(mode.fb_width, mode.efb_height);
  GXSetDispCopyYScale(static_cast<float>(mode.xfb_height) / mode.efb_height);
  GXSetCopyFilter(mode.aa, mode.sample_pattern, true, mode.vfilter);
  GXSetDispCopyGamma(0);
  GXPokeAlphaRead(GX_READ_FF);
}

} // namespace

GXFifoObj* GXInit(void* base, std::uint32_t size) {
  sGXData = {};
  __gx = &sGXData;
  GXInitFifoBase(&sFifoObject, base, size);
  GXSetCPUFifo(&sFifoObject);
  GXSetGPFifo(&sFifoObject);

  number_registers(sGXData);
  sGXData.tevTexMap.fill(GX_TEXMAP_NULL);
  send_fixed_values(sGXData);

  const GXRenderModeObj& mode = GXNtsc480IntDf;
  GXSetCopyClear({64, 64, 64, 255}, 0xFFFFFF);
  init_geometry();
  init_transforms(mode);
  init_channels();
  init_tev();
  init_pixels(mode);
  init_display_copy(mode);
  return &sFifoObject;
}
