// The command processor: decodes a stream into the graphics state and into recorded draws. A malformed stream is fatal.
#pragma once

#include <cstdint>

// The bytes to use for a called display list instead of those in main memory.
struct DuvireCalledList {
  std::uint32_t address;
  std::uint32_t size;
  const void* bytes;
};

namespace duvire::gx::fifo {

struct ProcessResult {
  std::uint32_t consumed = 0;
  bool draw_done = false;
  bool display_copied = false;
};

// The bytes must end with a whole command. Stops early after a draw-done marker and, while a command tap is set, after
// a display copy; where either stands in a called list, after that list.
ProcessResult process(const std::uint8_t* data, std::uint32_t size);

bool take_display_copy_flag();

// Set both only while nothing is processed. The table stays the caller's; a count of 0 removes it.
using CalledListTap = void (*)(std::uint32_t address, const void* bytes, std::uint32_t size);
void set_called_list_tap(CalledListTap tap);
void set_called_list_replay(const DuvireCalledList* lists, std::uint32_t count);

} // namespace duvire::gx::fifo
