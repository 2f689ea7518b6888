// Makes the animations of the new model, one for each slot: the tracks of the joints, and a box for every frame.
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fitting/keys.h"

#include <algorithm>
#include <cmath>

namespace cmr {
namespace {

constexpr int kTrackVisibility = 11;
// Not scaled by the key factor, unlike the tolerances of the other channels.
constexpr double kTravelTolerance = 0.001;

// One number of one entry of the decompositions.
struct Channel {
  std::vector<Vec3> Decomp::*values;
  std::size_t entry = 0;
  std::size_t axis = 0;
  int track_type = 0;
  double tolerance = 0;

  std::vector<double> frames_in(const Decomp& decomp) const {
    std::vector<double> frames(decomp.frames);
    // The lists hold all entries of frame 0, then those of frame 1, and so on: with 3 nodes, entry
    // 1 at frame 2 is item 2 * 3 + 1 = 7.
    for (std::size_t k = 0; k < frames.size(); ++k) frames[k] = (decomp.*values)[k * decomp.nodes + entry][axis];
    return frames;
  }
};

// Says what gets a track. It gets one in every action, so that none starts from what another left behind.
struct TrackPlan {
  std::vector<std::vector<Channel>> moving_channels; // for each entry
  // Nodes with a mesh that some action hides at some frame.
  std::set<std::size_t> vis_nodes;
};

// An action in which the channel is no number at some frame doesn't count.
bool ever_moves(const Pass& pass, const Channel& channel) {
  const double rest = channel.frames_in(pass.rest_decomp).front();
  return std::ranges::any_of(pass.action_tracks, [&](const auto& action) {
    bool moves = false;
    for (const double value : channel.frames_in(action.second.decomp)) {
      // This leaves out the one action; another can still make the channel move. If the rest value
      // itself is no number, no action counts and the channel gets no track.
      if (std::isnan(value - rest)) return false;
      moves |= std::abs(value - rest) > channel.tolerance;
    }
    return moves;
  });
}

std::vector<Channel> moving_channels_of(const Pass& pass, std::size_t entry) {
  const double factor = pass.options.key_factor;
  std::vector<Channel> moving;
  for (Channel channel : {Channel{&Decomp::scales, entry, 0, kTrackScaleX, 0.001 * factor},
                          Channel{&Decomp::eulers, entry, 0, kTrackRotationX, 0.0003 * factor},
                          Channel{&Decomp::translations, entry, 0, kTrackTranslationX, 0.001 * factor}}) {
    // Axis and track type step together, so the types for x, y and z of one kind must be
    // consecutive numbers. With a key factor of 3 the scale tolerance is 0.003, which drops slight
    // movements as a whole here and not only keys later.
    for (; channel.axis < 3; ++channel.axis, ++channel.track_type) {
      if (ever_moves(pass, channel)) moving.push_back(channel);
    }
  }
  return moving;
}

TrackPlan plan_tracks(const Pass& pass) {
  TrackPlan plan;
  for (std::size_t entry = 0; entry < pass.rest_decomp.nodes; ++entry) {
    plan.moving_channels.push_back(moving_channels_of(pass, entry));
  }
  for (const auto& [action, pose] : pass.action_poses) {
    for (std::size_t at = 0; at < pose.visible.size(); ++at) {
      // Flags run node by node within a frame: with 4 nodes, flag 9 is node 1 at frame 2.
      if (!pose.visible[at] && pass.sdr.nodes[at % pose.nodes].has_mesh) plan.vis_nodes.insert(at % pose.nodes);
    }
  }
  return plan;
}

Track visibility_track(const Pose& pose, std::size_t node) {
  std::vector<char> flags;
  for (std::size_t at = node; at < pose.visible.size(); at += pose.nodes) flags.push_back(pose.visible[at]);
  return {.type = kTrackVisibility, .keys = vis_keys(flags)};
}

Track still_track(int type, double value, int frames) {
  return {.type = type, .keys = {{kKeyConstant, value, 0, frames}, {kKeyConstant, value, 0, 0}}};
}

AnimObj lasting(int frames, std::vector<Track> tracks) {
  return {.end_frame = static_cast<double>(frames), .tracks = std::move(tracks)};
}

// The game takes an animation's length from its joints, so even one that moves nothing needs a track.
Animation still_animation(const Pass& pass, const std::string& name, int frames) {
  Animation animation{.name = name};
  // The track holds the scale that the joint has at rest, so the pose stays as it is.
  animation.set_joint(kTopJoint, lasting(frames, {still_track(kTrackScaleX, pass.top_joint().scale[0], frames)}));
  return animation;
}

Track travel_track(const Pass& pass, int action, std::size_t axis, int frames) {
  const int type = kTrackTranslationX + static_cast<int>(axis);
  const double rest = pass.top_joint().translation[axis];
  const auto offsets = pass.travel_fix.find(action);
  // An action without offsets still gets a track, held at rest, because other actions move this
  // joint.
  if (offsets == pass.travel_fix.end()) return still_track(type, rest, frames);

  std::vector<double> values;
  // The offset goes through the base's inverse before one axis is taken and the rest position
  // added, while the boxes add it as it stands.
  for (const Vec3& offset : offsets->second) values.push_back(fused_product(pass.base_inverse, offset)[axis] + rest);
  return {.type = type, .keys = keys_of(values, kTravelTolerance)};
}

std::vector<Box> boxes_in_place(const Pass& pass, int action) {
  std::vector<Box> boxes = map_at(pass.action_tracks, action).boxes;
  const auto offsets = pass.travel_fix.find(action);
  if (offsets == pass.travel_fix.end()) return boxes;
  for (std::size_t frame = 0; frame < boxes.size(); ++frame) {
    // The numbers of a box repeat x, y, z, so i % 3 gives the axis. The offsets need an entry for
    // every frame that has a box.
    for (std::size_t i = 0; i < boxes[frame].size(); ++i) boxes[frame][i] += offsets->second[frame][i % 3];
  }
  return boxes;
}

Animation action_animation(const Pass& pass, const TrackPlan& plan, int action) {
  const ActionTracks& sampled = map_at(pass.action_tracks, action);
  const Pose& pose = map_at(pass.action_poses, action);
  const int frames = sampled.last_frame();
  Animation animation{.name = list_at(pass.sdr.actions, action).name, .boxes = boxes_in_place(pass, action)};

  for (std::size_t entry = 0; entry < plan.moving_channels.size(); ++entry) {
    std::vector<Track> tracks;
    for (const Channel& channel : plan.moving_channels[entry]) {
      tracks.push_back(
          {.type = channel.track_type, .keys = keys_of(channel.frames_in(sampled.decomp), channel.tolerance)});
    }
    // A node with a mesh joint of its own gets its visibility there, in the loop below, and not on
    // this joint.
    if (plan.vis_nodes.contains(entry) && !pass.mesh_joint_of_node.contains(entry)) {
      tracks.push_back(visibility_track(pose, entry));
    }
    if (!tracks.empty()) animation.set_joint(pass.joint_of_decomp[entry], lasting(frames, std::move(tracks)));
  }
  for (const auto& [node, joint] : pass.mesh_joint_of_node) {
    if (plan.vis_nodes.contains(node)) animation.set_joint(joint, lasting(frames, {visibility_track(pose, node)}));
  }
  // One action with offsets is enough for every action to get these two tracks, for x and z.
  if (!pass.travel_fix.empty()) {
    animation.set_joint(
        kTopJoint, lasting(frames, {travel_track(pass, action, 0, frames), travel_track(pass, action, 2, frames)}));
  }
  return animation;
}

Animation slot_animation(const Pass& pass, const TrackPlan& plan, int slot) {
  const std::optional<int> action = list_at(pass.picks.action, slot);
  if (!action) return still_animation(pass, "none", std::max(1, list_at(pass.slot_lengths, slot)));
  if (pass.face_slots.contains(slot)) {
    return still_animation(pass, list_at(pass.sdr.actions, *action).name, pass.eval.frames_of(*action));
  }
  // The search finds this slot at the latest. An earlier hit is already in the model, since slots
  // are built in order: if slots 2 and 5 share an action, slot 5 copies the animation of slot 2.
  const auto first_slot = std::ranges::find(pass.picks.action, action) - pass.picks.action.begin();
  return first_slot < slot ? list_at(pass.model.animations, first_slot) : action_animation(pass, plan, *action);
}

// Animations that don't move the body keep the box in which it idles.
void fill_missing_boxes(Pass& pass) {
  std::vector<Animation>& animations = pass.model.animations;
  if (animations.empty()) return;
  const std::optional<std::vector<Box>>& idle = list_at(animations, pass.idle_slot).boxes;
  // When the idle slot has no boxes itself, the first box of the rest pose serves.
  const Box fill = idle ? idle->front() : placed_boxes(pass.eval, pass.rest_pose, pass.placement).front();
  for (std::size_t slot = 0; slot < animations.size(); ++slot) {
    const auto frames = static_cast<std::size_t>(std::max(1, pass.slot_lengths[slot]));
    // There is one box more than frames, as both the start and the end have one: 30 frames take
    // 31.
    if (!animations[slot].boxes) animations[slot].boxes.emplace(frames + 1, fill);
  }
}

} // namespace

void build_animations(Pass& pass) {
  const TrackPlan plan = plan_tracks(pass);
  if (!plan.vis_nodes.empty()) {
    pass.log(sf("INFO: %d mesh node(s) switched on and off by the animations (visibility tracks written)",
                static_cast<int>(plan.vis_nodes.size())));
  }
  // Slots look up earlier ones by position in this list, so what a former run left must go first.
  // The missing boxes wait until every slot exists, as the idle slot can come after ones that need
  // its box.
  pass.model.animations.clear();
  for (int slot = 0; std::cmp_less(slot, pass.slot_lengths.size()); ++slot) {
    pass.model.animations.push_back(slot_animation(pass, plan, slot));
  }
  fill_missing_boxes(pass);
  pass.model.box_words = pass.game.box_words.value_or(std::vector<int>{});
}

} // namespace cmr
