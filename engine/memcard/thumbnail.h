// Makes a small picture for a save, keeps it as a PNG file and reads it back.
#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <string>

namespace engine::memcard::thumbnail {

// The pixels stand in rows from top to bottom, with four bytes R, G, B, A each. An empty picture has a width and height
// of 0.
struct Picture {
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  base::Bytes pixels;
};

// Makes a picture at most 256 pixels wide. Each of its pixels is the mean of those that it stands for. `pixels` holds
// width x height x 4 bytes.
Picture Shrink(const std::uint8_t* pixels, std::uint32_t width, std::uint32_t height);

// Encodes the picture without its alpha. Returns nothing when the picture is empty or has too few pixels.
base::Bytes EncodePng(const Picture& picture);

// Takes 8-bit RGB and RGBA, not interlaced, up to 8192 x 8192. Accepts a picture with a wrong checksum.
bool DecodePng(base::ByteView png, Picture& out, std::string& error, bool keep_alpha);

bool WriteFile(const std::filesystem::path& path, const Picture& picture, std::string& error);
bool ReadFile(const std::filesystem::path& path, Picture& out, std::string& error, bool keep_alpha);

} // namespace engine::memcard::thumbnail
