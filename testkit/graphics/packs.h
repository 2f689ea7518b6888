// Makes the files of texture packs.
#pragma once

#include "base/bytes.h"

#include <cstdint>

namespace testkit {

// The offsets of these numbers in a DDS file.
inline constexpr std::size_t kDdsHeight = 12, kDdsWidth = 16, kDdsLevels = 28, kDdsFourCc = 84, kDdsCaps = 108;

// Makes a picture in BC1 of one RGB565 colour.
base::Bytes MakeBc1Dds(std::uint32_t width, std::uint32_t height, std::uint32_t levels, std::uint16_t color = 0xF81F);
// Makes one level of zeros behind an extended header.
base::Bytes MakeExtendedDds(std::uint32_t width, std::uint32_t height, std::uint32_t dxgi_format, std::size_t size);

// Returns a copy in which a little-endian number is another.
base::Bytes WithNumber(base::Bytes file, std::size_t offset, std::uint32_t number);

} // namespace testkit
