// Follows each call from its arguments to the decoded state: what it changes there, and that it changes nothing else.
#include "duvire/gx/fifo/tests/in_frame.h"
#include "duvire/os/os.h"

namespace duvire::gx {
namespace {

using testing::ElementsAreArray;

// One call or group of calls and the lines by which the decoded state should then differ, in
// order. `calls` is a plain function pointer, so the lambdas can't capture anything and use
// constants or locals of their own. Empty `changes` means that the decoded state must stay as it
// was.
struct Row {
  void (*calls)();
  std::vector<std::string> changes;
};

// Runs tables of rows against the state that `InFrame` decodes. A row goes through the real calls
// and is judged by the description of what changed, so a bit that spills into a neighbouring field
// shows up as an extra line.
class Calls : public InFrame {
protected:
  // Each row starts from the state that `GXInit` makes.
  void Check(std::initializer_list<Row> rows) {
    // The order matters: `GXDrawDone` finishes what the last row wrote before `state_` is emptied,
    // and `GXInit` then fills it again. Otherwise a row could inherit leftovers. A failure names
    // the row by its index, counted from 0.
    for (const Row& row : rows) {
      GXDrawDone();
      state_ = {};
      GXInit(nullptr, 0);
      EXPECT_THAT(Changes(row.calls), ElementsAreArray(row.changes)) << "row " << &row - rows.begin();
    }
  }
};

// Sixteen different values, so that a swapped row or column can't go unnoticed. The matrix also
// serves as data outside the console's memory, which the descriptions call "at host" instead of
// giving an address.
constexpr float kMatrix[4][4]{{1, 2, 3, 4}, {5, 6, 7, 8}, {9, 10, 11, 12}, {13, 14, 15, 16}};
constexpr GXColor kColor{1, 2, 3, 4};

// Gives a place in the console's memory, which the descriptions show by its offset.
void* Memory(std::uint32_t offset) { return OSPhysicalToCached(offset); }

// The fraction of a normal follows from its type and not from the argument: 3 passed with `GX_S16`
// reads back as 14. Setting a position in format 2 also lists attribute 10, whose fraction of 6 is
// implied in the same way.
TEST_F(Calls, VertexFormats) {
  Check({
      {[] { GXSetVtxDesc(GX_VA_TEX7MTXIDX, GX_DIRECT); }, {"descriptor 8: 1"}},
      {[] { GXSetVtxDesc(GX_VA_CLR1, GX_INDEX8); }, {"descriptor 12: 2"}},
      {[] { GXSetVtxDesc(GX_VA_NBT, GX_INDEX16); }, {"descriptor 10: 3"}},
      {[] {
         // Both entries concern descriptor 10. It stays 1, so taking away `GX_VA_NBT` mustn't take
         // away the normal set before it. `GX_VA_NULL` ends the list.
         constexpr GXVtxDescList kList[]{
             {GX_VA_NRM, GX_DIRECT}, {GX_VA_NBT, GX_NONE}, {GX_VA_TEX7, GX_INDEX16}, {GX_VA_NULL}};
         GXSetVtxDescv(kList);
       },
       {"descriptor 10: 1", "descriptor 20: 3"}},
      {[] {
         // Clearing has to bring back the descriptors that `GXInit` left, so the three settings
         // before it leave no trace.
         GXSetVtxDesc(GX_VA_POS, GX_INDEX8);
         GXSetVtxDesc(GX_VA_NRM, GX_INDEX8);
         GXSetVtxDesc(GX_VA_TEX0, GX_INDEX8);
         GXClearVtxDesc();
       },
       {}},
      {[] { GXSetVtxAttrFmt(GX_VTXFMT2, GX_VA_POS, GX_POS_XYZ, GX_S16, 31); },
       {"format 2 attribute 9: count 1 type 3 fraction 31", "format 2 attribute 10: count 0 type 0 fraction 6"}},
      {[] { GXSetVtxAttrFmt(GX_VTXFMT7, GX_VA_NBT, GX_NRM_NBT3, GX_S16, 3); },
       {"format 7 attribute 10: count 2 type 3 fraction 14"}},
      {[] {
         // The two entries for the normal write the same attribute and the later one wins, which
         // gives count 1 and type 4. The fraction of 9 given to a color is dropped and reads back
         // as 0.
         constexpr GXVtxAttrFmtList kList[]{{GX_VA_NRM, GX_NRM_NBT3, GX_S8},
                                            {GX_VA_NRM, GX_NRM_NBT, GX_F32},
                                            {GX_VA_CLR0, GX_CLR_RGBA, GX_RGBA8, 9},
                                            {GX_VA_CLR1, GX_CLR_RGB, GX_RGBX8},
                                            {GX_VA_NULL}};
         GXSetVtxAttrFmtv(GX_VTXFMT0, kList);
         // The fractions 24 to 31 differ for each coordinate, so one that lands in another's field
         // is noticed. The largest, 31, fills five bits.
         for (std::uint8_t i = 0; i < 8; ++i)
           GXSetVtxAttrFmt(GX_VTXFMT0, GXAttr{GX_VA_TEX0 + i}, GX_TEX_ST, GX_F32, static_cast<std::uint8_t>(24 + i));
       },
       {"format 0 attribute 10: count 1 type 4 fraction 0", "format 0 attribute 11: count 1 type 5 fraction 0",
        "format 0 attribute 12: count 0 type 2 fraction 0", "format 0 attribute 13: count 1 type 4 fraction 24",
        "format 0 attribute 14: count 1 type 4 fraction 25", "format 0 attribute 15: count 1 type 4 fraction 26",
        "format 0 attribute 16: count 1 type 4 fraction 27", "format 0 attribute 17: count 1 type 4 fraction 28",
        "format 0 attribute 18: count 1 type 4 fraction 29", "format 0 attribute 19: count 1 type 4 fraction 30",
        "format 0 attribute 20: count 1 type 4 fraction 31"}},
      {[] { GXSetArray(GX_VA_NBT, Memory(0x40), 72, 36, false); }, {"array 10: at 0x40 size 72 stride 36 big"}},
      {[] { GXSetArray(GX_LIGHT_ARRAY, kMatrix, 0xFFFFFFFF, 64, true); },
       {"array 24: at host size open stride 64 little"}},
      {GXInvalidateVtxCache, {}},
  });
}

// For a bump generator the type carries the light and the source names another coordinate.
// `GX_TG_TEXCOORD0 + 1` therefore reads back as bump 1 and not as an ordinary source.
TEST_F(Calls, GeneratorsLinesAndPoints) {
  Check({
      {[] { GXSetTexCoordGen2(3, GX_TG_MTX3x4, GX_TG_NRM, 33, true, 67); },
       {"generator 3: type 0 source 1 matrix 33 post 67 normalize 1 bump 0"}},
      {[] { GXSetTexCoordGen2(4, GX_TG_MTX2x4, GX_TG_TANGENT, 57, false, 125); },
       {"generator 4: type 1 source 3 matrix 57 post 125 normalize 0 bump 0"}},
      {[] { GXSetTexCoordGen2(7, GX_TG_BUMP0 + 5, GX_TG_TEXCOORD0 + 1, 60, false, 125); },
       {"generator 7: type 7 source 4 matrix 60 post 125 normalize 0 bump 1"}},
      {[] { GXSetTexCoordGen2(0, GX_TG_SRTG, GX_TG_COLOR1, 60, false, 125); },
       {"generator 0: type 10 source 20 matrix 60 post 125 normalize 0 bump 0"}},
      {[] { GXSetNumTexGens(8); }, {"generators: 8"}},
      {[] { GXSetLineWidth(200, 5); }, {"lines: width 200 offset 5 half aspect 0"}},
      {[] { GXSetPointSize(201, 4); }, {"points: size 201 offset 4"}},
      {[] { GXEnableTexOffsets(6, false, true); }, {"coordinate 6: 1 x 1 bias 0 0 cylinder 0 0 offsets 0 1"}},
  });
}

// The calls number matrices by their rows, three to a matrix, so 27 is position matrix 9. Texture
// matrices start at row 30 and post matrices at 64: 57 is (57 - 30) / 3 = 9 and 121 is (121 - 64)
// / 3 = 19. A projection takes just six elements, with the third column for perspective and the
// fourth for orthographic. Viewport depths are clamped to 0 and 1, and a jitter with field 0 moves
// the viewport up half a line.
TEST_F(Calls, Transforms) {
  Check({
      {[] { GXSetProjection(kMatrix, GX_PERSPECTIVE); }, {"projection: type 0, 1 0 3 0 0 6 7 0 0 0 11 12 0 0 -1 0"}},
      {[] { GXSetProjection(kMatrix, GX_ORTHOGRAPHIC); }, {"projection: type 1, 1 0 0 4 0 6 0 8 0 0 11 12 0 0 0 1"}},
      {[] {
         // The first element is the type. Here 0.5 must count as orthographic, so the call may not
         // cut it to the integer 0 before comparing.
         GXSetProjectionv(std::array{0.5f, 2.f, 3.f, 4.f, 5.f, 6.f, 7.f}.data());
       },
       {"projection: type 1, 2 0 0 3 0 4 0 5 0 0 6 7 0 0 0 1"}},
      {[] { GXLoadPosMtxImm(kMatrix, 27); }, {"position matrix 9: 1 2 3 4 5 6 7 8 9 10 11 12"}},
      {[] { GXLoadNrmMtxImm(kMatrix, 27); }, {"normal matrix 9: 1 2 3 0 5 6 7 0 9 10 11 0"}},
      {[] {
         // Index 1 with a stride of 16 bytes starts at the second row. The twelve floats from
         // there end exactly at the end of `kMatrix`.
         GXSetArray(GX_POS_MTX_ARRAY, kMatrix, sizeof kMatrix, 16, true);
         GXLoadPosMtxIndx(1, 3);
       },
       {"array 21: at host size 64 stride 16 little", "position matrix 1: 5 6 7 8 9 10 11 12 13 14 15 16"}},
      {[] {
         // Index 7 with a stride of 4 starts at the eighth float, and the nine floats 8 to 16 use
         // up the array. The fourth column isn't loaded and shows as 0.
         GXSetArray(GX_NRM_MTX_ARRAY, kMatrix, sizeof kMatrix, 4, true);
         GXLoadNrmMtxIndx3x3(7, 6);
       },
       {"array 22: at host size 64 stride 4 little", "normal matrix 2: 8 9 10 0 11 12 13 0 14 15 16 0"}},
      {[] { GXLoadTexMtxImm(kMatrix, 57, GX_MTX2x4); }, {"texture matrix 9: 1 2 3 4 5 6 7 8 0 0 0 0"}},
      {[] { GXLoadTexMtxImm(kMatrix, 121, GX_MTX3x4); }, {"post matrix 19: 1 2 3 4 5 6 7 8 9 10 11 12"}},
      {[] { GXSetCurrentMtx(21); }, {"current matrix: 7"}},
      {[] { GXSetViewport(10, 20, 300, 200, 0.25f, 2); }, {"viewport: 10 20 300 200 0.25 1"}},
      {[] { GXSetViewportJitter(0, 20, 640, 480, -1, 0.5f, 0); }, {"viewport: 0 19.5 640 480 0 0.5"}},
      {[] { GXSetZScaleOffset(0.5f, 0.25f); }, {"viewport: 0 0 640 480 0.25 0.75"}},
  });
}

// `GX_COLOR1A1` sets channels 1 and 3 together. With `GX_AF_SPEC` the diffuse function reads back
// as 0, even though `GX_DF_SIGN` was passed.
TEST_F(Calls, Lighting) {
  Check({
      {[] {
         // The mask 0x81 has two bits set, and the highest one decides, so light 7 is loaded. The
         // direction is stored reversed, which is why (1, 0, -1) reads back as -1 0 1.
         GXLightObj light{};
         GXInitLightColor(&light, kColor);
         GXInitLightPos(&light, 5, 6, 7);
         GXInitLightDir(&light, 1, 0, -1);
         GXInitLightAttn(&light, 8, 9, 10, 11, 12, 13);
         GXLoadLightObjImm(&light, 0x81);
       },
       {"light 7: color 1 2 3 4 at 5 6 7 towards -1 0 1 angle 8 9 10 distance 11 12 13"}},
      {[] {
         // The half angle is (0, -1, 1) divided by the root of 2. The spot at 60 degrees gives
         // -0.5 / 0.5 = -1 and 1 / 0.5 = 2. At distance 100 the medium falloff adds 0.005 * 100
         // and 5e-05 * 10000 to 1, which makes 2 and so half the brightness. A mask of 0 still
         // loads light 0.
         GXLightObj light{};
         GXInitSpecularDir(&light, 0, 1, 0);
         GXInitLightSpot(&light, 60, GX_SP_COS);
         GXInitLightDistAttn(&light, 100, 0.5f, GX_DA_MEDIUM);
         GXLoadLightObjImm(&light, 0);
       },
       {"light 0: color 0 0 0 0 at 0 -1.0486e+06 0 towards 0 -0.70711 0.70711 angle -1 2 0 distance 1 0.005 5e-05"}},
      {[] {
         // The first call takes only red, green and blue and the second only alpha, so the nines
         // vanish and the 7 stays. Channels 1 and 3 share the register, so both lines change.
         GXSetChanAmbColor(GX_COLOR1, kColor);
         GXSetChanAmbColor(GX_ALPHA1, {9, 9, 9, 7});
       },
       {"channel colors 1: ambient 1 2 3 7 material 255 255 255 255 lights 0x0",
        "channel colors 3: ambient 1 2 3 7 material 255 255 255 255 lights 0x0"}},
      {[] { GXSetChanMatColor(GX_COLOR0, kColor); },
       {"channel colors 0: ambient 0 0 0 0 material 1 2 3 255 lights 0x0",
        "channel colors 2: ambient 0 0 0 0 material 1 2 3 255 lights 0x0"}},
      {[] { GXSetNumChans(2); }, {"channels: 2"}},
      {[] { GXSetChanCtrl(GX_ALPHA0, true, GX_SRC_VTX, GX_SRC_REG, 0xA5, GX_DF_CLAMP, GX_AF_SPOT); },
       {"channel 2: lit 1 ambient 1 material 0 diffuse 2 attenuation 1",
        "channel colors 2: ambient 0 0 0 0 material 255 255 255 255 lights 0xa5"}},
      {[] { GXSetChanCtrl(GX_COLOR1A1, true, GX_SRC_REG, GX_SRC_VTX, 0, GX_DF_SIGN, GX_AF_SPEC); },
       {"channel 1: lit 1 ambient 0 material 1 diffuse 0 attenuation 0",
        "channel 3: lit 1 ambient 0 material 1 diffuse 0 attenuation 0"}},
  });
}

// In stage 0 `GXSetTevOp` reads color input 10 and alpha input 5, since no stage comes before it;
// later stages read input 0 instead. A comparing operation has no room for bias and scale, so
// `GX_TB_ADDHALF` and `GX_CS_SCALE_2` read back as 0. A map with `GX_TEX_DISABLE` reads back as
// 255, whatever its low bits say.
TEST_F(Calls, TextureEnvironment) {
  Check({
      {[] { GXSetTevOp(0, GX_MODULATE); },
       {"color 0: 15 8 10 15 op 0 bias 0 scale 0 clamp 1 to 0", "alpha 0: 7 4 5 7 op 0 bias 0 scale 0 clamp 1 to 0"}},
      {[] { GXSetTevOp(1, GX_DECAL); },
       {"color 1: 0 8 9 15 op 0 bias 0 scale 0 clamp 1 to 0", "alpha 1: 7 7 7 0 op 0 bias 0 scale 0 clamp 1 to 0"}},
      {[] { GXSetTevOp(15, GX_BLEND); },
       {"color 15: 0 12 8 15 op 0 bias 0 scale 0 clamp 1 to 0", "alpha 15: 7 4 0 7 op 0 bias 0 scale 0 clamp 1 to 0"}},
      {[] { GXSetTevColorIn(0, 1, 2, 13, 14); }, {"color 0: 1 2 13 14 op 0 bias 0 scale 0 clamp 1 to 0"}},
      {[] { GXSetTevAlphaIn(0, 6, 5, 2, 1); }, {"alpha 0: 6 5 2 1 op 0 bias 0 scale 0 clamp 1 to 0"}},
      {[] { GXSetTevColorOp(0, GX_TEV_SUB, GX_TB_SUBHALF, GX_CS_DIVIDE_2, false, GX_TEVREG1); },
       {"color 0: 15 15 15 8 op 1 bias 2 scale 3 clamp 0 to 2"}},
      {[] { GXSetTevAlphaOp(0, GX_TEV_COMP_BGR24_EQ, GX_TB_ADDHALF, GX_CS_SCALE_2, true, GX_TEVREG2); },
       {"alpha 0: 7 7 7 4 op 13 bias 0 scale 0 clamp 1 to 3"}},
      {[] {
         // Red 255 checks that a full byte isn't taken for a negative number in the signed
         // register.
         GXSetTevColor(GX_TEVREG2, {255, 2, 3, 4});
       },
       {"register 3: 255 2 3 4"}},
      {[] {
         // The ends of an 11-bit signed field, with -1 to check that the sign is carried over.
         GXSetTevColorS10(GX_TEVPREV, {-1024, 1023, -1, 300});
       },
       {"register 0: -1024 1023 -1 300"}},
      {[] { GXSetTevKColor(GX_KCOLOR1, kColor); }, {"konstant 1: 1 2 3 4"}},
      {[] { GXSetTevKColorSel(5, 31); }, {"selectors 5: konstant 31 0 swap 0 0"}},
      {[] { GXSetTevKAlphaSel(4, 17); }, {"selectors 4: konstant 6 17 swap 0 0"}},
      {[] { GXSetTevSwapMode(9, 1, 3); }, {"selectors 9: konstant 6 0 swap 1 3"}},
      {[] { GXSetTevSwapModeTable(3, 3, 2, 1, 0); }, {"swap table 3: 3 2 1 0"}},
      {[] { GXSetTevOrder(9, 5, 6, GX_ALPHA1); }, {"order 9: coord 5 map 6 channel 5"}},
      {[] { GXSetTevOrder(2, 1, GX_TEX_DISABLE | 3u, GX_ALPHA_BUMPN); }, {"order 2: coord 1 map 255 channel 8"}},
      {[] { GXSetNumTevStages(16); }, {"stages: 16"}},
      {[] { GXSetAlphaCompare(GX_GREATER, 200, GX_AOP_XNOR, GX_LESS, 100); }, {"alpha test: 4 200 op 3 1 100"}},
      {[] { GXSetZTexture(1, GX_TF_Z16, 5); }, {}},
  });
}

// Indirect stages run from 0 to 3, so a scale for stage 4 is ignored. `GXSetTevIndTile` turns the
// spacings 256 and 512 into 0.25 and 0.5 with an exponent of 10, as 0.25 * 1024 = 256. Its tile
// sizes become the wraps: 32 gives 4, while 8 gives 6.
TEST_F(Calls, IndirectTexturing) {
  Check({
      {[] { GXSetNumIndStages(4); }, {"indirect stages: 4"}},
      {[] { GXSetIndTexOrder(3, 5, 6); }, {"indirect stage 3: coord 5 map 6 scale 0 0"}},
      {[] { GXSetIndTexCoordScale(3, 8, 2); }, {"indirect stage 3: coord 0 map 0 scale 8 2"}},
      {[] { GXSetIndTexCoordScale(4, 8, 2); }, {}},
      {[] {
         // The offsets are given by rows and described by columns, hence 0.5 next to -0.5.
         // `GX_ITM_S0` doesn't name a matrix that can be loaded, so the second call changes
         // nothing.
         constexpr float kOffsets[2][3]{{0.5f, -1, 0.25f}, {-0.5f, 0, 0.75f}};
         GXSetIndTexMtx(GX_ITM_2, kOffsets, 6);
         GXSetIndTexMtx(GX_ITM_S0, kOffsets, 6);
       },
       {"indirect matrix 2: 0.5 -0.5, -1 0, 0.25 0.75 scale 6"}},
      {[] { GXSetTevIndirect(15, 3, 2, 5, 11, 6, 4, true, false, 1); },
       {"indirect 15: stage 3 format 2 bias 5 matrix 11 wrap 6 4 add 1 lod 0 alpha 1"}},
      {[] {
         // Stage 1 is set to repeat and then made direct again, which is its starting state, so
         // only stage 2 is listed.
         GXSetTevIndRepeat(1);
         GXSetTevIndRepeat(2);
         GXSetTevDirect(1);
       },
       {"indirect 2: stage 0 format 0 bias 0 matrix 0 wrap 6 6 add 1 lod 0 alpha 0"}},
      {[] { GXSetTevIndWarp(1, 2, false, true, 3); },
       {"indirect 1: stage 2 format 0 bias 0 matrix 3 wrap 6 6 add 0 lod 0 alpha 0"}},
      {[] { GXSetTevIndBumpXYZ(1, 2, 3); },
       {"indirect 1: stage 2 format 0 bias 7 matrix 3 wrap 0 0 add 0 lod 0 alpha 0"}},
      {[] { GXSetTevIndBumpST(1, 2, GX_ITM_1); },
       {"indirect 1: stage 2 format 0 bias 7 matrix 6 wrap 6 6 add 0 lod 0 alpha 0",
        "indirect 2: stage 2 format 0 bias 7 matrix 10 wrap 6 6 add 1 lod 0 alpha 0",
        "indirect 3: stage 2 format 0 bias 0 matrix 0 wrap 0 0 add 1 lod 0 alpha 0"}},
      {[] { GXSetTevIndTile(0, 1, 32, 8, 256, 512, GX_ITF_4, GX_ITM_0, GX_ITB_T, GX_ITBA_U); },
       {"indirect matrix 0: 0.25 0, 0 0.5, 0 0 scale 10",
        "indirect 0: stage 1 format 2 bias 2 matrix 1 wrap 4 6 add 0 lod 1 alpha 3"}},
  });
}

// A coordinate takes its size from the texture that a stage in use reads through it, and its bias
// is 1 in a direction that repeats. The first texture repeats only across, giving bias 1 0. Map 5
// isn't used by a stage, so its row lists no coordinate.
TEST_F(Calls, Textures) {
  Check({
      {[] {
         GXTexObj texture;
         GXInitTexObj(&texture, Memory(0x1000), 64, 32, GX_TF_RGB565, GX_REPEAT, GX_MIRROR, true);
         GXLoadTexObj(&texture, GX_TEXMAP0);
       },
       {"texture 0: 64 x 32 format 4 at 0x1000 palette 0 modes 0xd9 0x6000 flags 1",
        "coordinate 0: 64 x 32 bias 1 0 cylinder 0 0 offsets 0 0"}},
      {[] {
         // The later calls replace the address and palette 3 given at first. The LOD is held in
         // sixteenths: the largest is clamped from 12 to 10 and becomes 0xa0, the smallest, 1,
         // becomes 0x10. The bias of -5 is clamped to -4.
         GXTexObj texture;
         GXInitTexObjCI(&texture, Memory(0x1000), 1024, 8, GX_TF_C8, GX_CLAMP, GX_CLAMP, false, 3);
         GXInitTexObjData(&texture, kMatrix);
         GXInitTexObjTlut(&texture, 19);
         GXInitTexObjLOD(&texture, GX_NEAR_MIP_LIN, GX_NEAR, 1, 12, -5, true, false, GX_ANISO_4);
         GXLoadTexObj(&texture, GX_TEXMAP5);
       },
       {"texture 5: 1024 x 8 format 9 at host palette 19 modes 0x310140 0xa010 flags 0"}},
      {[] {
         // The address must be the one set last, 0x2000, while the format and the number of
         // entries survive from the initialisation.
         GXTlutObj palette;
         GXInitTlutObj(&palette, kMatrix, GX_TL_RGB5A3, 16384);
         GXInitTlutObjData(&palette, Memory(0x2000));
         GXLoadTlut(&palette, 19);
       },
       {"palette 19: 16384 entries format 2 at 0x2000"}},
      {[] {
         // Manual scaling has to come first, because wrapping a coordinate that isn't scaled by
         // hand does nothing, as the row after this one shows.
         GXSetTexCoordScaleManually(0, true, 2000, 3);
         GXSetTexCoordCylWrap(0, true, false);
         GXSetTexCoordBias(0, false, true);
         GXSetTevOrder(0, 0, 0, GX_COLOR0A0); // would scale the coordinate by its texture
       },
       {"coordinate 0: 2000 x 3 bias 0 1 cylinder 1 0 offsets 0 0"}},
      {[] { GXSetTexCoordCylWrap(1, true, true); }, {}},
      {[] {
         // The texture's size reaches coordinate 2 through an indirect stage alone. No ordinary
         // stage reads map 6, so this fails if only those are looked at when the scales are worked
         // out.
         GXTexObj texture;
         GXInitTexObj(&texture, kMatrix, 4, 2, GX_TF_I8, GX_CLAMP, GX_REPEAT, false);
         GXLoadTexObj(&texture, GX_TEXMAP6);
         GXSetIndTexOrder(0, GX_TEXCOORD2, GX_TEXMAP6);
         GXSetNumIndStages(1);
       },
       {"texture 6: 4 x 2 format 1 at host palette 0 modes 0x94 0x0 flags 0",
        "coordinate 2: 4 x 2 bias 0 1 cylinder 0 0 offsets 0 0", "indirect stages: 1",
        "indirect stage 0: coord 2 map 6 scale 0 0"}},
      {GXInvalidateTexAll, {}},
  });
}

// The fog color is sent without its alpha, so the 4 of `kColor` reads back as 255. Equal start and
// end give 0 0.5 0 instead of a division by zero. A scissor of height 0 stays empty, although its
// lower corner is stored as a position. The cull mode reads back as it was passed, so the decoder
// has to undo the swap made by `GXSetCullMode`.
TEST_F(Calls, Pixels) {
  Check({
      {[] { GXSetFog(GX_FOG_PERSP_EXP, 2, 4, 1, 5, kColor); }, {"fog: type 4, 0.625 1.25 1", "fog color: 1 2 3 255"}},
      {[] { GXSetFog(GX_FOG_PERSP_LIN, 3, 3, 1, 5, {}); }, {"fog: type 2, 0 0.5 0"}},
      {[] { GXSetFog(GX_FOG_ORTHO_EXP2, 2, 4, 1, 5, {}); }, {"fog: type 13, 2 0 0.5"}},
      {[] { GXSetFogColor(kColor); }, {"fog color: 1 2 3 255"}},
      {[] {
         // An entry has 12 bits. The last one, 0xFFFF, must come back as 4095 and not spill out of
         // its field.
         GXSetFogRangeAdj(true, 320, std::array<std::uint16_t, 10>{1, 2, 3, 4, 5, 6, 7, 8, 9, 0xFFFF}.data());
       },
       {"fog range: 1 center 320 table 1 2 3 4 5 6 7 8 9 4095"}},
      {[] { GXSetBlendMode(GX_BM_BLEND, GX_BL_INVDSTALPHA, GX_BL_ONE, GX_LO_NOOP); },
       {"blend: mode 1 factors 7 1 logic 5"}},
      {[] { GXSetBlendMode(GX_BM_LOGIC, 0, 0, 15); }, {"blend: mode 2 factors 0 0 logic 15"}},
      {[] { GXSetBlendMode(GX_BM_SUBTRACT, 0, 0, 0); }, {"blend: mode 3 factors 0 0 logic 0"}},
      {[] { GXSetColorUpdate(false); }, {"writes: color 0 alpha 1 depth 1"}},
      {[] { GXSetAlphaUpdate(false); }, {"writes: color 1 alpha 0 depth 1"}},
      {[] { GXSetZMode(false, GX_GEQUAL, false); },
       {"depth: test 0 function 6 early 1", "writes: color 1 alpha 1 depth 0"}},
      {[] { GXSetZCompLoc(false); }, {"depth: test 1 function 3 early 0"}},
      {[] { GXSetPixelFmt(GX_PF_RGB565_Z16, 3); }, {"pixel format: 2 depth 3"}},
      {[] { GXSetPixelFmt(GX_PF_V8, 0); }, {"pixel format: 6 depth 0"}},
      {[] { GXSetPixelFmt(GX_PF_YUV420, 0); }, {"pixel format: 7 depth 0"}},
      {[] { GXSetDstAlpha(true, 200); }, {"destination alpha: 200"}},
      {[] { GXSetFieldMode(true, true); }, {"lines: width 6 offset 0 half aspect 1"}},
      {[] { GXSetScissor(10, 20, 30, 0); }, {"scissor: 10 20 30 0"}},
      {[] { GXSetScissorBoxOffset(10, -20); }, {"scissor: 10 -20 640 480"}},
      {[] { GXSetCullMode(GX_CULL_FRONT); }, {"cull mode: 1"}},
      {[] { GXSetCullMode(GX_CULL_ALL); }, {"cull mode: 3"}},
      {[] {
         // Calls whose effect the decoded state doesn't describe. They are run together to show
         // that they disturb none of the fields it does.
         GXSetDither(false);
         GXSetFieldMask(false, false);
         GXSetClipMode(GX_CLIP_DISABLE);
         GXSetCoPlanar(true);
         GXPokeAlphaRead(GX_READ_NONE);
         GXPixModeSync();
         GXTexModeSync();
       },
       {}},
  });
  // 8 is the first value past the table of formats. It is tested apart from the rows because the
  // call ends in a fatal message and not in a state.
  EXPECT_EQ(FatalOf([] { GXSetPixelFmt(8, 0); }), "GXSetPixelFmt: unsupported pixel format 8");
}

// The clear depth keeps 24 bits, so the top byte of 0xAB123456 is cut off.
TEST_F(Calls, Copies) {
  Check({
      {[] { GXSetCopyClear(kColor, 0xAB123456); }, {"clear: 1 2 3 4 depth 0x123456"}},
      {[] {
         GXSetDispCopySrc(1, 2, 30, 40);
         GXCopyDisp(nullptr, true);
       },
       {"display copy: 1 2 30 40"}},
      {[] {
         GXSetTexCopySrc(1, 2, 30, 40);
         GXSetTexCopyDst(15, 20, GX_CTF_RA8, true);
         GXCopyTex(Memory(0x3000), false);
       },
       {"texture copy: 1 2 30 40 to 15 x 20 format 35 at 0x3000"}},
      {[] {
         // These settings don't show in the decoded state either, and they mustn't touch the
         // source rectangles or the clear values beside them.
         GXSetDispCopyDst(1, 2);
         GXSetDispCopyFrame2Field(1);
         GXSetCopyClamp(1);
         GXSetCopyFilter(true, nullptr, false, nullptr);
         GXSetDispCopyGamma(1);
         GXSetDispCopyYScale(2);
       },
       {}},
  });
  // `Check` resets the state between rows but not the frame, so the copies of both rows appear
  // here in order. The clear asked for by `GXCopyDisp` covers the copied rectangle and appears in
  // the pass after that copy. `GXCopyTex` asks for none.
  EXPECT_THAT(testkit::DescribeFrame(),
              testing::ElementsAre("pass: EFB", "copy: 1 2 30 40 to the display", "pass: EFB", "clear: 1 2 30 40",
                                   "copy: 1 2 30 40 in format 35", "pass: EFB"));
}

// A display list holds these bytes, so they are a format.
TEST_F(Calls, WriteTheConsolesWords) {
  // Gives the bytes that the calls write as hex digits, two to a byte, so they can be compared as
  // text.
  const auto hex = [](const std::function<void()>& calls) {
    return fmt::format("{:02x}", fmt::join(Written(calls), ""));
  };
  EXPECT_EQ(hex(GXFlush), "");
  // Each BP write is 61, a register number and 24 bits. The origin adds 342 to each coordinate:
  // the corner (0, 0) gives 0x156 twice, and (639, 479) gives 981 = 0x3d5 and 821 = 0x335.
  EXPECT_EQ(hex([] { GXSetScissor(0, 0, 640, 480); }), "6120156156"
                                                       "61213d5335");
  // Half of 2048 - 342 is 853 = 0x355. Placed twice, ten bits apart, it makes 0x0d5755.
  EXPECT_EQ(hex([] { GXSetScissorBoxOffset(0, 0); }), "61590d5755");
  // The mask with only bit 19 set, then the whole `genMode`.
  EXPECT_EQ(hex([] { GXSetCoPlanar(true); }), "61fe080000"
                                              "6100084001");
  EXPECT_EQ(hex([] { GXCopyDisp(nullptr, true); }), "6152004800");
  // After 28 comes the 16-bit index 0x0102. In 0x8409 the 8 is the count of nine floats less one,
  // and 0x409 is the target, 0x400 + 3 * 3.
  EXPECT_EQ(hex([] { GXLoadNrmMtxIndx3x3(0x102, 3); }), "2801028409");
  // The header holds the count less one and the first register, 0x101a. The floats are half the
  // width, 320, then half the height negated, -240, and the depth range, 16777215. The center
  // follows with the origin added, 662 and 582, and then the far depth.
  EXPECT_EQ(hex([] { GXSetViewport(0, 0, 640, 480, 0, 1); }), "100005101a"
                                                              "43a00000c37000004b7fffff44258000441180004b7fffff");
  // Only the first 36 digits are compared, two writes of nine bytes each. The second holds 0x3d =
  // 61, which is the post matrix 125 counted from 64.
  EXPECT_EQ(hex([] { GXSetTexCoordGen2(0, GX_TG_MTX3x4, GX_TG_POS, 60, false, 125); }).substr(0, 36),
            "100000104000000006"
            "10000010500000003d");
  // Descriptors and formats are only noted down by their calls, so `GXFlush` is needed to bring
  // the words out. The word 0x19 for register 0x1008 counts the inputs: 1 color, 2 for the normal
  // with its tangents times 4, and 1 coordinate times 16. All three words of format 2 are sent,
  // and the settings of `GX_VA_TEX4` are split over the last two.
  EXPECT_EQ(hex([] {
              GXSetVtxDesc(GX_VA_NBT, GX_INDEX8);
              GXSetVtxDesc(GX_VA_CLR1, GX_INDEX16);
              GXSetVtxDesc(GX_VA_TEX1, GX_INDEX8);
              GXSetVtxAttrFmt(GX_VTXFMT2, GX_VA_TEX4, GX_TEX_ST, GX_F32, 5);
              GXFlush();
            }),
            "085000019200"
            "086000000008"
            "100000100800000019"
            "087240000000"
            "0882c8000000"
            "089200000005");
}

} // namespace
} // namespace duvire::gx
