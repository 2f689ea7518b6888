// Makes pictures in every format that the console's graphics calls take.
#pragma once

#include "testkit/picture.h"

#include <cstdint>
#include <span>

namespace testkit {

// The formats, with the numbers that those calls have for them. The plain ones and BC1 are the PC's, and aren't tiled.
enum class TexelFormat : std::uint32_t {
  kI4 = 0,
  kI8,
  kIa4,
  kIa8,
  kRgb565,
  kRgb5a3,
  kRgba8,
  kC4 = 8,
  kC8,
  kC14,
  kCompressed = 14,
  kPlainR8 = 65,
  kPlainRg8 = 67,
  kPlainRgba8 = 70,
  kBc1 = 78,
};

// Encodes a picture level after level, into `indices` whatever the format is. Intensity is taken from the green. A
// palette is in RGB5A3 and must have room for the colours of all levels; a compressed block keeps one colour.
PalettePixels EncodeTexels(std::span<const Picture> levels, TexelFormat format);

} // namespace testkit
