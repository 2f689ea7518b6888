/*
 * Checks a PNG picture without keeping its pixels. `Picture::Check` tests the signature and
 * header, walks the chunks up to the end chunk, then unpacks the picture data just to count its
 * bytes. The order matters: the header check sets where the later chunks begin, the walk tests the
 * bounds and checksum of each chunk and notes the end, and the unpacking goes over the same chunks
 * without testing them again. The first fault is reported and ends the check.
 */
#include "engine/modcheck/contents.h"
#include "engine/modcheck/shared.h"
#include "engine/zip/inflater.h"

#include <cinttypes>

namespace engine::modcheck {
namespace {

using namespace std::string_view_literals;

constexpr std::string_view kSignature = "\x89PNG\r\n\x1A\n"sv;
constexpr std::uint64_t kChunkFrame = 12; // the length, the type and the checksum
constexpr std::uint64_t kMostPictureData = std::uint64_t{1} << 30;

enum ColourType : std::uint8_t { kGrey = 0, kColour = 2, kPalette = 3, kGreyAlpha = 4, kColourAlpha = 6 };

struct Chunk {
  std::string_view type;
  base::ByteView data;
  std::uint64_t end = 0; // where the next chunk begins
};

// The fields stand in the order of the header chunk, because `CheckHeader` fills them by position.
struct Header {
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  std::uint8_t depth = 0;
  std::uint8_t colour = 0;
  std::uint8_t compression = 0;
  std::uint8_t filter = 0;
  std::uint8_t interlace = 0;

  // A palette index takes at most 8 bits, and the colour types with several channels need 8 or 16
  // bits for each.
  bool IsInPng() const {
    if (compression != 0 || filter != 0 || interlace > 1) return false;
    const bool is_byte = depth == 8 || depth == 16;
    const bool is_part = depth == 1 || depth == 2 || depth == 4;
    switch (colour) {
    case kGrey:
      return is_part || is_byte;
    case kPalette:
      return is_part || depth == 8;
    case kColour:
    case kGreyAlpha:
    case kColourAlpha:
      return is_byte;
    default:
      return false;
    }
  }

  std::uint64_t Channels() const {
    switch (colour) {
    case kColour:
      return 3;
    case kGreyAlpha:
      return 2;
    case kColourAlpha:
      return 4;
    default:
      return 1;
    }
  }

  // Each row takes one byte more, for the number of its filter.
  std::uint64_t RowsSize(std::uint64_t columns, std::uint64_t rows) const {
    // The bits of a row are rounded up to bytes: 10 grey pixels of 1 bit take (10 + 7) / 8 = 2
    // bytes, 3 with the filter. An interlace pass without columns has no rows at all, so their
    // filter bytes must not count.
    return columns == 0 ? 0 : rows * (1 + (columns * Channels() * depth + 7) / 8);
  }

  std::uint64_t UnpackedSize() const {
    if (interlace == 0) return RowsSize(width, height);
    struct Pass {
      std::uint32_t left, top, right_step, down_step;
    };
    constexpr Pass kPasses[] = {{0, 0, 8, 8}, {4, 0, 8, 8}, {0, 4, 4, 8}, {2, 0, 4, 4},
                                {0, 2, 2, 4}, {1, 0, 2, 2}, {0, 1, 1, 2}};
    std::uint64_t size = 0;
    for (const Pass& pass : kPasses) {
      // Rounds up to the columns and rows that the pass hits: with a width of 5 the second pass
      // has (5 + 7 - 4) / 8 = 1 column, with 4 it has none.
      size += RowsSize((width + pass.right_step - 1 - pass.left) / pass.right_step,
                       (height + pass.down_step - 1 - pass.top) / pass.down_step);
    }
    return size;
  }
};

class Picture {
public:
  Picture(const std::string& path, base::ByteView bytes, const SafetyLimits& limits, Report& report)
      : path_(path), in_(bytes), limits_(limits), report_(report) {}

  const Header& header() const { return header_; }

  bool Check() {
    // This is 8 + 12 + 13 bytes. It also lets `TestChunk` read the length of the first chunk.
    constexpr std::uint64_t kLeast = 33; // the signature and the chunk with the header
    if (in_.size() < kLeast || in_.Text(0, kSignature.size()) != kSignature) {
      return Damaged("it does not start like a PNG file");
    }
    return CheckHeader() && CheckChunks() && CheckPictureData();
  }

private:
  bool Damaged(const std::string& reason) {
    report_.Problem("png-damaged", path_, 0, "this PNG picture is damaged: " + reason);
    return false;
  }
  bool Unsafe(const char* code, std::string text) {
    report_.Unsafe(Severity::problem, code, path_, 0, std::move(text));
    return false;
  }

  // Takes a chunk apart that `TestChunk` has passed.
  Chunk ChunkAt(std::uint64_t offset) const {
    const std::uint64_t length = in_.U32(offset);
    const base::ByteView type = in_.Slice(offset + 4, 4);
    return {{reinterpret_cast<const char*>(type.data()), type.size()},
            in_.Slice(offset + 8, length),
            offset + kChunkFrame + length};
  }

  // Needs 12 readable bytes at the offset, as it reads the length before it tests the bounds; its
  // callers see to that.
  bool TestChunk(std::uint64_t offset) {
    const std::uint64_t length = in_.U32(offset);
    // PNG limits a length to 31 bits. The sum is made in 64 bits and can't wrap.
    if (length > 0x7FFFFFFF || !in_.Holds(offset, kChunkFrame + length)) {
      return Damaged("a chunk runs past the end of the file");
    }
    // The checksum covers the type and the data but not the length.
    const base::ByteView summed = in_.Slice(offset + 4, 4 + length);
    if (Crc32(summed.data(), summed.size(), 0) != in_.U32(offset + 8 + length)) {
      // The type has no terminating zero, so the precision keeps the output to its four bytes.
      return Damaged(Fmt("the chunk %.4s has a wrong checksum", reinterpret_cast<const char*>(summed.data())));
    }
    return true;
  }

  bool CheckHeader() {
    if (!TestChunk(kSignature.size())) return false;
    const Chunk chunk = ChunkAt(kSignature.size());
    if (chunk.type != "IHDR" || chunk.data.size() != 13) return Damaged("the first chunk is not a proper header");

    const base::BigEndian in(chunk.data);
    header_ = {in.U32(0), in.U32(4), in.U8(8), in.U8(9), in.U8(10), in.U8(11), in.U8(12)};
    const std::uint32_t side = limits_.max_picture_side;
    // The product needs 64 bits: 70,000 x 70,000 is more than 32 bits hold.
    if (header_.width == 0 || header_.height == 0 || header_.width > side || header_.height > side ||
        std::uint64_t{header_.width} * header_.height > limits_.max_picture_pixels) {
      return Unsafe("png-too-big", Fmt("this picture is %u x %u; the most the port accepts is %u on a side and %" PRIu64
                                       " million pixels",
                                       header_.width, header_.height, side, limits_.max_picture_pixels >> 20));
    }
    if (!header_.IsInPng()) return Damaged("the header has a colour type, bit depth or method that PNG doesn't have");
    first_data_chunk_ = chunk.end;
    return true;
  }

  // Checks the chunks up to the end chunk.
  bool CheckChunks() {
    bool has_palette = false;
    std::uint64_t picture_data = 0;
    std::uint64_t offset = first_data_chunk_;
    for (;;) {
      // Each chunk takes at least 12 bytes, so the offset grows and the loop stops here at the
      // latest when the end chunk is missing.
      if (!in_.Holds(offset, kChunkFrame)) return Damaged("it has no end chunk");
      if (!TestChunk(offset)) return false;
      const Chunk chunk = ChunkAt(offset);
      if (chunk.type == "IEND") break;
      if (chunk.type == "PLTE") has_palette = true;
      if (chunk.type == "IDAT") picture_data += chunk.data.size();
      if (picture_data > kMostPictureData) return Damaged("too much picture data");
      offset = chunk.end;
    }
    end_chunk_ = offset;
    if (ChunkAt(offset).end != in_.size()) {
      report_.Warn("png-trailing", path_, 0, "there are extra bytes after the end of this PNG picture");
    }
    return header_.colour != kPalette || has_palette || Damaged("it needs a palette and has none");
  }

  bool CheckPictureData() {
    const std::uint64_t expected = header_.UnpackedSize();
    std::uint64_t unpacked = 0;
    zip::Inflater inflater(zip::Wrapping::kZlib);
    if (!inflater.started()) return Damaged("(the checker could not start unpacking)");
    // Counts the bytes and drops them; gives false once they exceed what the header calls for.
    const auto count = [&](base::ByteView piece) {
      unpacked += piece.size();
      return unpacked <= expected;
    };

    bool sound = true;
    for (std::uint64_t offset = first_data_chunk_; sound && offset < end_chunk_;) {
      const Chunk chunk = ChunkAt(offset);
      // All IDAT chunks together hold one zlib stream, so a single inflater takes them in file
      // order.
      if (chunk.type == "IDAT") sound = inflater.Unpack(chunk.data, count);
      offset = chunk.end;
    }
    // Asked before `sound`, so that too much data is reported as a bomb and not as data that can't
    // be unpacked.
    if (unpacked > expected) {
      return Unsafe("png-bomb", "the picture data unpacks to more than the header says (a decompression bomb or a "
                                "damaged file)");
    }
    if (!sound || !inflater.finished()) return Damaged("the picture data can't be unpacked");
    // The sizes must match exactly: a 2 x 2 picture in 8-bit colour needs 2 * (1 + 6) = 14 bytes.
    if (unpacked == expected) return true;
    return Damaged(Fmt("the picture data is %" PRIu64 " bytes, a %u x %u picture needs %" PRIu64, unpacked,
                       header_.width, header_.height, expected));
  }

  const std::string& path_;
  base::BigEndian in_;
  const SafetyLimits& limits_;
  Report& report_;
  Header header_;
  std::uint64_t first_data_chunk_ = 0;
  std::uint64_t end_chunk_ = 0;
};

} // namespace

// Either pointer may be null. Both targets stay untouched when the check fails.
bool CheckPng(const std::string& path, base::ByteView bytes, const SafetyLimits& limits, Report& report,
              std::uint32_t* width, std::uint32_t* height) {
  Picture picture(path, bytes, limits, report);
  if (!picture.Check()) return false;
  if (width != nullptr) *width = picture.header().width;
  if (height != nullptr) *height = picture.header().height;
  return true;
}

} // namespace engine::modcheck
