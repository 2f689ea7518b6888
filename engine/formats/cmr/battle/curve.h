// One animated number of a battle-game model, over the time of one action.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

namespace cmr::sdr {

// What a curve moves. Components 1, 2, 3 are x, y, z, or u and v.
enum Target : int { kTranslation = 0, kRotation = 1, kScale = 2, kVisibility = 3, kTextureOffset = 20 };

struct Curve {
  struct Key {
    std::uint32_t interp = 0; // the way to this key: 0 a step, 1 a line, more a cubic
    std::uint32_t value = 0;  // index into `values`
    std::uint32_t in_tangent = 0;
    std::uint32_t out_tangent = 0;
    double time = 0;
    double latest = 0; // the latest time up to this key; in a damaged file, times go back now and then
  };

  int target = 0;
  int component = 0;
  std::vector<double> values;
  std::vector<double> tangents;
  bool has_keys = false;
  std::vector<Key> keys;
  int rate = 60; // values a second, in a curve without keys

  // Gives the value at a time in seconds; 0 without values. Throws when the keys are missing or name a value that is.
  double at(double t) const;
};

// The curves of each action, by its index.
using OrderedMap = std::map<int, std::vector<Curve>>;

} // namespace cmr::sdr
