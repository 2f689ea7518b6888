/*
 * Reads and writes PNG files with libpng's simplified interface and turns pictures into SDL
 * textures. Everything here keeps the layout of Image, four bytes a pixel in the order R, G, B, A
 * and rows without gaps, so no step has to rearrange bytes. A failure comes back as an empty
 * picture, false or a null texture.
 */
#include "launcher/pictures/pictures.h"

#include "base/files.h"

#include <png.h>

namespace launcher {
namespace {

constexpr png_uint_32 kLargestSide = 16384;

} // namespace

icon::Image LoadPng(const std::filesystem::path& file) {
  png_image png{};
  png.version = PNG_IMAGE_VERSION;
  icon::Image image;
  if (png_image_begin_read_from_file(&png, file.c_str()) == 0) return {};
  // The sides are checked before memory is taken for them, which limits a picture to 16384 * 16384
  // * 4 bytes, 1 GiB.
  if (png.width <= kLargestSide && png.height <= kLargestSide) {
    png.format = PNG_FORMAT_RGBA;
    image.pixels.resize(PNG_IMAGE_SIZE(png));
    if (png_image_finish_read(&png, nullptr, image.pixels.data(), 0, nullptr) != 0) {
      // The sides are set only after the pixels were read, so a failed read leaves the picture
      // empty.
      image.width = static_cast<int>(png.width);
      image.height = static_cast<int>(png.height);
    }
  }
  png_image_free(&png);
  return image.empty() ? icon::Image{} : image;
}

bool SavePng(const icon::Image& image, const std::filesystem::path& file) {
  if (image.empty()) return false;
  png_image png{};
  png.version = PNG_IMAGE_VERSION;
  png.width = static_cast<png_uint_32>(image.width);
  png.height = static_cast<png_uint_32>(image.height);
  png.format = PNG_FORMAT_RGBA;
  // This is the most that the PNG can need. Writing puts the true length in `size`, and the rest
  // is cut off below.
  base::Bytes bytes(PNG_IMAGE_PNG_SIZE_MAX(png));
  png_alloc_size_t size = bytes.size();
  if (png_image_write_to_memory(&png, bytes.data(), &size, 0, image.pixels.data(), 0, nullptr) == 0) return false;
  bytes.resize(size);
  return !base::ReplaceFileUnflushed(file, bytes);
}

Texture MakeTexture(SDL_Renderer* renderer, const icon::Image& image) {
  if (image.empty()) return nullptr;
  Texture texture(
      SDL_CreateTexture(renderer, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_STATIC, image.width, image.height));
  if (texture == nullptr || !SDL_UpdateTexture(texture.get(), nullptr, image.pixels.data(), image.width * 4)) {
    return nullptr;
  }
  SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
  SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_LINEAR);
  return texture;
}

} // namespace launcher
