/*
 * Finds the flame meshes of the game's model and rebuilds them on one new joint of the converted
 * model. `FlameMover` places and skins the vertices, while one `Copier` brings over materials,
 * pictures and palettes and translates their indices. The meshes are added first; then each
 * animation gets a list of picture animations in the same order as those meshes, looped to its own
 * length.
 */
#include "engine/formats/cmr/convert/graft.h"

#include "engine/formats/cmr/battle/frames.h"
#include "engine/formats/cmr/convert/flame_mover.h"
#include "engine/formats/cmr/convert/records.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fitting/keys.h"
#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>
#include <cmath>

namespace cmr {
namespace {

// A mesh of the game's model.
struct Piece {
  const Mesh* mesh = nullptr;
  std::size_t index = 0;
  // Animations address a material by joint and by the mesh's position on that joint, so this
  // counts meshes that aren't flames too.
  std::size_t ordinal = 0; // among the meshes of its joint

  // Gives null when the animation leaves this piece's material alone.
  const MatAnim* anim_in(const Animation& animation) const {
    // An animation may have no entry for the joint, an empty entry, a list that is too short, or
    // an empty place in the list; all of them give null.
    const std::optional<MatList>* list = entry_of(animation.materials, mesh->joint);
    if (!list || !*list || ordinal >= (*list)->size()) return nullptr;
    const std::optional<MatAnim>& anim = (**list)[ordinal];
    return anim ? &*anim : nullptr;
  }
};

// A flame is see-through and has an animated picture.
bool is_flame(const Model& game, const Piece& piece) {
  constexpr std::uint32_t kRenderTranslucent = 0x40000000;
  // `flame_mesh` relies on this check when it reads the material of a piece without asking.
  if (!piece.mesh->material) return false;
  const Material& material = list_at(game.materials, *piece.mesh->material);
  return !material.textures.empty() && (material.render_mode & kRenderTranslucent) &&
         std::ranges::any_of(game.animations, [&](const Animation& each) { return piece.anim_in(each) != nullptr; });
}

std::vector<Piece> flame_pieces(const Model& game) {
  std::vector<Piece> pieces;
  std::map<int, std::size_t> meshes_of_joint;
  for (std::size_t i = 0; i < game.meshes.size(); ++i) {
    // The counter goes up before the flame test. If only the third mesh of a joint is a flame, its
    // ordinal is 2.
    const Piece piece{&game.meshes[i], i, meshes_of_joint[game.meshes[i].joint]++};
    if (is_flame(game, piece)) pieces.push_back(piece);
  }
  return pieces;
}

// Repeats a track for as long as the new animation lasts.
Track looped(const Track& track, double loop_length, int frames) {
  const std::vector<Seg> segments = track_segments(track);
  count_work(kStepsPerCurveValue * static_cast<std::size_t>(frames));
  std::vector<double> samples;
  for (int i = 0; i <= frames; ++i) {
    // With a loop of 20 frames, frame 50 takes the value at 10 and frame 20 starts again at 0. The
    // lower bound of 1 keeps `fmod` from dividing by 0, which would give NaN. Both ends are
    // sampled, so there is one more sample than frames.
    samples.push_back(track_value_segs(segments, track.start, std::fmod(i, std::max(1.0, loop_length))));
  }
  return {.type = track.type, .keys = keys_of(samples, 0.0001)};
}

AnimObj looped(const AnimObj& source, int frames) {
  AnimObj anim{.flags = source.flags, .end_frame = static_cast<double>(frames)};
  for (const Track& track : source.tracks) {
    // A track without keys has nothing to repeat and is dropped.
    if (!track.keys.empty()) anim.tracks.push_back(looped(track, source.end_frame, frames));
  }
  return anim;
}

// Copies things of the game's model into the new one, each once, and gives their new indices.
class Copier {
public:
  Copier(Model& out, const Model& game, std::vector<std::string>& image_pass)
      : out_(out), game_(game), image_pass_(image_pass) {}

  int material(int index) {
    // Looks before copying, so that a material shared by several flames is translated once.
    if (const auto known = materials_.find(index); known != materials_.end()) return known->second;
    Material copy = list_at(game_.materials, index);
    for (Texture& texture : copy.textures) {
      // The copy still holds indices into the game's lists; each must be replaced by the index in
      // the new model.
      if (texture.image) texture.image = picture(*texture.image);
      if (texture.tlut) texture.tlut = palette(*texture.tlut);
    }
    copy.pass = kSeeThrough;
    return add_once(materials_, index, copy, out_.materials);
  }

  MatAnim picture_anims(const MatAnim& source, int frames) {
    // Only the picture animations are taken over; the other fields of the result keep their
    // defaults.
    MatAnim copy{.tex_anims = source.tex_anims};
    for (TexAnim& anim : copy.tex_anims) {
      for (int& image : anim.images) image = picture(image);
      for (int& tlut : anim.tluts) tlut = palette(tlut);
      if (anim.anim) anim.anim = looped(*anim.anim, frames);
    }
    return copy;
  }

private:
  template <typename T>
  static int add_once(std::map<int, int>& copies, int index, const T& item, std::vector<T>& list) {
    // The list's size is the index the item will have if it is pushed. For a known index `emplace`
    // changes nothing and the earlier copy is returned.
    const auto [copy, is_new] = copies.emplace(index, static_cast<int>(list.size()));
    if (is_new) list.push_back(item);
    return copy->second;
  }

  int picture(int index) {
    // `image_pass_` needs one entry for each picture added, so this must ask before `add_once`
    // records the index.
    if (!pictures_.contains(index)) image_pass_.emplace_back(kSeeThrough);
    return add_once(pictures_, index, list_at(game_.images, index), out_.images);
  }
  int palette(int index) { return add_once(palettes_, index, list_at(game_.tluts, index), out_.tluts); }

  Model& out_;
  const Model& game_;
  std::vector<std::string>& image_pass_;
  std::map<int, int> materials_;
  std::map<int, int> pictures_;
  std::map<int, int> palettes_;
};

Mesh flame_mesh(const Piece& piece, int joint, Copier& copier, FlameMover& mover) {
  // The number in the name is the mesh's index in the game's model, which keeps the names apart.
  Mesh mesh{.name = "zorv_flame_" + std::to_string(piece.index),
            .joint = joint,
            .material = copier.material(*piece.mesh->material),
            .triangles = piece.mesh->triangles,
            .pobj_flags = piece.mesh->pobj_flags};
  for (const Vertex& vertex : piece.mesh->vertices) mesh.vertices.push_back(mover.moved(*piece.mesh, vertex));
  return mesh;
}

// Where the game's animation `own` leaves a flame alone, it burns as in the animation `slot`.
MatList flame_anims(const Model& game, const std::vector<Piece>& pieces, std::size_t own, int slot, int frames,
                    Copier& copier) {
  MatList list;
  for (const Piece& piece : pieces) {
    // Animations of the two models are paired by index, and the new model may have more of them
    // than the game's.
    const MatAnim* source = own < game.animations.size() ? piece.anim_in(game.animations[own]) : nullptr;
    if (!source) source = piece.anim_in(list_at(game.animations, slot));
    // A piece without an animation still takes an empty place, because the position in the list
    // says which mesh of the joint is meant.
    std::optional<MatAnim>& entry = list.emplace_back();
    if (source) entry = copier.picture_anims(*source, frames);
  }
  return list;
}

} // namespace

void graft_zorv_pieces(Model& out, const Model& game, const std::vector<GraftRegion>& regions, int slot,
                       std::vector<std::string>& image_pass, const Log& log, double weight_step) {
  const std::vector<Piece> pieces = flame_pieces(game);
  if (pieces.empty()) return log("NOTE: no ZORV flame pieces found to copy");

  FlameMover mover(out, game, regions, slot, weight_step);
  log(sf("flames: body %.2f x the ZORV size", mover.ratio()));

  // Taken before the push, so it is the index of the new joint.
  const int joint = static_cast<int>(out.joints.size());
  out.joints.push_back({.name = "zorv_flames", .parent = kTopJoint});
  Copier copier(out, game, image_pass);
  std::size_t vertices = 0;
  for (const Piece& piece : pieces) {
    vertices += out.meshes.emplace_back(flame_mesh(piece, joint, copier, mover)).vertices.size();
  }

  for (std::size_t k = 0; k < out.animations.size(); ++k) {
    Animation& animation = out.animations[k];
    // An animation of length 0 still counts as one frame.
    MatList list = flame_anims(game, pieces, k, slot, std::max(1, length_in_frames(animation)), copier);
    // With nothing to play, the animation gets neither a list nor the flag.
    if (std::ranges::none_of(list, &std::optional<MatAnim>::has_value)) continue;
    animation.set_material(joint, std::move(list));
    animation.has_material_anims = true;
  }
  log(sf("INFO: ZORV flame pieces copied onto the CMR body: %d mesh(es), %d vertices", static_cast<int>(pieces.size()),
         static_cast<int>(vertices)));
}

} // namespace cmr
