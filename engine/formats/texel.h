// The colours of the console's texels. A field's bits are repeated until they fill a byte.
#pragma once

#include <array>
#include <cstdint>

namespace engine::formats {

// The parts are red, green, blue and alpha.
using Texel = std::array<std::uint8_t, 4>;

// Spreads the `kBits` from `shift` on over the whole range of a byte.
template <int kBits>
constexpr std::uint8_t TexelPart(unsigned colour, int shift) {
  const unsigned top = (colour >> shift & ((1U << kBits) - 1)) << (8 - kBits);
  return static_cast<std::uint8_t>(top | top >> kBits | top >> 2 * kBits);
}

constexpr Texel FromRgb565(unsigned colour) {
  return {TexelPart<5>(colour, 11), TexelPart<6>(colour, 5), TexelPart<5>(colour, 0), 255};
}

constexpr Texel FromRgb5a3(unsigned colour) {
  if ((colour & 0x8000) != 0) return {TexelPart<5>(colour, 10), TexelPart<5>(colour, 5), TexelPart<5>(colour, 0), 255};
  return {TexelPart<4>(colour, 8), TexelPart<4>(colour, 4), TexelPart<4>(colour, 0), TexelPart<3>(colour, 12)};
}

// Reads a colour like the tools for menu pictures: each field is scaled to 255 and rounded down.
constexpr Texel FromRgb5a3Scaled(unsigned colour) {
  const auto part = [colour](int shift, unsigned most) {
    return static_cast<std::uint8_t>((colour >> shift & most) * 255 / most);
  };
  if ((colour & 0x8000) != 0) return {part(10, 31), part(5, 31), part(0, 31), 255};
  return {part(8, 15), part(4, 15), part(0, 15), part(12, 7)};
}

constexpr Texel FromIa8(unsigned colour) {
  const std::uint8_t intensity = TexelPart<8>(colour, 0);
  return {intensity, intensity, intensity, TexelPart<8>(colour, 8)};
}

// Gives what the 16 texels of a compressed block choose from: its two colours, and two between them or one and "clear".
constexpr std::array<Texel, 4> FromCompressed(unsigned first, unsigned second) {
  const Texel a = FromRgb565(first);
  const Texel b = FromRgb565(second);
  const auto mix = [&](unsigned of_a, unsigned of_b) -> Texel {
    const auto part = [&](unsigned i) {
      return static_cast<std::uint8_t>((a[i] * of_a + b[i] * of_b) / (of_a + of_b));
    };
    return {part(0), part(1), part(2), 255};
  };
  if (first > second) return {a, b, mix(2, 1), mix(1, 2)};
  return {a, b, mix(1, 1), Texel{}};
}

} // namespace engine::formats
