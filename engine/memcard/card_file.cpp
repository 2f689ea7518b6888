#include "engine/memcard/card_file.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"

#include <algorithm>
#include <fstream>
#include <optional>

namespace engine::memcard {
namespace {

constexpr std::uint32_t kFirstDataBlock = 5;
constexpr std::uint32_t kEntriesPerDirectory = 127;
constexpr std::size_t kMinImageSize = 6 * kBlockSize;
constexpr std::uint32_t kBlocksPerMbit = 16;
constexpr std::size_t kSizeInMbit = 0x22;
constexpr std::uint32_t kLinks = kBlockSize / 2;
constexpr std::uint8_t kFreeEntry = 0xFF;

// A card keeps its directory and its allocation table twice, each copy with checksums and an update counter.
struct Table {
  const char* name;
  std::size_t first_block;
  std::size_t summed_from;
  std::size_t sums;
  std::size_t counter;
};
constexpr std::size_t kSummedSize = 0x1FFC;
constexpr Table kDirectory{"directory", 1, 0, 0x1FFC, 0x1FFA};
constexpr Table kAllocation{"allocation table", 3, 4, 0, 4};

base::BigEndian Block(base::ByteView image, std::size_t number) {
  return base::BigEndian(image.subspan(number * kBlockSize, kBlockSize));
}

// Chooses the copy in force, 0 or 1. Returns nothing when both are damaged.
std::optional<int> ChooseCopy(base::ByteView image, const Table& table, std::vector<std::string>& notes) {
  std::array<bool, 2> valid{};
  std::array<std::uint16_t, 2> counter{};
  for (std::size_t i = 0; i < 2; ++i) {
    const base::BigEndian copy = Block(image, table.first_block + i);
    const CardSums stored{copy.U16(table.sums), copy.U16(table.sums + 2)};
    valid[i] = CardChecksum(copy.Slice(table.summed_from, kSummedSize)) == stored;
    counter[i] = copy.U16(table.counter);
    if (!valid[i]) notes.push_back(base::Fmt("%s copy %zu has a wrong checksum", table.name, i));
  }
  if (!valid[0] && !valid[1]) return std::nullopt;
  if (!valid[0] || !valid[1]) return valid[1] ? 1 : 0;
  // Compare by the difference, because the counters wrap around.
  return static_cast<std::uint16_t>(counter[0] - counter[1]) >= 0x8000 ? 1 : 0;
}

// Follows the chains of one card. No block is handed out twice in one file, and all files together never get more
// blocks than the card has, so that a made-up table can't ask for memory without end.
class Chains {
public:
  Chains(base::ByteView image, base::BigEndian links)
      : image_(image), links_(links), blocks_(static_cast<std::uint32_t>(image.size() / kBlockSize)), left_(blocks_) {}

  // Reads a file's blocks. False, with the block at which the chain breaks, when it does.
  bool Read(const DirEntry& entry, base::Bytes& data, std::uint32_t& broken_at) {
    std::vector<std::uint32_t> chain;
    std::vector<bool> seen(blocks_);
    broken_at = entry.first_block;
    if (entry.block_count > left_) return false;
    while (chain.size() < entry.block_count) {
      if (broken_at < kFirstDataBlock || broken_at >= blocks_ || seen[broken_at]) return false;
      seen[broken_at] = true;
      chain.push_back(broken_at);
      if (chain.size() == entry.block_count) break; // nobody needs the last block's link
      if (broken_at >= kLinks) return false;
      broken_at = links_.U16(2 * broken_at);
    }
    left_ -= entry.block_count;
    data.reserve(chain.size() * kBlockSize);
    for (const std::uint32_t block : chain) {
      const base::ByteView bytes = Block(image_, block).bytes();
      data.insert(data.end(), bytes.begin(), bytes.end());
    }
    return true;
  }

private:
  base::ByteView image_;
  base::BigEndian links_;
  std::uint32_t blocks_;
  std::uint32_t left_;
};

} // namespace

DirEntry ParseDirEntry(base::ByteView bytes) {
  const base::BigEndian in(bytes);
  const auto text = [&](std::size_t offset, std::size_t length) {
    const base::ByteView part = in.Slice(offset, length);
    return std::string(part.begin(), part.end());
  };
  DirEntry entry;
  std::ranges::copy(in.Slice(0, kEntrySize), entry.raw.begin());
  entry.game_code = text(0x00, 4);
  entry.maker_code = text(0x04, 2);
  entry.banner_flags = in.U8(0x07);
  entry.file_name = in.Text(0x08, 32);
  entry.mod_time = in.U32(0x28);
  entry.image_offset = in.U32(0x2C);
  entry.icon_format = in.U16(0x30);
  entry.icon_speed = in.U16(0x32);
  entry.permissions = in.U8(0x34);
  entry.copy_count = in.U8(0x35);
  entry.first_block = in.U16(0x36);
  entry.block_count = in.U16(0x38);
  entry.comment_offset = in.U32(0x3C);
  return entry;
}

CardSums CardChecksum(base::ByteView bytes) {
  const base::BigEndian in(bytes);
  CardSums sums;
  for (std::size_t at = 0; at + 1 < bytes.size(); at += 2) {
    const std::uint16_t word = in.U16(at);
    sums.sum = static_cast<std::uint16_t>(sums.sum + word);
    sums.inverse = static_cast<std::uint16_t>(sums.inverse + (word ^ 0xFFFF));
  }
  if (sums.sum == 0xFFFF) sums.sum = 0;
  if (sums.inverse == 0xFFFF) sums.inverse = 0;
  return sums;
}

bool ReadGci(base::ByteView bytes, CardFile& file, std::string& error) {
  if (bytes.size() < kEntrySize + kBlockSize) {
    error = base::Fmt("too small for a .gci file (%zu bytes)", bytes.size());
    return false;
  }
  DirEntry entry = ParseDirEntry(bytes);
  const std::size_t expected = kEntrySize + entry.block_count * kBlockSize;
  if (entry.block_count == 0 || bytes.size() != expected) {
    error = base::Fmt("not a .gci file: its header says %u blocks (%zu bytes), the file has %zu",
                      unsigned{entry.block_count}, expected, bytes.size());
    return false;
  }
  file.entry = std::move(entry);
  file.data.assign(bytes.begin() + kEntrySize, bytes.end());
  return true;
}

base::Bytes MakeGci(const CardFile& file) {
  base::Bytes bytes;
  bytes.reserve(kEntrySize + file.data.size());
  bytes.assign(file.entry.raw.begin(), file.entry.raw.end());
  bytes.insert(bytes.end(), file.data.begin(), file.data.end());
  return bytes;
}

bool ReadCardImage(base::ByteView bytes, std::vector<CardFile>& files, CardImageInfo& info, std::string& error) {
  files.clear();
  info = {};
  if (bytes.size() % kBlockSize != 0 || bytes.size() < kMinImageSize) {
    error = base::Fmt("not a card image (size %zu isn't a number of 8 KB blocks)", bytes.size());
    return false;
  }
  info.blocks = static_cast<std::uint32_t>(bytes.size() / kBlockSize);
  const std::uint32_t mbit = base::BigEndian(bytes).U16(kSizeInMbit);
  if (mbit != 0 && mbit * kBlocksPerMbit != info.blocks) {
    info.notes.push_back(base::Fmt("the card header says %u Mbit (%u blocks), the image has %u blocks", mbit,
                                   mbit * kBlocksPerMbit, info.blocks));
  }

  const auto choose = [&](const Table& table, std::int32_t& copy) {
    copy = ChooseCopy(bytes, table, info.notes).value_or(-1);
    if (copy < 0) error = base::Fmt("card image: neither %s copy has a valid checksum", table.name);
    return copy >= 0;
  };
  if (!choose(kDirectory, info.directory_copy) || !choose(kAllocation, info.table_copy)) return false;

  const auto copy_of = [&](const Table& table, std::int32_t copy) {
    return Block(bytes, table.first_block + static_cast<std::size_t>(copy));
  };
  const base::BigEndian directory = copy_of(kDirectory, info.directory_copy);
  Chains chains(bytes, copy_of(kAllocation, info.table_copy));
  for (std::uint32_t i = 0; i < kEntriesPerDirectory; ++i) {
    const base::ByteView raw = directory.Slice(i * kEntrySize, kEntrySize);
    if (raw[0] == kFreeEntry) continue;
    CardFile file{ParseDirEntry(raw), {}};
    std::uint32_t broken_at = 0;
    if (chains.Read(file.entry, file.data, broken_at)) {
      files.push_back(std::move(file));
    } else {
      info.notes.push_back(base::Fmt("file '%s' (%s): its block chain is broken at block 0x%X; skipped",
                                     file.entry.file_name.c_str(), file.entry.game_code.c_str(), broken_at));
    }
  }
  return true;
}

bool LoadCardFiles(base::ByteView bytes, std::vector<CardFile>& files, CardImageInfo& info, std::string& error) {
  if (bytes.size() % kBlockSize != kEntrySize) return ReadCardImage(bytes, files, info, error);
  files.clear();
  info = {};
  CardFile file;
  if (!ReadGci(bytes, file, error)) return false;
  files.push_back(std::move(file));
  return true;
}

bool HoldsCardFiles(const std::filesystem::path& path) {
  if (path.extension() == ".tmp" || !base::IsFile(path)) return false;
  std::error_code problem;
  const std::uintmax_t size = std::filesystem::file_size(path, problem);
  const bool is_gci = size % kBlockSize == kEntrySize;
  if (problem || size > kLargestFile || (!is_gci && (size % kBlockSize != 0 || size < kMinImageSize))) return false;

  base::Bytes start(is_gci ? kEntrySize : kMinImageSize);
  std::ifstream in(path, std::ios::binary);
  if (!in.read(reinterpret_cast<char*>(start.data()), static_cast<std::streamsize>(start.size()))) return true;
  if (is_gci) return size > kEntrySize && size == kEntrySize + ParseDirEntry(start).block_count * kBlockSize;
  if (base::BigEndian(start).U16(kSizeInMbit) * std::size_t{kBlocksPerMbit} * kBlockSize == size) return true;
  std::vector<CardFile> unused;
  CardImageInfo info;
  std::string error;
  return ReadCardImage(start, unused, info, error);
}

bool ReadWholeFile(const std::filesystem::path& path, base::Bytes& bytes) {
  std::error_code error;
  std::optional<base::Bytes> content = base::ReadFile(path, kLargestFile, error);
  if (content) bytes = std::move(*content);
  return content.has_value();
}

} // namespace engine::memcard
