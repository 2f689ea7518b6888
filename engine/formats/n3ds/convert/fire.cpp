// Makes flames: the template's particles, and the handheld's pictures that slide along a piece.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fitting/keys.h"
#include "engine/formats/n3ds/colour/materials.h"
#include "engine/formats/n3ds/convert/build.h"
#include "engine/formats/n3ds/numbers/sums.h"

#include <algorithm>

namespace n3ds {
namespace {

using cmr::list_at;

// These species' templates have a joint whose flame belongs at the tail, wherever that is.
constexpr std::pair<int, int> kTailFlames[] = {{4, 48}, {5, 22}, {6, 54}, {6, 56}, {126, 91}};

// Measures positions in heights of the model, so that models of different sizes compare.
std::vector<Vec3> in_heights(std::vector<Vec3> positions) {
  if (positions.empty()) return positions;
  // The range form of minmax returns copies, so dividing the points in the loop doesn't change the
  // height being divided by. The floor isn't taken off: with points from y 2 to y 6, the one at
  // (2, 4, 0) becomes (0.5, 1, 0).
  const auto [lowest, highest] = std::ranges::minmax(positions, {}, [](const Vec3& point) { return point[1]; });
  // A flat model has height 0, and the lower limit keeps this from dividing by it.
  for (Vec3& position : positions) position = over(position, std::max(highest[1] - lowest[1], 1e-6));
  return positions;
}

// Gives the joint made for the bone TailA01 if the table pairs this species with the template's
// joint, as it pairs 4 with 48. Without a value the caller takes the nearest joint. It reads
// bone_joints, so add_joints must have run.
std::optional<int> tail_joint(const Build& build, int template_joint) {
  const auto tail = build.skeleton.by_name.find("TailA01");
  if (tail == build.skeleton.by_name.end() ||
      std::ranges::count(kTailFlames, std::pair(build.number, template_joint)) == 0) {
    return std::nullopt;
  }
  return build.bone_joints[tail->second];
}

void add_track(cmr::Animation& animation, int joint, const cmr::Track& track) {
  cmr::AnimObj* object = cmr::entry_of(animation.joints, joint);
  if (!object) object = &animation.set_joint(joint, {.end_frame = end_frame_of(animation, 1)});
  object->tracks.push_back(track);
}

// Gives the first channel of the material on unit 0 that has keys for the axis, or null. The
// pointer leads into `fx` and lasts no longer than that motion does.
const KqKeys* flame_keys(const KqMotion* fx, const std::string& material, std::size_t axis) {
  if (!fx) return nullptr;
  for (const KqMatChan& track : fx->materials) {
    if (track.name == material && track.unit == 0 && !track.translation(axis).empty()) return &track.translation(axis);
  }
  return nullptr;
}

// Gives keys for frames 0 to `frames`, both included. The sign is turned because vertex_of
// subtracts the translation before it scales: at a scale of 2, a translation of 0.25 moves the
// coordinates by -0.5.
std::vector<cmr::Key> scroll_keys(const KqMaterial& material, const KqMotion* fx, std::size_t axis, int frames) {
  constexpr double kFallbackSpeeds[] = {0.01, 0.05};
  const double factor = material.coord_of(0) ? -material.coord_of(0)->scale[axis] : -1;
  const KqKeys* keys = flame_keys(fx, material.name, axis);
  std::vector<double> values;
  for (int frame = 0; frame <= frames; ++frame) {
    double value = 0;
    // The remainder repeats a flame motion shorter than the animation: with a length of 30, frame
    // 31 reads frame 1. `keys` is set only if `fx` is, so `fx` can be read here. A frame without a
    // value takes the fallback speed, which at scale 1 puts v at -0.5 in frame 10.
    const bool is_keyed = keys && herp(*keys, frame % fx->length(), &value);
    values.push_back(is_keyed ? value * factor : frame * (kFallbackSpeeds[axis] * factor));
  }
  return cmr::keys_of(values, 1e-4);
}

} // namespace

// Pairs the new model's animations with the template's by index, so both lists must have the same
// order, and the template's must be at least as long.
void add_particle_tracks(Build& build) {
  const std::vector<Vec3> theirs = in_heights(idle_joint_positions(build.game)),
                          ours = in_heights(build.bone_positions());
  int copied = 0;
  for (std::size_t i = 0; i < build.model.animations.size(); ++i) {
    cmr::Animation& animation = build.model.animations[i];
    if (animation.name == "none") continue;
    std::set<int> burning;
    for (const auto& [joint, object] : build.game.model.animations[i].joints) {
      const auto track = std::ranges::find(object.tracks, cmr::kTrackParticle, &cmr::Track::type);
      if (track == object.tracks.end()) continue;
      // The argument of value_or is worked out even when the tail joint is found, so `joint` must
      // have a place in `theirs` in either case.
      const int target = tail_joint(build, joint).value_or(build.nearest_joint(ours, list_at(theirs, joint)));
      // Several of the template's joints can land on one new joint. The first gives its track and
      // the others are dropped, so that no joint receives two particle tracks in one animation.
      if (!burning.insert(target).second) continue;
      add_track(animation, target, *track);
      ++copied;
    }
  }
  if (copied > 0)
    build.log(cmr::sf("INFO: fx: %d particle-spawn tracks copied from ZORV (flame / spark generators)", copied));
}

void add_fire_scroll(Build& build) {
  const std::vector<KqMaterial>& materials = build.species.model.materials;
  // A copy is filtered, as build.places must keep its other pieces. add_pieces has to fill that
  // list first.
  std::vector<PiecePlace> flames = build.places;
  std::erase_if(flames, [&](const PiecePlace& place) {
    return !place.has_uvs || !kqi::is_fire_material(list_at(materials, place.material));
  });
  if (flames.empty()) return;

  const KqMotion* fx = build.species.mot("_fx");
  std::size_t all_frames = 0;
  for (cmr::Animation& animation : build.model.animations) {
    if (animation.name == "none") continue;
    const int frames = std::max(frames_of(animation), 1);
    // The frames are summed over the animations, and the check comes before the keys of this
    // animation are made, so a count that is refused costs no work.
    check_sample_count(all_frames += static_cast<std::size_t>(frames), flames.size());
    for (const PiecePlace& place : flames) {
      const KqMaterial& material = list_at(materials, place.material);
      build.slide_texture(animation, place, frames,
                          {scroll_keys(material, fx, 0, frames), scroll_keys(material, fx, 1, frames)});
    }
    animation.has_material_anims = true;
  }
  build.log(cmr::sf("INFO: fx: %zu flame piece(s) slide their picture (%s)", flames.size(),
                    fx ? "the dump's flame motion" : "fallback speed"));
}

} // namespace n3ds
