#include "testkit/graphics/draw.h"

#include <algorithm>

#include "duvire/os/os.h"

namespace testkit {

namespace fifo = duvire::gx::fifo;

constexpr std::uint32_t kAlignment = 32;

std::span<std::uint8_t> MainMemory(std::uint32_t size) {
  return {static_cast<std::uint8_t*>(OSAllocFromArenaLo(size, kAlignment)), size};
}

std::span<std::uint8_t> InMainMemory(base::ByteView bytes) {
  const auto memory = MainMemory(static_cast<std::uint32_t>(bytes.size()));
  std::ranges::copy(bytes, memory.begin());
  return memory;
}

base::ByteView RecordList(const std::function<void()>& calls, std::uint32_t capacity) {
  const auto memory = MainMemory(base::RoundUp(capacity, kAlignment));
  // What earlier calls have only marked isn't the list's; what its own have is.
  GXFlush();
  fifo::begin_display_list(memory.data(), static_cast<std::uint32_t>(memory.size()));
  calls();
  GXFlush();
  return memory.first(fifo::end_display_list());
}

void CallList(base::ByteView list) {
  GXFlush();
  fifo::write(std::uint8_t{GX_CMD_CALL_DL}, OSCachedToPhysical(list.data()), static_cast<std::uint32_t>(list.size()));
  fifo::publish();
}

} // namespace testkit
