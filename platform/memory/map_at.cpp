#include "platform/memory/internal.h"

#include <sys/mman.h>

namespace port_mem {

// Only macOS programs need such a segment, because their first 4 GiB are taken otherwise.
bool HasLowSegment() { return false; }

void* MapAt(Place place, int protection, int flags, int file, bool replace) {
  auto* wanted = reinterpret_cast<void*>(place.address);
  const int how = replace ? MAP_FIXED : MAP_FIXED_NOREPLACE;
  void* mapped = mmap(wanted, place.size, protection, flags | how, file, 0);
  if (mapped == wanted) return mapped;
  // Give back memory at another address: older kernels take the address as a hint.
  if (mapped != MAP_FAILED) munmap(mapped, place.size);
  return nullptr;
}

} // namespace port_mem
