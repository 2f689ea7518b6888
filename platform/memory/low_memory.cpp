// Hands out game data from one range below 4 GiB, front to back.
#include "platform/memory/internal.h"
#include "platform/memory/memory.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <new>
#include <sys/mman.h>

namespace {

constexpr std::size_t kLowSize = 0x10000000;
constexpr std::size_t kCommitStep = 0x10000;
constexpr std::size_t kUsualAlignment = 16;
constexpr std::uintptr_t kLowCandidates[] = {0x70000000, 0x60000000, 0x50000000, 0x30000000, 0x20000000, 0x10000000};

// Everything below changes under this lock.
std::mutex sLowLock;
bool sGameProgram = false;
std::uint8_t* sLowBase = nullptr; // null until the range is reserved
std::size_t sLowUsed = 0;
std::size_t sLowCommitted = 0; // the size that is readable and writable, in whole steps
std::atomic<bool> sLowIsOrdinary = false;

// The start of each allocation from ordinary memory. It links them, so that leak checks find them all.
struct OrdinaryBlock {
  OrdinaryBlock* previous;
};
OrdinaryBlock* sOrdinaryBlocks = nullptr;

std::size_t RoundUp(std::size_t value, std::size_t power_of_two) { return (value + power_of_two - 1) & -power_of_two; }

[[noreturn]] void Stop(const char* message) {
  std::fputs(message, stderr);
  std::fflush(stderr);
  std::abort();
}

[[noreturn]] void StopOutOfMemory(std::size_t size) {
  std::fprintf(stderr, "[platform/sdk] out of memory for game data (%zu bytes)\n", size);
  Stop("");
}

bool LowMemoryIsForbidden() {
  const char* forbidden = std::getenv("PORT_TEST_NO_LOW_MEMORY");
  return forbidden != nullptr && forbidden[0] == '1';
}

// Reserves addresses only: neither memory nor swap is taken yet.
bool ReserveLow() {
  if (sLowBase != nullptr) return true;
  if (sLowIsOrdinary || LowMemoryIsForbidden()) return false;
  for (const std::uintptr_t base : kLowCandidates) {
    const bool kept_free = port_mem::HasLowSegment() && base == kLowCandidates[0];
    void* range =
        port_mem::MapAt({base, kLowSize}, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, kept_free);
    if (range == nullptr) continue;
    sLowBase = static_cast<std::uint8_t*>(range);
    return true;
  }
  return false;
}

void CommitTo(std::size_t end) {
  if (end <= sLowCommitted) return;
  const std::size_t committed = std::min(RoundUp(end, kCommitStep), kLowSize);
  if (mprotect(sLowBase + sLowCommitted, committed - sLowCommitted, PROT_READ | PROT_WRITE) != 0) {
    Stop("[platform/sdk] could not commit memory for game data\n");
  }
  sLowCommitted = committed;
}

// Takes memory that is still zero, because every byte is handed out only once.
void* TakeFromLowRange(std::size_t size, std::size_t alignment) {
  const std::size_t taken = std::max<std::size_t>(size, 1); // at least 1: every address is handed out once
  const std::size_t start = alignment <= kLowSize ? RoundUp(sLowUsed, alignment) : kLowSize;
  if (taken > kLowSize || start > kLowSize - taken) StopOutOfMemory(size);
  CommitTo(start + taken);
  sLowUsed = start + taken;
  return sLowBase + start;
}

void* TakeOrdinary(std::size_t size, std::size_t alignment) {
  alignment = std::max(alignment, kUsualAlignment);
  const std::size_t room = sizeof(OrdinaryBlock) + alignment;
  void* memory = size <= SIZE_MAX - room ? std::calloc(size + room, 1) : nullptr;
  if (memory == nullptr) StopOutOfMemory(size);
  sOrdinaryBlocks = new (memory) OrdinaryBlock{sOrdinaryBlocks};
  const auto start = reinterpret_cast<std::uintptr_t>(sOrdinaryBlocks + 1);
  return reinterpret_cast<void*>(RoundUp(start, alignment));
}

void DoWithoutLowRange() {
  if (sGameProgram) {
    Stop("[platform/sdk] no free 256 MB range below 4 GB for game data (see /proc/self/maps)\n");
  }
  sLowIsOrdinary = true;
  std::fputs(
      "[platform/sdk] no free 256 MB range below 4 GB: this program (not the game) uses ordinary memory for game "
      "data\n",
      stderr);
  std::fflush(stderr);
}

} // namespace

bool port_mem::ReserveLowRangeForGame() {
  const std::lock_guard lock(sLowLock);
  sGameProgram = true;
  return ReserveLow();
}

void* PortMem_LowAlloc(std::size_t size, std::size_t alignment) {
  const std::lock_guard lock(sLowLock);
  if (alignment == 0) alignment = kUsualAlignment;
  if (!sLowIsOrdinary && !ReserveLow()) DoWithoutLowRange();
  return sLowIsOrdinary ? TakeOrdinary(size, alignment) : TakeFromLowRange(size, alignment);
}

bool PortMem_LowIsOrdinary() { return sLowIsOrdinary; }
