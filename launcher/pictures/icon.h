// Small pictures: decoded from the console's textures, cut and framed for icons and backgrounds, and written as icon
// files. Every function takes any picture, an empty one too.
#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <vector>

namespace launcher::icon {

// Rows from the top, four bytes R, G, B, A a pixel, the colours not multiplied by the alpha.
struct Image {
  int width = 0;
  int height = 0;
  base::Bytes pixels;

  bool empty() const { return width <= 0 || height <= 0; }
};

// Textures of the console lie in tiles; what the bytes don't hold is transparent.
Image DecodeRGB5A3(base::ByteView texels, int width, int height);
Image DecodeCI8(base::ByteView indices, base::ByteView palette, int width, int height);
// A texture file of the game; empty when its header or its size is wrong.
Image DecodeJnTexture(base::ByteView file);

// The part of the rectangle that lies in the picture.
Image Crop(const Image& image, int x, int y, int width, int height);
// Makes a picture on black transparent: from `level` on a pixel keeps its alpha, darker ones fade.
Image AlphaFromBrightness(const Image& image, int level);

// All three give squares: around what is visible, around the whole picture, around the head of a figure.
Image Trim(const Image& image);
Image Square(const Image& image);
Image FocusTop(const Image& image);

Image Scale2x(const Image& image);
Image Scale3x(const Image& image);
// Keeps the edges of pixel art sharp; the longer side becomes `size`.
Image UpscaleTo(const Image& image, int size);
Image Shrink(const Image& image, int width, int height);

// An application icon of 256 pixels with the picture on its plate.
Image Framed(const Image& image, int picture_size);
// From 16 to 256 pixels. `small` serves the sizes up to 32, unless it is null or empty.
std::vector<Image> IconSizes(const Image& image, const Image* small);
bool WriteIco(const std::filesystem::path& file, const std::vector<Image>& images);

} // namespace launcher::icon
