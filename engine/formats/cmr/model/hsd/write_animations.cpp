// Writes animations: for each a tree for the joints and one for the materials, and the boxes of all.
#include "engine/formats/cmr/model/hsd/key_stream.h"
#include "engine/formats/cmr/model/hsd/writer.h"
#include "engine/formats/cmr/numbers/arithmetic.h"

#include <algorithm>

namespace cmr::hsd {
namespace {

// How far rounding may move a value of a track of this type.
using Tolerance = double (*)(int type);
double tol_joint(int type) { return type >= kTrackRotationX && type <= kTrackRotationX + 2 ? 0.0005 : 0.002; }
double tol_mat(int) { return 0.002; }
double tol_tex(int) { return 0.0005; }

// A lone value is held from start to end by two keys. Particles are events, and one of them stays one.
std::vector<Key> written_keys(const Track& track, double end_frame) {
  const auto is_point = [](const Key& key) { return key.op != kKeySlope; };
  if (track.type == kTrackParticle || std::ranges::count_if(track.keys, is_point) > 1) return track.keys;
  const auto only = std::ranges::find_if(track.keys, is_point);
  if (only == track.keys.end()) fail("list index out of range");
  return {{.op = kKeyConstant, .value = only->value, .wait = saturated<std::int64_t>(std::max(1.0, end_frame))},
          {.op = kKeyConstant, .value = only->value}};
}

std::pair<int, int> choose_formats(const std::vector<Key>& keys, double tolerance) {
  std::vector<double> values, slopes;
  for (const Key& key : keys) {
    if (key.op != kKeySlope) values.push_back(key.value);
    if (key.op == kKeySpline || key.op == kKeySlope) slopes.push_back(key.slope);
  }
  return {choose_format(values, tolerance), choose_format(slopes, tolerance)};
}

Blob& write_track(Writer& writer, const Track& track, double end_frame, Tolerance tolerance) {
  const std::vector<Key> keys = written_keys(track, end_frame);
  const auto [value_format, slope_format] =
      track.formats ? *track.formats : choose_formats(keys, tolerance(track.type));
  base::Bytes stream = encode_keys(keys, value_format, slope_format);
  const auto length = static_cast<std::uint32_t>(stream.size());
  writer.report.track_bytes += length;
  stream.resize(base::RoundUp(stream.size(), kRecordAlignment));
  const Blob& data = writer.builder.add(std::move(stream));

  Blob& record = writer.builder.make(fobj::kSize);
  record.put32(fobj::kLength, length);
  record.putf(fobj::kStart, track.start);
  record.put8(fobj::kType, track.type);
  record.put8(fobj::kValueFormat, value_format);
  record.put8(fobj::kSlopeFormat, slope_format);
  record.ptr(fobj::kKeys, &data);
  return record;
}

const Blob* aobj_blob(Writer& writer, const AnimObj& motion, Tolerance tolerance) {
  Blob& record = writer.builder.make(aobj::kSize);
  record.put32(aobj::kFlags, motion.flags);
  record.putf(aobj::kEndFrame, motion.end_frame);
  Chain tracks(fobj::kNext);
  for (const Track& track : motion.tracks) tracks.add(write_track(writer, track, motion.end_frame, tolerance));
  record.ptr(aobj::kTracks, tracks.first());
  return &record;
}

const Blob* write_sequence(Writer& writer, const std::vector<int>& indices, const Blob* (Writer::*blob_of)(int)) {
  if (indices.empty()) return nullptr;
  Blob& list = writer.builder.make(4 * indices.size());
  for (std::size_t i = 0; i < indices.size(); ++i) list.ptr(4 * i, (writer.*blob_of)(indices[i]));
  return &list;
}

Blob& write_texture_animation(Writer& writer, const TexAnim& texture) {
  Blob& record = writer.builder.make(tex_anim::kSize);
  record.put32(tex_anim::kTexmap, static_cast<std::uint32_t>(texture.texmap));
  if (texture.anim) record.ptr(tex_anim::kAnimation, aobj_blob(writer, *texture.anim, tol_tex));
  record.ptr(tex_anim::kImages, write_sequence(writer, texture.images, &Writer::image_blob));
  record.ptr(tex_anim::kTluts, write_sequence(writer, texture.tluts, &Writer::tlut_blob));
  record.put16(tex_anim::kImageCount, std::ssize(texture.images));
  record.put16(tex_anim::kTlutCount, std::ssize(texture.tluts));
  return record;
}

const Blob* write_material_animations(Writer& writer, const MatList& list) {
  Chain materials(mat_anim::kNext);
  for (const std::optional<MatAnim>& material : list) {
    Blob& record = writer.builder.make(mat_anim::kSize);
    materials.add(record);
    if (!material) continue;
    if (material->anim) record.ptr(mat_anim::kAnimation, aobj_blob(writer, *material->anim, tol_mat));
    Chain textures(tex_anim::kNext);
    for (const TexAnim& texture : material->tex_anims) textures.add(write_texture_animation(writer, texture));
    record.ptr(mat_anim::kTextures, textures.first());
  }
  return materials.first();
}

} // namespace

Blob* Writer::joint_animation_tree(const Animation& animation) {
  const auto motions = entries_by_joint(animation.joints, joints.size());
  const auto flags = entries_by_joint(animation.joint_flags, joints.size());
  const auto maker = [&](std::size_t joint) -> Blob& {
    Blob& record = builder.make(anim_joint::kSize);
    if (motions[joint]) record.ptr(anim_joint::kAnimation, aobj_blob(*this, *motions[joint], tol_joint));
    if (flags[joint]) record.put32(anim_joint::kFlags, *flags[joint]);
    return record;
  };
  return tree(kAnimationLinks, maker).front();
}

Blob* Writer::material_animation_tree(const Animation& animation) {
  const auto lists = entries_by_joint(animation.materials, joints.size());
  const auto maker = [&](std::size_t joint) -> Blob& {
    Blob& record = builder.make(mat_anim_joint::kSize);
    const MatList still(meshes_of_joint[static_cast<int>(joint)].size());
    const bool has_list = lists[joint] && *lists[joint];
    record.ptr(mat_anim_joint::kMaterials, write_material_animations(*this, has_list ? **lists[joint] : still));
    return record;
  };
  return tree(kAnimationLinks, maker).front();
}

const Blob* Writer::boxes_blob() {
  const auto has_boxes = [](const Animation& animation) { return animation.boxes && !animation.boxes->empty(); };
  if (model.animations.empty() || !std::ranges::all_of(model.animations, has_boxes)) return nullptr;

  base::BigEndianWriter out;
  out.U16(to_u16(std::ssize(model.animations))).PadTo(boxes::kFirst);
  for (std::size_t k = 0; k < model.animations.size(); ++k) {
    const std::vector<Box>& of_frames = *model.animations[k].boxes;
    const bool has_word = model.box_words && k < model.box_words->size();
    out.U16(to_u16(has_word ? (*model.box_words)[k] : 0)).U16(to_u16(std::ssize(of_frames)));
    for (const Box& box : of_frames) {
      for (const double value : box) out.F32(to_single(value));
    }
  }
  return &builder.add(out.Take());
}

} // namespace cmr::hsd
