// Reads an archive's frame and its scene: joints, materials and pictures.
#include "engine/formats/cmr/model/hsd/reader.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/cmr/numbers/arithmetic.h"
#include "engine/formats/cmr/picture/gx_tex.h"

#include <algorithm>

namespace cmr::hsd {
namespace {

// Words the failure of a read past the end; a single byte gets another message than a longer
// piece.
std::string complaint(std::uint64_t offset, std::uint64_t length) {
  return length == 1 ? "index out of range" : buffer_too_short(offset, length);
}

// What the archive's outer tables give: the data section, in which the pointers count from 0, and
// the place of each named root in it.
struct Frame {
  base::ByteView data;
  std::map<std::string, Offset> roots;
};

Frame read_frame(base::ByteView archive, Allowance& allowance) {
  const CheckedBigEndian in(archive, complaint);
  const Offset data_size = in.u32(header::kDataSize);
  const Offset relocations = in.u32(header::kRelocations);
  const Offset roots = in.u32(header::kRoots);
  const Offset references = in.u32(header::kReferences);
  // The tables follow each other without gaps. With 0x100 bytes of data, 2 relocations, 1 root and
  // no references, the relocations start at 0x120, the roots at 0x128 and the names at 0x130. The
  // sums are done in 64 bits, so the 32-bit counts can't make them wrap.
  const Offset relocations_at = header::kSize + data_size;
  const Offset roots_at = relocations_at + 4 * relocations;
  const Offset names_at = roots_at + 8 * (roots + references);
  // The relocations are checked to be there but not applied: a pointer is used as an offset into
  // the data section just as it is stored.
  for (Offset at = relocations_at; at < roots_at; at += 4) in.need(at, 4);

  Frame frame{in.clipped(header::kSize, data_size)};
  // The references are skipped; their count matters just for finding the names behind them.
  for (Offset i = 0; i < roots; ++i) {
    const Offset record = in.u32(roots_at + 8 * i);
    const Offset name_at = names_at + in.u32(roots_at + 8 * i + 4);
    if (name_at > in.size()) fail("substring not found");
    const std::optional<std::string_view> name = in.text(name_at);
    if (!name) fail("subsequence not found");
    allowance.draw(kMapEntrySize);
    // When two roots share a name, the later one wins.
    frame.roots[allowance.copy(*name)] = record;
  }
  return frame;
}

// Gives the place of a record's item in its list, where `read` puts it the first time.
template <typename Item>
int read_once(Reader& reader, Offset record, std::map<Offset, int>& known, std::vector<Item>& list,
              Item (*read)(Reader&, Offset)) {
  // Materials, pictures and palettes may be pointed to from several places. The map leads from a
  // record to its place in the list, so a second pointer gives the same number and no second copy.
  if (const auto found = known.find(record); found != known.end()) return found->second;
  reader.allowance.draw(kMapEntrySize);
  reader.allowance.append(list, read(reader, record));
  // The place is taken after the append, so `read` must not add to this same list. Reading a
  // material does add pictures and palettes, but those have lists of their own.
  return known[record] = static_cast<int>(list.size() - 1);
}

Image read_image(Reader& reader, Offset record) {
  const CheckedBigEndian& in = reader.in;
  const Offset data = in.u32(record + image::kData);
  Image picture{.width = in.u16(record + image::kWidth),
                .height = in.u16(record + image::kHeight),
                .format = in.i32(record + image::kFormat),
                .mipmap = in.u32(record + image::kMipmap),
                .min_lod = in.f32(record + image::kMinLod),
                .max_lod = in.f32(record + image::kMaxLod)};
  // The record holds no size, so it is worked out from the dimensions, the format and, if the
  // picture has them, its smaller levels.
  const Offset size =
      hsd_image_bytes(picture.width, picture.height, picture.format, picture.mipmap != 0, picture.max_lod);
  picture.data = reader.allowance.copy(in.clipped(data, size));
  return picture;
}

Tlut read_tlut(Reader& reader, Offset record) {
  const CheckedBigEndian& in = reader.in;
  const Offset data = in.u32(record + tlut::kData);
  Tlut palette{.format = in.i32(record + tlut::kFormat),
               .slot = in.u32(record + tlut::kSlot),
               .count = in.u16(record + tlut::kCount)};
  // An entry takes two bytes: 256 entries are 512 bytes.
  palette.data = reader.allowance.copy(in.clipped(data, 2 * static_cast<Offset>(palette.count)));
  return palette;
}

// Copies the bytes that a field points to, if it points to any.
std::optional<base::Bytes> verbatim(Reader& reader, Offset field, Offset size) {
  // The pointer is in the field, and 0 means that there is no such block.
  const Offset block = reader.in.u32(field);
  if (block == 0) return std::nullopt;
  return reader.allowance.copy(reader.in.clipped(block, size));
}

Texture read_layer(Reader& reader, Offset record) {
  const CheckedBigEndian& in = reader.in;
  Texture layer{.texmap = in.u32(record + tobj::kTexmap),
                .coord_source = in.u32(record + tobj::kCoordSource),
                .rotation = in.floats<3>(record + tobj::kRotation),
                .scale = in.floats<3>(record + tobj::kScale),
                .translation = in.floats<3>(record + tobj::kTranslation),
                .wrap_s = in.u32(record + tobj::kWrapS),
                .wrap_t = in.u32(record + tobj::kWrapT),
                .repeat_s = in.u8(record + tobj::kRepeatS),
                .repeat_t = in.u8(record + tobj::kRepeatT),
                .flags = in.u32(record + tobj::kFlags),
                .blending = in.f32(record + tobj::kBlending),
                .mag_filter = in.u32(record + tobj::kMagFilter)};
  // The layer stores a place in the model's list. With a pointer of 0 the field keeps its default.
  if (const Offset picture = in.u32(record + tobj::kImage)) layer.image = reader.image_at(picture);
  if (const Offset palette = in.u32(record + tobj::kTlut)) layer.tlut = reader.tlut_at(palette);
  layer.lod_block = verbatim(reader, record + tobj::kLodBlock, tobj::kLodBlockSize);
  layer.tev_block = verbatim(reader, record + tobj::kTevBlock, tobj::kTevBlockSize);
  return layer;
}

Material read_material(Reader& reader, Offset record) {
  const CheckedBigEndian& in = reader.in;
  Material material{.name = reader.cstr(in.u32(record + mobj::kName)),
                    .render_mode = in.u32(record + mobj::kRenderMode)};
  const Offset colours = in.u32(record + mobj::kColours);
  // Reads four channel bytes and keeps them as numbers from 0 to 255, without scaling them to 1.
  const auto colour_at = [&](Offset field) {
    const base::ByteView channels = in.clipped(colours + field, 4);
    reader.allowance.draw(channels.size() * sizeof(double));
    return std::vector<double>(channels.begin(), channels.end());
  };
  material.ambient = colour_at(mat_color::kAmbient);
  material.diffuse = colour_at(mat_color::kDiffuse);
  material.specular = colour_at(mat_color::kSpecular);
  material.alpha = in.f32(colours + mat_color::kAlpha);
  material.shininess = in.f32(colours + mat_color::kShininess);

  if (in.u32(record + mobj::kRenderDescription) != 0)
    reader.note("material has a render description: not carried over");
  material.pixel_block = verbatim(reader, record + mobj::kPixelBlock, mobj::kPixelBlockSize);
  // The layers keep the order of their chain.
  reader.each_in_chain(in.u32(record + mobj::kTextures), tobj::kNext,
                       [&](Offset layer) { reader.allowance.append(material.textures, read_layer(reader, layer)); });
  return material;
}

Joint read_joint(Reader& reader, Offset record, int index, int parent) {
  const CheckedBigEndian& in = reader.in;
  Joint joint{.name = reader.cstr(in.u32(record + jobj::kName)),
              .parent = parent,
              .flags = in.u32(record + jobj::kFlags),
              .rotation = in.floats<3>(record + jobj::kRotation),
              .scale = in.floats<3>(record + jobj::kScale),
              .translation = in.floats<3>(record + jobj::kTranslation)};
  joint.hidden = (*joint.flags & kJointHidden) != 0;
  // Twelve singles make the 3 by 4 matrix. Without a pointer the field stays empty, which
  // bind_transform and to_skeleton both test.
  if (const Offset matrix = in.u32(record + jobj::kInverseBind)) joint.inverse_bind = in.floats<12>(matrix);
  if (in.u32(record + jobj::kConstraint) != 0) {
    reader.note("joint " + std::to_string(index) + " has a constraint (robj): not carried over");
  }
  return joint;
}

// Returns the record of each joint.
std::vector<Offset> read_joints(Reader& reader, Offset root) {
  std::vector<Offset> records;
  reader.each_in_tree(root, kJointLinks, [&](Offset record, int index, int parent) {
    reader.allowance.draw(kMapEntrySize + sizeof(Mat34));
    reader.allowance.append(records, record);
    // The tree is numbered from 0 in the order of the visits, so a joint's index is also its place
    // in this list and in `records`.
    reader.allowance.append(reader.model.joints, read_joint(reader, record, index, parent));
    // Envelopes name joints by record; read_envelopes looks them up here.
    reader.joints[record] = index;
  });
  // Needs the complete list of joints. The skinning code takes the world matrices from here, so no
  // mesh may be read earlier.
  reader.world = reader.model.world_static();
  return records;
}

void read_meshes(Reader& reader, int joint, Offset joint_record, bool read_geometry) {
  const CheckedBigEndian& in = reader.in;
  const Offset first = in.u32(joint_record + jobj::kMeshes);
  // With one of these flags the field doesn't lead to display objects, so the chain must not be
  // followed.
  if (first != 0 && (*list_at(reader.model.joints, joint).flags & (kJointParticle | kJointSpline)) != 0) {
    return reader.note("joint " + std::to_string(joint) + " holds a particle / spline: not carried over");
  }
  reader.each_in_chain(first, dobj::kNext, [&](Offset record) {
    Mesh mesh{.name = reader.cstr(in.u32(record + dobj::kName)), .joint = joint};
    if (const Offset material = in.u32(record + dobj::kMaterial)) mesh.material = reader.material_at(material);
    // Without geometry the mesh is still listed with its name, joint and material, which leaves
    // the materials and pictures of the model complete.
    if (read_geometry) reader.read_polygons(in.u32(record + dobj::kPolygons), mesh);
    reader.allowance.append(reader.model.meshes, std::move(mesh));
  });
}

// Falls back to joint 0 when no joint has the flag.
int first_flagged_root(const std::vector<Joint>& joints) {
  const auto found = std::ranges::find_if(joints, [](const Joint& j) { return (*j.flags & kJointSkeletonRoot) != 0; });
  return found == joints.end() ? 0 : static_cast<int>(found - joints.begin());
}

void read_scene(Reader& reader, Offset record, bool read_geometry) {
  const CheckedBigEndian& in = reader.in;
  const Offset sets = in.u32(record + scene::kModelSets);
  // The field leads to a list of pointers: the first entry is the set that is read, and an entry
  // other than 0 behind it means that there are more.
  const Offset set = in.u32(sets);
  if (in.u32(sets + 4) != 0) reader.note("more than one model set: only the first is read");
  if (in.u32(record + scene::kCameras) != 0 || in.u32(record + scene::kLights) != 0 ||
      in.u32(record + scene::kFog) != 0) {
    reader.note("scene has camera / lights / fog: not carried over");
  }
  // Checks the whole record at once, so that a set cut short fails before a joint is read.
  for (Offset field = 0; field < model_set::kSize; field += 4) in.need(set + field, 4);

  int joint = 0;
  // All joints are read before the first mesh, since an envelope may name a joint that comes later
  // in the tree. The records come back in the order of the numbering, so counting up gives the
  // joint.
  for (const Offset joint_record : read_joints(reader, in.u32(set + model_set::kRootJoint))) {
    read_meshes(reader, joint++, joint_record, read_geometry);
  }
  // The root is otherwise chosen by the skinned meshes while their polygons are read, which
  // doesn't happen here.
  if (!read_geometry) reader.model.skeleton_root = first_flagged_root(reader.model.joints);
  // Comes after the joints, whose number is compared with the nodes of each animation tree.
  reader.read_animations(set);
}

} // namespace

Reader::Reader(base::ByteView data_section, Allowance& file_allowance)
    : in(data_section, complaint), allowance(file_allowance) {}

// Visits a record, then its children, then its next sibling, and numbers the records in that
// order. If A has the children B and C, and B has the child D, then A is 0, B 1, D 2 and C 3.
// `take` gets the record, its number and its parent's number, which is -1 at the top. Joints and
// animation nodes match because both trees are numbered here.
int Reader::each_in_tree(Offset root, Links links, const std::function<void(Offset, int, int)>& take) {
  int count = 0;
  // The lambda is handed to itself, as it has no name of its own to call. Siblings are taken in
  // the loop, so just the children deepen the recursion.
  const auto walk = [&](const auto& descend, Offset first, int parent, int level) -> void {
    for (Offset record = first; record != 0; record = in.u32(record + links.next)) {
      allowance.visit_at_level(level);
      const int number = count++;
      take(record, number, parent);
      descend(descend, in.u32(record + links.child), number, level + 1);
    }
  };
  walk(walk, root, -1, 1);
  return count;
}

std::string Reader::cstr(Offset text) {
  // A pointer of 0 gives an empty name, while a pointer to text that can't be read fails.
  if (text == 0) return {};
  const std::optional<std::string_view> found = in.text(text);
  if (!found) fail("subsection not found");
  return allowance.copy(*found);
}

void Reader::note(std::string_view text) { allowance.append(notes, allowance.copy(text)); }

void Reader::note_once(const std::string& text) {
  allowance.draw(kMapEntrySize);
  // The whole text is the key, so messages that differ in a number are noted once for each number.
  if (said_once.insert(text).second) note(text);
}

int Reader::material_at(Offset record) { return read_once(*this, record, materials, model.materials, read_material); }

int Reader::image_at(Offset record) { return read_once(*this, record, images, model.images, read_image); }

int Reader::tlut_at(Offset record) { return read_once(*this, record, tluts, model.tluts, read_tlut); }

} // namespace cmr::hsd

namespace cmr {

ReadResult hsd_read_pkx(base::ByteView file, bool read_geometry) {
  Pkx pkx;
  pkx.parse(file);
  // One allowance, made from the size of the file, is shared by all the steps of the reading.
  Allowance allowance(file.size());
  const hsd::Frame frame = hsd::read_frame(pkx.archive, allowance);
  if (!frame.roots.contains(hsd::kSceneRoot)) fail("archive has no scene_data");

  hsd::Reader reader(frame.data, allowance);
  hsd::read_scene(reader, frame.roots.at(hsd::kSceneRoot), read_geometry);
  // Comes after the scene, because read_boxes hands the boxes to animations that must already
  // exist. This root may be missing.
  if (frame.roots.contains(hsd::kBoxesRoot)) reader.read_boxes(frame.roots.at(hsd::kBoxesRoot));
  return {std::move(pkx), std::move(reader.model), std::move(reader.notes)};
}

// Adds the full picture and one smaller level for each whole step of `max_lod`. For 8 by 4 and a
// `max_lod` of 2, these are 8 by 4, 4 by 2 and 2 by 1.
std::uint64_t hsd_image_bytes(int width, int height, int format, int mipmapped, double max_lod) {
  std::uint64_t size = gx_level_bytes(format, width, height);
  std::uint64_t levels = mipmapped != 0 ? saturated<std::uint32_t>(max_lod) : 0;
  for (; levels > 0 && (width > 1 || height > 1); --levels) {
    width = std::max(width / 2, 1);
    height = std::max(height / 2, 1);
    size += gx_level_bytes(format, width, height);
  }
  // The loop stops at 1 by 1, and the levels left over are added in one product, so a huge
  // `max_lod` costs no extra steps. With 5 in the example above, the loop adds three levels and
  // two of 1 by 1 remain.
  return size + levels * gx_level_bytes(format, 1, 1);
}

} // namespace cmr
