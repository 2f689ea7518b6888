#include "duvire/gx/state/mapping.h"

#include "duvire/gx/fifo/tests/in_frame.h"
#include "duvire/os/os.h"

namespace duvire::gx {
namespace {

using namespace testkit;
using testing::FieldsAre;

class Widescreen : public InFrame {
protected:
  Widescreen() : InFrame(Config(1280, 720)) {
    gfx::efb::set_wide_aspect(-1);
    NextFrame();
    UseScreenProjection();
    UseColoredVertices();
  }
  ~Widescreen() override { gfx::efb::set_wide_aspect(0); }

  static bool IsStretched(ScreenRect rect, float z = 0) {
    DrawRect(rect, kRed, z);
    GXDrawDone();
    return g_wideStretchDraw;
  }

  const CopyTextureRef& Copy(std::uint16_t left, std::uint16_t width) {
    GXSetTexCopySrc(left, 0, width, 480);
    GXSetTexCopyDst(320, 240, GX_TF_RGBA8, false);
    GXCopyTex(MEM1Start, false);
    GXDrawDone();
    return state_.copyTextures.at(MEM1Start);
  }
};

TEST_F(Widescreen, WidensTheFullWidthAndCentresTheRest) {
  EXPECT_THAT(wide_map(), FieldsAre(true, 640, 1280, 2, 1.5f, 0.75f));
  EXPECT_THAT(map_logical_viewport({0, 0, 640, 480, 0.25f, 1}), FieldsAre(0, 0, 1280, 720, 0.25f, 1));
  EXPECT_THAT(map_logical_viewport({100, 50, 200, 100, 0, 1}), FieldsAre(310, 75, 300, 150, 0, 1));
  EXPECT_THAT(map_logical_viewport({1, 1, 1, 0, 0, 1}), FieldsAre(161, 1, 2, 1, 0, 1));
  EXPECT_THAT(map_logical_scissor({-5, -5, 700, 600}), FieldsAre(0, 0, 1280, 792)); // all 528 lines
  EXPECT_THAT(map_logical_scissor({1, 1, 2, 2}), FieldsAre(161, 1, 4, 4));
  EXPECT_THAT(map_logical_scissor({100, 2'000'000'000, -50, 2'000'000'000}), FieldsAre(310, 792, 0, 0));

  EXPECT_FALSE(IsStretched({}));
  EXPECT_EQ(wide_projection_scale(), 0.75f);
  GXSetViewport(0, 0, 320, 480, 0, 1);
  GXDrawDone();
  EXPECT_EQ(wide_projection_scale(), 1);
}

TEST_F(Widescreen, IsOffOffscreenAndWithNativeCoordinates) {
  fifo::write_extension(GX_DUVIRE_BEGIN_OFFSCREEN, 64u, 32u);
  GXDrawDone();
  EXPECT_THAT(map_logical_scissor({1, 2, 300, 4}), FieldsAre(1, 2, 63, 4));
  fifo::write_extension(GX_DUVIRE_END_OFFSCREEN);

  set_viewport_policy(DUVIRE_VIEWPORT_NATIVE);
  GXDrawDone();
  EXPECT_TRUE(wide_map().active);
  NextFrame();
  EXPECT_FALSE(wide_map().active);
  EXPECT_THAT(map_logical_viewport({0.5f, 0, 10, 10, 0, 1}), FieldsAre(0.5f, 0, 10, 10, 0, 1));
}

TEST_F(InFrame, AnOffscreenPassHasAViewOfItsOwn) {
  constexpr gfx::ClipRect kScene{10, 20, 30, 40}, kPass{0, 0, 8, 8};
  const auto set_scissor = [](const gfx::ClipRect& rect) {
    GXSetScissor(static_cast<std::uint32_t>(rect.x), static_cast<std::uint32_t>(rect.y),
                 static_cast<std::uint32_t>(rect.width), static_cast<std::uint32_t>(rect.height));
    GXDrawDone();
  };
  GXSetViewport(0, 0, 320, 240, 0, 1);
  set_scissor(kScene);
  for (int pass = 0; pass < 2; ++pass) {
    fifo::write_extension(GX_DUVIRE_BEGIN_OFFSCREEN, 64u, 32u);
    GXDrawDone();
    EXPECT_EQ(state_.renderViewport, (webgpu::Viewport{0, 0, 64, 32, 0, 1}));
    EXPECT_EQ(state_.renderScissor, (gfx::ClipRect{0, 0, 64, 32}));
    set_scissor(kScene);
    EXPECT_EQ(state_.logicalScissor, kScene) << "as in the scene, but not as before";
    GXSetViewport(0, 0, 8, 8, 0, 1);
    set_scissor(kPass);
  }
  fifo::write_extension(GX_DUVIRE_END_OFFSCREEN);
  NextFrame();
  EXPECT_EQ(state_.renderViewport, (webgpu::Viewport{0, 0, 320, 240, 0, 1}));
  EXPECT_EQ(state_.renderScissor, kScene);
  set_scissor(kPass);
  EXPECT_EQ(state_.renderScissor, kPass);
}

TEST_F(Widescreen, StretchesWhatCoversTheScreen) {
  EXPECT_TRUE(IsStretched({0, 100, 640, 120}));
  EXPECT_EQ(wide_projection_scale(), 1);
  EXPECT_FALSE(IsStretched({10, 0, 640, 480}));

  UsePerspective();
  constexpr ScreenRect kFillsTheView{-8 / 3.0f, 2, 8 / 3.0f, -2};
  EXPECT_FALSE(IsStretched(kFillsTheView, -2));
  GXSetBlendMode(GX_BM_BLEND, GX_BL_SRCALPHA, GX_BL_INVSRCALPHA, GX_LO_CLEAR);
  EXPECT_TRUE(IsStretched(kFillsTheView, -2));
  EXPECT_FALSE(IsStretched(kFillsTheView, -1.5f)); // a wall that reaches beyond the view
}

TEST_F(Widescreen, ReadsIndexedPositionsOnlyWithinTheirArray) {
  const std::vector<std::int16_t> corners{0, 0, 640 * 4, 0};
  const auto stretched = [&](std::uint32_t size) {
    GXSetArray(GX_VA_POS, corners.data(), size, 4, true);
    duvire_begin_draw(GX_LINES, GX_VTXFMT0, 2);
    for (const unsigned index : {0u, 1u}) {
      PutIndex8(index);
      duvire_put_color(kRed);
    }
    GXDrawDone();
    return g_wideStretchDraw;
  };
  GXSetVtxDesc(GX_VA_POS, GX_INDEX8);
  GXSetVtxAttrFmt(GX_VTXFMT0, GX_VA_POS, GX_POS_XY, GX_S16, 2);
  EXPECT_TRUE(stretched(8));
  EXPECT_FALSE(stretched(7));
}

TEST_F(Widescreen, StretchesCopiesOfTheWholeWidthButNoPictures) {
  EXPECT_THAT(Copy(10, 320), FieldsAre(testing::_, testing::_, FieldsAre(MEM1Start, 480, 360, GX_TF_RGBA8), 320, 240,
                                       GX_PF_RGB8_Z24, 0));
  EXPECT_THAT(Copy(0, 640).key, FieldsAre(MEM1Start, 640, 360, GX_TF_RGBA8));
  EXPECT_EQ(wide_copy_uv_scale(MEM1Start), 0.75f);

  const auto stretched = [](const void* image, ScreenRect rect) {
    GXTexObj texture;
    GXInitTexObj(&texture, image, 320, 240, GX_TF_RGBA8, GX_CLAMP, GX_CLAMP, false);
    UseTexture(texture);
    DrawTexturedRect(rect);
    GXDrawDone();
    return g_wideStretchDraw;
  };
  EXPECT_FALSE(stretched(MEM1Start + 32, kWholeScreen));
  EXPECT_TRUE(stretched(MEM1Start, {0, 0, 10, 10}));
  EXPECT_EQ(wide_copy_uv_scale(MEM1Start), 0);
}

} // namespace
} // namespace duvire::gx
