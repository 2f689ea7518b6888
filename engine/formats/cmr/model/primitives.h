// Turns the console's drawing commands into triangles.
#pragma once

#include <cstddef>
#include <cstdint>

namespace cmr {

enum DrawCommand : std::uint8_t { kDrawQuads = 0x80, kDrawTriangles = 0x90, kDrawStrip = 0x98, kDrawFan = 0xA0 };

// Calls `take(a, b, c)` with the places of each triangle's corners among the `count` vertices of one draw. Gives false
// for a command that draws no surfaces. The command's low three bits choose a vertex format and don't matter here.
template <typename Take>
bool for_each_triangle(std::uint8_t command, std::size_t count, Take take) {
  switch (command & 0xF8) {
  case kDrawQuads:
    for (std::size_t i = 0; i + 3 < count; i += 4) {
      take(i, i + 1, i + 2);
      take(i, i + 2, i + 3);
    }
    return true;
  case kDrawTriangles:
    for (std::size_t i = 0; i + 2 < count; i += 3) take(i, i + 1, i + 2);
    return true;
  case kDrawStrip:
    for (std::size_t i = 0; i + 2 < count; ++i) take(i + i % 2, i + 1 - i % 2, i + 2);
    return true;
  case kDrawFan:
    for (std::size_t i = 1; i + 1 < count; ++i) take(std::size_t{0}, i, i + 1);
    return true;
  default:
    return false;
  }
}

} // namespace cmr
