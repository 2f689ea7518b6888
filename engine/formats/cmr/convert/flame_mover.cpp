/*
 * Carries flame vertices from the game's body to the new one in four steps: pose the vertex in the
 * game's model, choose the region that pulls on it, turn and scale its offset from that region's
 * anchor, then undo the new skin. The constructor does the comparing of the two bodies once, and
 * `moved` then uses those poses, places and the ratio for vertex after vertex. `moved` also writes
 * to the new model, because a joint without an inverse bind gets one the first time a vertex needs
 * it.
 */
#include "engine/formats/cmr/convert/flame_mover.h"

#include "engine/formats/cmr/convert/records.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fitting/weights.h"

#include <algorithm>
#include <cmath>

namespace cmr {
namespace {

// A slot past the last animation passes null to `pose_at` in place of an animation.
std::vector<Mat34> first_pose(const Model& model, int slot) {
  return pose_at(model, std::cmp_less(slot, model.animations.size()) ? &list_at(model.animations, slot) : nullptr, 0.0);
}

// The matrix is stored row by row, so elements 3, 7 and 11 are the translation.
Vec3 fused_point(const Mat4& m, const Vec3& point) {
  const Vec3 turned = fused_product(linear_part(m), point);
  return {turned[0] + m[3], turned[1] + m[7], turned[2] + m[11]};
}

// The shortest turn from one unit direction to another.
Mat3 turn_between(const Vec3& from, const Vec3& to) {
  // This is Rodrigues' formula, I + K + K² (1 - cos) / sin², with K the cross-product matrix of w.
  // From x to y, w is (0, 0, 1) and the factor 1, which gives the quarter turn about z. For equal
  // directions the factor would be 0 / 0, so it is set to 0 and the identity remains.
  const Vec3 w{from[1] * to[2] - from[2] * to[1], from[2] * to[0] - from[0] * to[2], from[0] * to[1] - from[1] * to[0]};
  const double sine = length_of(w);
  const double factor = sine > 1e-9 ? (1 - dot(from, to)) / (sine * sine) : 0;
  const Mat3 cross{0, -w[2], w[1], w[2], 0, -w[0], -w[1], w[0], 0};
  const Mat3 squared = linear_part(mm4(affine(cross, {}), affine(cross, {})));
  Mat3 turn;
  for (std::size_t i = 0; i < turn.size(); ++i) turn[i] = factor * squared[i] + (kIdentity3[i] + cross[i]);
  return turn;
}

// Normals go through a skin by its inverse transpose, so the way back is the plain transpose. A
// normal of length 0 is returned as it is, since it can't be scaled to 1.
Vec3 normal_before(const Mat3& skin, const Vec3& normal) {
  const Mat3 transposed{skin[0], skin[3], skin[6], skin[1], skin[4], skin[7], skin[2], skin[5], skin[8]};
  const Vec3 turned = fused_product(transposed, normal);
  const double length = length_of(turned);
  return length == 0 ? turned : divided(turned, length);
}

// The weight under a key; a new key starts at 0, behind the others.
double& weight_of(Weights& weights, int key) {
  double* weight = entry_of(weights, key);
  return weight ? *weight : weights.emplace_back(key, 0.0).second;
}

} // namespace

// The members are set up in the order of their declaration, and `root_inverse_` reads
// `body_rest_`, so that one must stay declared before it.
FlameMover::FlameMover(Model& out, const Model& game, const std::vector<GraftRegion>& regions, int slot,
                       double weight_step)
    : out_(out), game_(game), weight_step_(weight_step), game_pose_(first_pose(game, slot)),
      body_pose_(first_pose(out, slot)), body_rest_(out.world_static()),
      root_inverse_(mat_inv(list_at(body_rest_, kTopJoint))) {
  // Of joints that share a name, `emplace` keeps the first. The map must be full before
  // `size_ratio` and `place_of` run, as both look joints up by name.
  for (int index = 0; const Joint& joint : out.joints) joint_of_name_.emplace(joint.name, index++);
  joint_of_name_.erase("");
  ratio_ = size_ratio(regions);
  for (const GraftRegion& region : regions) {
    // The size is the index that the place pushed below will get. A game joint listed in two
    // regions ends up with the later one.
    for (const int piece : region.pieces) place_of_game_joint_[piece] = static_cast<int>(places_.size());
    places_.push_back(place_of(region));
  }
}

int FlameMover::body_joint(const std::string& name) const { return map_at(joint_of_name_, name); }
Vec3 FlameMover::game_position(int joint) const { return translation_of(list_at(game_pose_, joint)); }
Vec3 FlameMover::body_position(int joint) const { return translation_of(list_at(body_pose_, joint)); }

// Gives the median over the regions' heights above the ground.
double FlameMover::size_ratio(const std::vector<GraftRegion>& regions) const {
  std::vector<double> ratios;
  for (const GraftRegion& region : regions) {
    const double height = game_position(list_at(region.anchors, 0))[1];
    // A region almost on the ground is left out, because dividing by its tiny height would give a
    // wild ratio.
    if (std::abs(height) > 0.001) ratios.push_back(body_position(body_joint(list_at(region.joints, 0)))[1] / height);
  }
  if (ratios.empty()) return 1.0;
  std::ranges::stable_sort(ratios);
  const std::size_t middle = ratios.size() / 2;
  // Ratios of 1.25 and 1.5 give 1.375; one odd region hardly moves a median of many.
  return ratios.size() % 2 == 1 ? ratios[middle] : (ratios[middle - 1] + ratios[middle]) * 0.5;
}

FlameMover::Place FlameMover::place_of(const GraftRegion& region) const {
  const int first = body_joint(list_at(region.joints, 0));
  Place place{
      .game_anchor = game_position(region.anchors[0]), .body_anchor = body_position(first), .first_joint = first};
  // Such a region keeps the identity rotation and a `second_joint` of -1, by which `body_weights`
  // knows it.
  if (region.joints.size() != 2) return place;

  place.second_joint = body_joint(region.joints[1]);
  const Vec3 in_game = minus(game_position(list_at(region.anchors, 1)), place.game_anchor);
  const Vec3 in_body = minus(body_position(place.second_joint), place.body_anchor);
  // Length and axis are measured on the game's body, because `body_weights` compares them with an
  // offset that isn't turned or scaled yet.
  place.length = length_of(in_game);
  place.axis = divided(in_game, place.length);
  place.rotation = turn_between(place.axis, divided(in_body, length_of(in_body)));
  return place;
}

FlameMover::Posed FlameMover::posed_in_game(const Mesh& mesh, const Vertex& vertex) const {
  const Vec3 normal = vertex.normal.value_or(Vec3{});
  // Without weights the vertex is in the space of the mesh's joint, so that joint's world matrix
  // is enough and the joint counts fully.
  if (mesh.rigid || !vertex.weights || vertex.weights->empty()) {
    const Mat4 world = to_mat4(list_at(game_pose_, mesh.joint));
    return {fused_point(world, vertex.position), fused_product(linear_part(world), normal), {{mesh.joint, 1.0}}};
  }

  double total = 0;
  for (const auto& [joint, weight] : *vertex.weights) total += weight;
  // Keeps the division below from dividing by 0.
  if (total == 0) total = 1;

  // Adding to -0.0 leaves every number as it is, 0.0 too.
  Posed posed{.position = {-0.0, -0.0, -0.0}, .normal = {-0.0, -0.0, -0.0}};
  for (const auto& [joint, weight] : *vertex.weights) {
    const std::optional<Mat34>& inverse_bind = list_at(game_.joints, joint).inverse_bind;
    if (!inverse_bind) fail(sf("ZORV flame bone %d has no inverse bind matrix", joint));
    const Mat4 skin = mm4(to_mat4(list_at(game_pose_, joint)), to_mat4(*inverse_bind));
    const Vec3 position = fused_point(skin, vertex.position);
    const Vec3 direction = fused_product(linear_part(skin), normal);
    const double share = weight_of(posed.weights, joint) = weight / total;
    for (std::size_t c = 0; c < 3; ++c) {
      posed.position[c] += position[c] * share;
      posed.normal[c] += direction[c] * share;
    }
  }
  return posed;
}

// Finds the region that pulls hardest; of two that pull alike, the first.
const FlameMover::Place& FlameMover::main_place(const Weights& weights) const {
  // Weights are summed by region first, so several weak joints can beat a strong one: with 0.3 and
  // 0.3 in one region and 0.4 in another, the first wins with 0.6.
  Weights of_places;
  for (const auto& [joint, weight] : weights) {
    const auto place = place_of_game_joint_.find(joint);
    if (place == place_of_game_joint_.end()) fail(sf("ZORV flame bone %d has no region in GRAFT_ZORV", joint));
    weight_of(of_places, place->second) += weight;
  }
  return list_at(places_, std::ranges::max_element(of_places, {}, &Weights::value_type::second)->first);
}

Weights FlameMover::body_weights(const Place& place, const Vec3& way) const {
  Weights weights{{place.first_joint, 1.0}};
  if (place.second_joint >= 0) {
    // A vertex a quarter of the way along gets 0.75 and 0.25 before rounding. Past either end the
    // clamp leaves the whole weight on the nearer joint.
    const double along = std::clamp(dot(way, place.axis) / place.length, 0.0, 1.0);
    weights = {{place.first_joint, 1 - along}, {place.second_joint, along}};
  }
  return quantise_weights(weights, weight_step_, kMostWeights);
}

Mat4 FlameMover::skin_matrix(const Weights& weights) {
  Mat4 skin{};
  for (const auto& [joint, weight] : weights) {
    std::optional<Mat34>& inverse_bind = list_at(out_.joints, joint).inverse_bind;
    // The bind is taken relative to the top joint's rest placement, hence the root's inverse in
    // front. It is stored in the model, so later vertices reuse it.
    if (!inverse_bind) inverse_bind = mat_inv(mat_mul(root_inverse_, list_at(body_rest_, joint)));
    const Mat4 of_joint = mm4(to_mat4(list_at(body_pose_, joint)), to_mat4(*inverse_bind));
    for (std::size_t i = 0; i < skin.size(); ++i) skin[i] += weight * of_joint[i];
  }
  return skin;
}

Vertex FlameMover::moved(const Mesh& mesh, Vertex vertex) {
  const Posed posed = posed_in_game(mesh, vertex);
  const Place& place = main_place(posed.weights);
  const Vec3 way = minus(posed.position, place.game_anchor);
  Vec3 on_body = fused_product(place.rotation, way);
  for (std::size_t c = 0; c < 3; ++c) on_body[c] = on_body[c] * ratio_ + place.body_anchor[c];

  // What is stored is where the skin will take the vertex from.
  vertex.weights = body_weights(place, way);
  // The matrix must come from the rounded weights that are stored, or the skin would take the
  // vertex somewhere other than `on_body`.
  const Mat4 skin = skin_matrix(*vertex.weights);
  vertex.position = solve3(linear_part(skin), minus(on_body, translation_of(skin)));
  if (vertex.normal) vertex.normal = normal_before(linear_part(skin), posed.normal);
  return vertex;
}

} // namespace cmr
