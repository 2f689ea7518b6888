// Draws small pictures, and encodes them in the formats of the game and as PNG.
#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <span>

namespace testkit {

struct Colour {
  std::uint8_t red = 0;
  std::uint8_t green = 0;
  std::uint8_t blue = 0;
  std::uint8_t alpha = 0;

  bool operator==(const Colour&) const = default;
};

struct Picture {
  Picture(int picture_width, int picture_height);

  // The colour of a pixel, which is transparent outside the picture.
  Colour At(int x, int y) const;

  int width;
  int height;
  std::vector<Colour> pixels; // row by row
};

// An ellipse. Its middle and its radii are shares of the picture's sides.
struct Ellipse {
  double x = 0.5;
  double y = 0.5;
  double radius_x = 0.42;
  double radius_y = 0.42;
};

// Draws shapes on transparent ground, with a white spot at the upper left, so that a turned picture shows.
Picture Draw(int width, int height, Colour colour, std::span<const Ellipse> shapes);
Picture DrawFace(int width, int height, Colour colour);

base::Bytes MakePng(const Picture& picture);

// The game's codes for the formats of its textures.
enum class TextureFormat : std::uint32_t {
  kPalette16 = 0x00,
  kPalette256 = 0x01,
  kIntensity = 0x42,
  kRgb565 = 0x44,
  kRgba8 = 0x45,
  kRgb5a3 = 0x90,
  kCompressed = 0xB0,
};

// Makes a texture file.
base::Bytes MakeTexture(const Picture& picture, TextureFormat format);

// Makes the pixels alone, without a texture's header, for banners and icons.
base::Bytes Rgb5a3Pixels(const Picture& picture);

// A picture of 8-bit indices into a palette of 256 RGB5A3 colours.
struct PalettePixels {
  base::Bytes indices;
  base::Bytes palette;
};
PalettePixels MakePalettePixels(const Picture& picture);

} // namespace testkit
