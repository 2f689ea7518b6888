#include "testkit/graphics/draw.h"

#include <algorithm>

#include "duvire/os/os.h"

namespace testkit {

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
  duvire_begin_display_list(memory.data(), static_cast<std::uint32_t>(memory.size()));
  calls();
  return memory.first(duvire_end_display_list());
}

void CallList(base::ByteView list) { duvire_call_display_list(list.data(), static_cast<std::uint32_t>(list.size())); }

} // namespace testkit
