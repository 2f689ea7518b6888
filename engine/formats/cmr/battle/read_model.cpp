// Reads the battle-game file from its header down to the nodes.
#include "base/text.h"
#include "engine/formats/cmr/battle/internal.h"
#include "engine/formats/cmr/picture/gx_tex.h"

#include <algorithm>

namespace cmr::sdr {
namespace {

// The constructor compares the file's first four bytes with this before anything else is read.
constexpr std::uint32_t kMagic = 0x01000004;
constexpr std::uint64_t kSkeletonList = 8, kSkeletonCount = 24;
constexpr std::uint64_t kTextureTable = 12, kTextureCount = 26;
constexpr std::uint64_t kMaterialTable = 20, kMaterialCount = 30;

// These three fields of a material's record have four offsets each, one for each layer.
constexpr std::uint64_t kLayerTextures = 24, kLayerRecords = 44, kLayerAnims = 64;
// The colours are eight single bytes, copied to `extra` as they are.
constexpr std::uint64_t kLayerCount = 90, kColours = 96;
constexpr std::uint8_t kMostLayers = 4;

// Only the first 16 bytes of an action's record are read; the rest is stepped over.
constexpr std::uint64_t kActionSize = 48;

// Words the error for reads through `Reading::in`. The second argument is left out of the message.
std::string past_the_end(std::uint64_t offset, std::uint64_t) {
  return base::Fmt("read past the end of the file at 0x%llX", static_cast<unsigned long long>(offset));
}

// Turns a record's offset into its place in the model, or -1 if no table named that offset.
int index_at(const std::map<std::uint32_t, int>& records, std::uint32_t offset) {
  const auto found = records.find(offset);
  return found == records.end() ? -1 : found->second;
}

// The field holds the offset of a table, and the table holds 32-bit offsets of records: index 3 is
// read 12 bytes into it. The index isn't checked here, so callers stay below the table's count.
std::uint32_t table_entry(const Reading& file, std::uint64_t table_field, std::uint64_t index) {
  return file.in.u32(file.in.u32(table_field) + 4 * index);
}

// A code that isn't in the table gives -1 and raises no error. The texture keeps its raw code
// beside the format.
int gx_format_of(std::uint32_t code) {
  static constexpr std::pair<std::uint32_t, GxFormat> kFormats[] = {
      {0x00, kGxC4},  {0x01, kGxC8},     {0x30, kGxC14x2}, {0x40, kGxI4},     {0x41, kGxIa4}, {0x42, kGxI8},
      {0x43, kGxIa8}, {0x44, kGxRgb565}, {0x45, kGxRgba8}, {0x90, kGxRgb5a3}, {0xB0, kGxCmpr}};
  for (const auto& [known, format] : kFormats) {
    if (code == known) return format;
  }
  return -1;
}

Texture read_texture(Reading& file, std::uint64_t at) {
  const CheckedBigEndian& in = file.in;
  const std::uint32_t code = in.u32(at + 8);
  const std::uint32_t length = in.u32(at + 76);
  // The offset of the pixels counts from the texture's own record, not from the start of the file.
  const std::uint64_t start = at + in.u32(at + 40);
  return {.width = in.u16(at),
          .height = in.u16(at + 2),
          .code = code,
          .format = gx_format_of(code),
          .wrap_s = in.u32(at + 16),
          .wrap_t = in.u32(at + 20),
          .data = file.allowance.copy(in.clipped(start, length)),
          .tlut_format = in.u32(at + 12),
          .aux = in.u32(at + 72),
          .aux_byte = in.u8(at + 5)};
}

void read_textures(Reading& file) {
  for (std::uint16_t k = 0; k < file.in.u16(kTextureCount); ++k) {
    const std::uint32_t at = table_entry(file, kTextureTable, k);
    // Materials name a texture by its offset, so the place of each is kept for `tex_at`. If two
    // table entries share an offset, the later place counts.
    file.texture_offsets[at] = k;
    file.allowance.append(file.model.textures, read_texture(file, at));
  }
}

// An offset of 0 for the record leaves the layer's defaults, but its texture is still looked up.
Layer read_layer(const Reading& file, std::uint64_t material, std::uint64_t slot) {
  Layer layer;
  if (const std::uint64_t at = file.in.u32(material + kLayerRecords + 4 * slot)) {
    // This check also covers the five floats below: they start at 4 and end at 24, just where
    // `raw` ends.
    if (!file.in.holds(at, layer.raw.size())) fail("layer record past the end of the file");
    std::ranges::copy(file.in.bytes(at, layer.raw.size()), layer.raw.begin());
    layer.uses_uv = layer.raw[0] == 1;
    // Coordinate sets are numbered from 4 in the file: 4 gives 0 and 5 gives 1. Smaller numbers
    // are raised to 4 first and give 0, so the set can't become negative.
    if (layer.uses_uv) layer.uv_set = std::max<int>(layer.raw[1], 4) - 4;
    layer.values = file.in.floats<5>(at + 4);
  }
  layer.texture = file.tex_at(file.in.u32(material + kLayerTextures + 4 * slot));
  return layer;
}

Material read_material(Reading& file, std::uint64_t at) {
  Material material{.texture = file.tex_at(file.in.u32(at + kLayerTextures))};
  // Each of the three groups of offsets has room for four layers, and a higher count would read
  // fields that belong to something else.
  const std::uint8_t layers = std::min(file.in.u8(at + kLayerCount), kMostLayers);
  for (std::uint8_t slot = 0; slot < layers; ++slot) file.allowance.append(material.layers, read_layer(file, at, slot));
  material.name = file.cstr(file.in.u32(at));
  for (std::size_t i = 0; i < material.extra.size(); ++i) material.extra[i] = file.in.u8(at + kColours + i);
  // The record may be cut short by the end of the file. What is there is copied, and the rest of
  // `raw` keeps its zeros.
  std::ranges::copy(file.in.clipped(at, material.raw.size()), material.raw.begin());
  return material;
}

// Works like `read_textures`, and must run after it. The animations of the layers wait for
// `material_anims`.
void read_materials(Reading& file) {
  for (std::uint16_t k = 0; k < file.in.u16(kMaterialCount); ++k) {
    const std::uint32_t at = table_entry(file, kMaterialTable, k);
    file.material_offsets[at] = k;
    file.allowance.append(file.model.materials, read_material(file, at));
  }
}

// The field holds an offset, not the vector. An offset of 0 gives `when_none`, which lets a
// missing scale be 1 while a missing translation is 0.
Vec3 read_vector(const Reading& file, std::uint64_t field, const Vec3& when_none) {
  const std::uint32_t at = file.in.u32(field);
  return at == 0 ? when_none : file.in.floats<3>(at);
}

Node read_node(Reading& file, std::uint64_t at, int parent) {
  const CheckedBigEndian& in = file.in;
  Node node{.parent = parent,
            .kind = in.u32(at),
            .name = file.cstr(in.u32(at + 4)),
            .number = in.u16(at + 8),
            .flags = in.u16(at + 10),
            .translate = read_vector(file, at + 12, {0, 0, 0}),
            .rotate = read_vector(file, at + 16, {0, 0, 0}),
            .scale = read_vector(file, at + 20, {1, 1, 1})};
  if (const std::uint32_t matrix = in.u32(at + 24)) {
    node.has_matrix = true;
    node.matrix = in.floats<12>(matrix);
  }
  // The kind decides what lies from 48 on: flags, orient and inverse bind matrix for a joint, the
  // offset of the mesh for a mesh node. Reading one as the other would take flags for an offset.
  if (node.kind == kJointNode) {
    node.joint_flags = in.u32(at + 48);
    node.orient = in.floats<3>(at + 52);
    node.has_bind = true;
    node.inverse_bind = in.floats<12>(at + 68);
  } else if (node.kind == kMeshNode) {
    node.has_mesh = true;
    node.mesh = read_mesh(file, in.u32(at + 48));
  }
  node.anims = read_node_anims(file, in.u32(at + 32));
  return node;
}

// Reads a node with all below it, then its later siblings.
void walk(Reading& file, std::uint64_t at, int parent, int level) {
  constexpr std::uint64_t kFirstChild = 36, kNextSibling = 40;
  for (; at != 0; at = file.in.u32(at + kNextSibling)) {
    file.allowance.visit_at_level(level);
    const int index = static_cast<int>(file.model.nodes.size());
    // `node` refers into the vector, and the call for the children may make that vector grow and
    // move. It must not be used after that call, which is why the children get `index` instead.
    const Node& node = file.allowance.append(file.model.nodes, read_node(file, at, parent));
    file.model.by_number[node.number] = index;
    // Only children add a level of recursion; siblings are handled by the loop, however many there
    // are.
    walk(file, file.in.u32(at + kFirstChild), index, level + 1);
  }
}

Action read_action(Reading& file, std::uint64_t at) {
  return {.name = file.cstr(file.in.u32(at)), .marks = file.in.floats<2>(at + 4), .length = file.in.f32(at + 12)};
}

// Actions lie one after another in their table, 48 bytes apart, unlike textures and materials,
// whose tables hold offsets. The root and its siblings get the parent -1.
void read_skeleton(Reading& file) {
  constexpr std::uint64_t kActionCount = 8, kActionTable = 12, kRootNode = 16;
  const std::uint64_t at = table_entry(file, kSkeletonList, 0);
  if (const int count = file.in.u16(kSkeletonCount); count != 1) {
    file.note(base::Fmt("%d skeletons in the file: only the first is read", count));
  }
  file.model.name = file.cstr(file.in.u32(at));
  for (std::uint64_t i = 0; i < file.in.u16(at + kActionCount); ++i) {
    file.allowance.append(file.model.actions, read_action(file, file.in.u32(at + kActionTable) + kActionSize * i));
  }
  walk(file, file.in.u32(at + kRootNode), -1, 1);
}

// Runs last because it needs both sides: the materials to fill, and the actions that
// `read_layer_anims` checks against.
void material_anims(Reading& file) {
  for (std::size_t index = 0; index < file.model.materials.size(); ++index) {
    Material& material = file.model.materials[index];
    const std::uint64_t lists = table_entry(file, kMaterialTable, index) + kLayerAnims;
    // The first slot is looked at even in a material without layers, so `anims` can have an entry
    // 0 while `layers` is empty.
    for (std::size_t slot = 0; slot < std::max<std::size_t>(material.layers.size(), 1); ++slot) {
      const int layer = static_cast<int>(slot);
      OrderedMap anims = read_layer_anims(file, file.in.u32(lists + 4 * slot), static_cast<int>(index), layer);
      if (!anims.empty()) material.anims[layer] = std::move(anims);
    }
  }
}

} // namespace

// The allowance is set by the size of the file, and what is read goes straight into `result`,
// which must outlive this object.
Reading::Reading(base::ByteView file, Sdr& result) : in(file, past_the_end), allowance(file.size()), model(result) {}

// An offset of 0 stands for an empty string. The other two failures are told apart: a start
// outside the file, and a string whose end isn't found.
std::string Reading::cstr(std::uint64_t offset) {
  if (offset == 0) return {};
  if (offset >= in.size()) fail("string past the end of the file");
  const std::optional<std::string_view> text = in.text(offset);
  if (!text) fail("unterminated string");
  return allowance.copy(*text);
}

// Notes draw on the allowance as well, since a damaged file can cause a great many of them.
void Reading::note(const std::string& text) { allowance.append(model.notes, allowance.copy(text)); }

int Reading::tex_at(std::uint32_t offset) const { return index_at(texture_offsets, offset); }
int Reading::mat_at(std::uint32_t offset) const { return index_at(material_offsets, offset); }

// The order of these calls is fixed by lookups: materials find textures by offset, mesh parts in
// the skeleton find materials, and the layers' animations are checked against the skeleton's
// actions. Swapping the first three would leave indices at -1 without an error.
Sdr::Sdr(base::ByteView file) {
  if (base::BigEndian(file).U32(0) != kMagic) fail("not a Clash Meridian model file");
  Reading reading(file, *this);
  read_textures(reading);
  read_materials(reading);
  read_skeleton(reading);
  material_anims(reading);
}

} // namespace cmr::sdr
