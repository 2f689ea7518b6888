/*
 * Builds PNG files whose pixels are stored instead of compressed. The pixels go through
 * UnfilteredRows and Store to MakePng, and WritePngRgba puts the result on disk. The length of the
 * zlib stream depends on the width and height alone.
 */
#include "engine/hdtex/png.h"

#include "base/files.h"
#include "engine/formats/png.h"

#include <zlib.h>

#include <algorithm>

namespace engine::hdtex {
namespace {

// The length field of a stored block has 16 bits.
constexpr std::size_t kLongestStoredBlock = 65535;

// Puts a byte in front of each row, which says that the row isn't filtered.
base::Bytes UnfilteredRows(std::uint32_t width, std::uint32_t height, const std::uint8_t* rgba) {
  const std::size_t row_size = std::size_t{width} * 4;
  base::Bytes rows;
  rows.reserve((row_size + 1) * height);
  for (std::size_t y = 0; y < height; ++y) {
    rows.push_back(0);
    rows.insert(rows.end(), rgba + y * row_size, rgba + (y + 1) * row_size);
  }
  return rows;
}

// Makes a zlib stream that holds the data as it is.
base::Bytes Store(base::ByteView data) {
  const auto checksum = static_cast<std::uint32_t>(adler32_z(adler32_z(0, nullptr, 0), data.data(), data.size()));
  base::LittleEndianWriter stream;
  stream.U8(0x78).U8(0x01);
  bool is_last = false;
  // Runs at least once, so that even empty data gets the last block that a stream must end with.
  while (!is_last) {
    const base::ByteView block = data.first(std::min(data.size(), kLongestStoredBlock));
    data = data.subspan(block.size());
    is_last = data.empty();
    const auto length = static_cast<std::uint16_t>(block.size());
    // The first byte is 1 for the last block and 0 for others; its remaining bits, all 0, say
    // "stored". The length and its complement are little-endian, unlike the checksum at the end.
    stream.U8(is_last).U16(length).U16(static_cast<std::uint16_t>(~length)).Add(block);
  }
  return stream.Add(base::BigEndianWriter().U32(checksum).bytes()).Take();
}

} // namespace

base::Bytes EncodePngRgba(std::uint32_t width, std::uint32_t height, const std::uint8_t* rgba) {
  return formats::MakePng(width, height, formats::PngColour::kRgba, Store(UnfilteredRows(width, height, rgba)));
}

bool WritePngRgba(const std::filesystem::path& file, std::uint32_t width, std::uint32_t height,
                  const std::uint8_t* rgba) {
  if (rgba == nullptr || width == 0 || height == 0) return false;
  std::error_code no_folder;
  // The error isn't looked at, since the result depends on the write below.
  std::filesystem::create_directories(file.parent_path(), no_folder);
  return !base::ReplaceFileUnflushed(file, EncodePngRgba(width, height, rgba));
}

} // namespace engine::hdtex
