// The state of one conversion and its phases, which `convert` runs in the order in which they stand here.
#pragma once

#include "engine/formats/cmr/log.h"
#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/convert/eyes.h"
#include "engine/formats/n3ds/convert/species.h"
#include "engine/formats/n3ds/convert/template_model.h"
#include "engine/formats/n3ds/options.h"
#include "engine/formats/n3ds/pose/skeleton.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace n3ds {

// A submesh that the new model draws.
struct KeptSub {
  const KqMesh& mesh;
  const KqSub& sub;
  int material;
  std::vector<int> used; // the vertices of its triangles, ascending
};

// Where a drawing piece is in an animation's material lists.
struct PiecePlace {
  int joint;
  std::size_t ordinal; // among the joint's pieces
  int material;
  bool has_uvs;
};

struct Build {
  Build(const Species& creature, base::ByteView template_file, const Opts& options, const cmr::Log& logger);

  // Tells where every `step`th used vertex of each kept submesh is in a pose, in the handheld's units.
  std::vector<Vec3> kept_points(const Pose& pose, std::size_t step) const;
  // Tells where the joints of the bones rest, in the order of the bones.
  std::vector<Vec3> bone_positions() const;
  // Gives the joint of the first of the bones whose position is nearest to a point; the body joint without bones.
  int nearest_joint(const std::vector<Vec3>& positions, const Vec3& point) const;
  // Has the texture of a piece slide along these keys for u and v.
  void slide_texture(cmr::Animation& animation, const PiecePlace& place, int frames,
                     const std::array<std::vector<cmr::Key>, 2>& keys) const;

  double vertex_scale() const { return opts.bake_scale ? scale : 1; }
  double body_scale() const { return opts.bake_scale ? 1 : scale; }

  const Species& species;
  const KqMotion& idle;
  const base::ByteView game_file;
  const cmr::ReadResult game; // the template, without its geometry
  const Opts& opts;
  const cmr::Log& log;
  const int number; // the species' number
  const Skeleton skeleton;
  std::map<std::string, int> material_index; // the last of each name
  std::set<std::string> hidden_meshes;       // those that don't show as the creature begins to idle
  std::vector<KeptSub> kept;

  cmr::Model model;
  std::vector<int> bone_joints;
  std::map<std::string, int> mesh_joints;

  double height = 0; // while it idles, in the handheld's units
  double scale = 0;  // from the handheld's units to the game's
  double hover = 0;  // in the game's units
  double shift = 0;  // upwards, in the handheld's units

  std::optional<EyePlan> eyes;
  std::vector<PiecePlace> places; // of the model's meshes
  std::map<int, std::size_t> pieces_on_joint;
  std::set<std::size_t> face_records; // the header's face records that got an animation
};

void add_joints(Build& build);
void choose_size(Build& build);
void add_inverse_binds(Build& build);
void add_materials(Build& build);
// Returns the number of triangles.
int add_pieces(Build& build, double coarse);
void add_animations(Build& build);
void add_particle_tracks(Build& build);
void add_fire_scroll(Build& build);
// Makes the template's container for the new joints, without an archive.
cmr::Pkx make_container(const Build& build);

// Gives the four heaviest influences in steps of about `coarse` that add up to 1, in the order of their joints.
cmr::Weights quantise_weights(cmr::Weights weights, double coarse);

} // namespace n3ds
