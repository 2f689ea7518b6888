/*
 * Decodes three kinds of ZIP record from bytes that the caller has loaded. One leads to the next:
 * FindEndRecord tells where the directory lies and how many entries it has, ReadEntries walks
 * through it, and an entry's offset tells where the bytes for ReadLocalHeader are. Nothing is kept
 * between calls, and whether an offset lies inside the archive is left to the caller.
 */
#include "engine/zip/directory.h"

#include <algorithm>

namespace engine::zip {
namespace {

constexpr std::uint32_t kEndSignature = 0x06054B50, kEntrySignature = 0x02014B50, kLocalSignature = 0x04034B50;
constexpr std::uint64_t kEntrySize = 46;
constexpr std::uint16_t kEncrypted = 1, kSizesFollow = 8; // flags
constexpr std::uint8_t kUnix = 3;                         // a system on which archives are made

// Gives both spellings of a name the same outline, when only letters beyond ASCII are written in two ways.
std::string Outline(std::string_view name) {
  constexpr char kOthers = '\x80'; // stands for a run of letters beyond ASCII
  std::string outline;
  for (const char letter : name) {
    const bool is_ascii = (letter & 0x80) == 0;
    // A run gives one mark, because spellings differ in length: "é" has two bytes in UTF-8 and one
    // in older code pages.
    if (is_ascii || !outline.ends_with(kOthers)) outline += is_ascii ? letter : kOthers;
  }
  return outline;
}

std::string_view TextOf(base::ByteView bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

Entry ReadEntry(const base::LittleEndian& in) {
  const std::string_view name = TextOf(in.Slice(kEntrySize, in.U16(28)));
  return {.name = std::string(name),
          .other_name = OtherName(in.Slice(kEntrySize + name.size(), in.U16(30)), name),
          .packed_size = in.U32(20),
          .size = in.U32(24),
          .crc = in.U32(16),
          .method = in.U16(10),
          .local_offset = in.U32(42),
          .is_folder = !name.empty() && name.back() == '/',
          .is_encrypted = (in.U16(8) & kEncrypted) != 0,
          .is_from_unix = in.U8(5) == kUnix,
          .external_attributes = in.U32(38)};
}

} // namespace

std::optional<std::string> OtherName(base::ByteView extra, std::string_view name) {
  constexpr std::uint16_t kUnicodeName = 0x7075;
  constexpr std::uint64_t kFieldHeader = 4, kBeforeName = 5; // a version and the checksum of the usual name come first
  for (base::LittleEndian in(extra); in.Holds(0, kFieldHeader); in = base::LittleEndian(extra)) {
    const base::LittleEndian field(in.Slice(kFieldHeader, in.U16(2)));
    // Must come before the `continue`, as the loop's step takes the next field from `extra`.
    extra = in.Slice(kFieldHeader + in.U16(2));
    if (in.U16(0) != kUnicodeName || !field.Holds(0, kBeforeName)) continue;
    const std::string_view other = TextOf(field.Slice(kBeforeName));
    if (Outline(other) != Outline(name)) return std::string(other);
  }
  return std::nullopt;
}

std::optional<EndRecord> FindEndRecord(base::ByteView tail) {
  const base::LittleEndian in(tail.last(std::min<std::size_t>(tail.size(), kLongestTail)));
  if (in.size() < kEndRecordSize) return std::nullopt;
  // With 100 bytes, `at` starts at 79 and the first place tried is 78, the last where 22 bytes
  // fit. Place 0 is tried too.
  for (std::uint64_t at = in.size() - kEndRecordSize + 1; at-- > 0;) {
    if (in.U32(at) != kEndSignature) continue;
    return EndRecord{.from_end = in.size() - at,
                     .size = kEndRecordSize + in.U16(at + 20),
                     .is_split = in.U16(at + 4) != 0 || in.U16(at + 6) != 0,
                     .entries = in.U16(at + 10),
                     .directory_size = in.U32(at + 12),
                     .directory_offset = in.U32(at + 16)};
  }
  return std::nullopt;
}

bool ReadEntries(base::ByteView directory, std::uint32_t count, std::vector<Entry>& entries) {
  for (std::uint32_t i = 0; i < count; ++i) {
    const base::LittleEndian in(directory);
    // The name, the extra field and the comment vary in length. With 9, 0 and 5 bytes the next
    // entry starts at 46 + 14 = 60.
    const std::uint64_t size = kEntrySize + in.U16(28) + in.U16(30) + in.U16(32);
    if (in.U32(0) != kEntrySignature || !in.Holds(0, size)) return false;
    entries.push_back(ReadEntry(in));
    directory = in.Slice(size);
  }
  // Bytes left over mean that the directory and the count disagree.
  return directory.empty();
}

std::optional<LocalHeader> ReadLocalHeader(base::ByteView bytes) {
  const base::LittleEndian in(bytes);
  if (in.U32(0) != kLocalSignature || !in.Holds(0, kLocalHeaderSize)) return std::nullopt;
  // The size may reach beyond `bytes`: a name of 9 and an extra field of 28 put the data 67 bytes
  // after the header's start.
  return LocalHeader{.sizes_follow = (in.U16(6) & kSizesFollow) != 0,
                     .method = in.U16(8),
                     .packed_size = in.U32(18),
                     .unpacked_size = in.U32(22),
                     .name_length = in.U16(26),
                     .size = kLocalHeaderSize + in.U16(26) + in.U16(28)};
}

} // namespace engine::zip
