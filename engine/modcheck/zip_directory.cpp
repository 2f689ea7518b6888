#include "engine/modcheck/zip_directory.h"

#include <algorithm>

namespace engine::modcheck {
namespace {

constexpr std::uint32_t kEndSignature = 0x06054B50;
constexpr std::uint32_t kEntrySignature = 0x02014B50;
constexpr std::uint32_t kLocalSignature = 0x04034B50;
constexpr std::uint64_t kEndSize = 22;
constexpr std::uint64_t kLongestComment = 65535;
constexpr std::uint64_t kEntrySize = 46;
constexpr std::uint64_t kLocalSize = 30;

struct EndRecord {
  std::uint16_t disk;
  std::uint16_t directory_disk;
  std::uint16_t entries;
  std::uint32_t directory_size;
  std::uint32_t directory_offset;
};

// The last one in the file; an archive's comment follows it.
std::optional<EndRecord> FindEndRecord(const base::LittleEndian& in) {
  const std::uint64_t last = in.size() - kEndSize;
  const std::uint64_t first = last - std::min(last, kLongestComment);
  for (std::uint64_t offset = last + 1; offset-- > first;) {
    if (in.U32(offset) != kEndSignature) continue;
    return EndRecord{in.U16(offset + 4), in.U16(offset + 6), in.U16(offset + 10), in.U32(offset + 12),
                     in.U32(offset + 16)};
  }
  return std::nullopt;
}

std::string_view TextAt(const base::LittleEndian& in, std::uint64_t offset, std::uint64_t length) {
  const base::ByteView bytes = in.Slice(offset, length);
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

RawZipEntry ReadEntry(const base::LittleEndian& in, std::uint64_t offset) {
  RawZipEntry entry;
  entry.made_by = in.U16(offset + 4);
  entry.flags = in.U16(offset + 8);
  entry.method = in.U16(offset + 10);
  entry.crc = in.U32(offset + 16);
  entry.packed_size = in.U32(offset + 20);
  entry.size = in.U32(offset + 24);
  entry.external_attributes = in.U32(offset + 38);
  entry.local_offset = in.U32(offset + 42);
  entry.name = TextAt(in, offset + kEntrySize, in.U16(offset + 28));
  entry.is_folder = entry.name.ends_with('/');
  return entry;
}

} // namespace

bool ReadDirectory(base::ByteView zip, std::vector<RawZipEntry>& entries, std::string& error) {
  const auto fail = [&](const char* reason) {
    error = reason;
    return false;
  };
  const base::LittleEndian in(zip);
  if (!in.Holds(0, kEndSize)) return fail("the file is too short to be a zip archive");
  const std::optional<EndRecord> end = FindEndRecord(in);
  if (!end) return fail("no zip directory found: this is not a zip archive (or it is cut off)");
  if (end->entries == 0xFFFF || end->directory_size == 0xFFFFFFFF || end->directory_offset == 0xFFFFFFFF) {
    return fail("zip64 archives (over 4 GB or 65535 files) are not accepted");
  }
  if (end->disk != 0 || end->directory_disk != 0) return fail("archives split over several disks are not accepted");
  if (!in.Holds(end->directory_offset, end->directory_size)) {
    return fail("the zip directory runs past the end of the file");
  }

  std::uint64_t offset = end->directory_offset;
  for (std::uint32_t i = 0; i < end->entries; ++i) {
    const std::uint64_t size =
        kEntrySize + std::uint64_t{in.U16(offset + 28)} + in.U16(offset + 30) + in.U16(offset + 32);
    if (in.U32(offset) != kEntrySignature || !in.Holds(offset, size)) return fail("the zip directory is damaged");
    entries.push_back(ReadEntry(in, offset));
    offset += size;
  }
  return true;
}

std::optional<ZipEntryData> FindEntryData(base::ByteView zip, const ZipEntry& entry) {
  const base::LittleEndian in(zip);
  const std::uint64_t offset = entry.local_offset;
  if (in.U32(offset) != kLocalSignature || !in.Holds(offset, kLocalSize)) return std::nullopt;
  const std::uint64_t name_length = in.U16(offset + 26);
  const std::uint64_t header_size = kLocalSize + name_length + in.U16(offset + 28);
  if (!in.Holds(offset, header_size + entry.packed_size)) return std::nullopt;
  return ZipEntryData{TextAt(in, offset + kLocalSize, name_length), in.Slice(offset + header_size, entry.packed_size)};
}

} // namespace engine::modcheck
