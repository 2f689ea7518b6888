// Tests the calls that only compute, or only fill the caller's objects.
#include <gmock/gmock.h>

#include "duvire/console/texture_object.h"
#include "duvire/gx/api/gx.h"

namespace {

using duvire::gx::contents;
using testing::FloatNear;
using testing::Pointwise;

// Expects the factors of a0 + a1 * c + a2 * c * c, where c is the cosine of the angle. At 60
// degrees c is 0.5, so the flat spot's -500 + 1000 * c reaches 0 right at the cutoff. Cutoffs of 0
// or above 90 give 1, 0, 0, which is the same light at every angle.
TEST(LightObjects, AttenuateByAngle) {
  const struct {
    float cutoff;
    GXSpotFn function;
    std::array<float, 3> expected;
  } cases[]{{60, GX_SP_FLAT, {-500, 1000, 0}}, {60, GX_SP_COS2, {0, -1, 2}},   {60, GX_SP_SHARP, {-3, 8, -4}},
            {60, GX_SP_RING1, {-8, 24, -16}},  {60, GX_SP_RING2, {-1, 8, -8}}, {90, GX_SP_COS, {0, 1, 0}},
            {90.5f, GX_SP_COS, {1, 0, 0}},     {0, GX_SP_COS, {1, 0, 0}}};
  for (const auto& [cutoff, function, expected] : cases) {
    GXLightObj light{};
    GXInitLightSpot(&light, cutoff, function);
    // The cosine of 60 degrees isn't exactly 0.5 in floats, and the flat spot multiplies the error
    // by 1000, so the factors are compared with a tolerance.
    EXPECT_THAT((std::array{light.a0, light.a1, light.a2}), Pointwise(FloatNear(1e-3f), expected))
        << cutoff << " " << function;
  }
}

TEST(LightObjects, AttenuateByDistance) {
  const auto factors = [](float brightness, GXDistAttnFn function) {
    GXLightObj light{};
    GXInitLightDistAttn(&light, 4, brightness, function);
    return std::array{light.k0, light.k1, light.k2};
  };
  EXPECT_EQ(factors(0.5f, GX_DA_GENTLE), (std::array{1.f, 0.25f, 0.f}));
  EXPECT_EQ(factors(0.5f, GX_DA_STEEP), (std::array{1.f, 0.f, 0.0625f}));
  EXPECT_EQ(factors(1.5f, GX_DA_GENTLE), (std::array{1.f, 0.f, 0.f}));
}

// The half angle is the sum of the reversed direction and the eye's axis, here (0, 0, -1) + (0, 0,
// 1). That sum has no length to divide by, so the test wants zeros. The position is still the
// reversed direction times 1048576.
TEST(LightObjects, HaveNoHalfAngleWhenTheyShineAtTheEye) {
  GXLightObj light{};
  GXInitSpecularDir(&light, 0, 0, 1);
  EXPECT_EQ((std::array{light.dx, light.dy, light.dz, light.pz}), (std::array{0.f, 0.f, 0.f, -1048576.f}));
}

// The values come back rounded or clamped to their fields. The smallest LOD counts sixteenths, so
// 1.53 becomes 24 / 16 = 1.5, and the largest stops at 10. The bias is a signed byte of 32nds: 5
// becomes 127 / 32 = 3.96875, while -5 can go down to -128 / 32 = -4.
TEST(TextureObjects, GiveBackWhatTheRegistersCanHold) {
  GXTexObj texture;
  GXInitTexObj(&texture, nullptr, 256, 256, GX_TF_I4, GX_CLAMP, GX_CLAMP, true);
  EXPECT_EQ(GXGetTexObjMaxLOD(&texture), 8);
  // Each filter has to survive the way into the register's code and back.
  for (const GXTexFilter filter :
       {GX_NEAR, GX_LINEAR, GX_NEAR_MIP_NEAR, GX_LIN_MIP_NEAR, GX_NEAR_MIP_LIN, GX_LIN_MIP_LIN}) {
    GXInitTexObjLOD(&texture, filter, GX_LINEAR, 1.53f, 12, 5, true, true, GX_ANISO_2);
    GXTexFilter min, mag;
    float min_lod, max_lod, bias;
    std::uint8_t clamp, edge;
    GXAnisotropy anisotropy;
    GXGetTexObjLODAll(&texture, &min, &mag, &min_lod, &max_lod, &bias, &clamp, &edge, &anisotropy);
    EXPECT_THAT(std::tuple(min, mag, min_lod, max_lod, bias, clamp, edge, anisotropy),
                testing::FieldsAre(filter, GX_LINEAR, 1.5f, 10, 3.96875f, 1, 1, GX_ANISO_2));
  }
  GXInitTexObjLODBias(&texture, -5);
  EXPECT_EQ(GXGetTexObjLODBias(&texture), -4);
}

TEST(TextureObjects, AreNewWhenInitialisedAndNewerWithOtherData) {
  GXTexObj texture;
  GXInitTexObj(&texture, nullptr, 8, 8, GX_TF_I4, GX_CLAMP, GX_CLAMP, false);
  // A reference into `texture`, so the checks below see what the later calls do to the same
  // object.
  const GXTexObj_& object = contents(texture);
  const std::uint32_t id = object.objectId;
  // User data leaves the version alone. Only the new image data raises it, from 1 to 2.
  GXInitTexObjUserData(&texture, &texture);
  GXInitTexObjData(&texture, "");
  EXPECT_THAT(std::tuple(object.objectId, object.version, GXGetTexObjUserData(&texture)),
              testing::FieldsAre(id, 2, &texture));
  // A second initialisation takes the next id, starts again at version 1 and drops the user data.
  GXInitTexObj(&texture, nullptr, 8, 8, GX_TF_I4, GX_CLAMP, GX_CLAMP, false);
  EXPECT_THAT(std::tuple(object.objectId, object.version, GXGetTexObjUserData(&texture)),
              testing::FieldsAre(id + 1, 1, nullptr));
}

TEST(TextureObjects, TakeWholeTiles) {
  EXPECT_EQ(GXGetTexBufferSize(640, 480, GX_TF_RGBA8, false, 0), 1228800);
  EXPECT_EQ(GXGetTexBufferSize(640, 480, GX_TF_RGB565, false, 0), 614400);
  // Tiles of 8 by 4 texels cover 9 by 5 with two columns and two rows.
  EXPECT_EQ(GXGetTexBufferSize(9, 5, GX_CTF_Z8L, false, 0), 4 * 32);
  // Levels of 8, 4, 2 and 1 texels take a tile of 32 bytes each. Counting stops at 1 by 1,
  // although ten levels are allowed.
  EXPECT_EQ(GXGetTexBufferSize(8, 8, GX_TF_CMPR, true, 10), 4 * 32);
  // Two levels: 16 by 2 takes two tiles and 8 by 1 takes one.
  EXPECT_EQ(GXGetTexBufferSize(16, 2, GX_TF_I4, true, 2), 3 * 32);
  EXPECT_EQ(GXGetTexBufferSize(8, 8, GX_TF_CMPR, true, 0), 0);
}

// `kPlace` moves the point to (2, 1, -2). In perspective, x is 2 * 0.5 - 2 * 0.25 = 0.5 and is
// halved by the depth of 2, so the screen gets 10 + 100 + 0.25 * 100 = 135. The orthographic x is
// 2 * 0.5 + 0.25 = 1.25 without a division, which gives 235.
TEST(Projection, FindsAPointOnTheScreen) {
  constexpr float kPlace[3][4]{{1, 0, 0, 1}, {0, 1, 0, 0}, {0, 0, 1, -2}}, kViewport[]{10, 20, 200, 100, 0, 1};
  const auto project = [&](float type) {
    const float projection[]{type, 0.5f, 0.25f, 1, 0, 0.25f, 0};
    std::array<float, 3> screen;
    GXProject(1, 1, 0, kPlace, projection, kViewport, &screen[0], &screen[1], &screen[2]);
    return screen;
  };
  EXPECT_EQ(project(GX_PERSPECTIVE), (std::array{135.f, 45.f, 0.75f}));
  EXPECT_EQ(project(GX_ORTHOGRAPHIC), (std::array{235.f, 20.f, 0.5f}));
}

TEST(RenderModes, ScaleToNoMoreLinesThanWanted) {
  EXPECT_EQ(GXGetNumXfbLines(480, 1), 480);
  EXPECT_EQ(GXGetNumXfbLines(480, 1.6f), 768); // a step of 160, whose odd part divides the height
  EXPECT_EQ(GXGetNumXfbLines(480, 4), 1024);
  EXPECT_EQ(GXGetYScaleFactor(480, 480), 1);
  // Turning a height into a scale and back may lose lines to rounding, but no more than four.
  for (std::uint16_t lines = 480; lines <= 576; ++lines)
    EXPECT_THAT(lines - GXGetNumXfbLines(480, GXGetYScaleFactor(480, lines)), testing::Le(4)) << lines;

  // Nonsense comes to an end.
  EXPECT_EQ(GXGetNumXfbLines(480, 0), 0);
  EXPECT_GT(GXGetYScaleFactor(1, 65535), 0);
  EXPECT_GT(GXGetYScaleFactor(65535, 1), 0);
}

// Source and target are the same object, so the call has to work in place. With `xfb_mode` 0 a
// margin of 10 takes only 10 lines from the frame buffer's height, 460 to 450.
TEST(RenderModes, ShrinkForOverscan) {
  GXRenderModeObj mode = GXPal528IntDf;
  GXAdjustForOverscan(&mode, &mode, 8, 10);
  EXPECT_THAT(std::tuple(mode.fb_width, mode.efb_height, mode.xfb_height, mode.vi_x_origin, mode.vi_y_origin,
                         mode.vi_width, mode.vi_height),
              testing::FieldsAre(688, 506, 460, 48, 10, 624, 460));
  mode.xfb_mode = 0;
  GXAdjustForOverscan(&mode, &mode, 0, 10);
  EXPECT_EQ(mode.xfb_height, 450);
}

} // namespace
