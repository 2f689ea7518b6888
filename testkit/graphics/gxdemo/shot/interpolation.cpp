// A cube is recorded in two places, and drawn again half way between them.
#include "duvire/gx/state/interpolation.h"
#include "duvire/duvire.h"
#include "testkit/graphics/draw.h"
#include "testkit/graphics/gxdemo/shot/shot.h"
#include "testkit/graphics/scenes.h"

namespace gxdemo {
namespace {

using namespace testkit;

// The cube's front is 6 away, where a unit is 40 pixels.
void DrawPicture(float x) {
  const float place[3][4]{{1, 0, 0, x}, {0, 1, 0, 0}, {0, 0, 1, -7}};
  ClearScreen(kBackground);
  GXLoadPosMtxImm(place, GX_PNMTX0);
  DrawCube();
  GXCopyDisp(nullptr, false);
  GXDrawDone();
}

Marks DrawBetween() {
  GXTexObj texture = QuarteredTexture();
  UseTexture(texture);
  UsePerspective();
  GXDrawDone();
  duvire::gx::interp_set_mode(DUVIRE_INTERP_RECORD, 0);
  DrawPicture(-1);
  DrawPicture(1);
  duvire_end_frame();
  duvire::gx::interp_set_mode(DUVIRE_INTERP_BLEND, 0.5f);
  while (!duvire_begin_frame()) duvire_update();
  DrawPicture(1);
  duvire::gx::interp_set_mode(DUVIRE_INTERP_OFF, 0);
  return {{"left of the cube", 277, 220, ToRgba(kBackground)},
          {"its left edge", 283, 220, ToRgba(kRed)},
          {"its right edge", 357, 220, ToRgba(kGreen)},
          {"right of the cube", 363, 220, ToRgba(kBackground)}};
}

const Shot kShot{"interpolation", DrawBetween};

} // namespace
} // namespace gxdemo
