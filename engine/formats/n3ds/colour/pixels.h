// Walks over the pixels of a picture. Colours are red, green and blue from 0 to 255.
#pragma once

#include "engine/formats/cmr/model/matrix.h"
#include "engine/formats/cmr/numbers/arithmetic.h"
#include "engine/formats/cmr/picture/gx_tex.h"
#include "engine/formats/n3ds/numbers/sums.h"

#include <algorithm>
#include <cstdint>
#include <unordered_map>

namespace n3ds::kqi {

using cmr::Rgba;
using cmr::Vec3;

inline std::size_t pixel_count(const Rgba& picture) { return picture.pixels.size() / 4; }
inline int alpha_at(const Rgba& picture, std::size_t pixel) { return picture.pixels[4 * pixel + 3]; }

inline Vec3 colour_at(const Rgba& picture, std::size_t pixel) {
  const std::uint8_t* bytes = &picture.pixels[4 * pixel];
  return {1.0 * bytes[0], 1.0 * bytes[1], 1.0 * bytes[2]};
}

// These two clamp and cut off fractions; `rounded` makes that a rounding.
inline void set_alpha(Rgba& picture, std::size_t pixel, double alpha) {
  picture.pixels[4 * pixel + 3] = cmr::saturated<std::uint8_t>(alpha);
}
inline void set_colour(Rgba& picture, std::size_t pixel, const Vec3& colour) {
  for (std::size_t c = 0; c < 3; ++c) picture.pixels[4 * pixel + c] = cmr::saturated<std::uint8_t>(colour[c]);
}

constexpr Vec3 rounded(const Vec3& colour) { return plus(colour, {0.5, 0.5, 0.5}); }
constexpr double luma(const Vec3& colour) { return dot(colour, {0.3, 0.59, 0.11}); }
constexpr double clamp01(double x) { return std::clamp(x, 0.0, 1.0); }

template <typename Change>
Vec3 each_channel(const Vec3& colour, Change change) {
  return {change(colour[0]), change(colour[1]), change(colour[2])};
}

// Changes the colours and leaves alpha alone.
template <typename Change>
Rgba map_colours(Rgba picture, Change change) {
  for (std::size_t i = 0; i < pixel_count(picture); ++i) set_colour(picture, i, change(colour_at(picture, i)));
  return picture;
}

// Does the same for a costly change: it is worked out once for a colour, of which a texture has far fewer than pixels.
template <typename Change>
Rgba map_colours_once(const Rgba& picture, Change change) {
  constexpr std::size_t kMostKnown = 1 << 18;
  std::unordered_map<int, Vec3> known;
  return map_colours(picture, [&](const Vec3& colour) {
    if (known.size() == kMostKnown) known.clear();
    const auto [entry, is_new] = known.try_emplace(static_cast<int>(dot(colour, {65536, 256, 1})));
    if (is_new) entry->second = change(colour);
    return entry->second;
  });
}

inline Rgba with_colour(const Rgba& picture, const Vec3& colour) {
  return map_colours(picture, [&](const Vec3&) { return colour; });
}

inline Rgba with_alpha(Rgba picture, double alpha) {
  for (std::size_t i = 0; i < pixel_count(picture); ++i) set_alpha(picture, i, alpha);
  return picture;
}

// Gives the share of the pixels whose alpha is from `least` to `most`; 0 without pixels.
inline double alpha_share(const Rgba& picture, int least, int most) {
  double count = 0;
  for (std::size_t i = 0; i < pixel_count(picture); ++i)
    count += alpha_at(picture, i) >= least && alpha_at(picture, i) <= most;
  return count == 0 ? 0 : count / static_cast<double>(pixel_count(picture));
}

} // namespace n3ds::kqi
