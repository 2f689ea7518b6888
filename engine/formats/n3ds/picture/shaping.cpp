/*
 * Prepares pictures for use as faces: it resizes them, cuts them to a disc, measures how much of
 * the disc they fill, and centres an icon's visible part in a square. Resizing works on RGBA, so
 * pictures of 3 channels are widened before it and narrowed after it. The other steps reach the
 * alpha at every fourth byte.
 */
#include "engine/formats/n3ds/picture/shaping.h"

#include "engine/formats/cmr/picture/blocks.h"
#include "engine/formats/cmr/picture/lanczos.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace n3ds {
namespace {

using cmr::Rgba;

constexpr int kIconFaceSide = 84;

// Makes a picture without alpha opaque.
Rgba to_rgba(const Image8& image) {
  if (image.channels == 4) return {image.width, image.height, image.pixels};
  Rgba picture{image.width, image.height, base::Bytes(image.pixels.size() / 3 * 4, 255)};
  // Skips each fourth byte, which keeps its 255. Byte 3, the red of the second pixel, goes to 3 +
  // 3 / 3 = 4.
  for (std::size_t i = 0; i < image.pixels.size(); ++i) picture.pixels[i + i / 3] = image.pixels[i];
  return picture;
}

Image8 to_image(Rgba picture, int channels) {
  if (channels == 4) return {picture.width, picture.height, 4, std::move(picture.pixels)};
  Image8 image{picture.width, picture.height, 3, base::Bytes(picture.pixels.size() / 4 * 3)};
  for (std::size_t i = 0; i < image.pixels.size(); ++i) image.pixels[i] = picture.pixels[i + i / 3];
  return image;
}

// Needs 4 channels. Each part is scaled by the alpha and rounded, so 200 at alpha 128 becomes 100,
// and the pixel is then opaque.
Image8 on_black(Image8 picture) {
  for (std::size_t at = 0; at < picture.pixels.size(); at += 4) {
    const float alpha = static_cast<float>(std::exchange(picture.pixels[at + 3], 255)) / 255;
    for (std::uint8_t& part : std::span(picture.pixels).subspan(at, 3))
      part = static_cast<std::uint8_t>(std::min(static_cast<float>(part) / 255 * alpha * 255 + 0.5F, 255.0F));
  }
  return picture;
}

// Tells how much of a pixel the disc covers that touches the picture's sides.
std::uint8_t disc_alpha(int x, int y, double radius) {
  constexpr int kSamples = 8; // in each direction
  int inside = 0;
  for (int j = 0; j < kSamples; ++j) {
    for (int i = 0; i < kSamples; ++i) {
      // Tests the centres of 64 small squares in the pixel. With 32 of them inside, the alpha is
      // 127.5 + 0.5 = 128.
      const double dx = x + (i + 0.5) / kSamples - radius, dy = y + (j + 0.5) / kSamples - radius;
      inside += dx * dx + dy * dy <= radius * radius;
    }
  }
  return static_cast<std::uint8_t>(inside * 255.0 / (kSamples * kSamples) + 0.5);
}

std::optional<cmr::Block> visible_block(const Rgba& picture) {
  // The starting values lie outside the picture, so the first visible pixel replaces them all. If
  // bottom is still -1 at the end, no pixel was visible.
  int left = picture.width, top = picture.height, right = -1, bottom = -1;
  std::size_t pixel = 0;
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      if (picture.pixels[4 * pixel++ + 3] == 0) continue;
      left = std::min(left, x);
      right = std::max(right, x);
      top = std::min(top, y);
      bottom = y;
    }
  }
  if (bottom < 0) return std::nullopt;
  return cmr::Block{left, top, right - left + 1, bottom - top + 1};
}

} // namespace

Image8 pil_resize_lanczos(const Image8& picture, int width, int height) {
  return to_image(cmr::resize_lanczos(to_rgba(picture), width, height), picture.channels);
}

// Takes a picture with 4 channels. The disc is drawn after resizing, so its edge is smoothed at
// the final size.
Image8 round_face(const Image8& picture, int side) {
  Image8 face = pil_resize_lanczos(on_black(picture), side, side);
  std::size_t pixel = 0;
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) face.pixels[4 * pixel++ + 3] = disc_alpha(x, y, side / 2.0);
  }
  return face;
}

// Gives whether the share of pixels with an alpha above 128 lies within the two bounds, which are
// included. Only pixels in the ellipse that touches the picture's sides count, and an empty
// picture fails. The picture needs 4 channels.
bool face_ok(const Image8& picture, double lowest, double highest) {
  std::size_t pixel = 0, total = 0, covered = 0;
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x, ++pixel) {
      if (std::hypot((x + 0.5) / picture.width - 0.5, (y + 0.5) / picture.height - 0.5) > 0.5) continue;
      ++total;
      covered += picture.pixels[4 * pixel + 3] > 128;
    }
  }
  if (total == 0) return false;
  const double share = static_cast<double>(covered) / static_cast<double>(total);
  return lowest <= share && share <= highest;
}

// Leaves the face untouched and gives false when the icon has no visible pixel.
bool box_icon_face(const Image8& icon, Image8* face) {
  const Rgba picture = to_rgba(icon);
  const std::optional<cmr::Block> visible = visible_block(picture);
  if (!visible) return false;
  // The 2 leaves at least one clear pixel on each side. A visible part of 20 by 11 gives a side of
  // 22 and is pasted at (1, 5).
  const int side = std::max(visible->width, visible->height) + 2;
  Rgba square = cmr::transparent_picture(side, side);
  cmr::paste(square, cmr::cut_out(picture, *visible), (side - visible->width) / 2, (side - visible->height) / 2);
  *face = pil_resize_lanczos(to_image(std::move(square), 4), kIconFaceSide, kIconFaceSide);
  return true;
}

} // namespace n3ds
