// The GPU draws lists of triangles only; every other primitive becomes one through indices.
#include <cstring>

#include "duvire/gx/draw/draw.h"
#include "duvire/os/log.h"

namespace duvire::gx::fifo {
namespace {

constexpr Module Log{"duvire::gx::fifo"};

// Appends `groups` times the corners that `corners_of` gives for each.
template <typename Corners>
std::uint32_t append_groups(ByteBuffer& buffer, std::uint32_t base, std::uint32_t groups, Corners corners_of) {
  constexpr std::uint32_t kCorners = std::tuple_size_v<decltype(corners_of(0))>;
  std::uint8_t* next = buffer.extend(groups * kCorners * sizeof(std::uint16_t));
  for (std::uint32_t group = 0; group < groups; ++group) {
    for (const std::uint32_t corner : corners_of(group)) {
      const auto index = static_cast<std::uint16_t>(base + corner);
      std::memcpy(next, &index, sizeof index);
      next += sizeof index;
    }
  }
  return groups * kCorners;
}

} // namespace

std::uint32_t prepare_idx_buffer(ByteBuffer& buffer, GXPrimitive primitive, std::uint16_t base, std::uint16_t count) {
  if (count == 0) return 0;
  if ((primitive == GX_TRIANGLESTRIP || primitive == GX_TRIANGLEFAN) && count < 3) primitive = GX_TRIANGLES;

  switch (primitive) {
  case GX_TRIANGLES:
    return append_groups(buffer, base, count, [](std::uint32_t i) { return std::array{i}; });
  case GX_QUADS:
    return append_groups(buffer, base, (count + 3u) / 4, [](std::uint32_t quad) {
      const std::uint32_t i = 4 * quad;
      return std::array{i, i + 1, i + 2, i + 2, i + 3, i};
    });
  case GX_TRIANGLESTRIP: // every other triangle is turned over
    return append_groups(buffer, base, count - 2u, [](std::uint32_t i) {
      return std::array{i + i % 2, i + 1 - i % 2, i + 2};
    });
  case GX_TRIANGLEFAN:
    return append_groups(buffer, base, count - 2u, [](std::uint32_t i) { return std::array{0u, i + 1, i + 2}; });
  case GX_LINES:
  case GX_LINESTRIP:
  case GX_POINTS:
    return append_groups(buffer, 0, 1, [](std::uint32_t) { return std::array{0u, 1u, 3u, 3u, 2u, 0u}; });
  }
  Log.fatal("unsupported primitive type {}", std::uint32_t{primitive});
}

} // namespace duvire::gx::fifo
