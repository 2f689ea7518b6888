// A save's picture: made small, kept as a PNG file and read back.
#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <string>

namespace engine::memcard::thumbnail {

// Rows from top to bottom, four bytes R, G, B, A a pixel. Empty with a width and height of 0.
struct Picture {
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  base::Bytes pixels;
};

// At most 256 pixels wide: each pixel is the mean of those that it stands for. `pixels` holds width x height x 4 bytes.
Picture Shrink(const std::uint8_t* pixels, std::uint32_t width, std::uint32_t height);

// Without the alpha. Empty when the picture is, or has too few pixels.
base::Bytes EncodePng(const Picture& picture);

// Takes 8-bit RGB and RGBA, not interlaced, up to 8192 x 8192. A checksum that is off is no reason to refuse a picture.
bool DecodePng(base::ByteView png, Picture& out, std::string& error, bool keep_alpha);

bool WriteFile(const std::filesystem::path& path, const Picture& picture, std::string& error);
bool ReadFile(const std::filesystem::path& path, Picture& out, std::string& error, bool keep_alpha);

} // namespace engine::memcard::thumbnail
