// The coloured triangle, and the lit and textured cube in fog.
#include <algorithm>
#include <cmath>

#include "duvire/gx/api/gx.h"
#include "duvire/gx/state/view_override.h"
#include "testkit/graphics/gxdemo/shot/shot.h"
#include "testkit/graphics/scenes.h"

namespace gxdemo {
namespace {

using Vector = std::array<double, 3>;

Marks DrawTriangle() {
  testkit::FindScene("triangle")->draw();
  Marks marks{{"beside the triangle", 100, 100, ToRgba(kBackground)}};
  for (const auto& [red, green, blue] : {Vector{0.8, 0.1, 0.1}, Vector{0.1, 0.7, 0.2}, Vector{0.25, 0.25, 0.5}})
    marks.push_back({"the triangle",
                     320 * red + 560 * green + 80 * blue,
                     80 * red + 400 * (green + blue),
                     {255 * red, 255 * green, 255 * blue, 255}});
  return marks;
}

constexpr GXColor kAmbient{40, 40, 40, 255}, kSunlight{200, 180, 120, 0}, kFogColor{90, 90, 160, 255};
constexpr Vector kToSun{-0.6, 0, 0.8};
constexpr float kFogStart = 2, kFogEnd = 7;

// Turns the vector as the cube's scene turns the cube.
Vector Turned(const Vector& v) {
  return {std::sqrt(0.75) * v[0] + 0.5 * v[2], v[1], std::sqrt(0.75) * v[2] - 0.5 * v[0]};
}

Mark OnCube(const Vector& point, const Vector& normal, GXColor texel) {
  const Vector place = Turned(point), facing = Turned(normal);
  const double distance = 4 - place[2];
  const double sun = std::max(0.0, facing[0] * kToSun[0] + facing[2] * kToSun[2]);
  const double fog = (distance - kFogStart) / (kFogEnd - kFogStart);
  Mark mark{"the cube", 320 + 240 * place[0] / distance, 240 - 240 * place[1] / distance, ToRgba(texel)};
  for (std::size_t i = 0; i < 3; ++i) {
    const double light = std::min(255.0, ToRgba(kAmbient)[i] + sun * ToRgba(kSunlight)[i]);
    mark.color[i] = std::lerp(mark.color[i] * light / 255, ToRgba(kFogColor)[i], fog);
  }
  return mark;
}

void UseSunlight() {
  GXLightObj sun{};
  GXInitLightPos(&sun, static_cast<float>(1e5 * kToSun[0]), 0, static_cast<float>(1e5 * kToSun[2]));
  GXInitLightColor(&sun, kSunlight);
  GXLoadLightObjImm(&sun, GX_LIGHT0 << 2);
  GXSetNumChans(1);
  GXSetChanCtrl(GX_COLOR0A0, true, GX_SRC_REG, GX_SRC_REG, GX_LIGHT0 << 2, GX_DF_CLAMP, GX_AF_NONE);
  GXSetChanAmbColor(GX_COLOR0A0, kAmbient);
  GXSetChanMatColor(GX_COLOR0A0, testkit::kWhite);
  GXSetTevOrder(GX_TEVSTAGE0, GX_TEXCOORD0, GX_TEXMAP0, GX_COLOR0A0);
  GXSetTevOp(GX_TEVSTAGE0, GX_MODULATE);
}

// Draws over the plain cube, at the same depth, with its back faces left to the depth test.
Marks DrawLitCube() {
  using namespace testkit;
  FindScene("cube")->draw();
  UseSunlight();
  GXSetFog(GX_FOG_PERSP_LIN, kFogStart, kFogEnd, 1, 100, kFogColor);
  DrawCube();

  Marks marks{{"beside the cube", 100, 100, ToRgba(kBackground)}};
  for (const double right : {-0.5, 0.5}) {
    for (const double up : {-0.5, 0.5}) {
      const GXColor texel = up > 0 ? (right > 0 ? kGreen : kRed) : (right > 0 ? kWhite : kBlue);
      marks.push_back(OnCube({right, up, 1}, {0, 0, 1}, texel));
      marks.push_back(OnCube({-1, up, right}, {-1, 0, 0}, texel));
    }
  }
  return marks;
}

// The camera lies on its side and zooms out. The light goes with the world.
Marks DrawCubeFromElsewhere() {
  constexpr float kZoom = 0.75f;
  const DuvireViewOverride view{.enabled = true, .view = {0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0}, .zoom = kZoom};
  GXDrawDone();
  duvire::gx::set_view_override(&view);
  Marks marks = DrawLitCube();
  for (Mark& mark : marks) mark = {mark.what, 320 + kZoom * (mark.y - 240), 240 - kZoom * (mark.x - 320), mark.color};
  return marks;
}

const Shot kTriangle{"triangle", DrawTriangle};
const Shot kCube{"cube", DrawLitCube};
const Shot kView{"view", DrawCubeFromElsewhere};

} // namespace
} // namespace gxdemo
