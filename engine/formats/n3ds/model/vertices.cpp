// Turns the buffers of a submesh into tables of numbers and triangles.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/model/model.h"

namespace n3ds {
namespace {

// The size of one component, which is also its alignment in `decode_verts`.
constexpr std::uint64_t size_of(AttrType type) { return type == kFloat ? 4 : type == kSignedShort ? 2 : 1; }

double number_at(const base::LittleEndian& raw, std::uint64_t offset, AttrType type) {
  if (!raw.Holds(offset, size_of(type))) throw Fail("vertex data past its end");
  switch (type) {
  case kSignedByte:
    return raw.I8(offset);
  case kUnsignedByte:
    return raw.U8(offset);
  case kSignedShort:
    return raw.I16(offset);
  default:
    return raw.F32(offset);
  }
}

// `start` is the attribute's offset in the first vertex and moves on by the stride; `number_at`
// checks each read against the buffer.
Arr read_table(const KqSub& sub, const KqAttr& attr, std::uint64_t start, int count) {
  const base::LittleEndian raw(sub.raw);
  Arr table{count, attr.components};
  for (int vertex = 0; vertex < count; ++vertex, start += sub.stride) {
    for (std::uint64_t c = 0; c < static_cast<std::uint64_t>(attr.components); ++c) {
      table.data.push_back(number_at(raw, start + c * size_of(attr.type), attr.type) * attr.scale);
    }
  }
  return table;
}

Arr side_by_side(const Arr& left, const Arr& right) {
  // The rows come from `right`, since `left` is still an empty table when a skin attribute turns
  // up for the first time.
  Arr joined{right.rows, left.cols + right.cols};
  for (int row = 0; row < joined.rows; ++row) {
    joined.data.insert(joined.data.end(), left.row(row), left.row(row + 1));
    joined.data.insert(joined.data.end(), right.row(row), right.row(row + 1));
  }
  return joined;
}

bool is_skin(const std::string& name) { return name == "bidx" || name == "bw"; }

} // namespace

const Arr& KqVerts::get(std::string_view name) const { return cmr::map_at(attrs, name); }

KqVerts decode_verts(const KqSub& sub) {
  // Bytes after the last whole vertex are ignored, and a stride of 0 gives no vertices.
  KqVerts verts{.count = sub.stride == 0 ? 0 : static_cast<int>(sub.raw.size() / sub.stride)};
  std::uint64_t offset = 0;
  for (const KqAttr& attr : sub.attrs) {
    // After a single byte at offset 0, a short starts at 2 and a float at 4.
    offset = base::RoundUp(offset, size_of(attr.type));
    Arr table = read_table(sub, attr, offset, verts.count);
    Arr& stored = verts.attrs[attr.name];
    // Bone indices and weights may be split over several attributes, whose columns are joined in
    // order; for other names a later attribute replaces the earlier one.
    stored = is_skin(attr.name) ? side_by_side(stored, table) : std::move(table);
    offset += static_cast<std::uint64_t>(attr.components) * size_of(attr.type);
  }
  for (const auto& [name, values] : sub.fixed) {
    // Values from the buffer win over a constant of the same name.
    if (verts.has(name)) continue;
    if (is_skin(name)) {
      // Skin constants are repeated for each vertex, like a table from the buffer, and lose their
      // fourth value.
      Arr& table = verts.attrs[name] = {verts.count, 3};
      for (int row = 0; row < table.rows; ++row)
        table.data.insert(table.data.end(), values.begin(), values.begin() + 3);
    } else {
      // Other constants stay a single row of four, and the prefix tells them from tables with a
      // row per vertex.
      verts.attrs["fixed_" + name] = {1, 4, {values.begin(), values.end()}};
    }
  }
  return verts;
}

std::vector<Triangle> triangles(const KqSub& sub) {
  const std::vector<int>& p = sub.indices;
  std::vector<Triangle> made;
  for (std::size_t i = 2; i < p.size(); ++i) {
    const int a = p[i - 2], b = p[i - 1], c = p[i];
    if (sub.primitive == kTriangleList && i % 3 == 2) made.push_back({a, b, c});
    if (sub.primitive == kTriangleFan) made.push_back({p[0], b, c});
    // Strips are joined by repeating an index, and triangles with two equal corners are dropped.
    if (sub.primitive == kTriangleStrip && a != b && b != c && a != c) {
      // Each step along a strip reverses the winding, so odd triangles swap two corners to face
      // the same way. Dropped triangles count too.
      made.push_back(i % 2 == 0 ? Triangle{a, b, c} : Triangle{b, a, c});
    }
  }
  return made;
}

} // namespace n3ds
