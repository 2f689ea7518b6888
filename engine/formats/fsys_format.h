// Where the fields of an FSYS archive lie.
#pragma once

#include <cstdint>

namespace fsys {

// The header.
inline constexpr std::uint64_t kCount = 0x0C;
inline constexpr std::uint64_t kLayout = 0x18; // where the layout block lies
inline constexpr std::uint64_t kDataStart = 0x1C;
inline constexpr std::uint64_t kArchiveSize = 0x20;
inline constexpr std::uint64_t kUsualLayout = 0x40;
inline constexpr std::uint64_t kUsualTable = 0x60;

// The layout block.
inline constexpr std::uint64_t kLayoutTable = 0;
inline constexpr std::uint64_t kLayoutNames = 4;
inline constexpr std::uint64_t kLayoutDataStart = 8;
inline constexpr std::uint64_t kLayoutSize = 12;

// An entry's record.
inline constexpr std::uint64_t kRecordId = 0x00;
inline constexpr std::uint64_t kRecordOffset = 0x04;
inline constexpr std::uint64_t kRecordUnpackedSize = 0x08;
inline constexpr std::uint64_t kRecordFlags = 0x0C;
inline constexpr std::uint64_t kRecordStoredSize = 0x14;
inline constexpr std::uint64_t kRecordFullName = 0x1C;
inline constexpr std::uint64_t kRecordType = 0x20;
inline constexpr std::uint64_t kRecordName = 0x24;
inline constexpr std::uint64_t kRecordFieldsEnd = 0x28;
inline constexpr std::uint64_t kRecordSize = 0x70;
inline constexpr std::uint8_t kPackedFlag = 0x80;

// Members begin at multiples of this.
inline constexpr std::uint64_t kMemberAlignment = 32;

// The footer is 28 zeros and "FSYS"; not every archive has one.
inline constexpr std::uint64_t kFooterSize = 32;

} // namespace fsys
