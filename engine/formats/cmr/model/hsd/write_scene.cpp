// Writes an archive's scene: its joints, materials and pictures.
#include "engine/formats/cmr/model/hsd/writer.h"

#include <algorithm>

namespace cmr::hsd {
namespace {

// A block that is there but empty counts as absent: nothing is added and the result is null.
const Blob* verbatim(Builder& builder, const std::optional<base::Bytes>& block) {
  return block && !block->empty() ? &builder.add(*block) : nullptr;
}

// The record is made before the picture, palette and blocks that it points to. Moving a call
// changes the order of the file's bytes.
Blob& write_layer(Writer& writer, const Texture& layer) {
  Blob& record = writer.builder.make(tobj::kSize);
  record.put32(tobj::kTexmap, layer.texmap);
  record.put32(tobj::kCoordSource, layer.coord_source);
  record.putf(tobj::kRotation, layer.rotation);
  record.putf(tobj::kScale, layer.scale);
  record.putf(tobj::kTranslation, layer.translation);
  record.put32(tobj::kWrapS, layer.wrap_s);
  record.put32(tobj::kWrapT, layer.wrap_t);
  record.put8(tobj::kRepeatS, layer.repeat_s);
  record.put8(tobj::kRepeatT, layer.repeat_t);
  record.put32(tobj::kFlags, layer.flags);
  record.putf(tobj::kBlending, layer.blending);
  record.put32(tobj::kMagFilter, layer.mag_filter);
  if (layer.image) record.ptr(tobj::kImage, writer.image_blob(*layer.image));
  if (layer.tlut) record.ptr(tobj::kTlut, writer.tlut_blob(*layer.tlut));
  record.ptr(tobj::kLodBlock, verbatim(writer.builder, layer.lod_block));
  record.ptr(tobj::kTevBlock, verbatim(writer.builder, layer.tev_block));
  return record;
}

// Joins the colours and the two numbers into one block. The lengths of the colour lists decide
// where the numbers land: with four channels in each, the colours fill bytes 0 to 11, alpha stands
// at 12 and shininess at 16, 20 bytes in all.
base::Bytes colour_bytes(const Material& material) {
  base::BigEndianWriter out;
  for (const std::vector<double>* colour : {&material.ambient, &material.diffuse, &material.specular}) {
    for (const double channel : *colour) out.U8(to_colour_byte(channel));
  }
  return out.F32(to_single(material.alpha)).F32(to_single(material.shininess)).Take();
}

// Fills a record that `Writer::tree` has already made and linked, so `writer.joints` and
// `meshes_of_joint` must be ready. The matrix is made first, then for each mesh its display
// record, its material if that is new, and its polygon objects.
void fill_joint(Writer& writer, std::size_t index, std::uint32_t flags) {
  const Joint& joint = writer.model.joints[index];
  Blob& record = *writer.joints[index];
  record.put32(jobj::kFlags, flags);
  record.putf(jobj::kRotation, joint.rotation);
  record.putf(jobj::kScale, joint.scale);
  record.putf(jobj::kTranslation, joint.translation);
  if (joint.inverse_bind) {
    // The entries are stored as singles, so the twelve of a `Mat34` take 48 bytes.
    Blob& matrix = writer.builder.make(joint.inverse_bind->size() * sizeof(float));
    matrix.putf(0, *joint.inverse_bind);
    record.ptr(jobj::kInverseBind, &matrix);
  }

  Chain meshes(dobj::kNext);
  // The map's `[]` gives a joint without meshes an empty list, and the chain then stays empty.
  for (const Mesh* mesh : writer.meshes_of_joint[static_cast<int>(index)]) {
    Blob& display = writer.builder.make(dobj::kSize);
    if (mesh->material) display.ptr(dobj::kMaterial, writer.material_blob(*mesh->material));
    display.ptr(dobj::kPolygons, writer.mesh_blobs(*mesh));
    meshes.add(display);
  }
  record.ptr(jobj::kMeshes, meshes.first());
}

void write_joints(Writer& writer) {
  const Model& model = writer.model;
  // One joint without flags is enough to have the whole list computed; joints with flags leave
  // their computed words unused. For an empty list `all_of` is true, so a model without joints
  // skips the computation and reaches the failure below.
  const bool all_have_flags = std::ranges::all_of(model.joints, [](const Joint& j) { return j.flags.has_value(); });
  const std::vector<std::uint32_t> computed = all_have_flags ? std::vector<std::uint32_t>{} : hsd_joint_flags(model);
  if (model.joints.empty()) fail("list index out of range");

  writer.joints = writer.tree(kJointLinks, [&](std::size_t) -> Blob& { return writer.builder.make(jobj::kSize); });
  for (const Mesh& mesh : model.meshes) writer.meshes_of_joint[mesh.joint].push_back(&mesh);
  for (std::size_t i = 0; i < model.joints.size(); ++i) {
    fill_joint(writer, i, model.joints[i].flags ? *model.joints[i].flags : computed[i]);
  }
}

// The joints must come first: the set takes its root from `writer.joints.front()`, and
// `write_joints` throws when there is none. The two lists of trees grow together, so entry `i` of
// both belongs to animation `i`.
Blob& write_scene(Writer& writer) {
  write_joints(writer);
  std::vector<Blob*> joint_trees, material_trees;
  for (const Animation& animation : writer.model.animations) {
    joint_trees.push_back(writer.joint_animation_tree(animation));
    material_trees.push_back(writer.material_animation_tree(animation));
  }

  Builder& builder = writer.builder;
  Blob& set = builder.make(model_set::kSize);
  set.ptr(model_set::kRootJoint, writer.joints.front());
  // Without animations both pointers stay unset, and no empty lists are made.
  if (!joint_trees.empty()) {
    set.ptr(model_set::kAnimations, &builder.list_of(joint_trees));
    set.ptr(model_set::kMaterialAnimations, &builder.list_of(material_trees));
  }
  const Blob& sets = builder.list_of({&set});
  Blob& record = builder.make(scene::kSize);
  record.ptr(scene::kModelSets, &sets);
  return record;
}

} // namespace

// Takes the links from `parent` alone. With the parents -1, 0, 1, 1, record 0 has child 1, record
// 1 has child 2, and 2 is followed by 3. Siblings keep the order of the joints, and joints without
// a parent are siblings too.
std::vector<Blob*> Writer::tree(Links links, const std::function<Blob&(std::size_t)>& maker) {
  std::vector<Blob*> records;
  // These pointers are held while `maker` makes more records, so a record must not move once it is
  // made.
  for (std::size_t i = 0; i < model.joints.size(); ++i) records.push_back(&maker(i));

  Chain roots(links.next);
  std::vector<Chain> children(records.size(), Chain(links.next));
  for (std::size_t i = 0; i < records.size(); ++i) {
    const int parent = model.joints[i].parent;
    (parent < 0 ? roots : list_at(children, parent)).add(*records[i]);
  }
  for (std::size_t i = 0; i < records.size(); ++i) records[i]->ptr(links.child, children[i].first());
  return records;
}

// Makes the layers and colours before the record that points to them, and notes the record under
// its index at the very end. A second mesh with the same index gets the same blob and adds nothing
// to the file.
const Blob* Writer::material_blob(int index) {
  if (materials.contains(index)) return materials[index];
  const Material& material = list_at(model.materials, index);
  Chain layers(tobj::kNext);
  for (const Texture& layer : material.textures) layers.add(write_layer(*this, layer));
  const Blob& colours = builder.add(colour_bytes(material));

  Blob& record = builder.make(mobj::kSize);
  record.put32(mobj::kRenderMode, material.render_mode);
  record.ptr(mobj::kTextures, layers.first());
  record.ptr(mobj::kColours, &colours);
  record.ptr(mobj::kPixelBlock, verbatim(builder, material.pixel_block));
  return materials[index] = &record;
}

const Blob* Writer::image_blob(int index) {
  if (images.contains(index)) return images[index];
  const Image& picture = list_at(model.images, index);
  const Blob& data = builder.add(picture.data, kGraphicsAlignment);
  // This stands after the early return, so a picture that several layers share is counted once.
  report.texture_bytes += std::ssize(picture.data);

  Blob& record = builder.make(image::kSize);
  record.ptr(image::kData, &data);
  record.put16(image::kWidth, picture.width);
  record.put16(image::kHeight, picture.height);
  record.put32(image::kFormat, static_cast<std::uint32_t>(picture.format));
  record.put32(image::kMipmap, picture.mipmap);
  record.putf(image::kMinLod, picture.min_lod);
  record.putf(image::kMaxLod, picture.max_lod);
  return images[index] = &record;
}

// Works as `image_blob` does, but a palette's bytes don't go into `texture_bytes`.
const Blob* Writer::tlut_blob(int index) {
  if (tluts.contains(index)) return tluts[index];
  const Tlut& palette = list_at(model.tluts, index);
  const Blob& data = builder.add(palette.data, kGraphicsAlignment);

  Blob& record = builder.make(tlut::kSize);
  record.ptr(tlut::kData, &data);
  record.put32(tlut::kFormat, static_cast<std::uint32_t>(palette.format));
  record.put32(tlut::kSlot, palette.slot);
  record.put16(tlut::kCount, palette.count);
  return tluts[index] = &record;
}

} // namespace cmr::hsd

namespace cmr {

// The scene is made before the boxes, and the archive's size is known once `finish` has laid it
// out. The caller's report is written last, so a throw leaves it as it was.
base::Bytes hsd_write_archive(const Model& model, WriteReport* report) {
  hsd::Writer writer(model);
  std::vector<hsd::Builder::Root> roots = {{hsd::kSceneRoot, &hsd::write_scene(writer)}};
  if (const hsd::Blob* boxes = writer.boxes_blob()) roots.push_back({hsd::kBoxesRoot, boxes});
  base::Bytes archive = writer.builder.finish(roots);
  writer.report.archive_bytes = std::ssize(archive);
  if (report) *report = writer.report;
  return archive;
}

} // namespace cmr
