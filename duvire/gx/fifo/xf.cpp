// The transform unit: its memory of matrices and lights, and its registers.
#include <utility>

#include "duvire/gx/fifo/internal.h"
#include "duvire/gx/fifo/registers.h"
#include "duvire/gx/state/mapping.h"

namespace duvire::gx::fifo {
namespace {

GXState& state = g_gxState;

constexpr std::uint32_t kFirstRegister = 0x1000;
constexpr std::uint32_t kXfViewport = 0x1A, kViewportWords = 6;

struct Words {
  const std::uint8_t* data;
  std::uint32_t count;
  std::endian order = std::endian::big;

  std::uint32_t operator[](std::uint32_t i) const { return load_number<std::uint32_t>(data + 4 * i, order); }
  float real(std::uint32_t i) const { return std::bit_cast<float>((*this)[i]); }
  Words from(std::uint32_t i) const { return {data + 4 * i, count - i, order}; }
};

// Returns true if that changed a bit.
bool store(float& target, float value) {
  return std::bit_cast<std::uint32_t>(std::exchange(target, value)) != std::bit_cast<std::uint32_t>(value);
}

template <std::uint32_t kColumns>
void load_matrix(Mat3x4& matrix, Words words) {
  bool changed = false;
  for (std::uint32_t i = 0; i < std::min(words.count, 3 * kColumns); ++i)
    changed |= store(matrix[i / kColumns * 4 + i % kColumns], words.real(i));
  if (changed) state.stateDirty |= DirtyUniforms;
}

// A light is three unused words, its colour and four vectors.
void load_light(Light& light, std::uint32_t first_word, Words words) {
  constexpr std::uint32_t kColorWord = 3, kFirstVectorWord = 4, kLightWords = 16;
  const std::array vectors{&light.cosAtt, &light.distAtt, &light.pos, &light.dir};
  bool changed = false;
  for (std::uint32_t i = 0; i < std::min(words.count, kLightWords - first_word); ++i) {
    const std::uint32_t word = first_word + i;
    if (word == kColorWord) {
      const Vec4 color = unpack_color(words[i]);
      changed |= std::exchange(light.color, color) != color;
    } else if (word >= kFirstVectorWord) {
      changed |= store((*vectors[(word - kFirstVectorWord) / 3])[(word - kFirstVectorWord) % 3], words.real(i));
    }
  }
  if (changed) state.stateDirty |= DirtyUniforms;
}

bool is_identity(Words words) {
  for (std::uint32_t i = 0; i < words.count; ++i)
    if (words.real(i) != (i % 5 == 0 ? 1.0f : 0.0f)) return false;
  return true;
}

void load_viewport(Words words) {
  const float sx = words.real(0), sy = words.real(1), sz = words.real(2);
  const float ox = words.real(3), oy = words.real(4), oz = words.real(5);
  set_logical_viewport({.left = ox - sx - kScreenOrigin,
                        .top = oy + sy - kScreenOrigin,
                        .width = 2 * sx,
                        .height = -2 * sy,
                        .znear = (oz - sz) / kMostDepth,
                        .zfar = oz / kMostDepth});
}

void load_projection(Words words) {
  bool changed = false;
  for (std::uint32_t i = 0; i < kProjectionWords; ++i)
    changed |= shadow(state.xfRegs, state.xfKnown, kXfProjection + i, words[i]);
  if (!changed) return;

  state.projType = words[6];
  const bool orthographic = state.projType == GX_ORTHOGRAPHIC;
  const std::uint32_t offset_column = orthographic ? 3 : 2;
  Mat4x4& m = state.proj;
  m = {};
  m[0] = words.real(0);
  m[offset_column] = words.real(1);
  m[5] = words.real(2);
  m[4 + offset_column] = words.real(3);
  m[10] = words.real(4);
  m[11] = words.real(5);
  m[12 + offset_column] = orthographic ? 1 : -1;
  state.stateDirty |= DirtyUniforms;
}

void xf_clip_disable(std::uint8_t, std::uint32_t value) {
  static bool warned = false;
  if (value != 0 && !std::exchange(warned, true))
    Log.debug("STUB: GXSetClipMode(GX_CLIP_DISABLE) is not implemented (value 0x{:08X})", value);
}

void xf_num_chans(std::uint8_t, std::uint32_t value) {
  state.numChans = bits<std::uint8_t>(value, 0, 8);
  state.bpKnown[kBpGenMode] = false;
}

void xf_chan_color(std::uint8_t reg, std::uint32_t value) {
  const auto color = reg < 0x0C ? &ColorChannelState::ambColor : &ColorChannelState::matColor;
  state.colorChannelState[GX_COLOR0 + reg % 2].*color = state.colorChannelState[GX_ALPHA0 + reg % 2].*color =
                                                            unpack_color(value);
}

void xf_chan_ctrl(std::uint8_t reg, std::uint32_t value) {
  const std::uint32_t channel = reg - 0x0Eu;
  state.colorChannelConfig[channel] = {.materialSource = bits(value, 0, 1),
                                       .ambientSource = bits(value, 6, 1),
                                       .diffuseFn = bits(value, 7, 2),
                                       .attenuationFn = !bit(value, 10) ? GX_AF_SPEC
                                                        : bit(value, 9) ? GX_AF_SPOT
                                                                        : GX_AF_NONE,
                                       .lightingOn = bit(value, 1)};
  state.colorChannelState[channel].lightMask = bits(value, 2, 4) | bits(value, 11, 4) << 4;
}

// The word has six bits for each of four generators.
void set_generator_matrices(std::uint32_t first, std::uint32_t value) {
  for (std::uint32_t i = 0; i < 4; ++i) {
    const std::uint32_t matrix = bits(value, 6 * i, 6);
    if (std::exchange(state.tcgs[first + i].matrix, matrix) != matrix) state.stateDirty |= DirtyPipeline;
  }
}

void xf_mtx_index_a(std::uint8_t, std::uint32_t value) {
  state.currentPnMtx = bits(value, 0, 6) / 3;
  set_generator_matrices(GX_TEXCOORD0, value >> 6);
  state.cpKnown[kCpMatrixIndex] = false;
}

void xf_mtx_index_b(std::uint8_t, std::uint32_t value) { set_generator_matrices(GX_TEXCOORD4, value); }

void xf_num_texgens(std::uint8_t, std::uint32_t value) {
  state.numTexGens = std::min<std::uint8_t>(bits<std::uint8_t>(value, 0, 8), GX_MAX_TEXCOORD);
  state.bpKnown[kBpGenMode] = false;
}

void xf_texgen(std::uint8_t reg, std::uint32_t value) {
  enum Kind : std::uint32_t { kMatrix, kBump, kColor0, kColor1 };
  constexpr std::array kFirstRows{GX_TG_POS, GX_TG_NRM, GX_TG_COLOR0, GX_TG_BINRM, GX_TG_TANGENT};
  constexpr std::uint32_t kFirstCoordRow = kFirstRows.size();

  TexGenConfig& generator = state.tcgs[reg - 0x40u];
  const std::uint32_t kind = bits(value, 4, 3), row = bits(value, 7, 5);
  generator.bumpSource = bits<std::uint8_t>(value, 12, 3);
  if (kind == kColor0 || kind == kColor1) {
    generator.genType = GX_TG_SRTG;
    generator.source = kind == kColor0 ? GX_TG_COLOR0 : GX_TG_COLOR1;
    return;
  }
  if (kind == kMatrix) generator.genType = bit(value, 1) ? GX_TG_MTX3x4 : GX_TG_MTX2x4;
  if (kind == kBump) generator.genType = GX_TG_BUMP0 + bits(value, 15, 3);
  if (row < kFirstCoordRow)
    generator.source = kFirstRows[row];
  else if (row < kFirstCoordRow + GX_MAX_TEXCOORD)
    generator.source = GX_TG_TEX0 + row - kFirstCoordRow;
}

void xf_post_mtx(std::uint8_t reg, std::uint32_t value) {
  TexGenConfig& generator = state.tcgs[reg - 0x50u];
  generator.postMatrix = GX_PTTEXMTX0 + bits(value, 0, 6);
  generator.normalize = bit(value, 8);
}

constexpr auto kXfRegs = register_table<GXState::kXfRegisters>({
    {0x05, 0x05, {xf_clip_disable}},
    {0x09, 0x09, {xf_num_chans}},
    {0x0A, 0x0D, {xf_chan_color, DirtyUniforms}},
    {0x0E, 0x11, {xf_chan_ctrl, DirtyPipeline | DirtyUniforms}},
    {0x18, 0x18, {xf_mtx_index_a, DirtyVertexData}},
    {0x19, 0x19, {xf_mtx_index_b, DirtyPipeline}},
    {0x3F, 0x3F, {xf_num_texgens, DirtyPipeline}},
    {0x40, 0x47, {xf_texgen, DirtyPipeline}},
    {0x48, 0x4F, {nullptr, DirtyPipeline}},
    {0x50, 0x57, {xf_post_mtx, DirtyPipeline}},
});

// Returns how many words it has used. The viewport and the projection count only when they come whole.
std::uint32_t write_register(std::uint32_t reg, Words words) {
  if (reg == kXfViewport && words.count >= kViewportWords) {
    load_viewport(words);
    return kViewportWords;
  }
  if (reg == kXfProjection && words.count >= kProjectionWords) {
    load_projection(words);
    return kProjectionWords;
  }
  const bool partial = reg >= kXfViewport && reg < kXfProjection + kProjectionWords;
  if (!partial && shadow(state.xfRegs, state.xfKnown, reg, words[0]))
    kXfRegs[reg].dispatch(static_cast<std::uint8_t>(reg), words[0]);
  return 1;
}

} // namespace

bool copy_xf_data(std::uint32_t address, const std::uint8_t* data, std::uint32_t count, std::endian order) {
  const Words words{data, count, order};
  const auto within = [&](std::uint32_t first, std::uint32_t length) { return address - first < length; };
  if (within(0, 10 * 12))
    load_matrix<4>(state.pnMtx[address / 12].pos, words);
  else if (within(0x78, 10 * 12))
    load_matrix<4>(state.texMtxs[(address - 0x78) / 12], words);
  else if (within(0x400, 10 * 9))
    load_matrix<3>(state.pnMtx[(address - 0x400) / 9].nrm, words);
  else if (within(0x500, 20 * 12))
    load_matrix<4>(state.ptTexMtxs[(address - 0x500) / 12], words);
  else if (within(0x600, 8 * 16))
    load_light(state.lights[(address - 0x600) / 16], address % 16, words);
  else // The two identity matrices are built into the shaders.
    return ((address == 0xF0 && (count == 8 || count == 12)) || (address == 0x5F4 && count == 12)) &&
           is_identity(words);
  return true;
}

void handle_xf(std::uint16_t address, std::span<const std::uint8_t> data) {
  const Words words{data.data(), static_cast<std::uint32_t>(data.size() / 4)};
  if (address < kFirstRegister) {
    copy_xf_data(address, words.data, words.count, words.order);
    return;
  }
  const std::uint32_t first = address - kFirstRegister;
  for (std::uint32_t i = 0; i < words.count && first + i < kXfRegs.size();)
    i += write_register(first + i, words.from(i));
}

} // namespace duvire::gx::fifo
