// NFS: a disc that is sold as a title of the next console. Its used clusters are encrypted with the title's own key.
#include "platform/disc_image/internal.h"

#include "base/files.h"

#include <algorithm>

namespace disc_image {
namespace {

constexpr std::uint64_t kHead = 0x200;

class NfsSource final : public BlockSource {
public:
  struct Range {
    std::uint64_t first;
    std::uint64_t count;
    std::uint64_t stored_before; // the number of clusters in the ranges before this one
  };

  NfsSource(std::shared_ptr<const HostFile> file, const AesBlock& key, std::vector<Range> ranges)
      : file_(std::move(file)), key_(key), ranges_(std::move(ranges)) {}

  std::uint64_t size() const override { return (ranges_.back().first + ranges_.back().count) * kClusterSize; }
  std::uint64_t block_size() const override { return kClusterSize; }

protected:
  Block BlockAt(std::uint64_t offset) const override { return {offset / kClusterSize * kClusterSize, kClusterSize}; }

  bool Unpack(const Block& block, std::span<std::uint8_t> out) const override {
    const std::uint64_t cluster = block.start / kClusterSize;
    const auto holds = [&](const Range& range) {
      return cluster >= range.first && cluster - range.first < range.count;
    };
    const auto range = std::ranges::find_if(ranges_, holds);
    if (range == ranges_.end()) return FillWithZeros(out);
    const std::uint64_t index = range->stored_before + cluster - range->first;
    const std::optional<base::Bytes> stored =
        ReadPiece(*file_, kHead + index * kClusterSize, kClusterSize, kClusterSize);
    if (!stored) return false;
    AesBlock start{};
    base::PutNumber<std::endian::big>(std::span(start), 8, cluster);
    return AesDecrypt(key_, start, *stored, out);
  }

private:
  std::shared_ptr<const HostFile> file_;
  AesBlock key_;
  std::vector<Range> ranges_;
};

} // namespace

std::optional<Disc> OpenNfs(std::shared_ptr<const HostFile> file, const std::filesystem::path& key_file) {
  constexpr std::uint32_t kMostRanges = 61;
  constexpr std::uint64_t kLongestKeyFile = 4096;
  const std::optional<base::Bytes> head = ReadPiece(*file, 0, kHead, kHead);
  if (!head) return std::nullopt;
  const base::BigEndian in(*head);
  const std::uint32_t count = in.U32(0x10);
  if (count == 0 || count > kMostRanges) return FailDamaged();

  std::vector<NfsSource::Range> ranges;
  std::uint64_t stored = 0;
  std::uint64_t end = 0;
  for (std::uint64_t i = 0; i < count; ++i) {
    const NfsSource::Range range{in.U32(0x14 + 8 * i), in.U32(0x18 + 8 * i), stored};
    if (range.first < end) return FailDamaged();
    end = range.first + range.count;
    stored += range.count;
    ranges.push_back(range);
  }
  if (end == 0 || end > kLargestDisc / kClusterSize) return FailDamaged();
  if (!Fits(kHead, stored * kClusterSize, file->size()))
    return Fail("the image is cut short or a part of it is missing");

  std::error_code error;
  const std::optional<base::Bytes> key_bytes = base::ReadFile(key_file, kLongestKeyFile, error);
  AesBlock key{};
  if (!key_bytes || key_bytes->size() < key.size()) return Fail("the image's key file code/htk.bin is missing");
  std::copy_n(key_bytes->begin(), key.size(), key.begin());
  return Disc{.format = Format::kNfs,
              .content = std::make_shared<NfsSource>(std::move(file), key, std::move(ranges)),
              .partitions = {}};
}

} // namespace disc_image
