/*
 * Builds memory card files and whole card images in memory, with their numbers in big-endian
 * order. A file is a raw directory entry, read by the engine's own parser, beside data padded to
 * blocks. An image places such files at block numbers that the caller picks. The checksums come
 * last, since they cover the finished tables.
 */
#include "testkit/cards.h"

#include <algorithm>

namespace testkit {

using engine::memcard::CardFile;
using engine::memcard::kBlockSize;
using engine::memcard::kEntrySize;

namespace {

// The comment's 64 bytes lie inside the first block, so even the smallest padded file has room for
// them.
constexpr std::uint32_t kCommentOffset = 0x1000;

void Put16(base::Bytes& bytes, std::size_t at, std::uint16_t value) {
  base::PutNumber<std::endian::big>(std::span(bytes), at, value);
}

} // namespace

CardFile MakeCardFile(std::string_view game_code, std::string_view file_name, base::Bytes data,
                      std::string_view comment) {
  // Rounds up, and to one block at least: empty data takes one block, and a block plus one byte
  // takes two.
  data.resize(std::max<std::size_t>((data.size() + kBlockSize - 1) / kBlockSize, 1) * kBlockSize);
  if (!comment.empty()) {
    // fill_n returns the end of what it cleared, so 64 back is the start. The text is cut at 32
    // bytes, and the other 32 stay zero.
    const auto lines = std::fill_n(data.begin() + kCommentOffset, 64, std::uint8_t{0}) - 64;
    std::ranges::copy(comment.substr(0, 32), lines);
  }

  base::BigEndianWriter entry;
  entry.Text(game_code).Text("8P").U8(0xFF).U8(2);
  // The name may have 32 characters at most, the width of its field.
  entry.Text(file_name).Zeros(32 - file_name.size());
  entry.U32(700000000).U32(0).U16(1).U16(1).U8(4).U8(0);
  entry.U16(5).U16(static_cast<std::uint16_t>(data.size() / kBlockSize)).U16(0xFFFF);
  entry.U32(comment.empty() ? engine::memcard::kNoComment : kCommentOffset);
  return {engine::memcard::ParseDirEntry(entry.bytes()), std::move(data)};
}

void SetEntry(CardFile& file, std::size_t offset, std::string_view bytes) {
  // Replacing the whole entry keeps its parsed members in step with the raw bytes.
  auto raw = file.entry.raw;
  std::ranges::copy(bytes, raw.begin() + static_cast<std::ptrdiff_t>(offset));
  file.entry = engine::memcard::ParseDirEntry(raw);
}

base::Bytes MakeCardImage(const std::vector<PlacedFile>& files, std::uint16_t mbit) {
  base::Bytes image(mbit * 16 * kBlockSize);
  Put16(image, 0x22, mbit);
  for (const std::size_t copy : {1, 2}) {
    // Copy 1 has its directory in block 1 and its links in block 3, copy 2 in blocks 2 and 4.
    const std::size_t directory = copy * kBlockSize, links = (copy + 2) * kBlockSize;
    std::fill_n(image.begin() + static_cast<std::ptrdiff_t>(directory), 127 * kEntrySize, std::uint8_t{0xFF});
    for (std::size_t i = 0; i < files.size(); ++i) {
      const auto& [file, blocks] = files[i];
      const std::size_t entry = directory + i * kEntrySize;
      std::ranges::copy(file.entry.raw, image.begin() + static_cast<std::ptrdiff_t>(entry));
      // The first block is the one on this card, not the one that MakeCardFile wrote. A file
      // without blocks throws here.
      Put16(image, entry + 0x36, blocks.at(0));
      for (std::size_t b = 0; b < blocks.size(); ++b) {
        // Each block's slot names the next block, and 0xFFFF ends the chain: for blocks 5 and 9,
        // slot 5 holds 9 and slot 9 holds 0xFFFF.
        Put16(image, links + 2 * blocks[b], b + 1 < blocks.size() ? blocks[b + 1] : 0xFFFF);
        const base::ByteView content = base::ByteView(file.data).subspan(b * kBlockSize, kBlockSize);
        std::ranges::copy(content, image.begin() + static_cast<std::ptrdiff_t>(blocks[b] * kBlockSize));
      }
    }
    SealCardTable(image, copy);
    SealCardTable(image, copy + 2);
  }
  return image;
}

void SealCardTable(base::Bytes& image, std::size_t block) {
  const std::size_t start = block * kBlockSize;
  // A directory has its sums behind the 0x1FFC bytes that they cover, an allocation table in the 4
  // bytes before them.
  const bool directory = block < 3;
  const auto sums = engine::memcard::CardChecksum(base::ByteView(image).subspan(start + (directory ? 0 : 4), 0x1FFC));
  Put16(image, start + (directory ? 0x1FFC : 0), sums.sum);
  Put16(image, start + (directory ? 0x1FFE : 2), sums.inverse);
}

} // namespace testkit
