/*
 * Works out pictures pixel by pixel from ellipses and encodes them with libpng. The pixels lie row
 * by row without gaps, four bytes each in the order red, green, blue, alpha, so MakePng can hand
 * them over without a copy. A change to the fields of Colour would break that.
 */
#include "testkit/picture.h"

#include <png.h>

namespace testkit {

Picture::Picture(int picture_width, int picture_height)
    : width(picture_width), height(picture_height),
      pixels(static_cast<std::size_t>(picture_width) * static_cast<std::size_t>(picture_height)) {}

Colour Picture::At(int x, int y) const {
  if (x >= width || y >= height) return {};
  return pixels[static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x)];
}

Picture Draw(int width, int height, Colour colour, std::span<const Ellipse> shapes) {
  constexpr Ellipse kSpot = {0.35, 0.3, 0.05, 0.05};
  constexpr Colour kWhite = {255, 255, 255, 255};
  Picture picture(width, height);
  std::size_t pixel = 0;
  for (int row = 0; row < height; ++row) {
    for (int column = 0; column < width; ++column, ++pixel) {
      const auto covered_by = [&](const Ellipse& shape) {
        // Tests the middle of the pixel, hence the 0.5, and scales so that the ellipse becomes a
        // circle of radius 1. In a picture 10 wide, column 5 lies at 0.55, which is about 0.12
        // from the middle of the default ellipse.
        const double x = ((column + 0.5) / width - shape.x) / shape.radius_x;
        const double y = ((row + 0.5) / height - shape.y) / shape.radius_y;
        return x * x + y * y <= 1;
      };
      for (const Ellipse& shape : shapes) {
        // The spot is placed in the picture and not in the shape, and it shows only where a shape
        // covers it. Where shapes overlap, the result is the same, as they share one colour.
        if (covered_by(shape)) picture.pixels[pixel] = covered_by(kSpot) ? kWhite : colour;
      }
    }
  }
  return picture;
}

Picture DrawFace(int width, int height, Colour colour) {
  constexpr Ellipse kFace;
  return Draw(width, height, colour, {&kFace, 1});
}

base::Bytes MakePng(const Picture& picture) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = static_cast<png_uint_32>(picture.width);
  image.height = static_cast<png_uint_32>(picture.height);
  image.format = PNG_FORMAT_RGBA;
  // The macro gives an upper bound for the buffer. The write then sets size to the real length, to
  // which the file is cut below. A failed write gives empty bytes.
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  base::Bytes file(size);
  if (png_image_write_to_memory(&image, file.data(), &size, 0, picture.pixels.data(), 0, nullptr) == 0) return {};
  file.resize(size);
  return file;
}

} // namespace testkit
