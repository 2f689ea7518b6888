// Translates between the console's addresses and the host's. Until main memory is set up, nothing lies in it.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/os_layer/os_layer.h"

namespace duvire::gx {

// The console's own size. Display lists and the registers' addresses that the calls make stay within it.
inline constexpr std::uint32_t kConsoleMemory = 0x1800000;

inline std::uint64_t main_memory_size() { return MEM1Start ? static_cast<std::uint64_t>(MEM1End - MEM1Start) : 0; }

// Returns null unless the offset and all the bytes lie in main memory.
inline const std::uint8_t* in_main_memory(std::uint64_t offset, std::uint64_t length) {
  return offset < main_memory_size() && length <= main_memory_size() - offset ? MEM1Start + offset : nullptr;
}

inline std::optional<std::uint64_t> main_memory_offset(const void* pointer) {
  const std::uint64_t offset = reinterpret_cast<std::uintptr_t>(pointer) - reinterpret_cast<std::uintptr_t>(MEM1Start);
  return offset < main_memory_size() ? std::optional(offset) : std::nullopt;
}

} // namespace duvire::gx
