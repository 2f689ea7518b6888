#include "engine/memcard/thumbnail.h"

#include "base/files.h"
#include "engine/formats/png.h"

#include <algorithm>
#include <array>
#include <optional>
#include <zlib.h>

namespace engine::memcard::thumbnail {
namespace {

using formats::kPngSignature;

constexpr std::uint32_t kWidest = 256;
constexpr std::uint32_t kLargestSide = 8192;
constexpr std::uint64_t kLongestFile = 512 << 20; // far beyond the largest picture that is taken
constexpr std::uint32_t kHeaderSize = 13;
constexpr std::uint32_t kChunkFrame = 12; // length, type and checksum
constexpr std::uint8_t kRgb = 2, kRgba = 6;

struct Header {
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  std::uint8_t depth = 0;
  std::uint8_t type = 0;
  std::uint8_t interlace = 0;

  bool Taken() const {
    return width - 1 < kLargestSide && height - 1 < kLargestSide && depth == 8 && (type == kRgb || type == kRgba) &&
           interlace == 0;
  }
};

// Collects the header and the compressed pixels up to the end of the picture or the first chunk that doesn't fit.
void ReadChunks(base::ByteView png, Header& header, base::Bytes& compressed) {
  const base::BigEndian in(png);
  for (std::uint64_t at = kPngSignature.size(); in.Holds(at, kChunkFrame);) {
    const std::uint32_t length = in.U32(at);
    if (!in.Holds(at, std::uint64_t{length} + kChunkFrame)) return;
    const std::string_view type = in.Text(at + 4, 4);
    const std::uint64_t data = at + 8;
    if (type == "IEND") return;
    if (type == "IHDR" && length >= kHeaderSize) {
      header = {in.U32(data), in.U32(data + 4), in.U8(data + 8), in.U8(data + 9), in.U8(data + 12)};
    } else if (type == "IDAT") {
      const base::ByteView part = in.Slice(data, length);
      compressed.insert(compressed.end(), part.begin(), part.end());
    }
    at += std::uint64_t{length} + kChunkFrame;
  }
}

} // namespace

Picture Shrink(const std::uint8_t* pixels, std::uint32_t width, std::uint32_t height) {
  if (!pixels || width == 0 || height == 0) return {};
  const std::uint64_t w = width, h = height;
  if (width <= kWidest) return {width, height, base::Bytes(pixels, pixels + w * h * 4)};

  const std::uint64_t new_height = std::max<std::uint64_t>((h * kWidest + w / 2) / w, 1);
  Picture out{kWidest, static_cast<std::uint32_t>(new_height), {}};
  out.pixels.reserve(new_height * kWidest * 4);
  for (std::uint64_t i = 0; i < new_height; ++i) {
    const std::uint64_t top = h * i / new_height;
    const std::uint64_t bottom = std::min(std::max(h * (i + 1) / new_height, top + 1), h);
    for (std::uint64_t j = 0; j < kWidest; ++j) {
      const std::uint64_t left = w * j / kWidest, right = std::max(w * (j + 1) / kWidest, left + 1);
      std::array<std::uint64_t, 3> sum{};
      for (std::uint64_t y = top; y < bottom; ++y) {
        for (std::uint64_t x = left; x < right; ++x) {
          for (std::size_t c = 0; c < 3; ++c) sum[c] += pixels[(y * w + x) * 4 + c];
        }
      }
      const std::uint64_t count = std::max<std::uint64_t>((bottom - top) * (right - left), 1);
      for (const std::uint64_t s : sum) out.pixels.push_back(static_cast<std::uint8_t>(s / count));
      out.pixels.push_back(255);
    }
  }
  return out;
}

base::Bytes EncodePng(const Picture& picture) {
  const std::uint64_t count = std::uint64_t{picture.width} * picture.height;
  if (count == 0 || picture.pixels.size() / 4 < count) return {};
  base::Bytes rows;
  rows.reserve(count * 3 + picture.height);
  for (std::uint64_t i = 0; i < count; ++i) {
    if (i % picture.width == 0) rows.push_back(0); // each row begins with the filter "none"
    rows.insert(rows.end(), &picture.pixels[i * 4], &picture.pixels[i * 4] + 3);
  }
  uLongf length = compressBound(rows.size());
  base::Bytes compressed(length);
  if (compress2(compressed.data(), &length, rows.data(), rows.size(), 6) != Z_OK) return {};
  compressed.resize(length);

  return formats::MakePng(picture.width, picture.height, formats::PngColour::kRgb, compressed);
}

bool DecodePng(base::ByteView png, Picture& out, std::string& error, bool keep_alpha) {
  out = {};
  if (png.size() <= 32 || !std::ranges::equal(png.first(kPngSignature.size()), kPngSignature)) {
    error = "not a PNG picture";
    return false;
  }
  Header header;
  base::Bytes compressed;
  ReadChunks(png, header, compressed);
  if (!header.Taken()) {
    error = "a PNG this reader doesn't take (8-bit RGB / RGBA, not interlaced)";
    return false;
  }

  const std::size_t pixel = header.type == kRgba ? 4 : 3;
  const std::size_t row_size = header.width * pixel;
  base::Bytes rows(header.height * (row_size + 1));
  uLongf length = rows.size();
  if (uncompress(rows.data(), &length, compressed.data(), compressed.size()) != Z_OK || length != rows.size()) {
    error = "the picture's data is damaged";
    return false;
  }

  out = {header.width, header.height, {}};
  out.pixels.reserve(std::size_t{header.width} * header.height * 4);
  const base::Bytes nothing(row_size);
  base::ByteView above = nothing;
  for (std::size_t y = 0; y < header.height; ++y) {
    const std::span row = std::span(rows).subspan(y * (row_size + 1) + 1, row_size);
    formats::Unfilter(rows[y * (row_size + 1)], row, above, pixel);
    above = row;
    for (std::size_t x = 0; x < row_size; x += pixel) {
      out.pixels.insert(out.pixels.end(), &row[x], &row[x] + 3);
      out.pixels.push_back(pixel == 4 && keep_alpha ? row[x + 3] : 255);
    }
  }
  return true;
}

bool WriteFile(const std::filesystem::path& path, const Picture& picture, std::string& error) {
  const base::Bytes png = EncodePng(picture);
  if (png.empty()) {
    error = "no picture to keep";
    return false;
  }
  std::error_code problem;
  std::filesystem::create_directories(path.parent_path(), problem);
  base::FileReplacement file(path, ".part");
  file.Write(png);
  if (file.Finish()) {
    error = "could not write the picture file";
    return false;
  }
  problem = file.Commit();
  if (problem) error = "could not move the picture file into place: " + problem.message();
  return !problem;
}

bool ReadFile(const std::filesystem::path& path, Picture& out, std::string& error, bool keep_alpha) {
  out = {};
  std::error_code problem;
  const std::optional<base::Bytes> png = base::ReadFile(path, kLongestFile, problem);
  if (!png) error = "no picture";
  return png && DecodePng(*png, out, error, keep_alpha);
}

} // namespace engine::memcard::thumbnail
