/*
 * Reads PNG files into rows of 8-bit RGBA and writes pictures back as PNG. Decoding first gathers
 * the needed chunks, then inflates the joined data, undoes each row's filter with the help of the
 * row above, and turns its pixels into colours. Encoding goes the other way with one fixed filter
 * for all rows. The size checks come before the pixel loop, which relies on them for its indices.
 */
#include "engine/formats/n3ds/picture/image.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/picture/zlib_stream.h"
#include "engine/formats/png.h"
#include "engine/formats/texel.h"

#include <algorithm>

namespace n3ds {
namespace {

using cmr::fail;
using engine::formats::kPngSignature;
using engine::formats::PngColour;

constexpr std::uint64_t kChunkFrame = 12; // length, type and checksum
constexpr std::uint64_t kHeaderSize = 13;
constexpr std::uint8_t kSubFilter = 1, kLastFilter = 4;

enum ColourType : std::uint8_t { kGrey = 0, kRgb = 2, kIndexed = 3, kGreyAlpha = 4, kRgba = 6 };

struct Header {
  std::int32_t width = 0;
  std::int32_t height = 0;
  std::uint8_t depth = 0;
  std::uint8_t colour_type = 0;
  std::uint8_t interlace = 0;

  // A header that is too short has no size.
  static Header read(base::BigEndian in) {
    if (in.size() < kHeaderSize) return {};
    return {in.I32(0), in.I32(4), in.U8(8), in.U8(9), in.U8(12)};
  }
};

// The palette and alphas are views into the file, so the file must outlive them. The compressed
// data is copied, because it may be split over several IDAT chunks that form one stream.
struct Chunks {
  // Stays zero when no IHDR chunk is found, and png_decode then rejects the size.
  Header header;
  base::ByteView palette;
  base::ByteView alphas; // the alphas of the palette's colours
  base::Bytes compressed;
};

Chunks read_chunks(base::BigEndian in) {
  Chunks chunks;
  // A chunk holds its length, type, data and checksum, in this order. An IHDR at 8 with 13 bytes
  // of data puts the next chunk at 8 + 12 + 13 = 33.
  for (std::uint64_t at = kPngSignature.size(); in.Holds(at, kChunkFrame);) {
    // Held in 64 bits, so that adding the frame to the largest 32-bit length can't wrap.
    const std::uint64_t length = in.U32(at);
    if (!in.Holds(at, kChunkFrame + length)) fail("PNG chunk cut");
    const std::string_view type = in.Text(at + 4, 4);
    const base::ByteView data = in.Slice(at + 8, length);
    if (type == "IEND") break;
    if (type == "IHDR") chunks.header = Header::read(base::BigEndian(data));
    if (type == "PLTE") chunks.palette = data;
    if (type == "tRNS") chunks.alphas = data;
    if (type == "IDAT") chunks.compressed.insert(chunks.compressed.end(), data.begin(), data.end());
    at += kChunkFrame + length;
  }
  return chunks;
}

// Gives bytes for each pixel at 8 bits a part. It throws for unknown types, so colour_of can take
// its default case for indexed pixels.
std::size_t pixel_size(std::uint8_t colour_type) {
  switch (colour_type) {
  case kGrey:
  case kIndexed:
    return 1;
  case kGreyAlpha:
    return 2;
  case kRgb:
    return 3;
  case kRgba:
    return 4;
  default:
    fail("PNG colour type not supported");
  }
}

// Colours beyond the list of alphas are opaque, and an index beyond the palette gives black. A
// palette of 9 bytes has the indices 0 to 2.
engine::formats::Texel palette_colour(const Chunks& chunks, std::size_t index) {
  const std::uint8_t alpha = index < chunks.alphas.size() ? chunks.alphas[index] : 255;
  if (index >= chunks.palette.size() / 3) return {0, 0, 0, alpha};
  return {chunks.palette[3 * index], chunks.palette[3 * index + 1], chunks.palette[3 * index + 2], alpha};
}

engine::formats::Texel colour_of(const Chunks& chunks, const std::uint8_t* pixel) {
  switch (chunks.header.colour_type) {
  case kGrey:
    return {pixel[0], pixel[0], pixel[0], 255};
  case kGreyAlpha:
    return {pixel[0], pixel[0], pixel[0], pixel[1]};
  case kRgb:
    return {pixel[0], pixel[1], pixel[2], 255};
  case kRgba:
    return {pixel[0], pixel[1], pixel[2], pixel[3]};
  default:
    return palette_colour(chunks, pixel[0]);
  }
}

} // namespace

Image8 png_decode(base::ByteView file) {
  if (file.size() < kPngSignature.size() + kChunkFrame + kHeaderSize ||
      !std::ranges::equal(file.first(kPngSignature.size()), kPngSignature))
    fail("not a PNG");
  const Chunks chunks = read_chunks(base::BigEndian(file));
  const Header& header = chunks.header;
  if (header.width <= 0 || header.height <= 0 || header.depth != 8 || header.interlace != 0)
    fail("PNG kind not supported (8 bit, not interlaced only)");
  const auto width = static_cast<std::size_t>(header.width), height = static_cast<std::size_t>(header.height);
  const std::size_t pixel = pixel_size(header.colour_type), row_size = width * pixel;
  base::Bytes rows = zlib_inflate(chunks.compressed);
  // Each row has one filter byte in front. Two RGBA pixels take 9 bytes, so 26 bytes hold only 2
  // rows and are too short for 3. Dividing avoids a product that could overflow, and the check
  // comes before the picture's memory is taken.
  if (rows.size() / (row_size + 1) < height) fail("PNG data short");

  Image8 picture{header.width, header.height, 4, base::Bytes(width * height * 4)};
  std::uint8_t* out = picture.pixels.data();
  // The first row has none above it and is filtered against zeros.
  const base::Bytes nothing(row_size);
  base::ByteView above = nothing;
  for (std::size_t y = 0; y < height; ++y) {
    const std::uint8_t filter = rows[y * (row_size + 1)];
    if (filter > kLastFilter) fail("PNG filter");
    const std::span row = std::span(rows).subspan(y * (row_size + 1) + 1, row_size);
    // The row is restored in place, since the next row needs its restored bytes as the row above.
    engine::formats::Unfilter(filter, row, above, pixel);
    for (std::size_t x = 0; x < row_size; x += pixel) out = std::ranges::copy(colour_of(chunks, &row[x]), out).out;
    above = row;
  }
  return picture;
}

// The picture must have 3 or 4 channels and hold width * height * channels bytes.
base::Bytes png_encode(const Image8& picture) {
  const auto width = static_cast<std::uint32_t>(picture.width), height = static_cast<std::uint32_t>(picture.height);
  const auto pixel = static_cast<std::size_t>(picture.channels);
  const std::size_t row_size = width * pixel;
  base::Bytes rows;
  rows.reserve(height * (row_size + 1));
  for (std::size_t y = 0; y < height; ++y) {
    const std::uint8_t* const row = picture.pixels.data() + y * row_size;
    rows.push_back(kSubFilter);
    // Stores each byte's difference from the same part of the pixel to its left, modulo 256. After
    // 200, a 10 is stored as 66, and reading adds 200 + 66 = 266, which wraps back to 10. The
    // first pixel is stored as it is.
    for (std::size_t i = 0; i < row_size; ++i)
      rows.push_back(static_cast<std::uint8_t>(row[i] - (i < pixel ? 0 : row[i - pixel])));
  }
  return engine::formats::MakePng(width, height, pixel == 4 ? PngColour::kRgba : PngColour::kRgb, zlib_deflate(rows));
}

} // namespace n3ds
