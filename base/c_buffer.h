// Memory from malloc, which C functions hand to their callers.
#pragma once

#include "base/bytes.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>

namespace base {

struct Free {
  void operator()(void* memory) const { std::free(memory); }
};

// Freed at the end of its scope; `release` hands it on.
template <typename T>
using CBuffer = std::unique_ptr<T[], Free>;

// All zero. Null when memory runs out, but never for a length of 0.
template <typename T>
CBuffer<T> AllocateCBuffer(std::size_t count) {
  return CBuffer<T>(static_cast<T*>(std::calloc(std::max<std::size_t>(count, 1), sizeof(T))));
}

// The content of a buffer that such a function returned, which is freed. Nothing for null.
inline std::optional<Bytes> TakeBytes(std::uint8_t* buffer, std::size_t size) {
  const CBuffer<std::uint8_t> owned(buffer);
  if (!owned) return std::nullopt;
  return Bytes(buffer, buffer + size);
}

} // namespace base
