// The part of the console's graphics state that decides what a generated shader looks like.
//
// These records are hashed and stored byte for byte, so their layout is a file format and every byte has a name.
// Enumerated members hold the numbers of the console's graphics API.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace duvire::gx {

// Says that a stage has no texture coordinate, no texture map or no colour channel.
inline constexpr std::uint32_t kNotSet = 0xFF;
// The source of a texture coordinate that nothing generates.
inline constexpr std::uint32_t kNoTexGenSource = 21;
inline constexpr std::uint32_t kIdentityTexMatrix = 60;
inline constexpr std::uint32_t kIdentityPostMatrix = 125;

// The values of `ShaderConfig::lineMode`.
inline constexpr std::uint8_t kLineModeTriangles = 0;
inline constexpr std::uint8_t kLineModeLines = 1;
inline constexpr std::uint8_t kLineModeStrip = 2;
inline constexpr std::uint8_t kLineModePoints = 3;

struct AttrConfig {
  std::uint8_t attrType = 0;
  std::uint8_t compCount = 0xFF;
  std::uint8_t compType = 0xFF;
  std::uint8_t vtxOffset = 0; // of the value or its index, inside a vertex
  std::uint8_t arrayStride = 0;
  std::uint8_t fracBits = 0;
  bool arrayLE = true;
  bool nbtSplit = false; // normal, binormal and tangent have an index each
};

struct TevSwap {
  std::uint32_t red = 0;
  std::uint32_t green = 1;
  std::uint32_t blue = 2;
  std::uint32_t alpha = 3;
};

struct TevCombiner {
  std::uint32_t op = 0;
  std::uint32_t bias = 0;
  std::uint32_t scale = 0;
  std::uint32_t dest = 0;
  bool clamp = true;
  std::array<std::uint8_t, 3> padding{};
};

struct TevStage {
  std::array<std::uint32_t, 4> colorIn{15, 15, 15, 15}; // a, b, c, d: all zero
  std::array<std::uint32_t, 4> alphaIn{7, 7, 7, 7};
  TevCombiner colorCombiner;
  TevCombiner alphaCombiner;
  std::uint32_t kcSel = 0;
  std::uint32_t kaSel = 0;
  std::uint32_t texCoord = kNotSet;
  std::uint32_t texMap = kNotSet;
  std::uint32_t channel = kNotSet;
  std::uint32_t rasSwapSel = 0;
  std::uint32_t texSwapSel = 0;
  std::uint32_t indStage = 0;
  std::uint32_t indFormat = 0;
  std::uint32_t indBias = 0;
  std::uint32_t indTexAlphaSel = 0;
  std::uint32_t indMtx = 0;
  std::uint32_t indWrapS = 0;
  std::uint32_t indWrapT = 0;
  bool indExtraFlag = false; // level of detail from the plain coordinates; no shader reads it
  bool addPrev = false;
  std::array<std::uint8_t, 2> padding{};
};

struct ColorChannelConfig {
  std::uint32_t materialSource = 0;
  std::uint32_t ambientSource = 0;
  std::uint32_t diffuseFn = 0;
  std::uint32_t attenuationFn = 2; // none
  bool lightingOn = false;
  std::array<std::uint8_t, 3> padding{};
};

struct TexGenConfig {
  std::uint32_t genType = 1; // 2 x 4 matrix
  std::uint32_t source = kNoTexGenSource;
  std::uint32_t matrix = kIdentityTexMatrix;
  std::uint32_t postMatrix = kIdentityPostMatrix;
  bool normalize = false;
  std::uint8_t bumpSource = 0; // the earlier coordinate that a bump generator moves
  std::array<std::uint8_t, 2> padding{};
};

struct AlphaTestConfig {
  std::uint32_t comp0 = 7; // always
  std::uint8_t ref0 = 0;
  std::array<std::uint8_t, 3> padding0{};
  std::uint32_t logicOp = 0;
  std::uint32_t comp1 = 7;
  std::uint8_t ref1 = 0;
  std::array<std::uint8_t, 3> padding1{};
};

struct IndirectStageConfig {
  std::uint32_t texCoord = 0;
  std::uint32_t texMap = 0;
  std::uint32_t scaleS = 0;
  std::uint32_t scaleT = 0;
};

struct ShaderConfig {
  std::uint8_t fogMode = 0;
  std::uint8_t vertexStride = 0;
  std::uint8_t lineMode : 2 = kLineModeTriangles;
  bool fogRangeAdjust : 1 = false;
  std::uint8_t paddingBits : 5 = 0;
  std::uint8_t padding = 0;
  std::array<AttrConfig, 26> vtxAttrs{};
  std::array<TevSwap, 4> swapTables{};
  std::array<TevStage, 16> stages{};
  std::uint32_t numTevStages = 0;
  std::array<ColorChannelConfig, 4> channels{}; // colour 0, colour 1, alpha 0, alpha 1
  std::array<TexGenConfig, 8> texGens{};
  AlphaTestConfig alphaTest;
  std::array<IndirectStageConfig, 4> indirectStages{};
  std::uint32_t numIndStages = 0;
};

static_assert(sizeof(ShaderConfig) == 2720 && std::has_unique_object_representations_v<ShaderConfig>);
static_assert(offsetof(ShaderConfig, stages) == 276 && offsetof(ShaderConfig, texGens) == 2472);

// How a fragment's alpha reaches the frame buffer while a constant destination alpha is in force.
enum class DstAlphaMode : std::uint8_t {
  Off,
  ForceOne,   // written as 1, which the blend constant then scales
  DualSource, // the same, and the computed alpha goes to the blender as a second output
};

} // namespace duvire::gx
