#include "platform/disc_image/data_partition.h"

#include "platform/disc_image/internal.h"
#include "platform/disc_image/wii_partition.h"

#include <algorithm>

namespace disc_image {
namespace {

constexpr std::uint64_t kProgramAt = 0x420;
constexpr std::uint64_t kFileTableAt = 0x424;
constexpr std::uint64_t kFileTableSizeAt = 0x428;

// Finds where the program's last section ends, because its length stands nowhere.
std::uint64_t ProgramSize(base::ByteView head) {
  constexpr std::uint64_t kSections = 18;
  constexpr std::uint64_t kSizes = 0x90;
  const base::BigEndian in(head);
  std::uint64_t end = head.size();
  for (std::uint64_t i = 0; i < kSections; ++i) {
    const std::uint64_t size = in.U32(kSizes + 4 * i);
    if (size != 0) end = std::max(end, in.U32(4 * i) + size);
  }
  return end;
}

} // namespace

std::optional<DataPartition> DataPartition::Open(const Disc& disc, const std::filesystem::path& wii_key_file) {
  std::array<std::uint8_t, 0x20> mark{};
  if (!disc.content->Read(0, mark)) return std::nullopt;
  DataPartition partition;
  if (IsGameCube(mark)) {
    partition.data_ = disc.content;
  } else if (IsWii(mark)) {
    partition.data_ = OpenWiiData(disc, wii_key_file);
    partition.shift_ = 2;
  } else {
    return Fail("not a GameCube or Wii disc");
  }
  if (!partition.data_) return std::nullopt;
  return partition;
}

std::optional<base::Bytes> DataPartition::ReadHeader() const { return ReadPiece(*data_, 0, kHeaderSize, kHeaderSize); }

std::optional<base::Bytes> DataPartition::ReadMainProgram() const {
  constexpr std::uint64_t kHead = 0x100;
  constexpr std::uint64_t kLargest = 96 << 20;
  const std::optional<base::Bytes> header = ReadHeader();
  if (!header) return std::nullopt;
  const std::uint64_t place = Place(base::BigEndian(*header).U32(kProgramAt));
  if (place == 0) return Fail("the disc names none");
  const std::optional<base::Bytes> head = ReadPiece(*data_, place, kHead, kHead);
  if (!head) return std::nullopt;
  return ReadPiece(*data_, place, ProgramSize(*head), kLargest);
}

std::optional<std::vector<DiscFile>> DataPartition::ReadFileTable() const {
  constexpr std::uint64_t kLargest = 32 << 20;
  const std::optional<base::Bytes> header = ReadHeader();
  if (!header) return std::nullopt;
  const base::BigEndian in(*header);
  const auto table = ReadPiece(*data_, Place(in.U32(kFileTableAt)), Place(in.U32(kFileTableSizeAt)), kLargest);
  if (!table) return std::nullopt;
  return ParseFileTable(*table);
}

bool DataPartition::Holds(const DiscFile& file) const {
  return Fits(Place(file.offset), file.size, data_->size()) || Fail("the file reaches beyond the disc");
}

bool DataPartition::ReadFile(const DiscFile& file, std::uint32_t offset, std::span<std::uint8_t> out) const {
  if (!Holds(file)) return false;
  if (!Fits(offset, out.size(), file.size)) return Fail("the part reaches beyond the file");
  return data_->Read(Place(file.offset) + offset, out);
}

} // namespace disc_image
