// GCZ: the disc in blocks of one size, each packed by zlib.
#include "platform/disc_image/internal.h"

#include <zlib.h>

#include <algorithm>

namespace disc_image {
namespace {

constexpr std::uint64_t kHead = 32;
constexpr std::uint64_t kStoredPlain = std::uint64_t{1} << 63;

class GczSource final : public BlockSource {
public:
  static std::shared_ptr<const Source> Open(std::shared_ptr<const HostFile> file) {
    auto source = std::make_shared<GczSource>();
    source->file_ = std::move(file);
    if (!source->ReadTables()) return nullptr;
    return source;
  }

  std::uint64_t size() const override { return size_; }
  std::uint64_t block_size() const override { return block_; }

protected:
  Block BlockAt(std::uint64_t offset) const override {
    const std::uint64_t start = offset / block_ * block_;
    return {start, std::min(block_, size_ - start)};
  }

  bool Unpack(const Block& block, std::span<std::uint8_t> out) const override {
    const std::uint64_t index = block.start / block_;
    const std::uint64_t place = PlaceOf(index);
    const std::optional<base::Bytes> stored =
        ReadPiece(*file_, content_at_ + place, PlaceOf(index + 1) - place, block_ * 2);
    if (!stored) return false;
    const auto sum = adler32(adler32(0, nullptr, 0), stored->data(), static_cast<uInt>(stored->size()));
    if (sum != base::LittleEndian(tables_).U32(8 * blocks_ + 4 * index)) return FailDamaged();

    if ((Entry(index) & kStoredPlain) != 0) {
      if (stored->size() < out.size()) return FailDamaged();
      std::copy_n(stored->begin(), out.size(), out.begin());
      return true;
    }
    // The disc may end within its last block, which is packed whole all the same.
    if (out.size() == block_) return Inflate(*stored, out);
    base::Bytes whole(static_cast<std::size_t>(block_));
    if (!Inflate(*stored, whole)) return false;
    std::copy_n(whole.begin(), out.size(), out.begin());
    return true;
  }

private:
  static bool Inflate(base::ByteView stored, std::span<std::uint8_t> out) {
    uLongf length = out.size();
    const int result = uncompress(out.data(), &length, stored.data(), stored.size());
    return (result == Z_OK && length == out.size()) || FailDamaged();
  }

  bool ReadTables() {
    constexpr std::uint64_t kSmallestBlock = 512;
    constexpr std::uint64_t kLargestBlock = 32 << 20;
    const std::optional<base::Bytes> head = ReadPiece(*file_, 0, kHead, kHead);
    if (!head) return false;
    const base::LittleEndian in(*head);
    content_size_ = in.U64(8);
    size_ = in.U64(16);
    block_ = in.U32(24);
    blocks_ = in.U32(28);
    if (size_ == 0 || size_ > kLargestDisc || block_ < kSmallestBlock || block_ > kLargestBlock) return FailDamaged();
    if (blocks_ != DivideUp(size_, block_)) return FailDamaged();
    std::optional<base::Bytes> tables = ReadPiece(*file_, kHead, 12 * blocks_, 12 * blocks_);
    if (!tables) return false;
    tables_ = std::move(*tables);
    content_at_ = kHead + tables_.size();

    for (std::uint64_t i = 0; i < blocks_; ++i) {
      if (PlaceOf(i) > PlaceOf(i + 1)) return FailDamaged();
    }
    return Fits(content_at_, content_size_, file_->size()) || Fail("the image is cut short");
  }

  std::uint64_t Entry(std::uint64_t index) const { return base::LittleEndian(tables_).U64(8 * index); }
  std::uint64_t PlaceOf(std::uint64_t index) const {
    return index == blocks_ ? content_size_ : Entry(index) & ~kStoredPlain;
  }

  std::shared_ptr<const HostFile> file_;
  std::uint64_t size_ = 0;
  std::uint64_t block_ = 0;
  std::uint64_t blocks_ = 0;
  std::uint64_t content_at_ = 0;
  std::uint64_t content_size_ = 0;
  base::Bytes tables_; // holds a place for each block, then a sum for each
};

} // namespace

std::optional<Disc> OpenGcz(std::shared_ptr<const HostFile> file) {
  const std::shared_ptr<const Source> content = GczSource::Open(std::move(file));
  if (!content) return std::nullopt;
  return Disc{.format = Format::kGcz, .content = content, .partitions = {}};
}

} // namespace disc_image
