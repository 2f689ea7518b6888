/*
 * Builds a model file from the leaves up. Each Add method places its record at the end of `out_`
 * and returns the offset, which the caller then stores in the record that points to it; an offset
 * of 0 stands for no record, as the header lies there. Textures and materials are also remembered
 * for the tables. Finish comes last: it writes the actions, skeleton and tables, and fills in the
 * 32 bytes that the constructor kept free for the header.
 */
#include "testkit/models/battle_file.h"

#include <algorithm>

namespace testkit::models {
namespace {

// Counts are stored in 16 bits, so 65535 is the most a list can have; one more would wrap to 0.
std::uint16_t Count(const auto& list) { return static_cast<std::uint16_t>(list.size()); }

} // namespace

Offset BattleFile::AddTexture(std::uint16_t width, std::uint16_t height, std::uint32_t code, base::ByteView data,
                              std::uint32_t palette_format) {
  // Counted from the start of the texture's record, not of the file. The fields take 80 bytes, and
  // padding fills the rest.
  constexpr Offset kDataAt = 96;
  Writer texture;
  texture.U16(width).U16(height).U32(0).U32(code).U32(palette_format).U32(1).U32(1).Zeros(16).U32(kDataAt).Zeros(32);
  texture.U32(static_cast<Offset>(data.size())).PadTo(kDataAt).Add(data);
  return textures_.emplace_back(Place(out_, texture.bytes(), 32));
}

Offset BattleFile::AddLayerAnimation(std::uint16_t action, double seconds, const Curve& curve) {
  return Add(
      Writer().U32(0xFFFF).U32(0).U16(action).U16(1).U32(AddCurves({curve})).F32(static_cast<float>(seconds)).U32(0));
}

Offset BattleFile::AddMaterial(std::string_view name, const std::vector<Layer>& layers) {
  Writer material;
  material.U32(AddText(name)).Zeros(92).U64(~std::uint64_t{0}).PadTo(128);
  material.Put(90, static_cast<std::uint8_t>(layers.size()));
  for (const std::size_t no_tint : {110U, 116U, 118U}) material.Put(no_tint, std::uint8_t{255});
  for (std::size_t i = 0; i < layers.size(); ++i) {
    // Three tables of offsets follow each other at 24, 44 and 64, with room for five layers. A
    // sixth texture would land at 44, on the first entry of the next table.
    material.Put(24 + 4 * i, layers[i].texture);
    material.Put(44 + 4 * i, Add(Writer().U8(1).U8(4).Zeros(14).F32(1).F32(1)));
    material.Put(64 + 4 * i, layers[i].animation);
  }
  return materials_.emplace_back(Add(material));
}

Offset BattleFile::AddSkin(const Skin& skin) {
  Writer runs, weights, extras;
  // The shared vertices are numbered on from the last lone one. Each gets a run of length 1 with
  // its pair of joints, and its weight stands at the same place in the second list.
  for (const auto& [first, second, weight] : skin.shared) {
    runs.U16(1).U16(first).U16(second);
    weights.U16(weight);
  }
  for (const auto& [vertex, joint, weight] : skin.extra) extras.U16(vertex).U16(joint).U16(0xFFFF).U16(weight).U16(0);
  Writer block;
  block.U16(1).U16(0).U32(Add(Writer().U16(skin.alone).U16(skin.joint)));
  block.U16(Count(skin.shared)).U16(0).U32(Add(runs)).U32(Add(weights));
  return Add(block.U16(Count(skin.extra)).U16(0).U32(Add(extras)));
}

Offset BattleFile::AddPart(const Tube& tube) {
  constexpr std::uint8_t kPosition = 9, kNormal = 10, kUv = 13, kOneByte = 2, kTwoBytes = 3;
  // With 256 points the highest index is 255, which still fits in one byte. Positions take two
  // bytes in either case.
  const bool is_small = tube.points.size() <= 256;
  Writer attributes;
  attributes.U8(kPosition).Zeros(3).U8(kTwoBytes).U8(24).U16(0);
  attributes.U8(kNormal).Zeros(3).U8(is_small ? kOneByte : kTwoBytes).Zeros(3);
  if (tube.has_uvs) attributes.U8(kUv).Zeros(3).U8(is_small ? kOneByte : kTwoBytes).Zeros(3);

  Writer draws;
  // Writes the vertex's index once for each attribute. The sizes and the order must match the
  // attribute list above, or a reader loses its place: a small tube with UVs takes 2 + 1 + 1 bytes
  // for a corner.
  const auto corner = [&](int vertex) {
    draws.U16(static_cast<std::uint16_t>(vertex));
    for (int i = tube.has_uvs ? 2 : 1; i > 0; --i) {
      if (!is_small) draws.U8(static_cast<std::uint8_t>(vertex >> 8));
      draws.U8(static_cast<std::uint8_t>(vertex));
    }
  };
  // The index of the last ring's first vertex, and also the number of quads, as each vertex before
  // it starts one. The corner count has 16 bits, so there can be 16383 quads at most.
  const int last_ring = Count(tube.points) - tube.sides;
  draws.U8(0x80).U16(static_cast<std::uint16_t>(4 * last_ring));
  for (int vertex = 0; vertex < last_ring; ++vertex) {
    // The next vertex on the same ring, going round at its end. With 4 sides, vertex 7 has 4
    // beside it, and its quad is 7, 4, 8, 11.
    const int beside = vertex - vertex % tube.sides + (vertex + 1) % tube.sides;
    for (const int each : {vertex, beside, beside + tube.sides, vertex + tube.sides}) corner(each);
  }
  draws.U8(0xA0).U16(tube.sides);
  for (int side = 0; side < tube.sides; ++side) corner(last_ring + side);

  Writer part;
  // The lid's corners are written in any case; without a lid the count of 1 leaves them out.
  part.Zeros(8).U32(tube.material).U16(tube.has_lid ? 2 : 1).U16(0);
  return Add(part.U32(Add(attributes.U8(0xFF).Zeros(7))).U32(Add(draws)).Zeros(8));
}

Offset BattleFile::AddMesh(const Tube& tube) {
  // The tube needs two rings or more, because the V coordinate is divided by this number.
  const std::size_t spans = tube.points.size() / tube.sides - 1;
  Writer vertices, uvs;
  for (std::size_t i = 0; i < tube.points.size(); ++i) {
    // One index serves position, normal and UV, so all three lists need the same length and order.
    // With 4 sides and 3 rings, point 6 gets the UV 0.5, 0.5.
    vertices.Add(Floats(tube.points[i])).Add(Floats(tube.normals[i]));
    uvs.F32(static_cast<float>(i % tube.sides) / tube.sides)
        .F32(static_cast<float>(i / tube.sides) / static_cast<float>(spans));
  }
  Writer mesh;
  mesh.U16(0)
      .U16(Count(tube.points))
      .U32(tube.has_uvs)
      .U32(Add(vertices))
      .U32(tube.skin ? AddSkin(*tube.skin) : 0)
      .U32(0);
  mesh.U32(tube.has_uvs ? Add(Writer().U32(Add(uvs)).U16(Count(tube.points)).U16(0)) : 0);
  return Add(mesh.U32(AddPart(tube)));
}

Offset BattleFile::AddCurves(const std::vector<Curve>& curves) {
  Writer records;
  for (const Curve& curve : curves) {
    Writer values, keys;
    for (std::uint16_t i = 0; i < curve.values.size(); ++i) {
      const double value = curve.values[i];
      // In 256ths, 1.5 becomes 384. Such values must not be negative and must stay below 256 to
      // fit.
      curve.in_256ths ? values.U16(static_cast<std::uint16_t>(value * 256)) : values.F32(static_cast<float>(value));
      // Spreads the keys evenly from 0 to `seconds`: five values over one second lie 0.25 apart. A
      // curve with keys needs at least two values, or this divides by 0.
      keys.U16(1).U16(i).U32(0).F32(static_cast<float>(curve.seconds * i / (Count(curve.values) - 1)));
    }
    // A rate of 0 means that the keys give the times. Otherwise the keys made above are dropped
    // and their offset and count are 0.
    const bool has_keys = curve.rate == 0;
    Writer header;
    header.U32(Add(values)).U32(0).U16(Count(curve.values)).Zeros(6);
    header.U32(has_keys ? Add(keys) : 0).U16(has_keys ? Count(curve.values) : 0).U8(0).U8(curve.rate);
    records.U8(0).U8(curve.target).U8(curve.axis).Zeros(3).U16(curve.in_256ths ? 0x0708 : 0).U32(Add(header)).U32(0);
  }
  return Add(records);
}

Offset BattleFile::AddTracks(const Curves& curves) {
  Offset next = 0;
  // Goes backwards because each record holds the offset of the next. The result is the track of
  // the lowest action, or 0 when there are none.
  for (auto track = curves.rbegin(); track != curves.rend(); ++track) {
    next = Add(Writer().U16(track->first).U16(Count(track->second)).U32(AddCurves(track->second)).U32(0).U32(next));
  }
  return next;
}

Offset BattleFile::AddNode(const Node& node, Offset next) {
  // Children are written last to first, so each one's next sibling already has an offset. For A, B
  // and C, C ends the chain and A's offset is kept as the first child.
  Offset first_child = 0;
  for (auto child = node.children.rbegin(); child != node.children.rend(); ++child)
    first_child = AddNode(*child, first_child);
  Writer record;
  record.U32(node.kind).U32(AddText(node.name)).U16(node.number).U16(0).U32(AddFloats(node.translation));
  record.U32(node.turn != 0 ? AddFloats(Point{0, 0, node.turn}) : 0).Zeros(12);
  // First child and sibling land at bytes 36 and 40 of the record, where SetChild and SetSibling
  // overwrite them. A field added before them would have to move those numbers too.
  record.U32(AddTracks(node.curves)).U32(first_child).U32(next).U32(0);
  return Add(
      record.U32(node.kind == Node::kMesh ? node.mesh : node.joint_flags).Zeros(16).Add(Floats(node.inverse_bind)));
}

Offset BattleFile::AddList(const std::vector<Offset>& records) {
  Writer list;
  for (const Offset record : records) list.U32(record);
  return Add(list);
}

base::Bytes BattleFile::Finish(std::string_view name, std::span<const Action> actions, double first_seconds,
                               Offset root) {
  Writer table;
  for (const Action& action : actions) {
    // The table is empty only at the first action, so only that one gets the replaced length.
    const double seconds = table.size() == 0 ? first_seconds : action.Seconds();
    table.U32(AddText(action.name)).Add(Floats(Point{0, action.key_time, seconds})).Zeros(32);
  }
  const Offset skeleton = Add(Writer().U32(AddText(name)).U32(0).U16(Count(actions)).U16(0).U32(Add(table)).U32(root));
  Writer header;
  header.U32(0x01000004).U32(0).U32(AddList({skeleton})).U32(AddList(textures_)).U32(0).U32(AddList(materials_));
  header.U16(1).U16(Count(textures_)).U16(0).U16(Count(materials_));
  // Taken only after the last record is placed. The header is exactly as long as the 32 bytes it
  // overwrites, and the object is used up afterwards.
  base::Bytes file = out_.Take();
  std::ranges::copy(header.bytes(), file.begin());
  return file;
}

} // namespace testkit::models
