// Marks or waits for the end of the work, and sends the state that other calls have only marked as changed.
#include "duvire/gx/api/internal.h"

using namespace duvire::gx;
using namespace duvire::gx::api;

namespace {

void write_draw_done() {
  GXFlush();
  fifo::write_bp(kBpDrawDone, 2);
}

std::uint32_t indirect_stage_count() { return std::min(bits(sGXData.genMode, 16, 3), 4u); }
std::uint32_t indirect_map(std::uint32_t stage) { return bits(sGXData.indRef, 6 * stage, 3); }
std::uint32_t indirect_coord(std::uint32_t stage) { return bits(sGXData.indRef, 6 * stage + 3, 3); }

void scale_unless_by_hand(std::uint32_t map, std::uint32_t coord) {
  if (!bit(sGXData.manualScaleMask, coord)) __SetSURegs(map, coord);
}

// Counts the two-bit attribute types of a descriptor word that are set.
std::uint32_t attributes_present(std::uint32_t types) {
  return static_cast<std::uint32_t>(std::popcount((types | types >> 1) & 0x5555));
}

} // namespace

void GXDrawDone() {
  write_draw_done();
  fifo::drain();
}

void GXSetDrawDone() {
  write_draw_done();
  fifo::publish();
}

GXDrawDoneCallback GXSetDrawDoneCallback(GXDrawDoneCallback callback) { return fifo::set_draw_done_callback(callback); }

void GXFlush() {
  if (sGXData.dirtyState != 0) __GXSetDirtyState();
}

void GXPixModeSync() { send_bp(sGXData.peCtrl); }
void GXTexModeSync() { send_bp(0x63000000u); }
void GXSetDrawSync(std::uint16_t token) { sGXData.drawSync = token; }

std::uint16_t GXReadDrawSync() {
  fifo::drain();
  return sGXData.drawSync;
}

void GXSetMisc(std::uint32_t, std::uint32_t) {}

void __GXSetDirtyState() {
  const std::uint32_t dirty = sGXData.dirtyState;
  if (dirty & GXData::kDirtyScales) __GXSetSUTexRegs();
  if (dirty & GXData::kDirtyBpMask) __GXUpdateBPMask();
  if (dirty & GXData::kDirtyGenMode) __GXSetGenMode();
  if (dirty & GXData::kDirtyVcd) __GXSetVCD();
  if (dirty & GXData::kDirtyVat) __GXSetVAT();
  sGXData.dirtyState = 0;
}

void __GXSetSUTexRegs() {
  for (std::uint32_t stage = 0; stage < indirect_stage_count(); ++stage)
    scale_unless_by_hand(indirect_map(stage), indirect_coord(stage));
  for (std::uint32_t stage = 0; stage <= bits(sGXData.genMode, 10, 4); ++stage) {
    const std::uint32_t map = sGXData.tevTexMap[stage] & ~std::uint32_t{GX_TEX_DISABLE};
    if (map != GX_TEXMAP_NULL) scale_unless_by_hand(map, bits(sGXData.tref[stage / 2], stage % 2 * 12 + 3, 3));
  }
}

void __SetSURegs(std::uint32_t map, std::uint32_t coord) {
  const std::uint32_t image = sGXData.texImage0[map % 8], mode = sGXData.texMode0[map % 8];
  coord %= 8;
  set_field(sGXData.suScaleS[coord], 0, 17, bits(image, 0, 10) | field(16, 1, bits(mode, 0, 2) == GX_REPEAT));
  set_field(sGXData.suScaleT[coord], 0, 17, bits(image, 10, 10) | field(16, 1, bits(mode, 2, 2) == GX_REPEAT));
  send_coordinate_scales(coord);
}

void __GXUpdateBPMask() {
  std::uint32_t maps = 0;
  for (std::uint32_t stage = 0; stage < indirect_stage_count(); ++stage) maps |= 1u << indirect_map(stage);
  if (bits(sGXData.bpMask, 0, 8) != maps) send_field(sGXData.bpMask, 0, 8, maps);
}

void __GXSetGenMode() { send_bp(sGXData.genMode); }

void __GXSetVCD() {
  const std::uint32_t colors = attributes_present(bits(sGXData.vcdLo, 13, 4));
  const std::uint32_t normals = sGXData.hasBiNrms ? 2 : sGXData.hasNrms;
  fifo::write_cp(0x50, sGXData.vcdLo);
  fifo::write_cp(0x60, sGXData.vcdHi);
  send_xf(0x1008, colors | normals << 2 | attributes_present(sGXData.vcdHi) << 4);
}

void __GXSetVAT() {
  for (std::uint32_t format = 0; format < GX_MAX_VTXFMT; ++format) {
    if (!bit(sGXData.dirtyVat, format)) continue;
    fifo::write_cp(0x70 + format, sGXData.vatA[format]);
    fifo::write_cp(0x80 + format, sGXData.vatB[format]);
    fifo::write_cp(0x90 + format, sGXData.vatC[format]);
  }
  sGXData.dirtyVat = 0;
}

void __GXSetMatrixIndex(std::uint32_t attr) {
  const bool first = attr < GX_VA_TEX4MTXIDX;
  const std::uint32_t indices = first ? sGXData.mtxIndexA : sGXData.mtxIndexB;
  fifo::write_cp(first ? 0x30 : 0x40, indices);
  send_xf(first ? 0x1018 : 0x1019, indices);
}

void __GXSendFlushPrim() { sGXData.lastWriteBp = 0; }
void __GXFlushTextureState() { send_bp(sGXData.bpMask); }
