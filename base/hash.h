// The FNV-1a hash. Files and peers hold its results, and each use has a start value of its own.
#pragma once

#include "base/bytes.h"

namespace base {

inline constexpr std::uint64_t kFnvStandardStart = 0xCBF29CE484222325;
inline constexpr std::uint64_t kFnvSuiteStart = 0x14650FB0739D0383;
inline constexpr std::uint64_t kFnvPrime = 0x100000001B3;

constexpr std::uint64_t Fnv1a(std::uint64_t start, std::string_view text) {
  std::uint64_t hash = start;
  for (const char c : text) hash = (hash ^ static_cast<std::uint8_t>(c)) * kFnvPrime;
  return hash;
}
constexpr std::uint64_t Fnv1a(std::uint64_t start, ByteView bytes) {
  std::uint64_t hash = start;
  for (const std::uint8_t byte : bytes) hash = (hash ^ byte) * kFnvPrime;
  return hash;
}

} // namespace base
