// The console's main memory at its own addresses.
#include "platform/memory/internal.h"
#include "platform/memory/memory.h"

#include <cstdio>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace {

using port_mem::HasLowSegment;
using port_mem::MapAt;

constexpr port_mem::Place kMainMemory = {kPortMemStart, kPortMemSize};
constexpr port_mem::Place kUncachedView = {kPortMemUncached, kPortMemSize};
constexpr port_mem::Place kPrivatePage = {0xE0000000, 0x4000};

bool sReserved = false;

// Makes memory that can be mapped twice and that nobody else can open. Returns -1 after a failure.
int MakeSharedMemory() {
  char name[32];
  std::snprintf(name, sizeof name, "/zorv%d_%.12s", static_cast<int>(getpid()), "gc_mem1");
  shm_unlink(name); // a process with the same id may have left it when it ended
  const int memory = shm_open(name, O_RDWR | O_CREAT | O_EXCL, 0600);
  if (memory < 0) return -1;
  shm_unlink(name);
  if (ftruncate(memory, kPortMemSize) == 0) return memory;
  close(memory);
  return -1;
}

bool MapMainMemory() {
  const int memory = MakeSharedMemory();
  if (memory < 0) return false;
  const auto map = [&](port_mem::Place place) {
    return MapAt(place, PROT_READ | PROT_WRITE, MAP_SHARED, memory, HasLowSegment()) != nullptr;
  };
  const bool mapped = map(kMainMemory);
  if (mapped && !map(kUncachedView)) {
    std::fputs("[platform/sdk] no uncached view of game memory at 0xC0000000 (range taken)\n", stderr);
  }
  close(memory);
  return mapped;
}

bool MapPrivatePage() {
  return MapAt(kPrivatePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, HasLowSegment()) != nullptr;
}

} // namespace

bool PortMem_ReserveMEM1() {
  if (!sReserved) sReserved = MapMainMemory() && MapPrivatePage();
  const bool low_range = port_mem::ReserveLowRangeForGame();
  return sReserved && low_range;
}

void* PortMem_MEM1() { return sReserved ? reinterpret_cast<void*>(kMainMemory.address) : nullptr; }
