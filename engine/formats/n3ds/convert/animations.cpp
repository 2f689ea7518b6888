// Makes the animations of the new model: one for each of the template's, filled with the motion of its role.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fitting/keys.h"
#include "engine/formats/n3ds/convert/build.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/numbers/sums.h"
#include "engine/formats/n3ds/pose/measures.h"

#include <algorithm>
#include <bitset>

namespace n3ds {
namespace {

// A bone's channels are its scale, its rotation and its translation.
constexpr std::size_t kChannels = 9, kFirstTranslation = 6;
// Indexed by channel / 3, with channel % 3 added for the axis, so the X, Y and Z types of a group
// must be consecutive numbers: channel 7 becomes kTrackTranslationX + 1.
constexpr int kFirstTracks[] = {cmr::kTrackScaleX, cmr::kTrackRotationX, cmr::kTrackTranslationX};
constexpr double kTolerances[] = {0.001, 0.0003, 0.001};

// A role, frame by frame of the game.
struct Samp {
  int last() const { return static_cast<int>(times.size()) - 1; }

  std::vector<double> times; // times of its motion
  std::vector<Pose> poses;
};

// Every second used vertex is enough to find the floor.
KqVerts ground_vertices(const KeptSub& kept) {
  // Rounds up, as the loop below takes entries 0, 2, 4 and so on: five used vertices give three
  // rows.
  KqVerts half{.count = static_cast<int>((kept.used.size() + 1) / 2)};
  for (const char* name : {"pos", "bidx", "bw"}) {
    if (!kept.sub.verts.has(name)) continue;
    const Arr& all = kept.sub.verts.get(name);
    Arr& table = half.attrs[name] = {half.count, all.cols};
    for (std::size_t i = 0; i < kept.used.size(); i += 2) {
      table.data.insert(table.data.end(), all.row(kept.used[i]), all.row(kept.used[i] + 1));
    }
  }
  return half;
}

void keep_on_floor(const Build& build, std::vector<Pose>& poses) {
  // All vertex tables are made before a pointer to one is taken, because a growing vector would
  // move them.
  std::vector<KqVerts> vertices;
  std::vector<SubRef> subs;
  for (const KeptSub& kept : build.kept) vertices.push_back(ground_vertices(kept));
  for (std::size_t i = 0; i < vertices.size(); ++i) subs.push_back({&build.kept[i].sub.palette, &vertices[i]});
  const std::vector<double> offsets = ground_offsets(build.skeleton, poses, subs, build.shift, build.hover);
  for (std::size_t bone = 0; bone < build.skeleton.count; ++bone) {
    // Only bones without a parent are lifted; the others follow through their parents and would
    // rise twice if they were lifted too.
    if (build.skeleton.parents[bone] >= 0) continue;
    for (std::size_t i = 0; i < poses.size(); ++i) poses[i].trans[bone][1] += offsets[i];
  }
}

// Looks at every fourth used vertex, so the box can be a little smaller than the creature. The
// shift is in the handheld's units and has to be added before scaling. Without kept points the box
// stays inside out, with minima of 1e300.
cmr::Box box_of(const Build& build, const Pose& pose) {
  cmr::Box box = {1e300, 1e300, 1e300, -1e300, -1e300, -1e300};
  for (const Vec3& point : build.kept_points(pose, 4)) {
    const Vec3 placed = times({point[0], point[1] + build.shift, point[2]}, build.scale);
    for (std::size_t k = 0; k < 3; ++k) {
      box[k] = std::min(box[k], placed[k]);
      box[3 + k] = std::max(box[3 + k], placed[k]);
    }
  }
  return box;
}

// Measures frames 0, 3, 6 and so on and the last; the others repeat the box before them. Of six
// frames, 0, 3 and 5 are measured. Frame 0 is always measured, so `back` has a box to repeat.
std::vector<cmr::Box> boxes_of(const Build& build, const std::vector<Pose>& poses) {
  std::vector<cmr::Box> boxes;
  for (std::size_t f = 0; f < poses.size(); ++f) {
    boxes.push_back(f % 3 == 0 || f + 1 == poses.size() ? box_of(build, poses[f]) : boxes.back());
  }
  return boxes;
}

class Animator {
public:
  explicit Animator(Build& build) : build_(build), roles_(animation_roles(build.game)), moving_(build.skeleton.count) {}

  // Works in two passes. The first samples the roles, which fills `moving_`; only then is it known
  // which channels need tracks, so no animation may be built before that pass ends. The running
  // total of frames is checked after each animation.
  void add_all() {
    std::size_t frames = 0;
    for (std::size_t i = 0; i < roles_.size(); ++i) {
      frames += roles_[i].empty() ? static_cast<std::size_t>(length_of(i)) : sampled(i).times.size();
      check_sample_count(frames, build_.skeleton.count);
    }
    for (std::size_t i = 0; i < roles_.size(); ++i) {
      build_.model.animations.push_back(roles_[i].empty() ? without_role(i) : with_role(i));
    }
    build_.model.box_words = build_.game.model.box_words.value_or(std::vector<int>{});
  }

private:
  int length_of(std::size_t index) const { return frames_of(build_.game.model.animations[index]); }
  double tolerance(std::size_t channel) const { return build_.opts.key_tolerance * kTolerances[channel / 3]; }

  // Samples a role once for each length, so template animations that agree in both share one
  // entry. The reference stays good as the map grows, since std::map doesn't move its elements.
  const Samp& sampled(std::size_t index) {
    const std::string_view role = roles_[index];
    const auto [entry, is_new] = samples_.try_emplace({role, length_of(index)});
    Samp& samp = entry->second;
    if (!is_new) return samp;
    const KqMotion& motion = build_.species.motion_for(role);
    if (!energies_.contains(role)) energies_[role] = motion_energy(build_.skeleton, motion);
    samp.times = role_warp(role, motion.length(), length_of(index), energies_[role]);
    samp.poses = build_.skeleton.sample_at(motion, samp.times);
    // Has to come before the movement is noted, as the lift can move a root's height that was
    // still in the motion.
    if (build_.opts.grounding) keep_on_floor(build_, samp.poses);
    for (const Pose& pose : samp.poses) note_movement(pose);
    return samp;
  }

  void note_movement(const Pose& pose) {
    for (std::size_t bone = 0; bone < moving_.size(); ++bone) {
      for (std::size_t c = 0; c < kChannels; ++c) {
        const double change = std::fabs(pose.channel(bone, c) - build_.skeleton.plain.channel(bone, c));
        // A comparison with NaN is false, so without this test a broken channel would pass for a
        // still one.
        if (!std::isfinite(change)) throw Fail("motion with a value that is not a number");
        // With a key tolerance of 3 and a still factor of 2, a translation counts as moving once
        // it is more than 0.006 from the plain pose.
        if (change > tolerance(c) * build_.opts.still_factor) moving_[bone].set(c);
      }
    }
  }

  // Translations are written in the units of the vertices, so values and tolerance get the same
  // factor; scaling just one would change how closely the keys follow the motion.
  cmr::Track track_of(const Samp& samp, std::size_t bone, std::size_t channel) const {
    const double factor = channel >= kFirstTranslation ? build_.vertex_scale() : 1;
    std::vector<double> values;
    for (const Pose& pose : samp.poses) values.push_back(pose.channel(bone, channel) * factor);
    return {.type = kFirstTracks[channel / 3] + static_cast<int>(channel % 3),
            .keys = cmr::keys_of(values, tolerance(channel) * factor * 1.5)};
  }

  // One material can be on several pieces, and each of them gets its own slide. `at` finds the
  // name because the eye plan takes its names from the creature's materials.
  void slide_eyes(cmr::Animation& animation, const std::vector<Slide>& slides, int frames) const {
    for (const auto& [material, offsets] : slides) {
      for (const PiecePlace& place : build_.places) {
        if (place.material != build_.material_index.at(material)) continue;
        build_.slide_texture(animation, place, frames, {cmr::step_keys(offsets[0]), cmr::step_keys(offsets[1])});
      }
    }
  }

  cmr::Animation with_role(std::size_t index) {
    const Samp& samp = sampled(index);
    cmr::Animation animation{.name = std::string(roles_[index]), .boxes = boxes_of(build_, samp.poses)};
    if (build_.eyes) {
      slide_eyes(animation, build_.eyes->role_values(build_.species.motion_for(roles_[index]), samp.times),
                 samp.last());
    }
    for (std::size_t bone = 0; bone < moving_.size(); ++bone) {
      if (moving_[bone].none()) continue;
      cmr::AnimObj& object = animation.set_joint(build_.bone_joints[bone], {.end_frame = 1.0 * samp.last()});
      for (std::size_t c = 0; c < kChannels; ++c) {
        if (moving_[bone][c]) object.tracks.push_back(track_of(samp, bone, c));
      }
    }
    return animation;
  }

  // Gives the first face record of the template's header that plays an animation.
  std::optional<Face> face_of(std::size_t index) const {
    if (!build_.eyes || build_.eyes->materials.empty()) return std::nullopt;
    const base::BigEndian header(build_.game.pkx.header);
    // The order matters when several records name the same animation: sleep wins over wake, and
    // wake over wink. The slot is a single byte, so an index above 255 finds no record.
    for (const Face face : {Face::kSleep, Face::kWake, Face::kWink}) {
      const std::size_t at = cmr::Pkx::kPartRecordsAt + static_cast<std::size_t>(face) * cmr::Pkx::kPartRecordSize;
      if (header.U8(at) != 0 && header.U8(at + cmr::Pkx::kPartSlotAt) == index) return face;
    }
    return std::nullopt;
  }

  // Moves only the eyes. A track that changes nothing gives the animation its length.
  cmr::Animation without_role(std::size_t index) {
    constexpr const char* kFaceNames[] = {"face_sleep", "face_wake", "face_wink"};
    // At least 1, because `level_at` divides by the number of frames.
    const int frames = std::max(length_of(index), 1);
    const cmr::Key first{cmr::kKeyConstant, build_.body_scale(), 0, frames},
        last{cmr::kKeyConstant, build_.body_scale()};
    cmr::Animation animation{.name = "none"};
    animation.set_joint(kBodyJoint,
                        {.end_frame = 1.0 * frames, .tracks = {{.type = cmr::kTrackScaleX, .keys = {first, last}}}});
    if (const std::optional<Face> face = face_of(index)) {
      const auto record = static_cast<std::size_t>(*face);
      animation.name = kFaceNames[record];
      build_.face_records.insert(record);
      slide_eyes(animation, build_.eyes->face_values(*face, frames), frames);
    } else if (build_.eyes) {
      // One zero for each frame from 0 to `frames`, so that the eyes hold what they show as the
      // idle motion begins.
      const std::vector<double> at_start(static_cast<std::size_t>(frames) + 1);
      slide_eyes(animation, build_.eyes->role_values(build_.idle, at_start), frames);
    }
    return animation;
  }

  Build& build_;
  std::vector<std::string_view> roles_;
  std::map<std::string_view, std::vector<double>> energies_;
  std::map<std::pair<std::string_view, int>, Samp> samples_; // by role and length
  // A channel that moves in one animation has a track in all, or it would stay where the last one left it.
  std::vector<std::bitset<kChannels>> moving_;
};

} // namespace

void add_animations(Build& build) { Animator(build).add_all(); }

} // namespace n3ds
