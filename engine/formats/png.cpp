#include "engine/formats/png.h"

#include <zlib.h>

namespace engine::formats {
namespace {

constexpr std::uint8_t kSignature[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
constexpr std::uint8_t kBitDepth = 8;

void AddChunk(base::BigEndianWriter& file, std::string_view type, base::ByteView data) {
  file.U32(static_cast<std::uint32_t>(data.size()));
  const std::size_t checked_from = file.size();
  file.Text(type).Add(data);
  const base::ByteView checked = base::ByteView(file.bytes()).subspan(checked_from);
  file.U32(static_cast<std::uint32_t>(crc32_z(0, checked.data(), checked.size())));
}

} // namespace

base::Bytes MakePng(std::uint32_t width, std::uint32_t height, PngColour colour, base::ByteView data) {
  base::BigEndianWriter header, file;
  header.U32(width).U32(height).U8(kBitDepth).U8(static_cast<std::uint8_t>(colour));
  header.Zeros(3); // deflate, no filter method, not interlaced
  file.Add(kSignature);
  AddChunk(file, "IHDR", header.bytes());
  AddChunk(file, "IDAT", data);
  AddChunk(file, "IEND", {});
  return file.Take();
}

} // namespace engine::formats
