/*
 * Reads a creature model from one piece of bytes, front to back, into bones, materials and meshes.
 * The first record names the textures and says how many materials and meshes follow, and each of
 * these is a record of its own. `begin_record` leads from one to the next by their stated lengths,
 * so a reader may leave the tail of its record unread. For a mesh, the command lists tell how to
 * read the buffers behind them, and the decoded vertices are checked before the model is returned.
 */
#include "engine/formats/n3ds/model/model.h"

#include "engine/formats/n3ds/model/commands.h"
#include "engine/formats/n3ds/model/reader.h"

#include <algorithm>

namespace n3ds {
namespace {

constexpr std::uint64_t kHash = 4; // stands before most names
constexpr std::uint64_t kNameField = 64;
constexpr int kMostBones = 1024;

using Words = std::vector<std::uint32_t>;

// Reads the header of the record at `next`, and moves `next` behind that record.
void begin_record(R& in, std::uint64_t& next) {
  // Reading has gone beyond the stated length of the record before. Going on would read the same
  // bytes twice.
  if (next < in.position) throw Fail("model records overlap");
  in.position = next;
  const std::uint32_t length = in.section();
  next = in.position + length;
}

std::vector<std::string> read_name_table(R& in) {
  std::vector<std::string> names;
  for (std::uint32_t left = in.u32(); left > 0; --left) {
    in.skip(kHash);
    names.push_back(in.padded_name(kNameField));
  }
  return names;
}

struct Contents {
  // `read_contents` moves this from the first record to the one behind it, where `parse_model`
  // starts with the materials.
  std::uint64_t first_record = 16;
  std::vector<std::string> textures;
  std::size_t materials = 0;
  std::size_t meshes = 0;
};

Contents read_contents(R& in) {
  Contents contents;
  begin_record(in, contents.first_record);
  // This table is read only to get past it. Of the last two tables just the number of names is
  // kept.
  read_name_table(in);
  contents.textures = read_name_table(in);
  contents.materials = read_name_table(in).size();
  contents.meshes = read_name_table(in).size();
  return contents;
}

std::vector<KqBone> read_bones(R& in) {
  const int count = in.i32();
  if (count > kMostBones) throw Fail("model with too many bones");
  in.skip(12);
  std::vector<KqBone> bones;
  for (int i = 0; i < count; ++i) {
    // Values in braces are read from left to right, so the order of the fields in `KqBone` must
    // stay that of the data. A negative count gives no bones.
    bones.push_back({in.name(), in.name(), in.u8(), in.floats<3>(), in.floats<3>(), in.floats<3>()});
  }
  return bones;
}

std::string read_hashed_name(R& in) {
  in.skip(kHash);
  return in.name();
}

KqCoord read_coord(R& in) {
  KqCoord coord{.texture = read_hashed_name(in), .unit = in.u8(), .mode = in.u8(), .scale = in.floats<2>()};
  // The rotation stands between scale and translation in the data but behind both in `KqCoord`, so
  // it can't join the braces above.
  coord.rotation = in.f32();
  coord.translation = in.floats<2>();
  coord.wrap = {in.u32(), in.u32()};
  in.skip(12);
  return coord;
}

KqMaterial read_material(R& in) {
  KqMaterial material{read_hashed_name(in), read_hashed_name(in), read_hashed_name(in), read_hashed_name(in)};
  in.skip(24);
  std::ranges::copy(in.bytes(material.params.size()), material.params.begin());
  in.skip(96);
  for (std::uint32_t left = in.u32(); left > 0; --left) material.coords.push_back(read_coord(in));
  return material;
}

std::vector<Words> read_command_lists(R& in) {
  std::vector<Words> lists;
  while (true) {
    const std::uint32_t length = in.u32();
    // Signed 64-bit numbers make `count - 1` come out as -1 for a count of 0, which ends the loop
    // after one list. With a count of 6, the list numbered 5 is the last.
    const std::int64_t number = in.u32(), count = in.u32();
    in.skip(4);
    in.draw(length / 4 * sizeof(PicaCmd));
    Words& words = lists.emplace_back();
    for (std::uint32_t i = 0; i < length / 4; ++i) words.push_back(in.u32());
    in.skip(length % 4);
    if (number >= count - 1) return lists;
  }
}

struct BufferLengths {
  std::uint32_t vertices;
  std::uint32_t indices;
};

BufferLengths read_sub_header(R& in, KqSub& sub) {
  in.draw(sizeof(KqSub));
  in.skip(kHash);
  sub.name = in.padded_name(in.u32());
  const std::size_t bones = in.u8();
  const base::ByteView palette = in.bytes(31);
  sub.palette.assign(palette.begin(), palette.end());
  // The field has 31 bytes whatever the count says, so a count of 40 leaves 31 bones.
  sub.palette.resize(std::min(bones, palette.size()));
  in.skip(8);
  return {in.u32(), in.u32()};
}

void read_buffers(R& in, const BufferLengths& lengths, const DrawCall& call, KqSub& sub) {
  sub.primitive = call.primitive;
  sub.raw = in.clipped(lengths.vertices);
  // The count is widened first, so that doubling it for 16-bit indices can't overflow.
  const std::uint64_t start = in.position, count = call.index_count;
  if (count > 0 && !in.holds(call.wide_indices ? 2 * count : count))
    throw Fail("index buffer past the end of the model");
  in.draw(count * sizeof(Triangle));
  for (std::uint64_t i = 0; i < count; ++i) sub.indices.push_back(call.wide_indices ? in.u16() : in.u8());
  // The stated length decides where the next submesh's buffers start, not the number of indices
  // read.
  in.position = start + lengths.indices;
}

// Gives at most what the tables of `decode_verts` take.
std::uint64_t decoded_size(const KqSub& sub) {
  std::uint64_t columns = 3 * sub.fixed.size();
  for (const KqAttr& attr : sub.attrs) columns += static_cast<std::uint64_t>(attr.components);
  // With 3200 bytes, a stride of 32 and 8 columns, 100 vertices take 6400 bytes. A stride of 0
  // must not reach the division.
  return sub.stride == 0 ? 0 : sub.raw.size() / sub.stride * columns * sizeof(double);
}

void check_vertices(const KqSub& sub) {
  // `Arr::vec3` reads three columns without a look at `cols`, so narrower data has to be refused
  // here. A missing attribute passes.
  for (const auto& [name, columns] : {std::pair{"pos", 3}, {"nrm", 3}, {"uv0", 2}}) {
    if (sub.verts.has(name) && sub.verts.get(name).cols < columns)
      throw Fail("vertex attribute with too few components");
  }
  for (const Triangle& triangle : triangles(sub)) {
    // With 100 vertices, 99 is the highest corner that passes. `Arr::row` checks no range itself.
    if (std::ranges::max(triangle) >= sub.verts.count) throw Fail("triangle corner beyond the vertices");
  }
}

KqMesh read_mesh(R& in) {
  in.skip(kHash);
  KqMesh mesh{.name = in.padded_name(kNameField)};
  in.skip(36);
  const int count = in.i32();
  in.skip(20);
  const std::vector<Words> lists = read_command_lists(in);
  // The headers of all submeshes come before the first buffer, so the lengths are kept until the
  // second loop.
  std::vector<BufferLengths> lengths;
  for (int i = 0; i < count; ++i) lengths.push_back(read_sub_header(in, mesh.subs.emplace_back()));

  for (std::size_t k = 0; k < mesh.subs.size(); ++k) {
    // Each submesh has three lists: the first sets up its attributes and the third its draw call.
    // Submesh 1 takes lists 3 and 5, and so needs six. The attributes must be set before
    // `decoded_size` and `decode_verts` use them.
    if (lists.size() < 3 * k + 3) throw Fail("model command lists missing");
    KqSub& sub = mesh.subs[k];
    set_up_attributes(pica_cmds(lists[3 * k]), sub);
    read_buffers(in, lengths[k], draw_call_of(pica_cmds(lists[3 * k + 2])), sub);
    in.draw(decoded_size(sub));
    sub.verts = decode_verts(sub);
    check_vertices(sub);
  }
  return mesh;
}

} // namespace

// The pointer leads into `coords` and is void once that list grows or is moved from.
const KqCoord* KqMaterial::coord_of(std::uint32_t unit) const {
  const auto found = std::ranges::find(coords, unit, &KqCoord::unit);
  return found == coords.end() ? nullptr : &*found;
}

KqModel parse_model(base::ByteView piece) {
  R in(piece);
  Contents contents = read_contents(in);
  KqModel model{.texture_names = std::move(contents.textures), .bounds = in.floats<8>()};
  in.skip(64);
  // Both lengths are held in 64 bits, so that their sum can't wrap and land the reader too early.
  const std::uint64_t first_length = in.u32(), second_length = in.u32();
  in.skip(8 + first_length + second_length);
  model.bones = read_bones(in);
  in.align(16);
  in.skip(8);

  std::uint64_t next = contents.first_record;
  while (model.materials.size() < contents.materials) {
    begin_record(in, next);
    model.materials.push_back(read_material(in));
  }
  while (model.meshes.size() < contents.meshes) {
    begin_record(in, next);
    model.meshes.push_back(read_mesh(in));
  }
  return model;
}

std::string model_first_texture(base::ByteView package) {
  const base::LittleEndian header(package);
  if (package.size() < 12 || header.Text(0, 2) != "PC") throw Fail("not a model package");
  const std::uint32_t start = header.U32(4), end = header.U32(8);
  if (start > package.size() || end < start) throw Fail("model package cut short");
  // Offsets in the model count from its own start, hence the slice. Only the contents are read, so
  // damage in later records goes unnoticed here.
  R in(header.Slice(start, end - start));
  const Contents contents = read_contents(in);
  return contents.textures.empty() ? "" : contents.textures.front();
}

} // namespace n3ds
