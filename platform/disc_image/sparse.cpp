// CISO and WBFS: the disc in blocks of one size, of which those without content are left out.
#include "platform/disc_image/internal.h"

#include <algorithm>

namespace disc_image {
namespace {

constexpr std::uint64_t kAbsent = ~std::uint64_t{0};

// Neither container knows how long its disc is, but a console has discs of few sizes.
constexpr std::uint64_t kGameCubeDisc = 1459978240;
constexpr std::uint64_t kWiiDisc = 4699979776;
constexpr std::uint64_t kLongWiiDisc = 8511160320;

class SparseSource final : public Source {
public:
  // Takes the place in the file of every block of the disc.
  SparseSource(std::shared_ptr<const HostFile> file, std::uint64_t block, std::vector<std::uint64_t> places)
      : file_(std::move(file)), block_(block), places_(std::move(places)) {
    while (!places_.empty() && places_.back() == kAbsent) places_.pop_back();
  }

  // Finds the disc's size. False when the image lacks a block that it promises, or can't be read.
  bool FindSize() {
    const auto missing = [&](std::uint64_t place) { return place != kAbsent && place >= file_->size(); };
    if (std::ranges::any_of(places_, missing)) return Fail("the image is cut short");
    std::array<std::uint8_t, 0x20> header{};
    size_ = kGameCubeDisc;
    if (!Read(0, header)) return false;
    if (IsWii(header)) size_ = places_.size() > DivideUp(kWiiDisc, block_) ? kLongWiiDisc : kWiiDisc;
    return true;
  }

  std::uint64_t size() const override { return size_; }

  bool Read(std::uint64_t offset, std::span<std::uint8_t> out) const override {
    if (!Fits(offset, out.size(), size_)) return Fail("the disc ends too early");
    while (!out.empty()) {
      const std::uint64_t skip = offset % block_;
      const std::size_t count = std::min<std::uint64_t>(out.size(), block_ - skip);
      if (!ReadFromBlock(offset / block_, skip, out.first(count))) return false;
      offset += count;
      out = out.subspan(count);
    }
    return true;
  }

private:
  // Reads from one block. The file may lack the zeros at the end of the last one.
  bool ReadFromBlock(std::uint64_t index, std::uint64_t skip, std::span<std::uint8_t> out) const {
    const std::uint64_t place = index < places_.size() ? places_[static_cast<std::size_t>(index)] : kAbsent;
    const std::uint64_t there = place == kAbsent ? 0 : file_->size() - std::min(place + skip, file_->size());
    const std::size_t count = std::min<std::uint64_t>(out.size(), there);
    std::ranges::fill(out.subspan(count), std::uint8_t{0});
    return count == 0 || file_->Read(place + skip, out.first(count));
  }

  std::shared_ptr<const HostFile> file_;
  std::uint64_t block_;
  std::vector<std::uint64_t> places_;
  std::uint64_t size_ = 0;
};

std::optional<Disc> OpenSparse(Format format, std::shared_ptr<const HostFile> file, std::uint64_t block,
                               std::vector<std::uint64_t> places) {
  const auto content = std::make_shared<SparseSource>(std::move(file), block, std::move(places));
  if (!content->FindSize()) return std::nullopt;
  return Disc{.format = format, .content = content, .partitions = {}};
}

} // namespace

std::optional<Disc> OpenCiso(std::shared_ptr<const HostFile> file) {
  constexpr std::uint64_t kHead = 0x8000;
  constexpr std::uint64_t kMap = 8;
  const std::optional<base::Bytes> head = ReadPiece(*file, 0, kHead, kHead);
  if (!head) return std::nullopt;
  const std::uint64_t block = base::LittleEndian(*head).U32(4);

  std::vector<std::uint64_t> places;
  std::uint64_t next = kHead;
  for (const std::uint8_t used : std::span(*head).subspan(kMap)) {
    if (used > 1) return FailDamaged();
    places.push_back(used != 0 ? next : kAbsent);
    next += used * block;
  }
  return OpenSparse(Format::kCiso, std::move(file), block, std::move(places));
}

std::optional<Disc> OpenWbfs(std::shared_ptr<const HostFile> file) {
  constexpr std::uint64_t kSlots = 12;
  constexpr std::uint64_t kHeaderCopy = 0x100;
  constexpr std::uint64_t kMostClusters = 286864;

  const std::optional<base::Bytes> head = ReadPiece(*file, 0, kSlots, kSlots);
  if (!head) return std::nullopt;
  const unsigned sector_power = (*head)[8];
  const unsigned block_power = (*head)[9];
  if (sector_power < 9 || sector_power > 12 || block_power < 15 || block_power > 30) return FailDamaged();

  const std::uint64_t sector = std::uint64_t{1} << sector_power;
  const std::optional<base::Bytes> slots = ReadPiece(*file, kSlots, sector - kSlots, sector);
  if (!slots) return std::nullopt;
  const auto slot = std::ranges::find_if(*slots, [](std::uint8_t used) { return used != 0; });
  if (slot == slots->end()) return Fail("the image holds no disc");

  const std::uint64_t blocks = kMostClusters >> (block_power - 15);
  const std::uint64_t record_size = DivideUp(kHeaderCopy + 2 * blocks, sector) * sector;
  const std::uint64_t record_at = sector + static_cast<std::uint64_t>(slot - slots->begin()) * record_size;
  const std::optional<base::Bytes> record = ReadPiece(*file, record_at, record_size, record_size);
  if (!record) return std::nullopt;
  const base::BigEndian in(*record);
  std::vector<std::uint64_t> places;
  for (std::uint64_t i = 0; i < blocks; ++i) {
    const std::uint64_t number = in.U16(kHeaderCopy + 2 * i);
    places.push_back(number != 0 ? number << block_power : kAbsent);
  }
  return OpenSparse(Format::kWbfs, std::move(file), std::uint64_t{1} << block_power, std::move(places));
}

} // namespace disc_image
