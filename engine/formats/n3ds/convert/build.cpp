/*
 * Sets up the state that one conversion shares: it reads the template, notes which meshes are
 * hidden as the idle motion begins, and settles which submeshes will be drawn. The constructor
 * does all this. The other methods answer questions for the phases, and some need what a phase
 * leaves behind: bone positions need the joints, and sliding a texture needs the number of pieces
 * on each joint. The creature, the options and the log are held by reference and must outlive the
 * state.
 */
#include "engine/formats/n3ds/convert/build.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/colour/materials.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/numbers/sums.h"
#include "engine/formats/n3ds/pose/decimate.h"
#include "engine/formats/n3ds/pose/measures.h"

#include <algorithm>
#include <cmath>

namespace n3ds {
namespace {

using cmr::list_at;

// This creature's flames are its body, which no particles can stand for.
constexpr int kSpeciesOfFlames = 146;

bool spawns_particles(const cmr::Model& model) {
  for (const cmr::Animation& animation : model.animations) {
    for (const auto& [joint, object] : animation.joints) {
      if (std::ranges::count(object.tracks, cmr::kTrackParticle, &cmr::Track::type) > 0) return true;
    }
  }
  return false;
}

// A name that appears more than once goes by its last entry, which is why a shown one is erased
// again. An entry without frames counts as shown.
std::set<std::string> hidden_at_start(const KqMotion& motion) {
  std::set<std::string> hidden;
  for (const auto& [name, shown] : motion.frame_bits) {
    if (shown.empty() || shown.front()) {
      hidden.erase(name);
    } else {
      hidden.insert(name);
    }
  }
  return hidden;
}

std::vector<KeptSub> kept_subs(const Build& build) {
  const bool particles_burn = build.opts.fire_effects && spawns_particles(build.game.model);
  // Fire meshes go when the options say so, or when particles take their place, which needs both
  // `fire_effects` and a template with particle tracks. Effect layers go in any case.
  const bool drops_fire = (build.opts.drop_fire_meshes || particles_burn) && build.number != kSpeciesOfFlames;
  std::vector<KeptSub> kept;
  for (const KqMesh& mesh : build.species.model.meshes) {
    if (build.hidden_meshes.contains(mesh.name)) continue;
    for (const KqSub& sub : mesh.subs) {
      const auto index = build.material_index.find(sub.name);
      if (index == build.material_index.end()) continue;
      const KqMaterial& material = list_at(build.species.model.materials, index->second);
      if ((drops_fire && kqi::is_fire_material(material)) || kqi::is_effect_layer(material)) continue;
      kept.push_back({mesh, sub, index->second, used_vertices(triangles(sub))});
    }
  }
  return kept;
}

} // namespace

Build::Build(const Species& creature, base::ByteView template_file, const Opts& options, const cmr::Log& logger)
    : species(creature), idle(creature.motion_for("idle")), game_file(template_file),
      game(cmr::hsd_read_pkx(template_file, false)), opts(options), log(logger),
      number(kqi::species_of(creature.model)), skeleton(creature.model.bones), hidden_meshes(hidden_at_start(idle)) {
  int index = 0;
  for (const KqMaterial& material : species.model.materials) material_index[material.name] = index++;
  // Comes last, as it looks up materials in `material_index` and skips the hidden meshes.
  kept = kept_subs(*this);
}

std::vector<Vec3> Build::kept_points(const Pose& pose, std::size_t step) const {
  const std::vector<M4> world = skeleton.world(pose);
  std::vector<Vec3> points;
  for (const KeptSub& piece : kept) {
    const std::vector<Vec3> all = skin_points(skeleton, world, piece.sub.palette, piece.sub.verts);
    // Counts anew in each submesh: ten used vertices with a step of 4 give entries 0, 4 and 8. The
    // step must be at least 1, or the loop wouldn't end.
    for (std::size_t i = 0; i < piece.used.size(); i += step) points.push_back(list_at(all, piece.used[i]));
  }
  return points;
}

std::vector<Vec3> Build::bone_positions() const {
  const std::vector<Vec3> joints = positions_of(model.world_static());
  std::vector<Vec3> positions;
  for (const int joint : bone_joints) positions.push_back(list_at(joints, joint));
  return positions;
}

int Build::nearest_joint(const std::vector<Vec3>& positions, const Vec3& point) const {
  // Squared distances have the same order as distances. Of equally near bones the first wins.
  const auto nearest =
      std::ranges::min_element(positions, {}, [&](const Vec3& bone) { return squared_distance(bone, point); });
  return positions.empty() ? kBodyJoint : list_at(bone_joints, nearest - positions.begin());
}

void Build::slide_texture(cmr::Animation& animation, const PiecePlace& place, int frames,
                          const std::array<std::vector<cmr::Key>, 2>& keys) const {
  constexpr int kTrackU = 2, kTrackV = 3;
  // The sum can be finite only if both parts are, so one test covers value and slope.
  const auto is_finite = [](const cmr::Key& key) { return std::isfinite(key.value + key.slope); };
  if (!std::ranges::all_of(keys[0], is_finite) || !std::ranges::all_of(keys[1], is_finite)) {
    throw Fail("motion with a value that is not a number");
  }
  // The list is made once for each joint, with a slot for each of its pieces, because they share
  // it and are told apart by their ordinal.
  if (!cmr::entry_of(animation.materials, place.joint)) {
    animation.set_material(place.joint, cmr::MatList(pieces_on_joint.at(place.joint)));
  }
  cmr::TexAnim slide;
  slide.anim = {.end_frame = 1.0 * frames,
                .tracks = {{.type = kTrackU, .keys = keys[0]}, {.type = kTrackV, .keys = keys[1]}}};
  cmr::MatList& list = cmr::entry_of(animation.materials, place.joint)->value();
  list[place.ordinal].emplace().tex_anims = {std::move(slide)};
}

} // namespace n3ds
