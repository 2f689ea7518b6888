/*
 * Puts compressed rows into a PNG file of three chunks, and turns filtered rows back into plain
 * bytes. `MakePng` doesn't look into the data it is given.
 */
#include "engine/formats/png.h"

#include <cstdlib>
#include <zlib.h>

namespace engine::formats {
namespace {

constexpr std::uint8_t kBitDepth = 8;

void AddChunk(base::BigEndianWriter& file, std::string_view type, base::ByteView data) {
  file.U32(static_cast<std::uint32_t>(data.size()));
  // The checksum covers the type and the data, but not the length before them.
  const std::size_t checked_from = file.size();
  file.Text(type).Add(data);
  const base::ByteView checked = base::ByteView(file.bytes()).subspan(checked_from);
  file.U32(static_cast<std::uint32_t>(crc32_z(0, checked.data(), checked.size())));
}

int Paeth(int left, int up, int upper_left) {
  const int guess = left + up - upper_left;
  // On a tie, left wins over up, and up over the corner. For left 10, up 20 and corner 15 the
  // guess is 15, and the corner is nearest with distance 0.
  const int to_left = std::abs(guess - left), to_up = std::abs(guess - up), to_corner = std::abs(guess - upper_left);
  if (to_left <= to_up && to_left <= to_corner) return left;
  return to_up <= to_corner ? up : upper_left;
}

} // namespace

base::Bytes MakePng(std::uint32_t width, std::uint32_t height, PngColour colour, base::ByteView data) {
  base::BigEndianWriter header, file;
  header.U32(width).U32(height).U8(kBitDepth).U8(static_cast<std::uint8_t>(colour));
  header.Zeros(3); // deflate, no filter method, not interlaced
  file.Add(kPngSignature);
  AddChunk(file, "IHDR", header.bytes());
  AddChunk(file, "IDAT", data);
  AddChunk(file, "IEND", {});
  return file.Take();
}

void Unfilter(std::uint8_t filter, std::span<std::uint8_t> row, base::ByteView above, std::size_t pixel) {
  for (std::size_t i = 0; i < row.size(); ++i) {
    // `row[i - pixel]` is already decoded, so the bytes must be handled from left to right.
    // `above` must be as long as `row`, with zeros for the first row.
    const int left = i < pixel ? 0 : row[i - pixel], up = above[i], corner = i < pixel ? 0 : above[i - pixel];
    int guess = 0;
    switch (filter) {
    case 1:
      guess = left;
      break;
    case 2:
      guess = up;
      break;
    case 3:
      guess = (left + up) / 2;
      break;
    case 4:
      guess = Paeth(left, up, corner);
      break;
    default:
      return;
    }
    row[i] = static_cast<std::uint8_t>(row[i] + guess);
  }
}

} // namespace engine::formats
