// Range fog is thicker towards the sides of the screen, where things are further from the eye than their depth says.
#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace duvire::gx::fifo {

struct FogRangeKey {
  std::array<std::uint16_t, 10> adjustments{}; // in 64ths, from the edge to the centre
  float center = 0;                            // from -1 to 1 across the viewport
  float viewport_width = 1;
  std::uint32_t columns = 0;

  bool operator==(const FogRangeKey&) const = default;
};

FogRangeKey current_fog_range();

// Gives a factor for each column of the render target. The last 32 tables are kept; this one is good until the next
// call.
std::span<const float> fog_range_table(const FogRangeKey& key);

} // namespace duvire::gx::fifo
