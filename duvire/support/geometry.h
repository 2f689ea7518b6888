// Places in a frame's buffers and on its targets.
#pragma once

#include <algorithm>
#include <cstdint>

namespace duvire::gfx {

struct Range {
  std::uint32_t offset = 0;
  std::uint32_t size = 0;

  bool operator==(const Range&) const = default;
};

struct TargetSize {
  std::uint32_t width = 0;
  std::uint32_t height = 0;

  bool operator==(const TargetSize&) const = default;
};

struct ClipRect {
  std::int32_t x = 0;
  std::int32_t y = 0;
  std::int32_t width = 0;
  std::int32_t height = 0;

  bool empty() const { return width <= 0 || height <= 0; }
  bool operator==(const ClipRect&) const = default;
};

constexpr ClipRect whole_rect(TargetSize size) {
  return {0, 0, static_cast<std::int32_t>(size.width), static_cast<std::int32_t>(size.height)};
}

// The part of the rectangle that lies on the target.
constexpr ClipRect clamp_rect(ClipRect rect, TargetSize size) {
  const auto limit = [](std::int64_t value, std::int64_t low, std::int64_t high) {
    return static_cast<std::int32_t>(std::clamp(value, low, high));
  };
  const std::int32_t left = limit(rect.x, 0, size.width);
  const std::int32_t top = limit(rect.y, 0, size.height);
  const std::int32_t right = limit(std::int64_t{rect.x} + rect.width, left, size.width);
  const std::int32_t bottom = limit(std::int64_t{rect.y} + rect.height, top, size.height);
  return {left, top, right - left, bottom - top};
}

} // namespace duvire::gfx
