// Fields of register words, and the numbers that go into them.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace duvire::gx {

// The `width` bits of a word from bit `first` on.
template <typename T = std::uint32_t>
constexpr T bits(std::uint32_t word, std::uint32_t first, std::uint32_t width) {
  return static_cast<T>(word >> first & ((1u << width) - 1));
}

constexpr bool bit(std::uint32_t word, std::uint32_t number) { return (word >> number & 1) != 0; }

constexpr std::int32_t signed_bits(std::uint32_t word, std::uint32_t first, std::uint32_t width) {
  return static_cast<std::int32_t>(word << (32 - first - width)) >> (32 - width);
}

// A value cut to `width` bits and moved to bit `first`.
constexpr std::uint32_t field(std::uint32_t first, std::uint32_t width, std::uint32_t value) {
  return bits(value, 0, width) << first;
}

constexpr void set_field(std::uint32_t& word, std::uint32_t first, std::uint32_t width, std::uint32_t value) {
  word = (word & ~field(first, width, ~0u)) | field(first, width, value);
}

// Rounds towards zero, and is defined for every float: the result stays within 2^30 of zero, and not-a-number gives 0.
inline std::int32_t truncated(float value) {
  return std::isnan(value) ? 0 : static_cast<std::int32_t>(std::clamp(value, -0x1p30f, 0x1p30f));
}

// The two BP registers that end a piece of work.
inline constexpr std::uint32_t kBpDrawDone = 0x45;
inline constexpr std::uint32_t kBpCopy = 0x52, kCopyClearBit = 11, kCopyToDisplayBit = 14;

// The screen's origin in the viewport, scissor and fog registers.
inline constexpr std::uint32_t kScreenOrigin = 342;
inline constexpr float kMostDepth = 16777215;
// The unit of the fog's B. It is a little more than 2^23.
inline constexpr float kFogBUnit = 8388638;

} // namespace duvire::gx
