// The console's main memory, its boot words and its arena.
#include "duvire/os/config.h"
#include "duvire/os/internal.h"
#include "duvire/os/memory.h"
#include "duvire/os/os.h"

#include <cstdint>
#include <cstring>
#include <new>
#include <utility>

uint8_t* MEM1Start = nullptr;
uint8_t* MEM1End = nullptr;
uint8_t* OSBaseAddress = nullptr;

namespace {

constexpr std::size_t kMemorySizeWord = 0x28;
constexpr std::size_t kArenaStart = 0x4000;

bool AlreadyInitialized = false;
void* ArenaLow = nullptr;
void* ArenaHigh = nullptr;

std::uintptr_t address_of(const void* pointer) { return reinterpret_cast<std::uintptr_t>(pointer); }
void* pointer_to(std::uintptr_t address) { return reinterpret_cast<void*>(address); }

std::uintptr_t round_down(std::uintptr_t address, std::uintptr_t alignment) { return address & ~(alignment - 1); }
std::uintptr_t round_up(std::uintptr_t address, std::uintptr_t alignment) {
  return round_down(address + alignment - 1, alignment);
}

void run_steps() {
  DuvireOSInitMemory();
  DuvireFillBootInfo();
  DuvireInitClock();
  DuvireInitArena();
}

} // namespace

void duvire::store_boot_word(std::size_t offset, std::uint32_t value) {
  if (OSBaseAddress != nullptr) std::memcpy(OSBaseAddress + offset, &value, sizeof value);
}

void OSInit() {
  if (!std::exchange(AlreadyInitialized, true)) run_steps();
}

void duvire::os::finish_early_init() {
  if (AlreadyInitialized && MEM1Start == nullptr) run_steps();
}

void DuvireOSInitMemory() {
  const std::uint32_t size = duvire::g_config.mem1_size;
  if (size == 0) return;
  // The console's addresses are multiples of 32 where pointers are, so the block starts at one.
  MEM1Start = OSBaseAddress = new (std::align_val_t{32}) std::uint8_t[size]();
  MEM1End = MEM1Start + size;
}

void DuvireFillBootInfo() { duvire::store_boot_word(kMemorySizeWord, duvire::g_config.mem1_size); }

void DuvireInitArena() {
  if (MEM1Start == nullptr) return;
  ArenaLow = MEM1Start + kArenaStart;
  ArenaHigh = MEM1End;
}

uint32_t OSGetPhysicalMemSize() {
  std::uint32_t size = 0;
  std::memcpy(&size, OSBaseAddress + kMemorySizeWord, sizeof size);
  return size;
}

void* OSGetArenaLo() { return ArenaLow; }
void* OSGetArenaHi() { return ArenaHigh; }
void OSSetArenaLo(void* start) { ArenaLow = start; }
void OSSetArenaHi(void* end) { ArenaHigh = end; }

void* OSAllocFromArenaLo(uint32_t size, uint32_t alignment) {
  const std::uintptr_t block = round_up(address_of(ArenaLow), alignment);
  ArenaLow = pointer_to(round_up(block + size, alignment));
  return pointer_to(block);
}

void* OSAllocFromArenaHi(uint32_t size, uint32_t alignment) {
  ArenaHigh = pointer_to(round_down(round_down(address_of(ArenaHigh), alignment) - size, alignment));
  return ArenaHigh;
}

void* OSPhysicalToCached(uint32_t address) { return pointer_to(address_of(MEM1Start) + address); }
void* OSPhysicalToUncached(uint32_t address) { return OSPhysicalToCached(address); }

uint32_t OSCachedToPhysical(const void* pointer) {
  return static_cast<uint32_t>(address_of(pointer) - address_of(MEM1Start));
}
uint32_t OSUncachedToPhysical(const void* pointer) { return OSCachedToPhysical(pointer); }

void* OSCachedToUncached(void* pointer) { return pointer; }
void* OSUncachedToCached(void* pointer) { return pointer; }
