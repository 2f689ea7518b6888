// Reads the meshes of a battle-game file: vertices, texture coordinates, skin weights and triangles.
#include "base/text.h"
#include "engine/formats/cmr/battle/internal.h"
#include "engine/formats/cmr/model/primitives.h"

#include <algorithm>

namespace cmr::sdr {
namespace {

// These fields are in a mesh's record.
constexpr std::uint64_t kFlags = 1, kVertexCount = 2, kUvListCount = 4, kVertices = 8, kWeightBlock = 12, kUvTable = 20,
                        kFirstPart = 24;
// With this bit the mesh's vertices are 48 bytes apart, without it 24.
constexpr std::uint8_t kLongVertices = 0x20;
// Lists beyond this number are left unread. A corner can name only three of them.
constexpr std::uint32_t kMostUvLists = 4;

// These fields are in a part's record.
constexpr std::uint64_t kMaterial = 8, kGroupCount = 12, kAttributes = 16, kGroups = 20, kNextPart = 28;

// These describe an entry of a part's list of attributes.
constexpr std::uint64_t kAttributeSize = 8, kIndexSize = 4, kStride = 5;
// The kinds that `read_corner` keeps, and the end mark. Other kinds may occur in a list, and their
// indices are read past.
enum AttributeKind : std::uint8_t {
  kPosition = 9,
  kNormal = 10,
  kUv0 = 13,
  kUv1 = 14,
  kUv2 = 15,
  kNormalWithTangents = 25,
  kEndOfList = 255,
};

// One index of a corner, as the part's list announces it: what it points into, and whether it
// takes two bytes or one.
struct Attribute {
  std::uint8_t kind = 0;
  bool two_bytes = false;
};

using VertexWeights = std::vector<std::pair<int, double>>;

// The first part's list of attributes knows better than the mesh's flag.
int vertex_stride(Reading& file, std::uint8_t flags, std::uint64_t first_part) {
  int stride = (flags & kLongVertices) ? 48 : 24;
  if (first_part == 0) return stride;
  for (std::uint64_t at = file.in.u32(first_part + kAttributes); file.in.u8(at) != kEndOfList; at += kAttributeSize) {
    file.allowance.visit();
    const int listed = file.in.u8(at) == kPosition ? file.in.u8(at + kStride) : 0;
    // A stride of 0 says nothing and leaves the flag's choice standing. If the flag gives 24 and
    // the list 48, the mesh gets 48 and a note.
    if (listed == 0 || listed == stride) continue;
    file.note(base::Fmt("vertex stride %d in the attribute list, %d by the mesh flag: list taken", listed, stride));
    stride = listed;
  }
  return stride;
}

// Each table entry is 8 bytes: the offset of the pairs, then their number.
void read_uvs(Reading& file, std::uint64_t table, std::uint32_t lists, Mesh& mesh) {
  for (std::uint64_t entry = table; entry < table + 8 * lists; entry += 8) {
    const std::uint64_t pairs = file.in.u32(entry);
    const std::uint64_t count = file.in.u16(entry + 4);
    // The list is added even if it stays empty, since corners find their list by its place:
    // without an empty first list, the second would slip into the place of `uv0`.
    std::vector<Vec2>& list = file.allowance.append(mesh.uvs, {});
    for (std::uint64_t i = 0; pairs != 0 && i < count; ++i)
      file.allowance.append(list, file.in.floats<2>(pairs + 8 * i));
  }
}

// Maps 0 to 65535 onto 0 to 1, with both ends exact.
double read_weight(const Reading& file, std::uint64_t at) { return file.in.u16(at) / 65535.0; }

// Adds the weights of the next vertex. Lists carry no vertex numbers, so the order of these calls
// decides which vertex gets which weights.
void append_vertex(Reading& file, Mesh& mesh, VertexWeights weights) {
  file.allowance.draw(weights.size() * sizeof(VertexWeights::value_type));
  file.allowance.append(mesh.weights, std::move(weights));
}

// Calls `read_entry` with the offset of each entry of a table. The field holds their number, and the table's offset
// four bytes on.
void for_each_entry(Reading& file, std::uint64_t field, std::uint64_t entry_size, auto read_entry) {
  const std::uint64_t count = file.in.u16(field);
  const std::uint64_t table = file.in.u32(field + 4);
  for (std::uint64_t i = 0; i < count; ++i) {
    file.allowance.visit();
    read_entry(table + entry_size * i);
  }
}

// A run is a vertex count and a node number. Runs of 3 for node 5 and 2 for node 7 bind vertices 0
// to 2 fully to node 5, and 3 and 4 to node 7.
void read_one_bone_runs(Reading& file, std::uint64_t block, Mesh& mesh) {
  for_each_entry(file, block, 4, [&](std::uint64_t run) {
    for (int left = file.in.u16(run); left > 0; --left) append_vertex(file, mesh, {{file.in.u16(run + 2), 1.0}});
  });
}

// Continues with the vertices after the one-bone runs. A run holds a count and two node numbers;
// the weights lie in a separate list, one per vertex, and `next_weight` goes on through it from
// run to run.
void read_two_bone_runs(Reading& file, std::uint64_t block, Mesh& mesh) {
  std::uint64_t next_weight = file.in.u32(block + 16);
  for_each_entry(file, block + 8, 6, [&](std::uint64_t run) {
    for (int left = file.in.u16(run); left > 0; --left, next_weight += 2) {
      const int first = file.in.u16(run + 2);
      const int second = file.in.u16(run + 4);
      const double w = read_weight(file, next_weight);
      // The second node gets the rest: a stored 13107 gives 0.2 and 0.8. Equal nodes become a
      // single entry, so that a vertex doesn't list a node twice. Its weight is 1 up to the
      // rounding of the sum.
      append_vertex(file, mesh,
                    first == second ? VertexWeights{{first, (w + 1.0) - w}}
                                    : VertexWeights{{first, w}, {second, 1.0 - w}});
    }
  });
}

// Keeps one entry per node, adding to the weight if the vertex already has that node.
void add_weight(Reading& file, VertexWeights& weights, int node, double weight) {
  const auto known = std::ranges::find(weights, node, &VertexWeights::value_type::first);
  if (known == weights.end()) {
    file.allowance.append(weights, {node, weight});
  } else {
    known->second += weight;
  }
}

// One or two more nodes take their shares of a vertex from those that it has.
void read_extra_weight(Reading& file, std::uint64_t at, Mesh& mesh) {
  constexpr int kNoNode = 0xFFFF;
  const std::uint16_t vertex = file.in.u16(at);
  const int node_a = file.in.u16(at + 2);
  const int node_b = file.in.u16(at + 4);
  const double weight_a = read_weight(file, at + 6);
  const double weight_b = node_b == kNoNode ? 0 : read_weight(file, at + 8);
  // Extras name their vertex outright, and can only change one to which the runs gave weights. The
  // check is against the weight lists, not the vertices, because the lists may be shorter.
  if (vertex >= mesh.weights.size()) return file.note(base::Fmt("weight extra for vertex %d beyond the lists", vertex));

  VertexWeights& weights = mesh.weights[vertex];
  file.allowance.draw(weights.size());
  // Scaling comes before adding, or the new shares would shrink too. From {5: 1.0}, shares of 0.2
  // for node 7 and 0.2 for node 5 first leave {5: 0.6}, then give {5: 0.8, 7: 0.2}, which still
  // sums to 1.
  for (auto& entry : weights) entry.second *= (1.0 - weight_a) - weight_b;
  add_weight(file, weights, node_a, weight_a);
  if (node_b != kNoNode) add_weight(file, weights, node_b, weight_b);
}

// The block holds three count-and-table pairs, at 0, 8 and 20, with the offset of the two-bone
// weights at 16. The order of the steps matters: the runs number the vertices, the extras then
// look them up, and only after that are missing vertices filled with empty lists. Lists in excess
// of the vertices are kept, with a note.
void read_weights(Reading& file, std::uint64_t block, Mesh& mesh) {
  mesh.skinned = true;
  read_one_bone_runs(file, block, mesh);
  read_two_bone_runs(file, block, mesh);
  for_each_entry(file, block + 20, 10, [&](std::uint64_t extra) { read_extra_weight(file, extra, mesh); });
  if (mesh.weights.size() == mesh.verts.size()) return;
  file.note(base::Fmt("weight lists cover %d of %d vertices", static_cast<int>(mesh.weights.size()),
                      static_cast<int>(mesh.verts.size())));
  while (mesh.weights.size() < mesh.verts.size()) append_vertex(file, mesh, {});
}

// The order of the result is the order of the indices in each corner, so kinds that aren't used
// must stay in it.
std::vector<Attribute> read_attributes(Reading& file, std::uint64_t at) {
  std::vector<Attribute> attributes;
  for (; file.in.u8(at) != kEndOfList; at += kAttributeSize) {
    file.allowance.visit();
    const std::uint8_t size = file.in.u8(at + kIndexSize);
    // Size 2 means a one-byte index and 3 a two-byte one. Anything else would leave the length of
    // a corner unknown, so the whole file is refused.
    if (size != 2 && size != 3) fail("mesh part with direct vertex data: not handled");
    attributes.push_back({file.in.u8(at), size == 3});
  }
  return attributes;
}

// Moves `at` behind the corner.
Corner read_corner(Reading& file, const std::vector<Attribute>& attributes, std::uint64_t& at) {
  file.allowance.draw(attributes.size());
  Corner corner;
  int normal_with_tangents = -1;
  for (const Attribute& attribute : attributes) {
    // Every index is read, also for a kind that is dropped below, to keep `at` in step with the
    // data. A two-byte position and a one-byte `kUv0` make a corner of 3 bytes.
    const int index = attribute.two_bytes ? file.in.u16(at) : file.in.u8(at);
    at += attribute.two_bytes ? 2 : 1;
    if (attribute.kind == kPosition) corner.position = index;
    if (attribute.kind == kNormal) corner.normal = index;
    if (attribute.kind == kNormalWithTangents) normal_with_tangents = index;
    if (attribute.kind == kUv0) corner.uv0 = index;
    if (attribute.kind == kUv1) corner.uv1 = index;
    if (attribute.kind == kUv2) corner.uv2 = index;
  }
  // A plain normal wins wherever it stands in the list; the other kind only fills the gap.
  if (corner.normal < 0) corner.normal = normal_with_tangents;
  return corner;
}

// Moves `at` behind the group.
void read_group(Reading& file, const std::vector<Attribute>& attributes, std::uint64_t& at, Part& part) {
  file.allowance.visit();
  const std::uint8_t command = file.in.u8(at);
  const std::size_t count = file.in.u16(at + 1);
  at += 3;
  std::vector<Corner> corners;
  while (corners.size() < count) file.allowance.append(corners, read_corner(file, attributes, at));
  // Triangles refer to corners by their place in the group, so all corners are read before the
  // first triangle is made.
  const bool known = for_each_triangle(command, count, [&](std::size_t a, std::size_t b, std::size_t c) {
    file.allowance.append(part.tris, {{corners[a], corners[b], corners[c]}});
  });
  if (!known) fail(base::Fmt("mesh primitive 0x%02X: not handled", command));
}

// Groups follow one another without offsets of their own: each `read_group` leaves `group` where
// the next begins. The material is found by its offset, so the materials must have been read
// before; an offset that none of them has gives -1.
Part read_part(Reading& file, std::uint64_t at) {
  const std::vector<Attribute> attributes = read_attributes(file, file.in.u32(at + kAttributes));
  Part part;
  int groups = file.in.u16(at + kGroupCount);
  for (std::uint64_t group = file.in.u32(at + kGroups); groups > 0; --groups) read_group(file, attributes, group, part);
  part.material = file.mat_at(file.in.u32(at + kMaterial));
  return part;
}

} // namespace

// The vertices come before the weights, because `read_weights` measures its lists against
// `mesh.verts`.
Mesh read_mesh(Reading& file, std::uint64_t at) {
  const CheckedBigEndian& in = file.in;
  const std::size_t count = in.u16(at + kVertexCount);
  std::uint64_t vertex = in.u32(at + kVertices);
  const std::uint8_t flags = in.u8(at + kFlags);
  const std::uint64_t first_part = in.u32(at + kFirstPart);
  const auto stride = static_cast<std::uint64_t>(vertex_stride(file, flags, first_part));

  Mesh mesh;
  for (; mesh.verts.size() < count; vertex += stride) {
    // Position and normal fill the first 24 bytes; whatever a longer stride adds is skipped.
    file.allowance.append(mesh.verts, {in.floats<3>(vertex), in.floats<3>(vertex + 12)});
  }
  if (const std::uint64_t table = in.u32(at + kUvTable)) {
    read_uvs(file, table, std::min(in.u32(at + kUvListCount), kMostUvLists), mesh);
  }
  if (const std::uint64_t block = in.u32(at + kWeightBlock)) read_weights(file, block, mesh);
  for (std::uint64_t part = first_part; part != 0; part = in.u32(part + kNextPart)) {
    file.allowance.visit();
    file.allowance.append(mesh.parts, read_part(file, part));
  }
  return mesh;
}

} // namespace cmr::sdr
