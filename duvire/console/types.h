// The records and numbers of the console's graphics calls, for C and C++.
#pragma once

#include <stdalign.h>
#include <stdint.h>

// An enumeration may hold any value, since the values arrive in a command stream.
#ifdef __cplusplus
#define GX_32_BITS : uint32_t
#else
#define GX_32_BITS
#endif

// Vertices.

typedef enum GXPrimitive GX_32_BITS {
  GX_QUADS = 0x80,
  GX_TRIANGLES = 0x90,
  GX_TRIANGLESTRIP = 0x98,
  GX_TRIANGLEFAN = 0xA0,
  GX_LINES = 0xA8,
  GX_LINESTRIP = 0xB0,
  GX_POINTS = 0xB8
} GXPrimitive;

typedef enum GXVtxFmt GX_32_BITS {
  GX_VTXFMT0,
  GX_VTXFMT1,
  GX_VTXFMT2,
  GX_VTXFMT3,
  GX_VTXFMT4,
  GX_VTXFMT5,
  GX_VTXFMT6,
  GX_VTXFMT7,
  GX_MAX_VTXFMT
} GXVtxFmt;

typedef enum GXAttr GX_32_BITS {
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
} GXAttr;

typedef enum GXAttrType GX_32_BITS { GX_NONE, GX_DIRECT, GX_INDEX8, GX_INDEX16 } GXAttrType;

// What a count means depends on the attribute. NBT3 has an index each for normal, binormal and tangent.
typedef enum GXCompCnt GX_32_BITS {
  GX_POS_XY = 0,
  GX_POS_XYZ = 1,
  GX_NRM_XYZ = 0,
  GX_NRM_NBT = 1,
  GX_NRM_NBT3 = 2,
  GX_CLR_RGB = 0,
  GX_CLR_RGBA = 1,
  GX_TEX_S = 0,
  GX_TEX_ST = 1
} GXCompCnt;

typedef enum GXCompType GX_32_BITS {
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
} GXCompType;

// Lists of these two end with an entry whose attribute is GX_VA_NULL.
typedef struct GXVtxDescList {
  GXAttr attr;
  GXAttrType type;
} GXVtxDescList;

typedef struct GXVtxAttrFmtList {
  GXAttr attr;
  GXCompCnt cnt;
  GXCompType type;
  uint8_t frac;
} GXVtxAttrFmtList;

// Transforms and texture coordinates.

typedef enum GXProjectionType GX_32_BITS { GX_PERSPECTIVE, GX_ORTHOGRAPHIC } GXProjectionType;

// A matrix is named by its first row: the next one of a kind lies three further on.
typedef enum GXMtxID GX_32_BITS {
  GX_PNMTX0 = 0,
  GX_PNMTX1 = 3,
  GX_PNMTX2 = 6,
  GX_PNMTX3 = 9,
  GX_PNMTX4 = 12,
  GX_PNMTX5 = 15,
  GX_PNMTX6 = 18,
  GX_PNMTX7 = 21,
  GX_PNMTX8 = 24,
  GX_PNMTX9 = 27,
  GX_TEXMTX0 = 30,
  GX_TEXMTX1 = 33,
  GX_TEXMTX2 = 36,
  GX_TEXMTX3 = 39,
  GX_TEXMTX4 = 42,
  GX_TEXMTX5 = 45,
  GX_TEXMTX6 = 48,
  GX_TEXMTX7 = 51,
  GX_TEXMTX8 = 54,
  GX_TEXMTX9 = 57,
  GX_IDENTITY = 60,
  GX_PTTEXMTX0 = 64,
  GX_PTTEXMTX1 = 67,
  GX_PTTEXMTX2 = 70,
  GX_PTTEXMTX3 = 73,
  GX_PTTEXMTX4 = 76,
  GX_PTTEXMTX5 = 79,
  GX_PTTEXMTX6 = 82,
  GX_PTTEXMTX7 = 85,
  GX_PTTEXMTX8 = 88,
  GX_PTTEXMTX9 = 91,
  GX_PTTEXMTX10 = 94,
  GX_PTTEXMTX11 = 97,
  GX_PTTEXMTX12 = 100,
  GX_PTTEXMTX13 = 103,
  GX_PTTEXMTX14 = 106,
  GX_PTTEXMTX15 = 109,
  GX_PTTEXMTX16 = 112,
  GX_PTTEXMTX17 = 115,
  GX_PTTEXMTX18 = 118,
  GX_PTTEXMTX19 = 121,
  GX_PTIDENTITY = 125
} GXMtxID;

typedef enum GXTexMtxType GX_32_BITS { GX_MTX3x4, GX_MTX2x4 } GXTexMtxType;

typedef enum GXTexCoordID GX_32_BITS {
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
} GXTexCoordID;

typedef enum GXTexGenType GX_32_BITS {
  GX_TG_MTX3x4,
  GX_TG_MTX2x4,
  GX_TG_BUMP0,
  GX_TG_BUMP1,
  GX_TG_BUMP2,
  GX_TG_BUMP3,
  GX_TG_BUMP4,
  GX_TG_BUMP5,
  GX_TG_BUMP6,
  GX_TG_BUMP7,
  GX_TG_SRTG
} GXTexGenType;

typedef enum GXTexGenSrc GX_32_BITS {
  GX_TG_POS,
  GX_TG_NRM,
  GX_TG_BINRM,
  GX_TG_TANGENT,
  GX_TG_TEX0,
  GX_TG_TEX1,
  GX_TG_TEX2,
  GX_TG_TEX3,
  GX_TG_TEX4,
  GX_TG_TEX5,
  GX_TG_TEX6,
  GX_TG_TEX7,
  GX_TG_TEXCOORD0,
  GX_TG_TEXCOORD1,
  GX_TG_TEXCOORD2,
  GX_TG_TEXCOORD3,
  GX_TG_TEXCOORD4,
  GX_TG_TEXCOORD5,
  GX_TG_TEXCOORD6,
  GX_TG_COLOR0,
  GX_TG_COLOR1,
  GX_MAX_TEXGENSRC
} GXTexGenSrc;

typedef enum GXCullMode GX_32_BITS { GX_CULL_NONE, GX_CULL_FRONT, GX_CULL_BACK, GX_CULL_ALL } GXCullMode;

typedef enum GXClipMode GX_32_BITS { GX_CLIP_ENABLE, GX_CLIP_DISABLE } GXClipMode;

// Colours and lights.

typedef struct GXColor {
  uint8_t r, g, b, a;
} GXColor;

typedef struct GXColorS10 {
  int16_t r, g, b, a;
} GXColorS10;

typedef struct GXLightObj {
  GXColor color;
  float a0, a1, a2; // attenuation by angle
  float k0, k1, k2; // attenuation by distance
  float px, py, pz;
  float dx, dy, dz;
} GXLightObj;

typedef enum GXChannelID GX_32_BITS {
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
} GXChannelID;

typedef enum GXColorSrc GX_32_BITS { GX_SRC_REG, GX_SRC_VTX } GXColorSrc;

// Light n is bit n of a mask.
typedef enum GXLightID GX_32_BITS {
  GX_LIGHT_NULL = 0,
  GX_LIGHT0 = 1 << 0,
  GX_LIGHT1 = 1 << 1,
  GX_LIGHT2 = 1 << 2,
  GX_LIGHT3 = 1 << 3,
  GX_LIGHT4 = 1 << 4,
  GX_LIGHT5 = 1 << 5,
  GX_LIGHT6 = 1 << 6,
  GX_LIGHT7 = 1 << 7
} GXLightID;

typedef enum GXDiffuseFn GX_32_BITS { GX_DF_NONE, GX_DF_SIGN, GX_DF_CLAMP } GXDiffuseFn;

typedef enum GXAttnFn GX_32_BITS { GX_AF_SPEC, GX_AF_SPOT, GX_AF_NONE } GXAttnFn;

typedef enum GXSpotFn GX_32_BITS {
  GX_SP_OFF,
  GX_SP_FLAT,
  GX_SP_COS,
  GX_SP_COS2,
  GX_SP_SHARP,
  GX_SP_RING1,
  GX_SP_RING2
} GXSpotFn;

typedef enum GXDistAttnFn GX_32_BITS { GX_DA_OFF, GX_DA_GENTLE, GX_DA_MEDIUM, GX_DA_STEEP } GXDistAttnFn;

// Textures.

typedef enum GXTexMapID GX_32_BITS {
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
} GXTexMapID;

// CTF formats are only made by copies. PC formats are the layer's own and aren't tiled.
typedef enum GXTexFmt GX_32_BITS {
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
} GXTexFmt;

typedef enum GXTlutFmt GX_32_BITS { GX_TL_IA8, GX_TL_RGB565, GX_TL_RGB5A3 } GXTlutFmt;

typedef enum GXTexWrapMode GX_32_BITS { GX_CLAMP, GX_REPEAT, GX_MIRROR } GXTexWrapMode;

typedef enum GXTexFilter GX_32_BITS {
  GX_NEAR,
  GX_LINEAR,
  GX_NEAR_MIP_NEAR,
  GX_LIN_MIP_NEAR,
  GX_NEAR_MIP_LIN,
  GX_LIN_MIP_LIN
} GXTexFilter;

typedef enum GXAnisotropy GX_32_BITS { GX_ANISO_1, GX_ANISO_2, GX_ANISO_4 } GXAnisotropy;

// A texture and a palette as the game describes them. The calls fill them; what is in them is the layer's own.
typedef struct GXTexObj {
  alignas(8) uint8_t bytes[64];
} GXTexObj;
typedef struct GXTlutObj {
  alignas(8) uint8_t bytes[40];
} GXTlutObj;

// The texture environment.

typedef enum GXTevStageID GX_32_BITS {
  GX_TEVSTAGE0,
  GX_TEVSTAGE1,
  GX_TEVSTAGE2,
  GX_TEVSTAGE3,
  GX_TEVSTAGE4,
  GX_TEVSTAGE5,
  GX_TEVSTAGE6,
  GX_TEVSTAGE7,
  GX_TEVSTAGE8,
  GX_TEVSTAGE9,
  GX_TEVSTAGE10,
  GX_TEVSTAGE11,
  GX_TEVSTAGE12,
  GX_TEVSTAGE13,
  GX_TEVSTAGE14,
  GX_TEVSTAGE15,
  GX_MAX_TEVSTAGE
} GXTevStageID;

typedef enum GXTevMode GX_32_BITS { GX_MODULATE, GX_DECAL, GX_BLEND, GX_REPLACE, GX_PASSCLR } GXTevMode;

typedef enum GXTevRegID GX_32_BITS { GX_TEVPREV, GX_TEVREG0, GX_TEVREG1, GX_TEVREG2 } GXTevRegID;

typedef enum GXTevColorArg GX_32_BITS {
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
} GXTevColorArg;

typedef enum GXTevAlphaArg GX_32_BITS {
  GX_CA_APREV,
  GX_CA_A0,
  GX_CA_A1,
  GX_CA_A2,
  GX_CA_TEXA,
  GX_CA_RASA,
  GX_CA_KONST,
  GX_CA_ZERO
} GXTevAlphaArg;

typedef enum GXTevOp GX_32_BITS {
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
} GXTevOp;

typedef enum GXTevBias GX_32_BITS { GX_TB_ZERO, GX_TB_ADDHALF, GX_TB_SUBHALF } GXTevBias;

typedef enum GXTevScale GX_32_BITS { GX_CS_SCALE_1, GX_CS_SCALE_2, GX_CS_SCALE_4, GX_CS_DIVIDE_2 } GXTevScale;

typedef enum GXTevKColorID GX_32_BITS { GX_KCOLOR0, GX_KCOLOR1, GX_KCOLOR2, GX_KCOLOR3 } GXTevKColorID;

typedef enum GXTevKColorSel GX_32_BITS {
  GX_TEV_KCSEL_1,
  GX_TEV_KCSEL_7_8,
  GX_TEV_KCSEL_3_4,
  GX_TEV_KCSEL_5_8,
  GX_TEV_KCSEL_1_2,
  GX_TEV_KCSEL_3_8,
  GX_TEV_KCSEL_1_4,
  GX_TEV_KCSEL_1_8,
  GX_TEV_KCSEL_K0 = 12,
  GX_TEV_KCSEL_K1,
  GX_TEV_KCSEL_K2,
  GX_TEV_KCSEL_K3,
  GX_TEV_KCSEL_K0_R,
  GX_TEV_KCSEL_K1_R,
  GX_TEV_KCSEL_K2_R,
  GX_TEV_KCSEL_K3_R,
  GX_TEV_KCSEL_K0_G,
  GX_TEV_KCSEL_K1_G,
  GX_TEV_KCSEL_K2_G,
  GX_TEV_KCSEL_K3_G,
  GX_TEV_KCSEL_K0_B,
  GX_TEV_KCSEL_K1_B,
  GX_TEV_KCSEL_K2_B,
  GX_TEV_KCSEL_K3_B,
  GX_TEV_KCSEL_K0_A,
  GX_TEV_KCSEL_K1_A,
  GX_TEV_KCSEL_K2_A,
  GX_TEV_KCSEL_K3_A
} GXTevKColorSel;

typedef enum GXTevKAlphaSel GX_32_BITS {
  GX_TEV_KASEL_1,
  GX_TEV_KASEL_7_8,
  GX_TEV_KASEL_3_4,
  GX_TEV_KASEL_5_8,
  GX_TEV_KASEL_1_2,
  GX_TEV_KASEL_3_8,
  GX_TEV_KASEL_1_4,
  GX_TEV_KASEL_1_8,
  GX_TEV_KASEL_K0_R = 16,
  GX_TEV_KASEL_K1_R,
  GX_TEV_KASEL_K2_R,
  GX_TEV_KASEL_K3_R,
  GX_TEV_KASEL_K0_G,
  GX_TEV_KASEL_K1_G,
  GX_TEV_KASEL_K2_G,
  GX_TEV_KASEL_K3_G,
  GX_TEV_KASEL_K0_B,
  GX_TEV_KASEL_K1_B,
  GX_TEV_KASEL_K2_B,
  GX_TEV_KASEL_K3_B,
  GX_TEV_KASEL_K0_A,
  GX_TEV_KASEL_K1_A,
  GX_TEV_KASEL_K2_A,
  GX_TEV_KASEL_K3_A
} GXTevKAlphaSel;

typedef enum GXTevColorChan GX_32_BITS { GX_CH_RED, GX_CH_GREEN, GX_CH_BLUE, GX_CH_ALPHA } GXTevColorChan;

typedef enum GXIndTexFormat GX_32_BITS { GX_ITF_8, GX_ITF_5, GX_ITF_4, GX_ITF_3 } GXIndTexFormat;

typedef enum GXIndTexBiasSel GX_32_BITS {
  GX_ITB_NONE = 0,
  GX_ITB_S = 1,
  GX_ITB_T = 2,
  GX_ITB_U = 4,
  GX_ITB_STU = 7
} GXIndTexBiasSel;

typedef enum GXIndTexAlphaSel GX_32_BITS { GX_ITBA_OFF, GX_ITBA_S, GX_ITBA_T, GX_ITBA_U } GXIndTexAlphaSel;

typedef enum GXIndTexMtxID GX_32_BITS {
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
} GXIndTexMtxID;

typedef enum GXIndTexWrap GX_32_BITS {
  GX_ITW_OFF,
  GX_ITW_256,
  GX_ITW_128,
  GX_ITW_64,
  GX_ITW_32,
  GX_ITW_16,
  GX_ITW_0
} GXIndTexWrap;

// Pixels and the frame buffer.

typedef enum GXCompare GX_32_BITS {
  GX_NEVER,
  GX_LESS,
  GX_EQUAL,
  GX_LEQUAL,
  GX_GREATER,
  GX_NEQUAL,
  GX_GEQUAL,
  GX_ALWAYS
} GXCompare;

typedef enum GXAlphaOp GX_32_BITS { GX_AOP_AND, GX_AOP_OR, GX_AOP_XOR, GX_AOP_XNOR } GXAlphaOp;

typedef enum GXFogType GX_32_BITS {
  GX_FOG_NONE = 0,
  GX_FOG_PERSP_LIN = 2,
  GX_FOG_PERSP_EXP = 4,
  GX_FOG_PERSP_EXP2,
  GX_FOG_PERSP_REVEXP,
  GX_FOG_PERSP_REVEXP2,
  GX_FOG_ORTHOGRAPHIC = 8, // the bit that the types below share
  GX_FOG_ORTHO_LIN = 10,
  GX_FOG_ORTHO_EXP = 12,
  GX_FOG_ORTHO_EXP2,
  GX_FOG_ORTHO_REVEXP,
  GX_FOG_ORTHO_REVEXP2
} GXFogType;

typedef enum GXBlendMode GX_32_BITS { GX_BM_NONE, GX_BM_BLEND, GX_BM_LOGIC, GX_BM_SUBTRACT } GXBlendMode;

// The colour factors always mean the other side's colour.
typedef enum GXBlendFactor GX_32_BITS {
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
} GXBlendFactor;

// The operations that the layer can draw.
typedef enum GXLogicOp GX_32_BITS { GX_LO_CLEAR = 0, GX_LO_COPY = 3, GX_LO_NOOP = 5 } GXLogicOp;

typedef enum GXPixelFmt GX_32_BITS {
  GX_PF_RGB8_Z24,
  GX_PF_RGBA6_Z24,
  GX_PF_RGB565_Z16,
  GX_PF_Z24,
  GX_PF_Y8,
  GX_PF_U8,
  GX_PF_V8,
  GX_PF_YUV420
} GXPixelFmt;

typedef enum GXZFmt16 GX_32_BITS { GX_ZC_LINEAR } GXZFmt16;

typedef enum GXAlphaReadMode GX_32_BITS { GX_READ_00, GX_READ_FF, GX_READ_NONE } GXAlphaReadMode;

// The layer has one command FIFO of its own, and never looks into these two.
typedef struct GXFifoObj {
  uint8_t unused;
} GXFifoObj;
typedef struct GXTexRegion {
  uint8_t unused;
} GXTexRegion;

typedef void (*GXDrawDoneCallback)(void);
