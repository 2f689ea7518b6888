// The records and numbers of the console's graphics calls. Every enumeration is 32 bits wide and may hold any value,
// since the values arrive in a command stream.
#pragma once

#include <cstdint>

// Vertices.

enum GXPrimitive : std::uint32_t {
  GX_QUADS = 0x80,
  GX_TRIANGLES = 0x90,
  GX_TRIANGLESTRIP = 0x98,
  GX_TRIANGLEFAN = 0xA0,
  GX_LINES = 0xA8,
  GX_LINESTRIP = 0xB0,
  GX_POINTS = 0xB8
};

enum GXVtxFmt : std::uint32_t {
  GX_VTXFMT0,
  GX_VTXFMT1,
  GX_VTXFMT2,
  GX_VTXFMT3,
  GX_VTXFMT4,
  GX_VTXFMT5,
  GX_VTXFMT6,
  GX_VTXFMT7,
  GX_MAX_VTXFMT
};

enum GXAttr : std::uint32_t {
  GX_VA_PNMTXIDX,
  GX_VA_TEX0MTXIDX,
  GX_VA_TEX1MTXIDX,
  GX_VA_TEX2MTXIDX,
  GX_VA_TEX3MTXIDX,
  GX_VA_TEX4MTXIDX,
  GX_VA_TEX5MTXIDX,
  GX_VA_TEX6MTXIDX,
  GX_VA_TEX7MTXIDX,
  GX_VA_POS,
  GX_VA_NRM,
  GX_VA_CLR0,
  GX_VA_CLR1,
  GX_VA_TEX0,
  GX_VA_TEX1,
  GX_VA_TEX2,
  GX_VA_TEX3,
  GX_VA_TEX4,
  GX_VA_TEX5,
  GX_VA_TEX6,
  GX_VA_TEX7,
  GX_POS_MTX_ARRAY,
  GX_NRM_MTX_ARRAY,
  GX_TEX_MTX_ARRAY,
  GX_LIGHT_ARRAY,
  GX_VA_NBT,
  GX_VA_MAX_ATTR,
  GX_VA_NULL = 0xFF
};

enum GXAttrType : std::uint32_t { GX_NONE, GX_DIRECT, GX_INDEX8, GX_INDEX16 };

// What a count means depends on the attribute. NBT3 has an index each for normal, binormal and tangent.
enum GXCompCnt : std::uint32_t {
  GX_POS_XY = 0,
  GX_POS_XYZ = 1,
  GX_NRM_XYZ = 0,
  GX_NRM_NBT = 1,
  GX_NRM_NBT3 = 2,
  GX_CLR_RGB = 0,
  GX_CLR_RGBA = 1,
  GX_TEX_S = 0,
  GX_TEX_ST = 1
};

enum GXCompType : std::uint32_t {
  GX_U8 = 0,
  GX_S8,
  GX_U16,
  GX_S16,
  GX_F32,
  GX_RGB565 = 0,
  GX_RGB8,
  GX_RGBX8,
  GX_RGBA4,
  GX_RGBA6,
  GX_RGBA8
};

// Lists of these two end with an entry whose attribute is GX_VA_NULL.
struct GXVtxDescList {
  GXAttr attr;
  GXAttrType type;
};

struct GXVtxAttrFmtList {
  GXAttr attr;
  GXCompCnt cnt;
  GXCompType type;
  std::uint8_t frac;
};

// Transforms and texture coordinates.

enum GXProjectionType : std::uint32_t { GX_PERSPECTIVE, GX_ORTHOGRAPHIC };

// A matrix is named by its first row: the next one of a kind lies three further on.
enum GXMtxID : std::uint32_t {
  GX_PNMTX0 = 0,
  GX_TEXMTX0 = 30,
  GX_IDENTITY = 60,
  GX_PTTEXMTX0 = 64,
  GX_PTIDENTITY = 125
};

enum GXTexMtxType : std::uint32_t { GX_MTX3x4, GX_MTX2x4 };

enum GXTexCoordID : std::uint32_t {
  GX_TEXCOORD0,
  GX_TEXCOORD1,
  GX_TEXCOORD2,
  GX_TEXCOORD3,
  GX_TEXCOORD4,
  GX_TEXCOORD5,
  GX_TEXCOORD6,
  GX_TEXCOORD7,
  GX_MAX_TEXCOORD,
  GX_TEXCOORD_NULL = 0xFF
};

enum GXTexGenType : std::uint32_t { GX_TG_MTX3x4, GX_TG_MTX2x4, GX_TG_BUMP0, GX_TG_BUMP7 = 9, GX_TG_SRTG };

enum GXTexGenSrc : std::uint32_t {
  GX_TG_POS,
  GX_TG_NRM,
  GX_TG_BINRM,
  GX_TG_TANGENT,
  GX_TG_TEX0,
  GX_TG_TEX7 = 11,
  GX_TG_TEXCOORD0,
  GX_TG_TEXCOORD6 = 18,
  GX_TG_COLOR0,
  GX_TG_COLOR1,
  GX_MAX_TEXGENSRC
};

enum GXCullMode : std::uint32_t { GX_CULL_NONE, GX_CULL_FRONT, GX_CULL_BACK, GX_CULL_ALL };

enum GXClipMode : std::uint32_t { GX_CLIP_ENABLE, GX_CLIP_DISABLE };

// Colours and lights.

struct GXColor {
  std::uint8_t r, g, b, a;
};

struct GXColorS10 {
  std::int16_t r, g, b, a;
};

struct GXLightObj {
  GXColor color;
  float a0, a1, a2; // attenuation by angle
  float k0, k1, k2; // attenuation by distance
  float px, py, pz;
  float dx, dy, dz;
};
static_assert(sizeof(GXLightObj) == 52);

enum GXChannelID : std::uint32_t {
  GX_COLOR0,
  GX_COLOR1,
  GX_ALPHA0,
  GX_ALPHA1,
  GX_COLOR0A0,
  GX_COLOR1A1,
  GX_COLOR_ZERO,
  GX_ALPHA_BUMP,
  GX_ALPHA_BUMPN,
  GX_COLOR_NULL = 0xFF
};

enum GXColorSrc : std::uint32_t { GX_SRC_REG, GX_SRC_VTX };

// Light n is bit n of a mask.
enum GXLightID : std::uint32_t { GX_LIGHT_NULL = 0, GX_LIGHT0 = 1 };

enum GXDiffuseFn : std::uint32_t { GX_DF_NONE, GX_DF_SIGN, GX_DF_CLAMP };

enum GXAttnFn : std::uint32_t { GX_AF_SPEC, GX_AF_SPOT, GX_AF_NONE };

enum GXSpotFn : std::uint32_t { GX_SP_OFF, GX_SP_FLAT, GX_SP_COS, GX_SP_COS2, GX_SP_SHARP, GX_SP_RING1, GX_SP_RING2 };

enum GXDistAttnFn : std::uint32_t { GX_DA_OFF, GX_DA_GENTLE, GX_DA_MEDIUM, GX_DA_STEEP };

// Textures.

enum GXTexMapID : std::uint32_t {
  GX_TEXMAP0,
  GX_TEXMAP1,
  GX_TEXMAP2,
  GX_TEXMAP3,
  GX_TEXMAP4,
  GX_TEXMAP5,
  GX_TEXMAP6,
  GX_TEXMAP7,
  GX_MAX_TEXMAP,
  GX_TEXMAP_NULL = 0xFF,
  GX_TEX_DISABLE = 0x100
};

// CTF formats are only made by copies. PC formats are the layer's own and aren't tiled.
enum GXTexFmt : std::uint32_t {
  GX_TF_I4 = 0x00,
  GX_TF_I8 = 0x01,
  GX_TF_IA4 = 0x02,
  GX_TF_IA8 = 0x03,
  GX_TF_RGB565 = 0x04,
  GX_TF_RGB5A3 = 0x05,
  GX_TF_RGBA8 = 0x06,
  GX_TF_C4 = 0x08,
  GX_TF_C8 = 0x09,
  GX_TF_C14X2 = 0x0A,
  GX_TF_CMPR = 0x0E,
  GX_TF_Z8 = 0x11,
  GX_TF_Z16 = 0x13,
  GX_TF_Z24X8 = 0x16,
  GX_CTF_R4 = 0x20,
  GX_CTF_RA4 = 0x22,
  GX_CTF_RA8 = 0x23,
  GX_CTF_YUVA8 = 0x26,
  GX_CTF_A8 = 0x27,
  GX_CTF_R8 = 0x28,
  GX_CTF_G8 = 0x29,
  GX_CTF_B8 = 0x2A,
  GX_CTF_RG8 = 0x2B,
  GX_CTF_GB8 = 0x2C,
  GX_CTF_Z4 = 0x30,
  GX_CTF_Z8M = 0x39,
  GX_CTF_Z8L = 0x3A,
  GX_CTF_Z16L = 0x3C,
  GX_TF_R8_PC = 0x41,
  GX_TF_RG8_PC = 0x43,
  GX_TF_RGBA8_PC = 0x46,
  GX_TF_BC1_PC = 0x4E
};

enum GXTlutFmt : std::uint32_t { GX_TL_IA8, GX_TL_RGB565, GX_TL_RGB5A3 };

enum GXTexWrapMode : std::uint32_t { GX_CLAMP, GX_REPEAT, GX_MIRROR };

enum GXTexFilter : std::uint32_t {
  GX_NEAR,
  GX_LINEAR,
  GX_NEAR_MIP_NEAR,
  GX_LIN_MIP_NEAR,
  GX_NEAR_MIP_LIN,
  GX_LIN_MIP_LIN
};

enum GXAnisotropy : std::uint32_t { GX_ANISO_1, GX_ANISO_2, GX_ANISO_4 };

// A texture as the game describes it, and as a texture map holds it. The first four words are register values.
struct GXTexObj_ {
  static constexpr std::uint32_t kUnset = 0xFFFFFFFF;
  static constexpr std::uint8_t kMipmapped = 0x01, kDirectColor = 0x02, kRefreshPending = 0x80;

  std::uint32_t mode0 = 0;
  std::uint32_t mode1 = 0;
  std::uint32_t image0 = kUnset;
  std::uint32_t image3 = 0;
  void* userData = nullptr;
  const void* data = nullptr;
  std::uint32_t width = 0; // 0: as `image0` says
  std::uint32_t height = 0;
  std::uint32_t format = kUnset; // unset: as `image0` says
  std::uint32_t tlut = 0;
  std::uint32_t objectId = 0;
  std::uint32_t version = 0;
  std::uint8_t flags = 0;

  // The two sizes are 0 where neither the record nor its register has one.
  std::uint32_t image_width() const { return width != 0 || image0 == kUnset ? width : (image0 & 0x3FF) + 1; }
  std::uint32_t image_height() const { return height != 0 || image0 == kUnset ? height : (image0 >> 10 & 0x3FF) + 1; }
  std::uint32_t image_format() const { return format != kUnset ? format : image0 >> 20 & 0xF; }
  float lod_bias() const { return static_cast<std::int8_t>(mode0 >> 9) / 32.0f; }

  bool operator==(const GXTexObj_&) const = default;
};
static_assert(sizeof(GXTexObj_) == 64);
struct GXTexObj : GXTexObj_ {};

// A palette as the game describes it, and as a palette slot holds it.
struct GXTlutObj_ {
  static constexpr std::uint8_t kRefreshPending = 0x80;

  std::uint32_t formatWord = 0;
  std::uint32_t rawSource = 0;
  std::uint16_t entries = 0;
  const void* data = nullptr;
  std::uint32_t format = 0;
  std::uint32_t objectId = 0;
  std::uint32_t version = 0;
  std::uint8_t flags = 0;

  bool operator==(const GXTlutObj_&) const = default;
};
static_assert(sizeof(GXTlutObj_) == 40);
struct GXTlutObj : GXTlutObj_ {};

// The texture environment.

enum GXTevStageID : std::uint32_t { GX_TEVSTAGE0, GX_TEVSTAGE1, GX_TEVSTAGE2, GX_TEVSTAGE3, GX_MAX_TEVSTAGE = 16 };

enum GXTevMode : std::uint32_t { GX_MODULATE, GX_DECAL, GX_BLEND, GX_REPLACE, GX_PASSCLR };

enum GXTevRegID : std::uint32_t { GX_TEVPREV, GX_TEVREG0, GX_TEVREG1, GX_TEVREG2 };

enum GXTevColorArg : std::uint32_t {
  GX_CC_CPREV,
  GX_CC_APREV,
  GX_CC_C0,
  GX_CC_A0,
  GX_CC_C1,
  GX_CC_A1,
  GX_CC_C2,
  GX_CC_A2,
  GX_CC_TEXC,
  GX_CC_TEXA,
  GX_CC_RASC,
  GX_CC_RASA,
  GX_CC_ONE,
  GX_CC_HALF,
  GX_CC_KONST,
  GX_CC_ZERO
};

enum GXTevAlphaArg : std::uint32_t {
  GX_CA_APREV,
  GX_CA_A0,
  GX_CA_A1,
  GX_CA_A2,
  GX_CA_TEXA,
  GX_CA_RASA,
  GX_CA_KONST,
  GX_CA_ZERO
};

enum GXTevOp : std::uint32_t {
  GX_TEV_ADD,
  GX_TEV_SUB,
  GX_TEV_COMP_R8_GT = 8,
  GX_TEV_COMP_R8_EQ,
  GX_TEV_COMP_GR16_GT,
  GX_TEV_COMP_GR16_EQ,
  GX_TEV_COMP_BGR24_GT,
  GX_TEV_COMP_BGR24_EQ,
  GX_TEV_COMP_RGB8_GT,
  GX_TEV_COMP_RGB8_EQ
};

enum GXTevBias : std::uint32_t { GX_TB_ZERO, GX_TB_ADDHALF, GX_TB_SUBHALF };

enum GXTevScale : std::uint32_t { GX_CS_SCALE_1, GX_CS_SCALE_2, GX_CS_SCALE_4, GX_CS_DIVIDE_2 };

enum GXTevKColorID : std::uint32_t { GX_KCOLOR0, GX_KCOLOR1, GX_KCOLOR2, GX_KCOLOR3 };

// 0 to 7 are eight eighths down to one. The other three konstant colours follow each K0.
enum GXTevKColorSel : std::uint32_t {
  GX_TEV_KCSEL_1 = 0,
  GX_TEV_KCSEL_1_4 = 6,
  GX_TEV_KCSEL_K0 = 12,
  GX_TEV_KCSEL_K0_R = 16,
  GX_TEV_KCSEL_K0_G = 20,
  GX_TEV_KCSEL_K0_B = 24,
  GX_TEV_KCSEL_K0_A = 28
};

enum GXTevKAlphaSel : std::uint32_t {
  GX_TEV_KASEL_1 = 0,
  GX_TEV_KASEL_K0_R = 16,
  GX_TEV_KASEL_K0_G = 20,
  GX_TEV_KASEL_K0_B = 24,
  GX_TEV_KASEL_K0_A = 28
};

enum GXTevColorChan : std::uint32_t { GX_CH_RED, GX_CH_GREEN, GX_CH_BLUE, GX_CH_ALPHA };

enum GXIndTexFormat : std::uint32_t { GX_ITF_8, GX_ITF_5, GX_ITF_4, GX_ITF_3 };

enum GXIndTexBiasSel : std::uint32_t { GX_ITB_NONE = 0, GX_ITB_S = 1, GX_ITB_T = 2, GX_ITB_U = 4, GX_ITB_STU = 7 };

enum GXIndTexAlphaSel : std::uint32_t { GX_ITBA_OFF, GX_ITBA_S, GX_ITBA_T, GX_ITBA_U };

enum GXIndTexMtxID : std::uint32_t {
  GX_ITM_OFF,
  GX_ITM_0,
  GX_ITM_1,
  GX_ITM_2,
  GX_ITM_S0 = 5,
  GX_ITM_S1,
  GX_ITM_S2,
  GX_ITM_T0 = 9,
  GX_ITM_T1,
  GX_ITM_T2
};

enum GXIndTexWrap : std::uint32_t { GX_ITW_OFF, GX_ITW_256, GX_ITW_128, GX_ITW_64, GX_ITW_32, GX_ITW_16, GX_ITW_0 };

// Pixels and the frame buffer.

enum GXCompare : std::uint32_t { GX_NEVER, GX_LESS, GX_EQUAL, GX_LEQUAL, GX_GREATER, GX_NEQUAL, GX_GEQUAL, GX_ALWAYS };

enum GXAlphaOp : std::uint32_t { GX_AOP_AND, GX_AOP_OR, GX_AOP_XOR, GX_AOP_XNOR };

enum GXFogType : std::uint32_t {
  GX_FOG_NONE = 0,
  GX_FOG_PERSP_LIN = 2,
  GX_FOG_PERSP_EXP = 4,
  GX_FOG_PERSP_EXP2,
  GX_FOG_PERSP_REVEXP,
  GX_FOG_PERSP_REVEXP2,
  GX_FOG_ORTHO_LIN = 10,
  GX_FOG_ORTHO_EXP = 12,
  GX_FOG_ORTHO_EXP2,
  GX_FOG_ORTHO_REVEXP,
  GX_FOG_ORTHO_REVEXP2
};

inline constexpr std::uint32_t kGXFogOrthographic = 8; // the bit that tells the two kinds of GXFogType apart

enum GXBlendMode : std::uint32_t { GX_BM_NONE, GX_BM_BLEND, GX_BM_LOGIC, GX_BM_SUBTRACT };

// The colour factors always mean the other side's colour.
enum GXBlendFactor : std::uint32_t {
  GX_BL_ZERO,
  GX_BL_ONE,
  GX_BL_SRCCLR,
  GX_BL_INVSRCCLR,
  GX_BL_SRCALPHA,
  GX_BL_INVSRCALPHA,
  GX_BL_DSTALPHA,
  GX_BL_INVDSTALPHA,
  GX_BL_DSTCLR = GX_BL_SRCCLR,
  GX_BL_INVDSTCLR = GX_BL_INVSRCCLR
};

// The operations that the layer can draw.
enum GXLogicOp : std::uint32_t { GX_LO_CLEAR = 0, GX_LO_COPY = 3, GX_LO_NOOP = 5 };

enum GXPixelFmt : std::uint32_t {
  GX_PF_RGB8_Z24,
  GX_PF_RGBA6_Z24,
  GX_PF_RGB565_Z16,
  GX_PF_Z24,
  GX_PF_Y8,
  GX_PF_U8,
  GX_PF_V8,
  GX_PF_YUV420
};

enum GXZFmt16 : std::uint32_t { GX_ZC_LINEAR };

enum GXAlphaReadMode : std::uint32_t { GX_READ_00, GX_READ_FF, GX_READ_NONE };

// The layer has one command FIFO of its own, and never looks into these two.
struct GXFifoObj {};
struct GXTexRegion {};

using GXDrawDoneCallback = void (*)();
