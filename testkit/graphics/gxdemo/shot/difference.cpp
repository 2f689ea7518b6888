// Differences that aren't clamped, and are black on the console: there, a hair less than nothing would be white.
#include <fmt/format.h>

#include "testkit/graphics/draw.h"
#include "testkit/graphics/gxdemo/shot/shot.h"
#include "testkit/graphics/scenes.h"

namespace gxdemo {
namespace {

using namespace testkit;

constexpr GXColor kColor{100, 151, 203, 255};

void SubtractVertexColor() {
  UseColoredVertices();
  GXSetTevColor(GX_TEVREG0, kColor);
  GXSetTevColorIn(GX_TEVSTAGE0, GX_CC_RASC, GX_CC_ZERO, GX_CC_ZERO, GX_CC_C0);
  GXSetTevColorOp(GX_TEVSTAGE0, GX_TEV_SUB, GX_TB_ZERO, GX_CS_SCALE_1, false, GX_TEVPREV);
}

// Fills the screen, and is far away at its top.
void DrawFloor() {
  constexpr float kNear = 2, kFar = 50, kAspect = 4.0f / 3;
  UsePerspective();
  duvire_begin_draw(GX_QUADS, GX_VTXFMT0, 4);
  for (const auto& [side, distance] :
       {std::pair(-kAspect, kFar), {kAspect, kFar}, {kAspect, kNear}, {-kAspect, kNear}}) {
    PutFloats(side * distance, distance == kFar ? distance : -distance, -distance);
    duvire_put_color(kColor);
  }
  duvire_end_draw();
}

// The GPU doesn't hit the floor's colour in each pixel.
Marks DrawFloorLessItsColor() {
  SubtractVertexColor();
  DrawFloor();
  Marks marks;
  for (int y = 10; y < 480; y += 20)
    for (int x = 10; x < 640; x += 20) marks.push_back({"the floor", 1.0 * x, 1.0 * y, {0, 0, 0, 255}});
  return marks;
}

std::uint8_t Widened(unsigned value, unsigned width) {
  return static_cast<std::uint8_t>(value << (8 - width) | value >> (2 * width - 8));
}

// The upper half shows colours of five and six bits less the eight that they stand for, the lower half a product less
// its rounded self.
Marks DrawWholeNumbers() {
  UseScreenProjection();
  SubtractVertexColor();
  GXSetVtxAttrFmt(GX_VTXFMT0, GX_VA_CLR0, GX_CLR_RGB, GX_RGB565, 0);
  Marks marks;
  for (unsigned level = 0; level < 32; ++level) {
    const unsigned green = 2 * level + level % 2;
    const float left = 20.0f * static_cast<float>(level), right = left + 20;
    GXSetTevColor(GX_TEVREG0, {Widened(level, 5), Widened(green, 6), Widened(31 - level, 5), 255});
    duvire_begin_draw(GX_QUADS, GX_VTXFMT0, 4);
    for (const auto& [x, y] : {std::pair(left, 0.0f), {right, 0.0f}, {right, 240.0f}, {left, 240.0f}}) {
      PutFloats(x, y, 0);
      duvire_put_u16(static_cast<std::uint16_t>(level << 11 | green << 5 | (31 - level)));
    }
    duvire_end_draw();
    marks.push_back({fmt::format("level {}", level), left + 10, 100, {0, 0, 0, 255}});
  }

  UseColoredVertices();
  GXSetNumTevStages(2);
  GXSetTevOrder(GX_TEVSTAGE1, GX_TEXCOORD_NULL, GX_TEXMAP_NULL, GX_COLOR0A0);
  GXSetTevColorIn(GX_TEVSTAGE0, GX_CC_ZERO, GX_CC_C0, GX_CC_RASC, GX_CC_ZERO);
  GXSetTevColorOp(GX_TEVSTAGE0, GX_TEV_ADD, GX_TB_ZERO, GX_CS_SCALE_1, true, GX_TEVPREV);
  GXSetTevColorIn(GX_TEVSTAGE1, GX_CC_CPREV, GX_CC_ZERO, GX_CC_ZERO, GX_CC_C1);
  GXSetTevColorOp(GX_TEVSTAGE1, GX_TEV_SUB, GX_TB_ZERO, GX_CS_SCALE_1, false, GX_TEVPREV);
  GXSetTevAlphaIn(GX_TEVSTAGE1, GX_CA_ZERO, GX_CA_ZERO, GX_CA_ZERO, GX_CA_APREV);
  GXSetTevColor(GX_TEVREG0, {200, 200, 200, 255});
  GXSetTevColor(GX_TEVREG1, {78, 78, 78, 255}); // of 78.4
  DrawRect({0, 240, 640, 480}, {100, 100, 100, 255});
  marks.push_back({"the product", 320, 360, {0, 0, 0, 255}});
  return marks;
}

// Takes the product of two colours from a third, in one stage, at last with half of white added. The console rounds the
// product first.
Marks DrawProducts() {
  constexpr double kBelowBlack = 255;
  struct {
    std::uint8_t color, factor, konst;
    double difference;
    GXTevBias bias = GX_TB_ZERO;
  } constexpr kStripes[] = {
      {0, 63, 2, 0}, {29, 55, 132, 0}, {28, 55, 132, kBelowBlack}, {100, 200, 64, 50}, {0, 128, 255, 0, GX_TB_ADDHALF}};
  constexpr float kWidth = 640.0f / std::size(kStripes);
  UseScreenProjection();
  UseColoredVertices();
  GXSetTevKColorSel(GX_TEVSTAGE0, GX_TEV_KCSEL_K0);
  GXSetTevColorIn(GX_TEVSTAGE0, GX_CC_ZERO, GX_CC_C0, GX_CC_KONST, GX_CC_RASC);
  Marks marks;
  float left = 0;
  for (const auto& [color, factor, konst, difference, bias] : kStripes) {
    GXSetTevColorOp(GX_TEVSTAGE0, GX_TEV_SUB, bias, GX_CS_SCALE_1, false, GX_TEVPREV);
    GXSetTevColor(GX_TEVREG0, {factor, factor, factor, 255});
    GXSetTevKColor(GX_KCOLOR0, {konst, konst, konst, 255});
    DrawRect({left, 0, left + kWidth, 480}, {color, color, color, 255});
    marks.push_back({fmt::format("{} less {} * {}", color, factor, konst),
                     left + kWidth / 2,
                     240,
                     {difference, difference, difference, 255}});
    left += kWidth;
  }
  return marks;
}

const Shot kDifference{"difference", DrawFloorLessItsColor};
const Shot kWholeNumbers{"whole_numbers", DrawWholeNumbers};
const Shot kProducts{"products", DrawProducts};

} // namespace
} // namespace gxdemo
