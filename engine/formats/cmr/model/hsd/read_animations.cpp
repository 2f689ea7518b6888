// Reads an archive's animations and their boxes. The nodes of an animation's tree are numbered as the joints are.
#include "base/text.h"
#include "engine/formats/cmr/model/hsd/key_stream.h"
#include "engine/formats/cmr/model/hsd/reader.h"

namespace cmr::hsd {
namespace {

Track read_track(Reader& reader, Offset record) {
  const CheckedBigEndian& in = reader.in;
  const Offset length = in.u32(record + fobj::kLength);
  const double start = in.f32(record + fobj::kStart);
  const int type = in.u8(record + fobj::kType);
  const int value_format = in.u8(record + fobj::kValueFormat);
  const int slope_format = in.u8(record + fobj::kSlopeFormat);
  // The record's length counts bytes, not keys; how many keys there are comes out of the run
  // headers.
  const base::ByteView stream = in.clipped(in.u32(record + fobj::kKeys), length);
  return {.type = type,
          .start = start,
          .keys = decode_keys(stream, value_format, slope_format, reader.allowance),
          .formats = std::pair(value_format, slope_format)};
}

// Reads the animation object that a field points to, if it points to one.
std::optional<AnimObj> read_motion(Reader& reader, Offset field) {
  const CheckedBigEndian& in = reader.in;
  const Offset record = in.u32(field);
  // Takes the field rather than the record, so that a caller can tell a missing object from one
  // without tracks.
  if (record == 0) return std::nullopt;

  AnimObj motion{.flags = in.u32(record + aobj::kFlags), .end_frame = in.f32(record + aobj::kEndFrame)};
  if (in.u32(record + aobj::kOtherObject) != 0) {
    reader.note_once("animation object refers to another object (obj_id): not carried over");
  }
  // The tracks keep the order of their chain.
  reader.each_in_chain(in.u32(record + aobj::kTracks), fobj::kNext,
                       [&](Offset track) { reader.allowance.append(motion.tracks, read_track(reader, track)); });
  return motion;
}

// The list field points to an array of 4-byte pointers, and the count is a 16-bit field of the
// record itself. `index_at` chooses between pictures and palettes and turns a record into its
// place in the model's list, so a sequence may name the same picture many times.
std::vector<int> read_sequence(Reader& reader, Offset list_field, Offset count_field, int (Reader::*index_at)(Offset)) {
  std::vector<int> indices;
  for (Offset i = 0; i < reader.in.u16(count_field); ++i) {
    reader.allowance.visit();
    // With a list at 0x100, entry 2 is the pointer at 0x108. The list field is read inside the
    // loop, so a count of 0 leaves it untouched.
    reader.allowance.append(indices, (reader.*index_at)(reader.in.u32(reader.in.u32(list_field) + 4 * i)));
  }
  return indices;
}

TexAnim read_texture_animation(Reader& reader, Offset record) {
  TexAnim texture{.texmap = reader.in.i32(record + tex_anim::kTexmap)};
  texture.anim = read_motion(reader, record + tex_anim::kAnimation);
  texture.images = read_sequence(reader, record + tex_anim::kImages, record + tex_anim::kImageCount, &Reader::image_at);
  texture.tluts = read_sequence(reader, record + tex_anim::kTluts, record + tex_anim::kTlutCount, &Reader::tlut_at);
  return texture;
}

MatAnim read_material_animation(Reader& reader, Offset record) {
  // Keeps just the fact that there is a render animation; its content is not read.
  MatAnim material{.render_anim = reader.in.u32(record + mat_anim::kRenderAnimation) != 0};
  if (material.render_anim) reader.note_once("render animation: not carried over");
  material.anim = read_motion(reader, record + mat_anim::kAnimation);
  reader.each_in_chain(reader.in.u32(record + mat_anim::kTextures), tex_anim::kNext, [&](Offset texture) {
    reader.allowance.append(material.tex_anims, read_texture_animation(reader, texture));
  });
  return material;
}

// Both kinds of node append to the animation's lists: no joint comes twice.
void read_joint_node(Reader& reader, Offset record, int joint, Animation& animation) {
  // A node without an animation object adds nothing to `joints`, but its flags are still listed
  // below. The two lists can therefore differ in length, and entries must be matched by joint
  // number, not by place.
  if (std::optional<AnimObj> motion = read_motion(reader, record + anim_joint::kAnimation)) {
    reader.allowance.append(animation.joints, {joint, std::move(*motion)});
  }
  if (reader.in.u32(record + anim_joint::kConstraint) != 0)
    reader.note_once("constraint animation (robj): not carried over");
  reader.allowance.append(animation.joint_flags, {joint, reader.in.u32(record + anim_joint::kFlags)});
}

void read_material_node(Reader& reader, Offset record, int joint, Animation& animation) {
  // Set before the materials are looked at, so an animation whose material tree is empty of
  // materials still differs from one that has no such tree.
  animation.has_material_anims = true;
  MatList list;
  reader.each_in_chain(reader.in.u32(record + mat_anim_joint::kMaterials), mat_anim::kNext, [&](Offset material) {
    reader.allowance.append(list, read_material_animation(reader, material));
  });
  // Joints without materials get no entry. Within an entry, the materials stand in chain order.
  if (!list.empty()) reader.allowance.append(animation.materials, {joint, std::move(list)});
}

// Tree k of the list belongs to animation k.
void read_trees(Reader& reader, Offset list, const char* kind, void (*read_node)(Reader&, Offset, int, Animation&)) {
  // Serves both kinds of tree, with `read_node` doing what differs.
  if (list == 0) return;
  Model& model = reader.model;
  std::size_t k = 0;
  reader.each_in_list(list, [&](Offset root) {
    // The second call meets the animations that the first one made and adds to them. With two
    // joint trees and three material trees, the third material tree makes a new animation 2 that
    // has no joint entries.
    if (k == model.animations.size()) reader.allowance.append(model.animations, {});
    const int nodes = reader.each_in_tree(root, kAnimationLinks, [&](Offset record, int joint, int) {
      read_node(reader, record, joint, model.animations[k]);
    });
    // A mismatch is noted and the entries stay as numbered, so with too many nodes their joint
    // numbers reach past the model's joints.
    if (nodes != std::ssize(model.joints)) {
      reader.note(base::Fmt("%s %zu has %d nodes for %zu joints", kind, k, nodes, model.joints.size()));
    }
    ++k;
  });
}

} // namespace

void Reader::read_animations(Offset set) {
  read_trees(*this, in.u32(set + model_set::kAnimations), "animation", read_joint_node);
  read_trees(*this, in.u32(set + model_set::kMaterialAnimations), "material animation", read_material_node);
  const Offset shapes = in.u32(set + model_set::kShapes);
  // The field points to a list, and a first entry of 0 means that the list is empty.
  if (shapes != 0 && in.u32(shapes) != 0) note("shape animations: not carried over");
}

// Needs the animations to be read already, since the boxes are put into them. `box_words` is set
// even when the count is 0, which tells an empty block from a missing one.
void Reader::read_boxes(Offset root) {
  model.box_words.emplace();
  const std::size_t animations = in.u16(root);
  Offset at = root + boxes::kFirst;
  for (std::size_t k = 0; k < animations; ++k) {
    allowance.append(*model.box_words, in.u16(at + boxes::kWord));
    const std::size_t count = in.u16(at + boxes::kCount);
    // From here `at` walks over the boxes themselves and ends on the next animation's record: with
    // 2 boxes that lies 4 + 2 * 24 = 52 bytes after this one.
    at += boxes::kSize;
    std::vector<Box> of_frames;
    for (std::size_t i = 0; i < count; ++i, at += boxes::kBoxSize) allowance.append(of_frames, in.floats<6>(at));
    // Boxes beyond the model's animations are read to get past them and then dropped, while their
    // words are kept.
    if (k < model.animations.size()) model.animations[k].boxes = std::move(of_frames);
  }
}

} // namespace cmr::hsd
