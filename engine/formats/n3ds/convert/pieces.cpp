// Makes the drawing pieces of the new model: one for each kept submesh, slimmed to the triangle budget.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/colour/materials.h"
#include "engine/formats/n3ds/convert/build.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/numbers/sums.h"
#include "engine/formats/n3ds/pose/decimate.h"

#include <algorithm>

namespace n3ds {
namespace {

using cmr::list_at;

// Gives the share of its triangles that the model may keep.
double budget_ratio(const Build& build) {
  // A budget of 0 means no limit. Otherwise 3000 triangles for a model of 12000 give 0.25, and a
  // budget above the total gives 1. Hidden meshes don't count.
  if (build.opts.triangle_budget == 0) return 1;
  std::size_t total = 0;
  for (const KqMesh& mesh : build.species.model.meshes) {
    if (build.hidden_meshes.contains(mesh.name)) continue;
    for (const KqSub& sub : mesh.subs) total += triangles(sub).size();
  }
  return std::min(build.opts.triangle_budget / std::max(static_cast<double>(total), 1.0), 1.0);
}

// Gives the colour texture's unit as the creature begins to idle; nothing for a piece without texture coordinates.
std::optional<KqCoord> resting_coord(const Build& build, const KqMaterial& material, const KqSub& sub) {
  const KqCoord* colour = kqi::colour_coord(material);
  if (!colour || !sub.verts.has("uv0")) return std::nullopt;
  KqCoord coord = *colour;
  for (const KqMatChan& track : build.idle.materials) {
    // Only unit 0 takes a translation from the idle motion, at frame 0. A colour texture on
    // another unit keeps the one in its material.
    if (coord.unit != 0 || track.unit != 0 || track.name != material.name) continue;
    for (std::size_t axis = 0; axis < 2; ++axis) herp(track.translation(axis), 0, &coord.translation[axis]);
  }
  return coord;
}

int joint_of(const Build& build, int bone) {
  // Compares the true values, so a negative bone isn't mistaken for a huge one by conversion to
  // unsigned; it goes on to list_at.
  if (std::cmp_greater_equal(bone, build.bone_joints.size())) throw Fail("skin bone index out of range");
  return list_at(build.bone_joints, bone);
}

// Adds up the pulls of slots that lead to the same joint. The sums aren't brought to 1 here, as
// quantise_weights does that. A vertex without a usable pull hangs wholly on the first bone of the
// palette, or on bone 0 if the palette is empty.
cmr::Weights weights_of(const Build& build, const KqSub& sub, int vertex) {
  cmr::Weights weights;
  if (sub.verts.has("bidx") && sub.verts.has("bw")) {
    const Arr &slots = sub.verts.get("bidx"), &pulls = sub.verts.get("bw");
    for (int c = 0; c < std::min(slots.cols, pulls.cols); ++c) {
      const double slot = slots.row(vertex)[c], pull = pulls.row(vertex)[c];
      // Written as a negation so that a slot or pull that is not a number is skipped too. The
      // range is tested before the cast, because casting a double that doesn't fit in an int is
      // undefined.
      if (!(pull > 0 && slot > -1 && slot < static_cast<double>(sub.palette.size()))) continue;
      const int joint = joint_of(build, list_at(sub.palette, static_cast<int>(slot)));
      if (!cmr::entry_of(weights, joint)) weights.emplace_back(joint, 0);
      *cmr::entry_of(weights, joint) += pull;
    }
  }
  if (weights.empty()) weights.emplace_back(joint_of(build, sub.palette.empty() ? 0 : sub.palette.front()), 1);
  return weights;
}

// Rounds to the nearest step of 1 / grid: on a grid of 64, 0.51 is 32.64 steps and becomes 33 /
// 64, or 0.515625.
void snap(std::span<double> values, int grid) {
  for (double& value : values) value = std::nearbyint(value * grid) / grid;
}

cmr::Vertex vertex_of(const Build& build, const KqSub& sub, int v, const std::optional<KqCoord>& coord,
                      bool is_outline) {
  const Vec3 normal = sub.verts.has("nrm") ? sub.verts.get("nrm").vec3(v) : Vec3{0, 1, 0};
  // A normal of length 0 is divided by 1 and stays zero, where dividing by its length would give
  // values that are not numbers.
  const double size = length(normal) == 0 ? 1 : length(normal);
  Vec3 position = sub.verts.get("pos").vec3(v);
  // Outlines are pushed out along the normal by 0.6 % of the model's height, which is 0.6 units at
  // a height of 100. This needs build.height, so choose_size must run before the pieces are made.
  if (is_outline) position = plus(position, times(normal, 0.006 * build.height / size));
  if (!std::isfinite(size)) throw Fail("vertex normal that is not a number");
  if (!std::isfinite(length(position))) throw Fail("vertex position that is not a number");

  cmr::Vertex vertex{.position = times(position, build.vertex_scale()), .normal = over(normal, size)};
  if (coord) {
    // Bakes the resting translation and scale into the coordinates: 0.75 with a translation of
    // 0.25 and a scale of 2 becomes 1. Slides are then offsets from this rest.
    const double* uv = sub.verts.get("uv0").row(v);
    vertex.uv =
        Vec2{(uv[0] - coord->translation[0]) * coord->scale[0], (uv[1] - coord->translation[1]) * coord->scale[1]};
    if (!std::isfinite((*vertex.uv)[0] + (*vertex.uv)[1])) throw Fail("texture coordinate that is not a number");
  }
  // The grid for normals also switches on the snapping of texture coordinates, to steps of 1 /
  // 512.
  if (build.opts.normal_grid != 0) {
    snap(*vertex.normal, build.opts.normal_grid);
    if (vertex.uv) snap(*vertex.uv, 512);
  }
  return vertex;
}

// The game's front faces run clockwise.
Triangle facing_out(const Triangle& triangle, const KqVerts& verts) {
  if (!verts.has("nrm")) return triangle;
  const Arr &positions = verts.get("pos"), &normals = verts.get("nrm");
  const auto [a, b, c] = triangle;
  // The summed vertex normals tell which side is outside. If the face normal points the same way,
  // two corners are swapped to reverse the winding; at right angles, or with a zero normal, the
  // triangle stays as it is.
  const Vec3 outwards = plus(plus(normals.vec3(a), normals.vec3(b)), normals.vec3(c));
  return dot(face_normal(positions.vec3(a), positions.vec3(b), positions.vec3(c)), outwards) > 0 ? Triangle{a, c, b}
                                                                                                 : triangle;
}

// Vertices are stored in the order of kept.used, and the triangles are renumbered to match.
// Triangles that use a vertex twice have no area and are dropped.
cmr::Mesh piece_of(const Build& build, const KeptSub& kept, double coarse) {
  const KqMaterial& material = list_at(build.species.model.materials, kept.material);
  const std::optional<KqCoord> coord = resting_coord(build, material, kept.sub);
  const bool is_outline = kqi::is_outline(material);
  cmr::Mesh piece{.name = kept.mesh.name, .joint = build.mesh_joints.at(kept.mesh.name), .material = kept.material};
  for (const int v : kept.used) {
    piece.vertices.push_back(vertex_of(build, kept.sub, v, coord, is_outline));
    piece.vertices.back().weights = quantise_weights(weights_of(build, kept.sub, v), coarse);
  }
  for (const Triangle& triangle : triangles(kept.sub)) {
    const auto [a, b, c] = triangle;
    if (a != b && b != c && a != c)
      piece.triangles.push_back(renumbered(facing_out(triangle, kept.sub.verts), kept.used));
  }
  return piece;
}

// Leaves pieces of up to 40 triangles alone and aims for no fewer than 30 in the others: 100
// triangles at a ratio of 0.5 aim for 50, at 0.1 for 30. A model of many small pieces can
// therefore stay above its budget.
void slim(cmr::Mesh& piece, double ratio) {
  if (ratio >= 1 || piece.triangles.size() <= 40) return;
  std::vector<Vec3> positions;
  std::vector<Vec2> uvs;
  std::vector<cmr::Weights> weights;
  for (const cmr::Vertex& vertex : piece.vertices) {
    positions.push_back(vertex.position);
    // The vertices of a piece either all have coordinates or all lack them, so this list is empty
    // or runs parallel to the positions.
    if (vertex.uv) uvs.push_back(*vertex.uv);
    weights.push_back(*vertex.weights);
  }
  const int target = std::max(30, static_cast<int>(static_cast<double>(piece.triangles.size()) * ratio));
  DecimateResult result = decimate(positions, uvs, weights, piece.triangles, target, 4, 2);
  std::vector<cmr::Vertex> vertices;
  // `kept` holds indices into the old vertices, and the new faces count along `kept`. Vertices are
  // moved out, so an index must not occur twice.
  for (const int v : result.kept) vertices.push_back(std::move(list_at(piece.vertices, v)));
  piece.vertices = std::move(vertices);
  piece.triangles = std::move(result.faces);
}

} // namespace

cmr::Weights quantise_weights(cmr::Weights weights, double coarse) {
  const double levels = std::nearbyint(1 / coarse);
  std::ranges::stable_sort(weights, std::greater{}, &std::pair<int, double>::second);
  if (weights.size() > 4) weights.resize(4);
  std::vector<double> pulls;
  for (const auto& [joint, weight] : weights) pulls.push_back(weight);
  const double total = py_sum(pulls) == 0 ? 1 : py_sum(pulls);
  if (!std::isfinite(total)) throw Fail("skin weight that is not a number");

  struct Share {
    int joint;
    double whole;
    double rest;
  };
  std::vector<Share> shares;
  double left = levels;
  for (const auto& [joint, weight] : weights) {
    const double exact = weight / total * levels;
    shares.push_back({joint, std::floor(exact), exact - std::floor(exact)});
    left -= shares.back().whole;
  }
  std::ranges::stable_sort(shares, std::greater{}, &Share::rest);
  weights.clear();
  for (Share& share : shares) {
    // Each share lost less than one step to rounding down, so there are fewer spare steps than
    // shares and one pass hands them out.
    if (left-- > 0) ++share.whole;
    if (share.whole > 0) weights.emplace_back(share.joint, share.whole / levels);
  }
  // Sorting by joint makes equal combinations compare equal, which the set in add_pieces relies
  // on.
  std::ranges::sort(weights);
  return weights;
}

// Gives the number of triangles left after slimming. The weight combinations are gathered before
// slimming, so the logged count can include some that no longer occur.
int add_pieces(Build& build, double coarse) {
  const double ratio = budget_ratio(build);
  std::set<cmr::Weights> combinations;
  std::size_t before = 0, after = 0;
  for (const KeptSub& kept : build.kept) {
    cmr::Mesh piece = piece_of(build, kept, coarse);
    for (const cmr::Vertex& vertex : piece.vertices) combinations.insert(*vertex.weights);
    before += piece.triangles.size();
    slim(piece, ratio);
    after += piece.triangles.size();
    // An empty piece gets neither a place nor a number on its joint, so that places and meshes
    // stay in step. The place is recorded before the piece is moved away.
    if (piece.triangles.empty()) continue;
    build.places.push_back(
        {piece.joint, build.pieces_on_joint[piece.joint]++, kept.material, piece.vertices.front().uv.has_value()});
    build.model.meshes.push_back(std::move(piece));
  }
  if (ratio < 1) build.log(cmr::sf("INFO: slimmed %zu -> %zu triangles", before, after));
  build.log(cmr::sf("INFO: %zu triangles, %zu meshes, %zu weight combinations", after, build.model.meshes.size(),
                    combinations.size()));
  return static_cast<int>(after);
}

} // namespace n3ds
