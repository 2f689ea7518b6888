// The motions of the handheld game: keys for bones and texture coordinates, and which meshes show.
#pragma once

#include "base/bytes.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace n3ds {

inline constexpr int kMostFrames = 65535;

struct KqKey {
  double frame = 0;
  double value = 0;
  double slope = 0; // per frame

  bool operator==(const KqKey&) const = default;
};

// The frames rise. A channel that isn't animated has no keys.
using KqKeys = std::vector<KqKey>;

struct KqMotionBone {
  std::string name;
  bool axis = false;              // the rotation is a rotation vector, not angles
  std::array<KqKeys, 9> channels; // scale, rotation, translation
};

struct KqMatChan {
  std::string name; // the material's
  std::uint32_t unit = 0;
  std::array<KqKeys, 5> channels; // scale u and v, rotation, translation u and v

  // `axis` is 0 for u and 1 for v.
  const KqKeys& translation(std::size_t axis) const { return channels[3 + axis]; }
};

struct KqMotion {
  int frames = 0;
  bool flag = false; // the motion loops
  std::vector<KqMotionBone> bones;
  std::vector<std::pair<std::string, std::vector<bool>>> frame_bits; // whether a mesh shows, frame by frame
  std::vector<KqMatChan> materials;

  // Gives the number of frames that it takes to play, at least one.
  int length() const { return frames < 2 ? 1 : frames; }
};

// Gives false, and leaves `motion` alone, when the piece isn't a motion. Throws for a damaged one.
bool parse_motion(base::ByteView piece, KqMotion& motion);

// Gives the value at a frame of the cubic curve through the keys. Gives false, and leaves `*value` alone, without keys.
bool herp(const KqKeys& keys, double frame, double* value);

} // namespace n3ds
