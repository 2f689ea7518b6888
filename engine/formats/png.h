// What the readers and writers of PNG files share. Compression is theirs.
#pragma once

#include "base/bytes.h"

#include <array>

namespace engine::formats {

inline constexpr std::array<std::uint8_t, 8> kPngSignature = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};

// The numbers are those of PNG files; both kinds have 8 bits a part.
enum class PngColour : std::uint8_t { kRgb = 2, kRgba = 6 };

// `data` is a zlib stream of the rows, each behind the number of its filter.
base::Bytes MakePng(std::uint32_t width, std::uint32_t height, PngColour colour, base::ByteView data);

// Turns a stored row into its bytes, given the row above and the size of a pixel. Unknown filters leave it as it is.
void Unfilter(std::uint8_t filter, std::span<std::uint8_t> row, base::ByteView above, std::size_t pixel);

} // namespace engine::formats
