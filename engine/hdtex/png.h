// Writes pictures as PNG files without compressing them, which is fast and still opens everywhere.
#pragma once

#include "base/bytes.h"

#include <filesystem>

namespace engine::hdtex {

// `rgba` holds width x height x 4 bytes, the top row first.
base::Bytes EncodePngRgba(std::uint32_t width, std::uint32_t height, const std::uint8_t* rgba);

// Makes the folder if need be. When the picture is empty or can't be written, the result is false and the old file
// stays.
bool WritePngRgba(const std::filesystem::path& file, std::uint32_t width, std::uint32_t height,
                  const std::uint8_t* rgba);

} // namespace engine::hdtex
