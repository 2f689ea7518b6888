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

// A buffer that is freed at the end of its scope, unless `release` hands it on.
template <typename T>
using CBuffer = std::unique_ptr<T[], Free>;

// Allocates items that are all zero. Null when memory runs out, but never for a length of 0.
template <typename T>
CBuffer<T> AllocateCBuffer(std::size_t count) {
  return CBuffer<T>(static_cast<T*>(std::calloc(std::max<std::size_t>(count, 1), sizeof(T))));
}

// Takes the content of a buffer that a C function returned, and frees the buffer. Nothing for null.
inline std::optional<Bytes> TakeBytes(std::uint8_t* buffer, std::size_t size) {
  const CBuffer<std::uint8_t> owned(buffer);
  if (!owned) return std::nullopt;
  return Bytes(buffer, buffer + size);
}

} // namespace base
