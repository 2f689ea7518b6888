// Eyes blink and close because their textures jump to another part of the picture.
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fitting/keys.h"
#include "engine/formats/cmr/numbers/arithmetic.h"
#include "engine/formats/cmr/support/model_work.h"

namespace cmr {
namespace {

constexpr int kTrackOffsetU = 2; // v follows
constexpr std::uint64_t kStepsPerRoundedValue = 400;

// The game keeps material animations by joint, with an entry for each of the joint's meshes.
struct MeshPlaces {
  // The key is the material.
  std::map<int, std::vector<std::pair<int, std::size_t>>> of_material; // joint, and place among its meshes
  std::map<int, std::size_t> meshes_of_joint;
};

// Meshes without a material are counted too, or the later places would be wrong. If joint 5 has
// three meshes with material 7, none and 7, material 7 gets the places (5, 0) and (5, 2), and the
// joint's count is 3.
MeshPlaces mesh_places(const Model& model) {
  MeshPlaces places;
  for (const Mesh& mesh : model.meshes) {
    const std::size_t ordinal = places.meshes_of_joint[mesh.joint]++;
    if (mesh.material) places.of_material[*mesh.material].emplace_back(mesh.joint, ordinal);
  }
  return places;
}

// Samples each offset curve at the given times and makes a track of stepped keys, so that the
// picture jumps instead of sliding. Other curves, and those without values, are passed over.
std::vector<Track> offset_tracks(const std::vector<sdr::Curve>& curves, const std::vector<double>& times) {
  std::vector<Track> tracks;
  for (const sdr::Curve& curve : curves) {
    const bool is_offset = curve.target == sdr::kTextureOffset && (curve.component == 1 || curve.component == 2);
    if (!is_offset || curve.values.empty()) continue;
    count_work(kStepsPerRoundedValue * times.size());
    std::vector<double> values;
    // The sign is turned around and the value rounded to four places: 0.12346 becomes -0.1235.
    for (const double t : times) values.push_back(-py_round(curve.at(t), 4));
    // Component 1 gives track type 2 for u, and component 2 gives 3 for v.
    tracks.push_back({.type = kTrackOffsetU + curve.component - 1, .keys = step_keys(values)});
  }
  return tracks;
}

// A layer counts only if it has curves for this action and was given a texture slot in the new
// material. There must be at least one time, as the last frame is their number less one: 31
// samples end at frame 30.
std::vector<TexAnim> scrolls_of(const Pass& pass, int material, int action, const std::vector<double>& times) {
  std::vector<TexAnim> scrolls;
  for (const auto& [layer, anims] : list_at(pass.sdr.materials, material).anims) {
    const auto curves = anims.find(action);
    const auto slot = pass.texture_slot_of_layer.find({material, layer});
    if (curves == anims.end() || slot == pass.texture_slot_of_layer.end()) continue;
    AnimObj anim{.end_frame = static_cast<double>(times.size() - 1), .tracks = offset_tracks(curves->second, times)};
    if (!anim.tracks.empty()) scrolls.push_back({.texmap = slot->second, .anim = std::move(anim)});
  }
  return scrolls;
}

std::size_t keys_in(const std::vector<TexAnim>& scrolls) {
  std::size_t keys = 0;
  for (const TexAnim& scroll : scrolls) {
    for (const Track& track : scroll.anim->tracks) keys += track.keys.size();
  }
  return keys;
}

void add_scrolls(const Pass& pass, const MeshPlaces& places, int action, Animation& animation) {
  const TMap map = pass.time_map_of(action);
  // The times come from the action's own time map, so the jumps follow any stretching of the
  // action.
  const std::vector<double> times = sample_times(map.frames, map.time);
  for (const auto& [material, meshes] : places.of_material) {
    const std::vector<TexAnim> scrolls = scrolls_of(pass, material, action, times);
    if (scrolls.empty()) continue;
    // Each mesh gets its own copy of all the keys and may need a search through the material
    // entries, so both are counted once per mesh.
    count_work((kStepsPerKey * keys_in(scrolls) + animation.materials.size()) * meshes.size());
    for (const auto& [joint, ordinal] : meshes) {
      // The first scroll on a joint creates a list with room for all of its meshes. Another
      // material on the same joint must find that list and fill its own place, not replace it.
      if (!entry_of(animation.materials, joint)) {
        animation.set_material(joint, MatList(map_at(places.meshes_of_joint, joint)));
      }
      MatList& list = **entry_of(animation.materials, joint);
      list[ordinal] = MatAnim{.tex_anims = scrolls};
    }
  }
}

} // namespace

// The meshes must be in their final order by now, because the places are counted from it, and the
// picks need an entry for every animation slot.
void add_texture_scrolls(Pass& pass) {
  const MeshPlaces places = mesh_places(pass.model);
  for (std::size_t slot = 0; slot < pass.model.animations.size(); ++slot) {
    Animation& animation = pass.model.animations[slot];
    // Cleared before the test for an action, so a slot without one ends up with no material
    // animation at all.
    animation.materials.clear();
    if (const std::optional<int> action = pass.picks.action[slot]) add_scrolls(pass, places, *action, animation);
  }
}

} // namespace cmr
