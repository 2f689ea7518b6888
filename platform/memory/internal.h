// The parts that the files of this folder share.
#pragma once

#include <cstddef>
#include <cstdint>

namespace port_mem {

// Whether the program's own image keeps the places of the game's memory free, so that mappings may replace what is
// there.
bool HasLowSegment();

struct Place {
  std::uintptr_t address = 0;
  std::size_t size = 0;
};

// Maps memory at the place and nowhere else. The other arguments are those of `mmap`. Null when the place isn't free
// and `replace` is false.
void* MapAt(Place place, int protection, int flags, int file, bool replace);

// Makes this process the game program, which can't do without the range below 4 GiB. False when none is free.
bool ReserveLowRangeForGame();

} // namespace port_mem
