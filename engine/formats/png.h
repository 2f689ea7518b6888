// PNG files around picture data that is already compressed.
#pragma once

#include "base/bytes.h"

namespace engine::formats {

// As PNG numbers them; both with 8 bits a part.
enum class PngColour : std::uint8_t { kRgb = 2, kRgba = 6 };

// `data` is a zlib stream of the rows, each behind the number of its filter.
base::Bytes MakePng(std::uint32_t width, std::uint32_t height, PngColour colour, base::ByteView data);

} // namespace engine::formats
