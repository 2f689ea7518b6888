/*
 * Finds the first byte of a pixel from its row and column and copies rectangles between pictures
 * one row at a time, without any check of their bounds.
 */
#include "engine/formats/cmr/picture/blocks.h"

#include <algorithm>

namespace cmr {
namespace {

constexpr std::ptrdiff_t kPixelSize = 4;

template <typename Picture>
auto pixel_at(Picture& picture, int x, int y) {
  // The row is widened before the multiplication, so the offset is not limited to the range of
  // int.
  return picture.pixels.begin() + (std::ptrdiff_t{y} * picture.width + x) * kPixelSize;
}

} // namespace

Rgba transparent_picture(int width, int height) {
  // Zero bytes make every pixel black with alpha 0.
  return {width, height, base::Bytes(static_cast<std::size_t>(kPixelSize * width * height))};
}

Rgba cut_out(const Rgba& picture, const Block& block) {
  Rgba piece = transparent_picture(block.width, block.height);
  for (int y = 0; y < block.height; ++y)
    std::copy_n(pixel_at(picture, block.left, block.top + y), block.width * kPixelSize, pixel_at(piece, 0, y));
  return piece;
}

void paste(Rgba& picture, const Rgba& piece, int left, int top) {
  for (int y = 0; y < piece.height; ++y)
    std::copy_n(pixel_at(piece, 0, y), piece.width * kPixelSize, pixel_at(picture, left, top + y));
}

} // namespace cmr
