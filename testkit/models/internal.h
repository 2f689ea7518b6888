// The parts that the makers of the two kinds of model share.
#pragma once

#include "base/bytes.h"

#include <array>
#include <span>
#include <string_view>

namespace testkit::models {

using Writer = base::BigEndianWriter;
using Offset = std::uint32_t;
using Point = std::array<double, 3>;

struct Action {
  std::string_view name;
  double key_time; // the key's time in seconds
  int frames;
  int section; // the section of the game's model that plays it; -1 for none

  double Seconds() const { return frames / 30.0; }
};

enum ActionNumber : std::uint16_t { kWait, kDamage, kTackle, kKime, kDown, kWink };

std::span<const Action> Actions(bool large);

inline base::Bytes Floats(std::span<const double> values) {
  Writer out;
  for (const double value : values) out.F32(static_cast<float>(value));
  return out.Take();
}

inline Point Scaled(const Point& point, double factor) {
  return {point[0] * factor, point[1] * factor, point[2] * factor};
}

// The inverse bind matrix of a joint that stands at a place, turned about Z.
std::array<double, 12> InverseBind(const Point& place, double turn = 0);

// Appends a record and says where it lies.
inline Offset Place(Writer& file, base::ByteView record, std::size_t alignment = 4) {
  const auto at = static_cast<Offset>(file.PadTo(alignment).size());
  file.Add(record);
  return at;
}

inline constexpr std::uint16_t kSharedPictureSide = 1024; // the side of a picture with one byte a texel
inline constexpr double kEndlessFrames = 2.1e9;

} // namespace testkit::models
