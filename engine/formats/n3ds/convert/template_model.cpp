/*
 * Measures a template model so that a conversion can match its size, floor and timing. Roles come
 * first: animation_roles derives them from the package's sections, and the idle measures look up
 * their animation through them. Heights and floors come from the boxes stored with an animation,
 * while the clearance also poses the model and searches its vertices for the lowest one. An
 * animation that does not exist is passed on as null, so a model without animations is measured in
 * the pose that pose_at gives for null.
 */
#include "engine/formats/n3ds/convert/template_model.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/model/motion.h"
#include "engine/formats/n3ds/numbers/sums.h"

#include <algorithm>
#include <optional>

namespace n3ds {
namespace {

using cmr::list_at;

struct Section {
  std::string_view role;
  int priority; // the lowest decides the role of an animation that several sections play
};

// The index is the section's number in the package. A section with an empty role still competes:
// an animation in sections 2 (priority 6) and 9 (priority 5) ends up without a role.
constexpr Section kSections[] = {{"idle", 0},     {"special", 4},  {"phys", 6},     {"phys", 7},     {"phys", 8},
                                 {"phys", 9},     {"special", 11}, {"phys", 10},    {"hit", 2},      {"", 5},
                                 {"faint", 3},    {"", 16},        {"special", 12}, {"special", 13}, {"special", 14},
                                 {"special", 15}, {"idle", 1}};
// The later motions of this section are those of fainting.
constexpr std::size_t kHitThenFaint = 9;

const cmr::Animation* animation_at(const cmr::Model& model, std::size_t index) {
  return index < model.animations.size() ? &model.animations[index] : nullptr;
}

template <typename Measure>
std::vector<double> measure_boxes(const cmr::Model& model, std::size_t index, Measure measure) {
  std::vector<double> values;
  const cmr::Animation* animation = animation_at(model, index);
  if (!animation || !animation->boxes) return values;
  for (const cmr::Box& box : *animation->boxes) values.push_back(measure(box));
  return values;
}

// Falls back to 0 when no animation has the role, even if the model has no animations; users must
// go through animation_at.
std::size_t idle_animation(const cmr::ReadResult& game) {
  const std::vector<std::string_view> roles = animation_roles(game);
  const auto idle = std::ranges::find(roles, "idle");
  return idle == roles.end() ? 0 : static_cast<std::size_t>(idle - roles.begin());
}

// Needs one world matrix for each joint. Vertices of a rigid mesh are moved by their joint's
// matrix alone, those of a skinned one by the weighted sum of world times inverse bind. A joint
// without an inverse bind fails only when a vertex refers to it. Empty when no visible mesh has a
// vertex.
std::optional<double> lowest_point(const cmr::Model& model, const std::vector<cmr::Mat34>& world) {
  std::vector<std::optional<cmr::Mat34>> skin;
  for (std::size_t j = 0; j < model.joints.size(); ++j) {
    const std::optional<cmr::Mat34>& bind = model.joints[j].inverse_bind;
    skin.push_back(bind ? std::optional(cmr::mat_mul(world[j], *bind)) : std::nullopt);
  }
  const auto skinned_height = [&](const cmr::Vertex& vertex) {
    if (!vertex.weights) throw Fail("vertex without weights");
    double y = 0;
    for (const auto& [joint, weight] : *vertex.weights) {
      if (!list_at(skin, joint)) throw Fail("joint without inverse bind");
      y += weight * cmr::mat_point(*list_at(skin, joint), vertex.position)[1];
    }
    return y;
  };
  std::optional<double> lowest;
  for (const cmr::Mesh& mesh : model.meshes) {
    if (list_at(model.joints, mesh.joint).hidden) continue;
    for (const cmr::Vertex& vertex : mesh.vertices) {
      const double y =
          mesh.rigid ? cmr::mat_point(list_at(world, mesh.joint), vertex.position)[1] : skinned_height(vertex);
      if (!lowest || y < *lowest) lowest = y;
    }
  }
  return lowest;
}

double mean_lowest_point(const cmr::Model& model, std::size_t index) {
  const cmr::Animation* animation = animation_at(model, index);
  const double end = animation ? end_frame_of(*animation, 0) : 0;
  std::vector<double> lowest;
  // An end of 40 gives the poses at 0, 10, 20 and 30; the end itself is left out. With an end of 1
  // or less, one pose at frame 0 is enough.
  for (int quarter = 0; quarter < (end > 1 ? 4 : 1); ++quarter) {
    if (const auto y = lowest_point(model, cmr::pose_at(model, animation, end * 0.25 * quarter))) lowest.push_back(*y);
  }
  return mean(lowest);
}

} // namespace

double end_frame_of(const cmr::Animation& animation, double without_joints) {
  double end = animation.joints.empty() ? without_joints : 0;
  for (const auto& [joint, object] : animation.joints) {
    // Written as a negation so that NaN is refused too.
    if (!(object.end_frame <= kMostFrames)) throw Fail("template animation with too many frames");
    end = std::max(end, object.end_frame);
  }
  return end;
}

int frames_of(const cmr::Animation& animation) { return static_cast<int>(std::nearbyint(end_frame_of(animation, 0))); }

std::vector<std::string_view> animation_roles(const cmr::ReadResult& game) {
  std::vector<Section> users(game.model.animations.size(), {"", 99});
  for (std::size_t s = 0; s < std::min(game.pkx.sections.size(), std::size(kSections)); ++s) {
    Section section = kSections[s];
    for (const auto& [is_used, animation] : game.pkx.section_motions(s)) {
      // The comparison is strict, so the first motion of a section keeps its role when a later one
      // of the same section plays the same animation.
      if (is_used != 0 && animation < users.size() && section.priority < users[animation].priority)
        users[animation] = section;
      // This follows the first motion whether it is used or not. The second and later ones become
      // "faint" but keep the section's priority of 5.
      if (s == kHitThenFaint) section.role = "faint";
    }
  }
  std::vector<std::string_view> roles;
  for (const Section& user : users) roles.push_back(user.role);
  return roles;
}

double mean_box_height(const cmr::Model& model, std::size_t animation) {
  const std::vector<double> heights =
      measure_boxes(model, animation, [](const cmr::Box& box) { return box[4] - box[1]; });
  // The -1 tells missing boxes from flat ones, whose mean height is 0.
  return heights.empty() ? -1 : mean(heights);
}

double mean_box_floor(const cmr::Model& model, std::size_t animation) {
  return mean(measure_boxes(model, animation, [](const cmr::Box& box) { return box[1]; }));
}

double idle_clearance(const cmr::ReadResult& game, base::ByteView file) {
  const std::size_t idle = idle_animation(game);
  double body = 0;
  try {
    body = mean_lowest_point(cmr::hsd_read_pkx(file, true).model, idle);
  } catch (const std::exception&) {
    // A conversion doesn't need the template's meshes; its boxes must tell alone.
  }
  // A body that could not be measured counts as 0, so the result is then not below 0. A body at
  // 2.1 over boxes at 0.6 gives 2.1.
  return std::max(body, mean_box_floor(game.model, idle));
}

std::vector<cmr::Vec3> idle_joint_positions(const cmr::ReadResult& game) {
  return positions_of(cmr::pose_at(game.model, animation_at(game.model, idle_animation(game)), 0));
}

std::vector<cmr::Vec3> positions_of(const std::vector<cmr::Mat34>& joints) {
  std::vector<cmr::Vec3> positions;
  // The matrices are three rows of four, so the translation is the last number of each row.
  for (const cmr::Mat34& m : joints) positions.push_back({m[3], m[7], m[11]});
  return positions;
}

} // namespace n3ds
