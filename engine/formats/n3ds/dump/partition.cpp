#include "engine/formats/n3ds/dump/partition.h"

#include <algorithm>
#include <optional>

namespace n3ds {
namespace {

using base::BigEndian;
using base::LittleEndian;

constexpr std::uint64_t kUnit = 512; // the unit of offsets, and the size of a cartridge's and a partition's header
constexpr std::uint64_t kPackageHeader = 0x2020;
constexpr std::uint64_t kContentRecord = 48;

constexpr std::uint64_t aligned(std::uint64_t size) { return base::RoundUp(size, 64); }

// The description of a title begins with a signature, whose kind tells how long it is.
std::optional<std::uint64_t> signature_size(const BigEndian& description) {
  constexpr std::uint64_t kSizes[] = {576, 320, 128, 576, 320, 128};
  const std::uint32_t kind = description.U32(0) - 0x10000;
  if (kind >= std::size(kSizes)) return std::nullopt;
  return kSizes[kind];
}

Refusal check_title(std::uint64_t title_id) {
  switch (title_id >> 32) {
  case 0x40000:
    return Refusal::kNone;
  case 0x4000E:
    return Refusal::kUpdate;
  case 0x4008C:
    return Refusal::kExtraContent;
  default:
    return Refusal::kNoGame;
  }
}

// Moves `offset` from the first of the contents to the game's.
Refusal skip_to_game(const LittleEndian& header, const BigEndian& records, std::uint64_t file_size,
                     std::uint64_t& offset) {
  constexpr std::uint16_t kEncrypted = 1;
  for (std::uint64_t record = 0; record < records.size(); record += kContentRecord) {
    const std::uint16_t index = records.U16(record + 4);
    const bool is_there = (header.U8(0x20 + index / 8) & (0x80 >> index % 8)) != 0;
    if (!is_there) continue;
    if (index == 0) {
      if ((records.U16(record + 6) & kEncrypted) != 0) return Refusal::kPackageEncrypted;
      return offset_sum(offset, kUnit) > file_size ? Refusal::kPackageCutShort : Refusal::kNone;
    }
    offset = offset_sum(offset, records.U64(record + 8));
  }
  return Refusal::kPackageCutShort;
}

// A package is a header, certificates, a ticket, the description of the title, its contents and a meta section.
Refusal walk_package(const ByteFile& file, GamePlace& place) {
  constexpr std::uint64_t kLongestDescription = 0x10000, kBeforeRecords = 0x9C4;
  const base::Bytes header_bytes = file.read(0, kPackageHeader);
  if (header_bytes.size() < kPackageHeader) return Refusal::kPackageCutShort;
  const LittleEndian header(header_bytes);
  if (header.U16(4) != 0) return Refusal::kOtherPackage;

  const std::uint64_t start = aligned(kPackageHeader) + aligned(header.U32(0x08)) + aligned(header.U32(0x0C));
  const std::uint64_t size = header.U32(0x10);
  const base::Bytes description_bytes = file.read(start, std::min(size, kLongestDescription));
  const BigEndian description(description_bytes);
  const std::optional<std::uint64_t> signature = signature_size(description);
  if (!signature || !description.Holds(*signature, kBeforeRecords)) return Refusal::kPackageCutShort;
  place.title_id = description.U64(*signature + 0x4C);
  if (const Refusal refusal = check_title(place.title_id); refusal != Refusal::kNone) return refusal;

  const std::uint64_t first = *signature + kBeforeRecords, length = description.U16(*signature + 0x9E) * kContentRecord;
  if (!description.Holds(first, length)) return Refusal::kPackageCutShort;
  place.offset = start + aligned(size);
  return skip_to_game(header, BigEndian(description.Slice(first, length)), file.size, place.offset);
}

} // namespace

GamePlace locate_game(const ByteFile& file, int partition) {
  const base::Bytes start = file.read(0, kUnit);
  const LittleEndian header(start);
  if (start.size() == kUnit && header.Text(0x100, 4) == "NCSD") {
    return {.offset = header.U32(0x120 + 8 * static_cast<std::uint64_t>(partition)) * kUnit};
  }
  if (start.size() < 8 || header.U32(0) != kPackageHeader) return {.refusal = Refusal::kNoDump};
  GamePlace place{.is_package = true};
  place.refusal = walk_package(file, place);
  return place;
}

PartitionHeader read_partition_header(const ByteFile& file, std::uint64_t offset) {
  constexpr std::uint8_t kNotEncrypted = 4;
  const base::Bytes bytes = file.read(offset, kUnit);
  const LittleEndian header(bytes);
  if (bytes.size() < kUnit || header.Text(0x100, 4) != "NCCH") return {.refusal = Refusal::kNoPartition};
  if ((header.U8(0x18F) & kNotEncrypted) == 0) return {.refusal = Refusal::kPartitionEncrypted};
  return {.product_code = std::string(header.Text(0x150, 16)), .file_system = offset + header.U32(0x1B0) * kUnit};
}

} // namespace n3ds
