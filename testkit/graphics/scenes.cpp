#include "testkit/graphics/scenes.h"

#include <algorithm>
#include <array>

#include "testkit/graphics/draw.h"

namespace testkit {
namespace {

// The corners run clockwise as seen from outside, from the top left of each face. Bits 0 to 2 of a corner say whether
// its x, y and z are positive.
constexpr unsigned kCubeFaces[6][4]{{6, 7, 5, 4}, {3, 2, 0, 1}, {7, 3, 1, 5}, {2, 6, 4, 0}, {2, 3, 7, 6}, {4, 5, 1, 0}};
constexpr float kCubeNormals[6][3]{{0, 0, 1}, {0, 0, -1}, {1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}};
constexpr std::uint8_t kFaceCoordinates[4][2]{{0, 0}, {1, 0}, {1, 1}, {0, 1}};

base::Bytes CubeCorners() {
  base::BigEndianWriter corners;
  for (unsigned corner = 0; corner < 8; ++corner)
    for (unsigned axis = 0; axis < 3; ++axis) corners.U16(corner >> axis & 1 ? 0x0100 : 0xFF00);
  return corners.Take();
}

void WriteCubeFaces() {
  for (unsigned face = 0; face < 6; ++face) {
    duvire_begin_draw(GX_QUADS, GX_VTXFMT1, 4);
    for (unsigned i = 0; i < 4; ++i) {
      PutIndex16(kCubeFaces[face][i]);
      PutIndex8(face);
      PutIndex8(i);
    }
    duvire_end_draw();
  }
}

void UseDirect(GXAttr attr, GXCompCnt count, GXCompType type) {
  GXSetVtxDesc(attr, GX_DIRECT);
  GXSetVtxAttrFmt(GX_VTXFMT0, attr, count, type, 0);
}

void PutVertex(float x, float y, float z, GXColor color) {
  PutFloats(x, y, z);
  duvire_put_color(color);
}

void Triangle() {
  UseScreenProjection();
  UseColoredVertices();
  duvire_begin_draw(GX_TRIANGLES, GX_VTXFMT0, 3);
  PutVertex(320, 80, 0, kRed);
  PutVertex(560, 400, 0, kGreen);
  PutVertex(80, 400, 0, kBlue);
  duvire_end_draw();
}

void Strip() {
  Triangle();
  duvire_begin_draw(GX_TRIANGLESTRIP, GX_VTXFMT0, 4);
  for (const float x : {80.0f, 560.0f}) {
    PutVertex(x, 460, 0, kYellow);
    PutVertex(x, 420, 0, kYellow);
  }
  duvire_end_draw();
}

void Cube() {
  constexpr float kCosine = 0.8660254f, kSine = 0.5f;
  constexpr float kPlace[3][4]{{kCosine, 0, kSine, 0}, {0, 1, 0, 0}, {-kSine, 0, kCosine, -4}};
  UsePerspective();
  GXLoadPosMtxImm(kPlace, GX_PNMTX0);
  GXLoadNrmMtxImm(kPlace, GX_PNMTX0);
  GXTexObj texture = QuarteredTexture();
  UseTexture(texture);
  DrawCube();
}

void Copy() {
  constexpr std::uint16_t kSide = 128;
  UseScreenProjection();
  UseColoredVertices();
  DrawRect({0, 0, kSide, kSide}, kRed);
  DrawRect({0, 0, kSide / 2, kSide / 2}, kGreen);

  void* const address = MainMemory(GXGetTexBufferSize(kSide, kSide, GX_TF_RGB565, false, 0)).data();
  GXSetTexCopySrc(0, 0, kSide, kSide);
  GXSetTexCopyDst(kSide, kSide, GX_TF_RGB565, false);
  GXCopyTex(address, true);

  GXTexObj copy;
  GXInitTexObj(&copy, address, kSide, kSide, GX_TF_RGB565, GX_CLAMP, GX_CLAMP, false);
  UseTexture(copy);
  DrawTexturedRect({320, 240, 320 + kSide, 240 + kSide});
}

void Fog() {
  constexpr std::uint16_t kRange[10]{128, 128, 128, 128, 128, 128, 128, 128, 128, 128};
  UseScreenProjection();
  UseColoredVertices();
  GXSetFog(GX_FOG_ORTHO_LIN, 0, 1, 0, 1, kBlue);
  GXSetFogRangeAdj(true, 320, kRange);
  DrawRect(kWholeScreen, kWhite, -0.5f);
}

constexpr Scene kScenes[]{{"init", [] {}}, {"triangle", Triangle}, {"strip", Strip},
                          {"cube", Cube},  {"copy", Copy},         {"fog", Fog}};

} // namespace

void UseScreenProjection() {
  constexpr float kProjection[]{GX_ORTHOGRAPHIC, 2.0f / 640, -1, -2.0f / 480, 1, -1, -1};
  GXSetProjectionv(kProjection);
}

void UsePerspective() {
  constexpr float kNear = 1, kFar = 100;
  constexpr float kProjection[]{
      GX_PERSPECTIVE, 0.75f, 0, 1, 0, -kNear / (kFar - kNear), -kFar * kNear / (kFar - kNear)};
  GXSetProjectionv(kProjection);
}

void UseColoredVertices() {
  GXClearVtxDesc();
  UseDirect(GX_VA_POS, GX_POS_XYZ, GX_F32);
  UseDirect(GX_VA_CLR0, GX_CLR_RGBA, GX_RGBA8);
  GXSetNumChans(1);
  GXSetNumTexGens(0);
  GXSetNumTevStages(1);
  GXSetTevOrder(GX_TEVSTAGE0, GX_TEXCOORD_NULL, GX_TEXMAP_NULL, GX_COLOR0A0);
  GXSetTevOp(GX_TEVSTAGE0, GX_PASSCLR);
}

void DrawRect(ScreenRect rect, GXColor color, float z) {
  duvire_begin_draw(GX_QUADS, GX_VTXFMT0, 4);
  PutVertex(rect.left, rect.top, z, color);
  PutVertex(rect.right, rect.top, z, color);
  PutVertex(rect.right, rect.bottom, z, color);
  PutVertex(rect.left, rect.bottom, z, color);
  duvire_end_draw();
}

void UseTexture(GXTexObj& texture) {
  GXClearVtxDesc();
  UseDirect(GX_VA_POS, GX_POS_XYZ, GX_F32);
  UseDirect(GX_VA_TEX0, GX_TEX_ST, GX_F32);
  GXLoadTexObj(&texture, GX_TEXMAP0);
  GXSetNumChans(0);
  GXSetNumTexGens(1);
  GXSetNumTevStages(1);
  GXSetTevOrder(GX_TEVSTAGE0, GX_TEXCOORD0, GX_TEXMAP0, GX_COLOR_NULL);
  GXSetTevOp(GX_TEVSTAGE0, GX_REPLACE);
}

void DrawTexturedRect(ScreenRect rect) {
  duvire_begin_draw(GX_QUADS, GX_VTXFMT0, 4);
  for (const auto& [s, t] : kFaceCoordinates)
    PutFloats(s ? rect.right : rect.left, t ? rect.bottom : rect.top, 0, s, t);
  duvire_end_draw();
}

void ClearScreen(GXColor color) {
  constexpr std::uint8_t kAll =
      GX_DUVIRE_CLEAR_WHOLE | GX_DUVIRE_CLEAR_COLOR | GX_DUVIRE_CLEAR_ALPHA | GX_DUVIRE_CLEAR_DEPTH;
  duvire::gx::fifo::write_extension(GX_DUVIRE_CLEAR_RECT, kAll, 0u, 0u, 0u, 0u, color.r, color.g, color.b, color.a,
                                    0xFFFFFFu);
}

GXTexObj QuarteredTexture() {
  base::BigEndianWriter tiles; // of 4 x 4 texels
  for (const std::uint16_t color : std::array<std::uint16_t, 4>{0xF800, 0x07E0, 0x001F, 0xFFFF})
    for (int texel = 0; texel < 16; ++texel) tiles.U16(color);
  GXTexObj texture;
  GXInitTexObj(&texture, InMainMemory(tiles.bytes()).data(), 8, 8, GX_TF_RGB565, GX_CLAMP, GX_CLAMP, false);
  GXInitTexObjFilter(&texture, GX_NEAR, GX_NEAR);
  return texture;
}

void DrawCube() {
  constexpr GXVtxDescList kDescriptor[]{
      {GX_VA_POS, GX_INDEX16}, {GX_VA_NRM, GX_INDEX8}, {GX_VA_TEX0, GX_INDEX8}, {GX_VA_NULL}};
  constexpr GXVtxAttrFmtList kFormat[]{{GX_VA_POS, GX_POS_XYZ, GX_S16, 8},
                                       {GX_VA_NRM, GX_NRM_XYZ, GX_F32},
                                       {GX_VA_TEX0, GX_TEX_ST, GX_U8},
                                       {GX_VA_NULL}};
  constexpr std::uint32_t kUnsized = 0xFFFFFFFF;
  static const base::ByteView corners = InMainMemory(CubeCorners());
  static const base::ByteView faces = RecordList(WriteCubeFaces);

  GXClearVtxDesc();
  GXSetVtxDescv(kDescriptor);
  GXSetVtxAttrFmtv(GX_VTXFMT1, kFormat);
  GXSetArray(GX_VA_POS, corners.data(), kUnsized, 6, false);
  GXSetArray(GX_VA_NRM, kCubeNormals, sizeof kCubeNormals, sizeof kCubeNormals[0], true);
  GXSetArray(GX_VA_TEX0, kFaceCoordinates, sizeof kFaceCoordinates, sizeof kFaceCoordinates[0], false);
  CallList(faces);
}

const Scene* FindScene(std::string_view name) {
  const auto scene = std::ranges::find(kScenes, name, &Scene::name);
  return scene != std::end(kScenes) ? scene : nullptr;
}

} // namespace testkit
