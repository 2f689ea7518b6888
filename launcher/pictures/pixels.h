// Single pixels of pictures, for the functions that make and change them.
#pragma once

#include "launcher/pictures/icon.h"

#include <algorithm>
#include <array>
#include <cstdint>

namespace launcher::icon {

using Pixel = std::array<std::uint8_t, 4>;
inline constexpr std::size_t kRed = 0, kGreen = 1, kBlue = 2, kAlpha = 3;

// Makes a picture that is transparent all over.
inline Image Blank(int width, int height) {
  if (width <= 0 || height <= 0) return {};
  return {width, height, base::Bytes(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * 4)};
}

inline std::size_t OffsetOf(const Image& image, int x, int y) {
  return (static_cast<std::size_t>(y) * static_cast<std::size_t>(image.width) + static_cast<std::size_t>(x)) * 4;
}

inline Pixel PixelAt(const Image& image, int x, int y) {
  Pixel pixel;
  std::copy_n(image.pixels.data() + OffsetOf(image, x, y), pixel.size(), pixel.data());
  return pixel;
}

inline void SetPixel(Image& image, int x, int y, const Pixel& pixel) {
  std::ranges::copy(pixel, image.pixels.data() + OffsetOf(image, x, y));
}

// Rounds to the nearest whole number that a byte can hold.
template <typename Number>
std::uint8_t ToByte(Number value) {
  return static_cast<std::uint8_t>(std::clamp<Number>(value + Number{0.5}, 0, 255));
}

} // namespace launcher::icon
