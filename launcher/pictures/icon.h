// Decodes small pictures from the console's textures, cuts and frames them for icons and backgrounds, and writes icon
// files. Every function takes an empty picture too.
#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <vector>

namespace launcher::icon {

// A picture in rows from the top. A pixel has four bytes, R, G, B and A, and its colours aren't multiplied by the
// alpha.
struct Image {
  int width = 0;
  int height = 0;
  base::Bytes pixels;

  bool empty() const { return width <= 0 || height <= 0; }
};

// Both decode a texture of the console. Pixels for which there are no bytes are transparent.
Image DecodeRGB5A3(base::ByteView texels, int width, int height);
Image DecodeCI8(base::ByteView indices, base::ByteView palette, int width, int height);
// Decodes a texture file of the game. The picture is empty when the file's header or size is wrong.
Image DecodeJnTexture(base::ByteView file);

// Cuts out a rectangle, or the part of it that lies in the picture.
Image Crop(const Image& image, int x, int y, int width, int height);
// Makes the black behind a picture transparent: pixels darker than `level` fade, the others keep their alpha.
Image AlphaFromBrightness(const Image& image, int level);

// These three cut out a square: around what is visible, around the whole picture, around the head of a figure.
Image Trim(const Image& image);
Image Square(const Image& image);
Image FocusTop(const Image& image);

Image Scale2x(const Image& image);
Image Scale3x(const Image& image);
// Enlarges pixel art with sharp edges, until its longer side is `size`.
Image UpscaleTo(const Image& image, int size);
Image Shrink(const Image& image, int width, int height);

// Makes an application icon of 256 pixels, with the picture on a plate.
Image Framed(const Image& image, int picture_size);
// Makes an icon's sizes from 16 to 256 pixels. `small` serves those up to 32, unless it is null or empty.
std::vector<Image> IconSizes(const Image& image, const Image* small);
bool WriteIco(const std::filesystem::path& file, const std::vector<Image>& images);

} // namespace launcher::icon
