// The calls for copies of the frame buffer, and the arithmetic of render modes.
#include "duvire/gx/api/internal.h"

using namespace duvire::gx;
using namespace duvire::gx::api;

namespace {

constexpr std::uint32_t kMostXfbLines = 1024;

void write_rectangle(GXDuvireCommand command, std::uint32_t left, std::uint32_t top, std::uint32_t width,
                     std::uint32_t height) {
  fifo::write_extension(command, left, top, width, height);
}

} // namespace

void GXSetDispCopySrc(std::uint16_t left, std::uint16_t top, std::uint16_t width, std::uint16_t height) {
  write_rectangle(GX_DUVIRE_SET_DISP_COPY_SRC, left, top, width, height);
}

void GXSetTexCopySrc(std::uint16_t left, std::uint16_t top, std::uint16_t width, std::uint16_t height) {
  write_rectangle(GX_DUVIRE_SET_TEX_COPY_SRC, left, top, width, height);
}

void GXSetTexCopyDst(std::uint16_t width, std::uint16_t height, std::uint32_t format, std::uint8_t mipmap) {
  fifo::write_extension(GX_DUVIRE_SET_TEX_COPY_DST, std::uint32_t{width}, std::uint32_t{height}, format, mipmap);
}

void GXSetCopyClear(GXColor color, std::uint32_t z) {
  send_bp(0x4Fu, color.r | field(8, 8, color.a));
  send_bp(0x50u, color.b | field(8, 8, color.g));
  send_bp(0x51u, z);
}

void GXCopyDisp(void*, std::uint8_t clear) {
  fifo::write_bp(kBpCopy, field(kCopyToDisplayBit, 1, true) | field(kCopyClearBit, 1, clear));
  fifo::publish();
}

void GXCopyTex(void* dest, std::uint8_t clear) {
  fifo::write_extension(GX_DUVIRE_SET_COPY_DST_ADDR, fifo::host_address(dest));
  set_field(sGXData.copyControl, kCopyClearBit, 1, clear);
  set_field(sGXData.copyControl, kCopyToDisplayBit, 1, false);
  set_field(sGXData.copyControl, 24, 8, kBpCopy);
  fifo::write_bp(sGXData.copyControl);
  fifo::publish();
}

void duvire_forget_copy(const void* dest) {
  fifo::write_extension(GX_DUVIRE_EVICT_COPY_TEXTURE, fifo::host_address(dest));
}

// The picture is presented as it was drawn: without fields, filters, gamma or a size of its own.
void GXSetDispCopyDst(std::uint16_t, std::uint16_t) {}
void GXSetDispCopyFrame2Field(std::uint32_t) {}
void GXSetCopyClamp(std::uint32_t) {}
void GXSetCopyFilter(std::uint8_t, const std::uint8_t[12][2], std::uint8_t, const std::uint8_t[7]) {}
void GXSetDispCopyGamma(std::uint32_t) {}
std::uint32_t GXSetDispCopyYScale(float) { return 0; }

std::uint32_t GXGetNumXfbLines(std::uint16_t efb_height, float y_scale) {
  // Lines of the source for one of the copy, in 256ths.
  const std::uint32_t step = bits(static_cast<std::uint32_t>(truncated(256 / y_scale)), 0, 9);
  if (efb_height == 0 || step == 0) return 0;

  std::uint32_t lines = (efb_height - 1u) * 256 / step + 1;
  if (step > 128 && step < 256 && efb_height % (step >> std::countr_zero(step)) == 0) ++lines;
  return std::min(lines, kMostXfbLines);
}

float GXGetYScaleFactor(std::uint16_t efb_height, std::uint16_t xfb_height) {
  if (efb_height == 0 || xfb_height == 0) return 1;
  const auto scale = [&](std::uint32_t target) { return static_cast<float>(target) / efb_height; };
  const auto lines = [&](std::uint32_t target) { return GXGetNumXfbLines(efb_height, scale(target)); };

  std::uint32_t target = xfb_height;
  while (target > 1 && lines(target) > xfb_height) --target;
  if (lines(target) == xfb_height) return scale(target);
  // No scale gives more than the most lines, so the search has to end there.
  while (target < 2 * kMostXfbLines && lines(target + 1) < xfb_height) ++target;
  return scale(target);
}

void GXAdjustForOverscan(const GXRenderModeObj* in, GXRenderModeObj* out, std::uint16_t horizontal,
                         std::uint16_t vertical) {
  const GXRenderModeObj mode = *in;
  const auto both_sides = [](std::uint16_t margin) { return static_cast<std::uint16_t>(2 * margin); };
  const std::uint16_t width = both_sides(horizontal), height = both_sides(vertical);
  const std::uint16_t lines = bit(mode.tv_mode, 1) || mode.xfb_mode != 0 ? height : vertical;

  *out = mode;
  out->fb_width -= width;
  if (mode.xfb_height != 0)
    out->efb_height -= static_cast<std::uint16_t>(std::uint32_t{mode.efb_height} * height / mode.xfb_height);
  out->xfb_height -= lines;
  out->vi_x_origin += horizontal;
  out->vi_y_origin += vertical;
  out->vi_width -= width;
  out->vi_height -= height;
}
