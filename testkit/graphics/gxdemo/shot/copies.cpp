// Pictures made of copies of the frame buffer: plain, through a palette, and from an offscreen pass.
#include "testkit/graphics/draw.h"
#include "testkit/graphics/gxdemo/shot/shot.h"
#include "testkit/graphics/scenes.h"

namespace gxdemo {
namespace {

using namespace testkit;
using duvire::gx::fifo::write_extension;

constexpr std::uint16_t kSide = 64;

void* NewAddress() { return MainMemory(32).data(); }

void Copy(void* address, GXTexFmt format, std::uint16_t source_side = kSide, bool clear = false) {
  GXSetTexCopySrc(0, 0, source_side, source_side);
  GXSetTexCopyDst(kSide, kSide, format, false);
  GXCopyTex(address, clear);
}

// Draws the left and right halves of the square at the top left.
void DrawHalves(GXColor left, GXColor right, float side = kSide) {
  UseColoredVertices();
  DrawRect({0, 0, side / 2, side}, left);
  DrawRect({side / 2, 0, side, side}, right);
}

// Shows the texture in the row's next place, expecting these halves. A palette format reads slot 0.
void Show(const char* what, void* address, GXTexFmt format, GXColor left, GXColor right, Marks& marks) {
  const auto x = static_cast<float>(16 + marks.size() / 2 * 80);
  GXTexObj texture;
  GXInitTexObj(&texture, address, kSide, kSide, format, GX_CLAMP, GX_CLAMP, false);
  UseTexture(texture);
  DrawTexturedRect({x, 300, x + kSide, 300 + kSide});
  marks.push_back({what, x + 16, 332, ToRgba(left)});
  marks.push_back({what, x + 48, 332, ToRgba(right)});
}

Marks DrawCopies() {
  constexpr GXColor kGlass{200, 100, 50, 128};
  void* const address = NewAddress();
  Marks marks;
  DrawHalves(kGlass, kWhite);
  Copy(address, GX_TF_RGBA8);
  Show("plain copy", address, GX_TF_RGBA8, kGlass, kWhite, marks);
  Copy(address, GX_TF_IA8);
  Show("intensity", address, GX_TF_IA8, {123, 123, 123, 128}, {235, 235, 235, 255}, marks);
  GXSetPixelFmt(GX_PF_RGB8_Z24, GX_ZC_LINEAR);
  Copy(address, GX_TF_RGBA8);
  GXSetPixelFmt(GX_PF_RGBA6_Z24, GX_ZC_LINEAR);
  Show("copy without alpha", address, GX_TF_RGBA8, {200, 100, 50, 255}, kWhite, marks);

  DrawHalves(kRed, kGreen, 256);
  GXSetCopyClear(kBlue, 0xFFFFFF);
  Copy(address, GX_TF_RGB565, 256, true);
  Show("reduced copy", address, GX_TF_RGB565, kRed, kGreen, marks);
  marks.push_back({"cleared part", 255, 255, ToRgba(kBlue)});
  marks.push_back({"beside it", 256, 255, ToRgba(kBackground)});
  return marks;
}

// Loads a palette in RGB565 whose last entry has the colour, while the others are blue.
void LoadPalette(std::uint16_t entries, std::uint16_t last) {
  base::BigEndianWriter colors;
  for (int i = 1; i <= entries; ++i) colors.U16(i == entries ? last : 0x001F);
  GXTlutObj palette;
  GXInitTlutObj(&palette, InMainMemory(colors.bytes()).data(), GX_TL_RGB565, entries);
  GXLoadTlut(&palette, 0);
}

Marks DrawPalettes() {
  void* const address = NewAddress();
  Marks marks;
  DrawHalves({77, 0, 0, 255}, kRed);
  Copy(address, GX_CTF_R8);
  LoadPalette(256, 0xF800);
  Show("whole palette", address, GX_TF_C8, kBlue, kRed, marks);
  LoadPalette(78, 0x07E0);
  Show("short palette", address, GX_TF_C8, kGreen, {}, marks);
  DrawHalves(kRed, {76, 0, 0, 255});
  Copy(address, GX_CTF_R8);
  Show("second copy", address, GX_TF_C8, {}, kBlue, marks);
  Copy(address, GX_CTF_R4);
  LoadPalette(16, 0xFFE0);
  Show("four bits", address, GX_TF_C4, kYellow, kBlue, marks);
  return marks;
}

// The scene shows a copy before and after an offscreen pass replaces it, and the pass draws with a palette lookup that
// the scene asked for.
Marks DrawOffscreen() {
  void* const address = NewAddress();
  void* const indices = NewAddress();
  Marks marks;
  DrawHalves(kRed, kGreen);
  Copy(indices, GX_CTF_R8);
  Copy(address, GX_TF_RGBA8);
  Show("before the pass", address, GX_TF_RGBA8, kRed, kGreen, marks);
  LoadPalette(256, 0xFFE0);
  Show("lookup in the scene", indices, GX_TF_C8, kYellow, kBlue, marks);

  write_extension(GX_DUVIRE_BEGIN_OFFSCREEN, std::uint32_t{kSide}, std::uint32_t{kSide});
  DrawTexturedRect(kWholeScreen);
  Copy(address, GX_TF_RGBA8);
  GXSetScissor(0, 0, kSide, kSide / 4);
  write_extension(GX_DUVIRE_END_OFFSCREEN);

  Show("after the pass", address, GX_TF_RGBA8, kYellow, kBlue, marks);
  // The scissor is the scene's again, so the pass's has to be set anew.
  GXSetScissor(0, 0, kSide, kSide / 4);
  UseColoredVertices();
  DrawRect(kWholeScreen, kWhite);
  marks.push_back({"the scissor", 16, 8, ToRgba(kWhite)});
  marks.push_back({"the scene is kept", 16, 32, ToRgba(kRed)});
  return marks;
}

const Shot kCopy{"copy", DrawCopies};
const Shot kPalette{"palette", DrawPalettes};
const Shot kOffscreen{"offscreen", DrawOffscreen};

} // namespace
} // namespace gxdemo
