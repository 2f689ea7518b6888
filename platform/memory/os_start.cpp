// Starts the console's OS layer. This stands in a file of its own, so that only programs that call it need the layer.
#include "platform/memory/memory.h"
#include "platform/os_layer/os_layer.h"

#include <cstdint>
#include <cstring>

namespace {

// The addresses where the console keeps what its programs ask about it.
constexpr std::size_t kMemorySize = 0x28;
constexpr std::size_t kBusClock = 0xF8;
constexpr std::size_t kProcessorClock = 0xFC;

constexpr std::uint32_t kUsualArenaStart = 0x80003100;

void Store(std::size_t offset, std::uint32_t value) { std::memcpy(MEM1Start + offset, &value, sizeof value); }

} // namespace

void PortMem_InitOS(std::uint32_t arena_start) {
  OSInit();
  auto* memory = static_cast<std::uint8_t*>(PortMem_MEM1());
  if (memory == nullptr) return;

  MEM1Start = OSBaseAddress = memory;
  MEM1End = memory + kPortMemSize;
  Store(kMemorySize, kPortMemSize);
  Store(kBusClock, 162'000'000);
  Store(kProcessorClock, 486'000'000);
  OSSetArenaLo(memory + ((arena_start != 0 ? arena_start : kUsualArenaStart) - kPortMemStart));
  OSSetArenaHi(MEM1End);
}
