// The animations of a model of the game. Times are frames.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace cmr {

// Values of `Key::op`. Files may hold others, which are carried as they are.
enum KeyOp : int { kKeyConstant = 1, kKeyLinear, kKeyFlatSpline, kKeySpline, kKeySlope, kKeyHold };

struct Key {
  int op = 0;
  double value = 0;
  double slope = 0;
  std::int64_t wait = 0; // until the next key

  bool operator==(const Key&) const = default;
};

// Values of `Track::type` for a joint; Y and Z follow their X.
enum JointTrack : int { kTrackRotationX = 1, kTrackTranslationX = 5, kTrackScaleX = 8, kTrackParticle = 40 };

struct Track {
  int type = 0;
  double start = 0; // the frame from which the first key applies
  std::vector<Key> keys;
  // The number formats of values and slopes as read; without them the writer chooses.
  std::optional<std::pair<int, int>> formats;

  bool operator==(const Track&) const = default;
};

// The stretch between two keys.
struct Seg {
  double start = 0; // from the track's start
  double length = 0;
  int op = 0;
  double p0 = 0, p1 = 0; // values
  double d0 = 0, d1 = 0; // slopes
};

// The animation of one joint, material or texture.
struct AnimObj {
  std::uint32_t flags = 0;
  double end_frame = 0;
  std::vector<Track> tracks;

  bool operator==(const AnimObj&) const = default;
};

struct TexAnim {
  int texmap = 0;
  std::optional<AnimObj> anim;
  std::vector<int> images;
  std::vector<int> tluts;

  bool operator==(const TexAnim&) const = default;
};

struct MatAnim {
  bool render_anim = false; // the file held one; it isn't carried over
  std::optional<AnimObj> anim;
  std::vector<TexAnim> tex_anims;

  bool operator==(const MatAnim&) const = default;
};

// One entry for each mesh of a joint.
using MatList = std::vector<std::optional<MatAnim>>;

// A box has the least x, y and z, then the greatest.
using Box = std::array<double, 6>;

// Its lists have at most one entry for a joint, in the order in which the joints were first set.
struct Animation {
  std::string name;
  bool has_material_anims = false;
  std::vector<std::pair<int, AnimObj>> joints;
  std::vector<std::pair<int, std::uint32_t>> joint_flags;
  std::vector<std::pair<int, std::optional<MatList>>> materials;
  std::optional<std::vector<Box>> boxes; // one for each frame

  // Returns the stored object.
  AnimObj& set_joint(int joint, AnimObj obj);
  void set_material(int joint, std::optional<MatList> list);

  bool operator==(const Animation&) const = default;
};

// Gives the value of a joint's first entry in one of the lists of an animation, or null when it has none.
template <typename Entries>
auto* entry_of(Entries& entries, int joint) {
  for (auto& entry : entries) {
    if (entry.first == joint) return &entry.second;
  }
  return decltype(&entries.front().second){};
}

// Gives the same for each of a model's joints at once.
template <typename Value>
std::vector<const Value*> entries_by_joint(const std::vector<std::pair<int, Value>>& entries, std::size_t joints) {
  std::vector<const Value*> found(joints);
  for (const auto& [joint, value] : entries) {
    const auto index = static_cast<std::size_t>(joint);
    if (index < joints && !found[index]) found[index] = &value;
  }
  return found;
}

// Gives at least one segment; the last one holds the last value.
std::vector<Seg> track_segments(const Track& track);
double track_value_segs(const std::vector<Seg>& segments, double start, double t);
double track_value(const Track& track, double t);

} // namespace cmr
