// Writes a mesh: arrays of its different attribute values, and polygon objects that draw from them by index.
#include "engine/formats/cmr/model/hsd/writer.h"
#include "engine/formats/cmr/model/primitives.h"
#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>
#include <cmath>

namespace cmr::hsd {
namespace {

constexpr std::size_t kMostValues = 65535;
constexpr std::size_t kMostTrianglesOfDraw = 65535 / 3;
// The graphics processor holds ten matrices at a time.
constexpr std::size_t kMostEnvelopes = 10;
static_assert((kMostEnvelopes - 1) * pobj::kRowsOfSlot <= 255, "matrix slot too large");

constexpr std::uint64_t kStepsPerVertex = 500; // for each vertex, whose attributes are all looked up
constexpr std::uint64_t kStepsPerWaiting = 2;  // for each waiting triangle that is looked at

constexpr std::uint32_t kDefaultFlags = 0x8000;
constexpr std::uint32_t kSkinnedFlags = pobj::kEnvelopeKind | 0x1;

// Numbers values in the order of their first use. A value with a NaN equals no other.
template <typename Value>
struct Table {
  std::size_t index_of(const Value& value) {
    const bool has_nan = value != value;
    const std::size_t index = has_nan ? values.size() : indices.try_emplace(value, values.size()).first->second;
    if (index == values.size()) values.push_back(value);
    return index;
  }

  std::vector<Value> values;
  std::map<Value, std::size_t> indices;
};

// One attribute of all vertices.
struct Attribute {
  std::uint32_t kind;
  std::uint32_t component_count = 1; // a code, whose meaning depends on the kind
  std::uint32_t component_type = vtx_desc::kF32;
  std::uint16_t stride;
  base::Bytes array;
  std::vector<std::uint16_t> index_of_vertex;
};

template <typename ValueOf>
auto different_values(const std::vector<Vertex>& vertices, ValueOf value_of, Attribute& attribute) {
  Table<decltype(value_of(vertices.front()))> table;
  for (const Vertex& vertex : vertices) {
    attribute.index_of_vertex.push_back(static_cast<std::uint16_t>(table.index_of(value_of(vertex))));
    if (table.values.size() > kMostValues) fail("mesh too large for 16-bit indices");
  }
  return std::move(table.values);
}

template <std::size_t kCount>
std::array<float, kCount> singles(const std::array<double, kCount>& values) {
  std::array<float, kCount> narrowed;
  std::ranges::transform(values, narrowed.begin(), [](double value) { return static_cast<float>(value); });
  return narrowed;
}

template <typename ValueOf>
Attribute float_attribute(std::uint32_t kind, const std::vector<Vertex>& vertices, ValueOf value_of) {
  const auto singles_of = [&](const Vertex& vertex) { return singles(value_of(vertex)); };
  Attribute attribute{.kind = kind,
                      .component_count = kind == vtx_desc::kNormal ? 0U : 1U,
                      .stride = sizeof(singles_of(vertices.front()))};
  base::BigEndianWriter out;
  for (const auto& value : different_values(vertices, singles_of, attribute)) {
    for (const float component : value) out.F32(component);
  }
  attribute.array = out.Take();
  return attribute;
}

Attribute colour_attribute(const std::vector<Vertex>& vertices) {
  Attribute attribute{.kind = vtx_desc::kColour, .component_type = vtx_desc::kRgba8, .stride = 4};
  const auto colour_of = [](const Vertex& vertex) { return vertex.colour.value_or(std::vector{255, 255, 255, 255}); };
  for (std::vector<int>& colour : different_values(vertices, colour_of, attribute)) {
    // A colour that its file cut short would shift all those behind it.
    colour.resize(attribute.stride, 255);
    for (const int channel : colour) attribute.array.push_back(to_colour_byte(channel));
  }
  return attribute;
}

// Set 0 is the first. A further set that the vertex lacks repeats the first.
Vec2 uv_of(const Vertex& vertex, std::size_t set) {
  const bool has_own = set > 0 && vertex.has_extra_uvs && set <= vertex.extra_uvs.size() && vertex.extra_uvs[set - 1];
  return has_own ? *vertex.extra_uvs[set - 1] : vertex.uv.value_or(Vec2{});
}

// All vertices get the attributes that any of them has.
std::vector<Attribute> attributes_of(const std::vector<Vertex>& vertices) {
  bool has_normals = false, has_colours = false, has_uvs = false;
  std::size_t further_sets = 0;
  for (const Vertex& vertex : vertices) {
    has_normals |= vertex.normal.has_value();
    has_colours |= vertex.colour.has_value();
    has_uvs |= vertex.uv.has_value();
    if (vertex.has_extra_uvs) further_sets = std::max(further_sets, vertex.extra_uvs.size());
  }

  std::vector<Attribute> attributes;
  const auto add = [&](std::uint32_t kind, auto value_of) {
    attributes.push_back(float_attribute(kind, vertices, value_of));
  };
  add(vtx_desc::kPosition, [](const Vertex& vertex) { return vertex.position; });
  if (has_normals) add(vtx_desc::kNormal, [](const Vertex& vertex) { return vertex.normal.value_or(Vec3{0, 1, 0}); });
  if (has_colours) attributes.push_back(colour_attribute(vertices));
  for (std::uint32_t set = 0; has_uvs && set <= further_sets; ++set) {
    add(vtx_desc::kUv + set, [set](const Vertex& vertex) { return uv_of(vertex, set); });
  }
  return attributes;
}

void transform(Vertex& vertex, const Mat34& matrix) {
  vertex.position = mat_point(matrix, vertex.position);
  if (!vertex.normal) return;
  const auto [x, y, z] = mat_vec(matrix, *vertex.normal);
  const double length = std::sqrt((x * x + y * y) + z * z);
  vertex.normal = length == 0 ? Vec3{x, y, z} : Vec3{x / length, y / length, z / length};
}

// Gives a skinned mesh's vertices in the spaces where the game expects them. Usually that is the space of the joint
// that carries the mesh. On the skeleton's root, a vertex that follows a single joint is in that joint's space.
std::vector<Vertex> stored_vertices(const Writer& writer, const Mesh& mesh) {
  const Model& model = writer.model;
  std::vector<Vertex> vertices = mesh.vertices;
  if (mesh.joint != model.skeleton_root) {
    const Mat34 from_root = mat_inv(list_at(writer.world, model.skeleton_root));
    const Mat34 matrix = mat_inv(mat_mul(from_root, list_at(writer.world, mesh.joint)));
    for (Vertex& vertex : vertices) transform(vertex, matrix);
    return vertices;
  }
  for (Vertex& vertex : vertices) {
    if (!vertex.weights || vertex.weights->size() != 1) continue;
    const Joint& joint = list_at(model.joints, vertex.weights->front().first);
    if (joint.inverse_bind) transform(vertex, *joint.inverse_bind);
  }
  return vertices;
}

// The different sets of weights of a skinned mesh. Empty for a rigid one.
struct Envelopes {
  std::vector<Weights> weights;
  std::vector<std::size_t> of_vertex;
};

Envelopes envelopes_of(const Mesh& mesh) {
  Table<Weights> table;
  std::vector<std::size_t> of_vertex;
  for (const Vertex& vertex : mesh.vertices) {
    if (!vertex.weights) fail("skinned vertex without weights");
    of_vertex.push_back(table.index_of(*vertex.weights));
  }
  return {std::move(table.values), std::move(of_vertex)};
}

// What one polygon object draws.
struct Piece {
  std::vector<std::size_t> envelopes; // by slot
  std::vector<Triangle> triangles;
};

// Fills piece after piece, always with the envelopes of the first triangle that needs fewest new ones.
class Cutter {
public:
  Cutter(const Mesh& mesh, const Envelopes& envelopes) : envelopes_(envelopes), in_piece_(envelopes.weights.size()) {
    for (const Triangle& triangle : mesh.triangles) {
      Waiting waiting{triangle};
      for (const int corner : triangle) {
        const std::size_t envelope = list_at(envelopes.of_vertex, corner);
        if (std::ranges::count(waiting.needs(), envelope) == 0) waiting.envelopes[waiting.count++] = envelope;
      }
      waiting_.push_back(waiting);
    }
  }

  std::vector<Piece> cut_into_pieces() {
    std::vector<Piece> pieces;
    while (!waiting_.empty()) {
      Piece& piece = pieces.emplace_back();
      while (const std::optional<Waiting> next = take_covered(piece)) add_envelopes(piece, *next);
      for (const std::size_t envelope : piece.envelopes) in_piece_[envelope] = 0;
    }
    return pieces;
  }

private:
  struct Waiting {
    Triangle triangle;
    std::array<std::size_t, 3> envelopes = {};
    std::size_t count = 0;

    std::span<const std::size_t> needs() const { return {envelopes.data(), count}; }
  };
  static_assert(kMostEnvelopes >= 3, "a triangle needs more than 10 weight combinations");

  // Moves the triangles that need no new envelope into the piece, and returns the best of the others that still fits.
  std::optional<Waiting> take_covered(Piece& piece) {
    count_work(kStepsPerWaiting * waiting_.size());
    std::optional<Waiting> best;
    std::size_t too_many = kMostEnvelopes - piece.envelopes.size() + 1;
    std::size_t kept = 0;
    for (const Waiting& waiting : waiting_) {
      std::size_t missing = waiting.count;
      for (const std::size_t envelope : waiting.needs()) missing -= in_piece_[envelope];
      if (missing == 0) {
        piece.triangles.push_back(waiting.triangle);
        continue;
      }
      if (missing < too_many) {
        too_many = missing;
        best = waiting;
      }
      waiting_[kept++] = waiting;
    }
    waiting_.resize(kept);
    return best;
  }

  void add_envelopes(Piece& piece, const Waiting& waiting) {
    const std::ptrdiff_t had = std::ssize(piece.envelopes);
    for (const std::size_t envelope : waiting.needs()) {
      if (std::exchange(in_piece_[envelope], 1) == 0) piece.envelopes.push_back(envelope);
    }
    std::stable_sort(piece.envelopes.begin() + had, piece.envelopes.end(),
                     [&](std::size_t a, std::size_t b) { return envelopes_.weights[a] < envelopes_.weights[b]; });
  }

  const Envelopes& envelopes_;
  std::vector<std::uint8_t> in_piece_;
  std::vector<Waiting> waiting_;
};

// Writes the arrays, and behind them the list that describes them. Returns that list.
const Blob& write_attributes(Builder& builder, const std::vector<Attribute>& attributes, bool is_skinned) {
  std::vector<const Blob*> arrays;
  for (const Attribute& attribute : attributes) arrays.push_back(&builder.add(attribute.array, kGraphicsAlignment));

  Offset at = is_skinned ? Offset{vtx_desc::kSize} : 0;
  Blob& list = builder.make(at + (attributes.size() + 1) * vtx_desc::kSize);
  if (is_skinned) {
    list.put32(vtx_desc::kAttribute, vtx_desc::kMatrix);
    list.put32(vtx_desc::kIndexType, vtx_desc::kDirect);
    list.put32(vtx_desc::kComponentType, vtx_desc::kF32);
  }
  for (std::size_t i = 0; i < attributes.size(); ++i, at += vtx_desc::kSize) {
    list.put32(at + vtx_desc::kAttribute, attributes[i].kind);
    list.put32(at + vtx_desc::kIndexType, vtx_desc::kIndex16);
    list.put32(at + vtx_desc::kComponentCount, attributes[i].component_count);
    list.put32(at + vtx_desc::kComponentType, attributes[i].component_type);
    list.put16(at + vtx_desc::kStride, attributes[i].stride);
    list.ptr(at + vtx_desc::kArray, arrays[i]);
  }
  list.put32(at + vtx_desc::kAttribute, vtx_desc::kEnd);
  return list;
}

base::Bytes display_list(const Piece& piece, const std::vector<Attribute>& attributes, const Envelopes& envelopes) {
  base::BigEndianWriter out;
  for (std::size_t i = 0; i < piece.triangles.size(); ++i) {
    if (i % kMostTrianglesOfDraw == 0) {
      const std::size_t batch = std::min(piece.triangles.size() - i, kMostTrianglesOfDraw);
      out.U8(kDrawTriangles).U16(static_cast<std::uint16_t>(3 * batch));
    }
    for (const int corner : piece.triangles[i]) {
      if (!piece.envelopes.empty()) {
        const auto slot = std::ranges::find(piece.envelopes, list_at(envelopes.of_vertex, corner));
        out.U8(static_cast<std::uint8_t>((slot - piece.envelopes.begin()) * pobj::kRowsOfSlot));
      }
      for (const Attribute& attribute : attributes) out.U16(list_at(attribute.index_of_vertex, corner));
    }
  }
  return out.PadTo(pobj::kBlockSize).Take();
}

const Blob& write_envelopes(Writer& writer, const Piece& piece, const Envelopes& envelopes) {
  Blob& list = writer.builder.make(4 * piece.envelopes.size() + 4);
  for (std::size_t slot = 0; slot < piece.envelopes.size(); ++slot) {
    const Weights& weights = envelopes.weights[piece.envelopes[slot]];
    Blob& record = writer.builder.make((weights.size() + 1) * envelope::kSize);
    for (std::size_t i = 0; i < weights.size(); ++i) {
      record.ptr(i * envelope::kSize + envelope::kJoint, list_at(writer.joints, weights[i].first));
      record.putf(i * envelope::kSize + envelope::kWeight, weights[i].second);
    }
    list.ptr(4 * slot, &record);
  }
  return list;
}

bool reflects(const Model& model, const Mesh& mesh) {
  const auto is_reflection = [](const Texture& layer) { return (layer.flags & 0xF) == 1; };
  return mesh.material && std::ranges::any_of(list_at(model.materials, *mesh.material).textures, is_reflection);
}

std::uint32_t polygon_flags(const Mesh& mesh) {
  return (mesh.pobj_flags.value_or(kDefaultFlags) & ~pobj::kKindBits) | (mesh.rigid ? 0 : kSkinnedFlags);
}

} // namespace

const Blob* Writer::mesh_blobs(const Mesh& mesh) {
  count_work(kStepsPerVertex * mesh.vertices.size());
  const std::vector<Attribute> attributes =
      mesh.rigid ? attributes_of(mesh.vertices) : attributes_of(stored_vertices(*this, mesh));
  const Envelopes envelopes = mesh.rigid ? Envelopes{} : envelopes_of(mesh);
  const std::vector<Piece> pieces =
      mesh.rigid ? std::vector{Piece{.triangles = mesh.triangles}} : Cutter(mesh, envelopes).cut_into_pieces();
  const Blob& description = write_attributes(builder, attributes, !mesh.rigid);

  Chain polygons(pobj::kNext);
  for (const Piece& piece : pieces) {
    base::Bytes commands = display_list(piece, attributes, envelopes);
    const std::int64_t size = std::ssize(commands);
    const Blob& list = builder.add(std::move(commands), kGraphicsAlignment);

    Blob& record = builder.make(pobj::kSize);
    record.ptr(pobj::kAttributes, &description);
    record.put16(pobj::kFlags, polygon_flags(mesh));
    record.put16(pobj::kDisplayListBlocks, size / std::int64_t{pobj::kBlockSize});
    record.ptr(pobj::kDisplayList, &list);
    if (!mesh.rigid) record.ptr(pobj::kEnvelopes, &write_envelopes(*this, piece, envelopes));
    polygons.add(record);

    ++report.pobj;
    report.reflect_pieces += reflects(model, mesh) ? 1 : 0;
    report.most_envelopes = std::max<std::int64_t>(report.most_envelopes, std::ssize(piece.envelopes));
    report.display_list_bytes += size;
  }
  return polygons.first();
}

} // namespace cmr::hsd
