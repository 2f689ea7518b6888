// A floor in perspective less its own colour: black everywhere, though the GPU doesn't hit the colour in each pixel.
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

Marks DrawDifference() {
  SubtractVertexColor();
  DrawFloor();
  Marks marks;
  for (int y = 10; y < 480; y += 20)
    for (int x = 10; x < 640; x += 20) marks.push_back({"the floor", 1.0 * x, 1.0 * y, {0, 0, 0, 255}});
  return marks;
}

const Shot kDifference{"difference", DrawDifference};

} // namespace
} // namespace gxdemo
