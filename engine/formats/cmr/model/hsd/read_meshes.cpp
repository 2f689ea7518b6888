// Reads the polygon objects of a mesh into one list of different vertices, all in the skeleton's space, and triangles.
#include "base/text.h"
#include "engine/formats/cmr/model/hsd/reader.h"
#include "engine/formats/cmr/model/primitives.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace cmr::hsd {
namespace {

// The single nearest to 0.9999999: from here on a vertex follows its joint alone.
constexpr double kWholeWeight = 0.99999988;

constexpr char kNoPositions[] = "TypeError: 'NoneType' object is not subscriptable";

// One attribute of the vertices.
struct Layout {
  std::uint32_t attribute;
  std::uint32_t index_type;
  std::uint32_t component_count;
  std::uint32_t component_type;
  int fraction_bits;
  Offset stride;
  Offset array;

  Offset element(int index) const { return array + stride * static_cast<Offset>(index); }
};

// Reads the attributes that vertices have, in the order in which a display list gives them.
std::vector<Layout> read_layouts(Reader& reader, Offset list) {
  const CheckedBigEndian& in = reader.in;
  std::vector<Layout> layouts;
  // The list carries no count; a record with the attribute kEnd closes it.
  for (Offset at = list; in.u32(at + vtx_desc::kAttribute) != vtx_desc::kEnd; at += vtx_desc::kSize) {
    reader.allowance.append(layouts, {.attribute = in.u32(at + vtx_desc::kAttribute),
                                      .index_type = in.u32(at + vtx_desc::kIndexType),
                                      .component_count = in.u32(at + vtx_desc::kComponentCount),
                                      .component_type = in.u32(at + vtx_desc::kComponentType),
                                      .fraction_bits = in.u8(at + vtx_desc::kFractionBits),
                                      .stride = in.u16(at + vtx_desc::kStride),
                                      .array = in.u32(at + vtx_desc::kArray)});
  }
  // An absent attribute takes no bytes in the display list, so leaving it in would shift the
  // reading of all that follows.
  std::erase_if(layouts, [](const Layout& layout) { return layout.index_type == vtx_desc::kAbsent; });
  // Descriptors listed as 9, 13, 0 are read as 0, 9, 13: the matrix slot comes first, then the
  // position, then the texture coordinates.
  std::ranges::stable_sort(layouts, {}, &Layout::attribute);
  return layouts;
}

// `i` counts components, not bytes, so the step depends on the type. A kS16 of 384 with 8 fraction
// bits is 1.5; singles ignore the fraction bits.
double component(const CheckedBigEndian& in, const Layout& layout, Offset element, Offset i) {
  const auto scaled = [&](int stored) { return std::ldexp(stored, -layout.fraction_bits); };
  switch (layout.component_type) {
  case vtx_desc::kU8:
    return scaled(in.u8(element + i));
  case vtx_desc::kS8:
    return scaled(in.i8(element + i));
  case vtx_desc::kU16:
    return scaled(in.u16(element + 2 * i));
  case vtx_desc::kS16:
    return scaled(in.i16(element + 2 * i));
  case vtx_desc::kF32:
    return in.f32(element + 4 * i);
  default:
    fail("KeyError");
  }
}

// One attribute of one vertex, as a display list names it.
struct Reference {
  const Layout* layout = nullptr;
  // Stays -1 for an attribute that the vertex lacks, which keeps it apart from index 0 in the key
  // that Corner::indices makes.
  int index = -1;
};

// The layout must not be null. read_corner refuses a corner without a position, and read_vertex
// tests the other attributes before it calls this.
template <std::size_t kCount>
std::array<double, kCount> components(const CheckedBigEndian& in, Reference reference) {
  std::array<double, kCount> values;
  const Offset element = reference.layout->element(reference.index);
  for (std::size_t i = 0; i < kCount; ++i) values[i] = component(in, *reference.layout, element, i);
  return values;
}

// Gives four channels in each case. For a colour the component type field is read as a ColourType,
// so 5 means kRgba8 here.
std::vector<int> read_colour(Reader& reader, Reference reference) {
  const std::uint32_t type = reference.layout->component_type;
  if (type != vtx_desc::kRgb8 && type != vtx_desc::kRgba8) {
    reader.note_once("vertex colour format " + std::to_string(type) + " read as white");
    return {255, 255, 255, 255};
  }
  const base::ByteView bytes =
      reader.in.clipped(reference.layout->element(reference.index), type == vtx_desc::kRgb8 ? 3 : 4);
  std::vector<int> colour(bytes.begin(), bytes.end());
  // Three stored bytes get a full alpha.
  if (type == vtx_desc::kRgb8) colour.push_back(255);
  return colour;
}

struct Corner {
  int slot = -1;
  Reference position, normal, uv, colour;

  // This is the key under which a polygon object remembers a corner. The slot belongs to it,
  // because one position under two envelopes gives two vertices.
  std::array<int, 5> indices() const { return {slot, position.index, normal.index, uv.index, colour.index}; }
};

// The flag tells a root chosen by an earlier mesh from the value that the model starts with.
// Several meshes may choose the same joint; a second, different one fails.
void choose_root(Reader& reader, int joint) {
  if (reader.mesh_chose_root && reader.model.skeleton_root != joint)
    fail("two skeleton roots in one model: not handled");
  reader.model.skeleton_root = joint;
  reader.mesh_chose_root = true;
}

// Leads from the space of the joint that carries a skinned mesh to the skeleton's; nothing when it is the skeleton's
// root.
std::optional<Mat34> bind_transform(Reader& reader, int carrier) {
  const std::vector<Joint>& joints = reader.model.joints;
  int above = carrier;
  // The search begins at the carrier itself and goes up from parent to parent; it ends at -1,
  // above the topmost joint.
  while (above >= 0 && (*list_at(joints, above).flags & (kJointSkins | kJointSkeletonRoot)) == 0) {
    reader.allowance.visit();
    above = list_at(joints, above).parent;
  }
  if (above < 0) fail(base::Fmt("skinned mesh on joint %d has no skeleton above it", carrier));

  const Joint& joint = list_at(joints, above);
  // Multiplies the inverse of the target space by the carrier's world matrix: out of the carrier's
  // space into the world, and from there into the target.
  const auto relative_to = [&](const Mat34& space) { return mat_mul(mat_inv(space), list_at(reader.world, carrier)); };
  // A joint with both flags is treated as the skeleton's root, and its inverse bind matrix isn't
  // looked at here.
  if ((*joint.flags & kJointSkeletonRoot) != 0) {
    const auto bind = above == carrier ? std::nullopt : std::optional(relative_to(list_at(reader.world, above)));
    choose_root(reader, above);
    return bind;
  }
  if (!joint.inverse_bind)
    fail(base::Fmt("skinned mesh on joint %d: joint %d has no inverse bind matrix", carrier, above));
  // The general formula below gives the same: with world matrix W and inverse bind B, inv(W * B) *
  // W is inv(B). The short form does without inverting W.
  if (above == carrier) return mat_inv(*joint.inverse_bind);
  return relative_to(mat_mul(list_at(reader.world, above), *joint.inverse_bind));
}

// The place of an envelope in the result is the slot that a display list names, so the order must
// be kept.
std::vector<Weights> read_envelopes(Reader& reader, Offset list) {
  std::vector<Weights> envelopes;
  reader.each_in_list(list, [&](Offset first) {
    // An envelope without weights is added too, or the slots after it would move down. The
    // reference holds because `envelopes` doesn't grow while the weights are read.
    Weights& weights = reader.allowance.append(envelopes, {});
    for (Offset at = first; reader.in.u32(at + envelope::kJoint) != 0; at += envelope::kSize) {
      reader.allowance.visit();
      // The weights name joints by their records. read_joints has to fill this map first, and a
      // record outside the joint tree fails.
      const auto joint = reader.joints.find(reader.in.u32(at + envelope::kJoint));
      if (joint == reader.joints.end()) fail("KeyError");
      reader.allowance.append(weights, {joint->second, reader.in.f32(at + envelope::kWeight)});
    }
  });
  return envelopes;
}

// Adds vertices to a mesh unless it has their like. A vertex with a NaN is like no other.
class VertexPool {
public:
  // The set holds places in the vector, not vertices, and compares through it. Vertices already in
  // the vector must therefore not be changed or reordered while the pool is in use.
  VertexPool(std::vector<Vertex>& vertices, Allowance& allowance)
      : vertices_(vertices), allowance_(allowance), known_(ByValue{vertices}) {}

  int index_of(Vertex vertex) {
    const std::size_t colour_size = vertex.colour ? vertex.colour->size() * sizeof(int) : 0;
    const std::size_t weights_size = vertex.weights ? vertex.weights->size() * sizeof(Weights::value_type) : 0;
    allowance_.draw(kMapEntrySize + colour_size + weights_size);
    // The vertex goes into the vector before the search, since the set can compare only what has a
    // place there.
    const Vertex& added = allowance_.append(vertices_, std::move(vertex));
    const std::size_t last = vertices_.size() - 1;
    // A value that holds a NaN is unequal to itself. It must stay out of the set, whose order
    // would break with it.
    const bool has_nan = added != added;
    // insert gives the entry that is already there if an equal one exists. With five vertices and
    // a new one like number 2, the new one is put at 5, insert answers 2, and the vertex at 5 is
    // removed again. 0.0 and -0.0 count as equal, so the first one's sign is kept.
    const std::size_t index = has_nan ? last : *known_.insert(last).first;
    if (index != last) vertices_.pop_back();
    return static_cast<int>(index);
  }

private:
  struct ByValue {
    const std::vector<Vertex>& vertices;

    bool operator()(std::size_t a, std::size_t b) const {
      const auto values = [](const Vertex& v) { return std::tie(v.position, v.normal, v.uv, v.colour, v.weights); };
      return values(vertices[a]) < values(vertices[b]);
    }
  };

  std::vector<Vertex>& vertices_;
  Allowance& allowance_;
  std::set<std::size_t, ByValue> known_;
};

// Reads one polygon object.
class PolygonReader {
public:
  PolygonReader(Reader& reader, Mesh& mesh, VertexPool& pool)
      : reader_(reader), in_(reader.in), mesh_(mesh), pool_(pool) {}

  // The flags, layouts and skin must be read before the first draw, because read_vertex relies on
  // them. The draws end at the first command byte of 0 or at the end of the blocks, whichever
  // comes first.
  void read(Offset record) {
    const std::uint16_t flags = in_.u16(record + pobj::kFlags);
    // The length is stored in blocks: 3 stands for 96 bytes.
    const Offset length = pobj::kBlockSize * in_.u16(record + pobj::kDisplayListBlocks);
    at_ = in_.u32(record + pobj::kDisplayList);
    const Offset end = at_ + length;
    const Offset envelopes = in_.u32(record + pobj::kEnvelopes);
    layouts_ = read_layouts(reader_, in_.u32(record + pobj::kAttributes));
    keep_flags(flags);
    read_skin(flags & pobj::kKindBits, envelopes);
    while (at_ < end && in_.u8(at_) != 0) read_draw();
  }

private:
  std::uint8_t next_byte() { return in_.u8(at_++); }
  std::uint16_t next_word() { return in_.u16(std::exchange(at_, at_ + 2)); }

  void keep_flags(std::uint32_t flags) {
    // The first polygon object sets the flags of the mesh, and later ones are compared with them.
    if (!mesh_.pobj_flags) mesh_.pobj_flags = flags;
    // The bits for the kind may differ without a note: 0x2001 and 0x0001 agree here.
    if (((flags ^ *mesh_.pobj_flags) & ~pobj::kKindBits) == 0) return;
    reader_.note(
        base::Fmt("polygon objects of one display object differ in flags (%04X / %04X)", flags, *mesh_.pobj_flags));
  }

  void read_skin(std::uint32_t kind, Offset envelopes) {
    if (kind == pobj::kEnvelopeKind) {
      // Has to come before the vertices, as it may choose the skeleton's root, which to_skeleton
      // uses.
      bind_ = bind_transform(reader_, mesh_.joint);
      envelopes_ = read_envelopes(reader_, envelopes);
      return;
    }
    if (kind == pobj::kShapeKind) {
      // The mesh goes on as a rigid one, without its shapes.
      reader_.note("shape (morph) animation mesh: read as a plain mesh");
    } else if (envelopes != 0) {
      // Outside the envelope and shape kinds, a pointer in this field means a skin between two
      // joints.
      fail("shared-vertex skin (two-joint polygon object): not handled");
    }
    mesh_.rigid = true;
  }

  void read_draw() {
    reader_.allowance.visit();
    const std::uint8_t command = next_byte();
    std::vector<int> vertices;
    // A draw is a command byte, a 16-bit count and that many corners.
    for (std::size_t count = next_word(); count > 0; --count) vertices.push_back(index_of(read_corner()));
    // The triangles come as places within this draw, which `vertices` turns into places in the
    // mesh.
    const bool is_known = for_each_triangle(command, vertices.size(), [&](std::size_t a, std::size_t b, std::size_t c) {
      reader_.allowance.append(mesh_.triangles, {vertices[a], vertices[b], vertices[c]});
    });
    if (!is_known) fail(base::Fmt("display list command 0x%02X: not handled", command));
  }

  // Direct data is refused here; the matrix slot, which may be direct, is taken by read_corner
  // before it gets this far.
  int next_index(const Layout& layout) {
    if (layout.index_type == vtx_desc::kIndex16) return next_word();
    if (layout.index_type == vtx_desc::kIndex8) return next_byte();
    fail("direct vertex data for attribute " + std::to_string(layout.attribute) + ": not handled");
  }

  Corner read_corner() {
    Corner corner;
    for (const Layout& layout : layouts_) {
      reader_.allowance.visit();
      if (layout.attribute == vtx_desc::kMatrix && layout.index_type == vtx_desc::kDirect) {
        // The byte names a matrix row, and a matrix has three: 6 means slot 2.
        corner.slot = next_byte() / pobj::kRowsOfSlot;
        continue;
      }
      // The index is read even for an attribute that is then ignored, or the next attribute would
      // start at the wrong byte. The reference points into `layouts_`, which must not change while
      // corners are read.
      const Reference reference = {&layout, next_index(layout)};
      if (layout.attribute == vtx_desc::kPosition) {
        corner.position = reference;
      } else if (layout.attribute == vtx_desc::kNormal) {
        corner.normal = reference;
      } else if (layout.attribute == vtx_desc::kColour) {
        corner.colour = reference;
      } else if (layout.attribute == vtx_desc::kUv) {
        corner.uv = reference;
      } else if (seen_.empty()) { // the first vertex says it for all
        reader_.note_once("vertex attribute " + std::to_string(layout.attribute) + " ignored");
      }
    }
    if (!corner.position.layout) fail(kNoPositions);
    return corner;
  }

  // Corners repeated within a polygon object are found here by their indices, without reading or
  // transforming the vertex again. Equal vertices under other indices, or from another polygon
  // object, are merged later by the pool.
  int index_of(const Corner& corner) {
    const auto [entry, is_new] = seen_.try_emplace(corner.indices());
    if (is_new) {
      reader_.allowance.draw(kMapEntrySize);
      entry->second = pool_.index_of(read_vertex(corner));
    }
    return entry->second;
  }

  Vertex read_vertex(const Corner& corner) {
    Vertex vertex{.position = components<3>(in_, corner.position)};
    if (corner.normal.layout) vertex.normal = components<3>(in_, corner.normal);
    if (corner.uv.layout) vertex.uv = components<2>(in_, corner.uv);
    if (corner.colour.layout) vertex.colour = read_colour(reader_, corner.colour);
    // A rigid vertex stays in the space of the joint that carries the mesh and gets no weights.
    if (mesh_.rigid) return vertex;

    // A skinned vertex without a matrix slot has -1 here and uses the first envelope.
    const auto slot = static_cast<std::size_t>(std::max(corner.slot, 0));
    if (slot >= envelopes_.size()) fail("list index out of range");
    vertex.weights = envelopes_[slot];
    if (const std::optional<Mat34> matrix = to_skeleton(*vertex.weights)) {
      vertex.position = mat_point(*matrix, vertex.position);
      if (vertex.normal) vertex.normal = mat_vec(*matrix, *vertex.normal);
    }
    return vertex;
  }

  // On the skeleton's root, a vertex that follows one joint is stored in that joint's space.
  std::optional<Mat34> to_skeleton(const Weights& weights) const {
    const bool follows_one = weights.size() == 1 && weights[0].second >= kWholeWeight;
    // A bind matrix applies to all vertices alike. Without one the carrier is the root, and
    // blended vertices are left as they are.
    if (bind_ || !follows_one) return bind_;
    const int joint = weights[0].first;
    // The inverse bind matrix leads from the skeleton's space to the joint's, so its inverse leads
    // back.
    if (const auto& inverse_bind = list_at(reader_.model.joints, joint).inverse_bind) return mat_inv(*inverse_bind);
    // Without an inverse bind matrix, the way goes through the world matrices of the static pose:
    // from the joint to the world, then into the root's space.
    return mat_mul(mat_inv(list_at(reader_.world, reader_.model.skeleton_root)), list_at(reader_.world, joint));
  }

  Reader& reader_;
  const CheckedBigEndian& in_;
  Mesh& mesh_;
  VertexPool& pool_;
  Offset at_ = 0; // the place in the display list
  std::vector<Layout> layouts_;
  // Empty for a rigid mesh and for a skinned one that the skeleton's root itself carries.
  std::optional<Mat34> bind_;
  std::vector<Weights> envelopes_;
  // Valid for one polygon object, because the same indices can mean other data under other layouts
  // or envelopes.
  std::map<std::array<int, 5>, int> seen_;
};

} // namespace

void Reader::read_polygons(Offset first, Mesh& mesh) {
  // One pool serves the whole chain, so polygon objects share their equal vertices, while each
  // gets a PolygonReader of its own.
  VertexPool pool(mesh.vertices, allowance);
  each_in_chain(first, pobj::kNext, [&](Offset record) {
    allowance.draw(sizeof(PolygonReader));
    PolygonReader(*this, mesh, pool).read(record);
  });
}

} // namespace cmr::hsd
