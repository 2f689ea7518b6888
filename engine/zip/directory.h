// Reads the records of a ZIP archive on one disk and below 4 GB. What may be unpacked is for the caller to judge.
#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine::zip {

inline constexpr std::uint64_t kEndRecordSize = 22;
inline constexpr std::uint64_t kLongestTail = kEndRecordSize + 65535; // the end record and the archive's comment
inline constexpr std::uint64_t kLocalHeaderSize = 30;

// These stand for a count or a size that only the records of ZIP64 can hold.
inline constexpr std::uint16_t kCountIsElsewhere = 0xFFFF;
inline constexpr std::uint32_t kSizeIsElsewhere = 0xFFFFFFFF;

struct EndRecord {
  std::uint64_t from_end = 0; // how far before the archive's end it starts
  std::uint64_t size = 0;     // with the archive's comment
  bool is_split = false;      // it lies on several disks
  std::uint16_t entries = 0;
  std::uint32_t directory_size = 0;
  std::uint32_t directory_offset = 0;

  bool IsZip64() const {
    return entries == kCountIsElsewhere || directory_size == kSizeIsElsewhere || directory_offset == kSizeIsElsewhere;
  }
};

// Gives the name in an entry's extra field, under which many programs unpack it. Nothing when it has no other name, or
// one that differs only in how letters beyond ASCII are written.
std::optional<std::string> OtherName(base::ByteView extra, std::string_view name);

// Finds the last end record in bytes that end where the archive does.
std::optional<EndRecord> FindEndRecord(base::ByteView tail);

struct Entry {
  static constexpr std::uint16_t kStored = 0, kDeflated = 8;

  std::string name;                      // a folder's ends with "/"
  std::optional<std::string> other_name; // see `OtherName`
  std::uint64_t packed_size = 0;
  std::uint64_t size = 0;
  std::uint32_t crc = 0;
  std::uint16_t method = kStored;
  std::uint32_t local_offset = 0;
  bool is_folder = false;
  bool is_encrypted = false;
  bool is_from_unix = false;
  std::uint32_t external_attributes = 0;

  // Gives the name without the "/" at a folder's end.
  std::string_view BareName() const { return std::string_view(name).substr(0, name.size() - (is_folder ? 1 : 0)); }
  bool HasKnownMethod() const { return method == kStored || method == kDeflated; }
  // Gives 0 when the mode isn't known.
  std::uint32_t UnixMode() const { return is_from_unix ? external_attributes >> 16 : 0; }
};

// Appends the entries of a directory. When one is damaged or cut off, or there are more than `count`, the result is
// false and the sound ones before it are there.
bool ReadEntries(base::ByteView directory, std::uint32_t count, std::vector<Entry>& entries);

// Holds what stands before an entry's data.
struct LocalHeader {
  bool sizes_follow = false; // the sizes stand behind the data; those here mean nothing
  std::uint16_t method = Entry::kStored;
  std::uint64_t packed_size = 0;
  std::uint64_t unpacked_size = 0;
  std::uint64_t name_length = 0; // the name follows the fixed part
  std::uint64_t size = 0;        // of the header, with the name and the extra field
};

// Needs only the fixed part. Nothing for other bytes.
std::optional<LocalHeader> ReadLocalHeader(base::ByteView bytes);

} // namespace engine::zip
