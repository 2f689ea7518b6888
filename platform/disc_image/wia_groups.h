// Unpacks the groups in which WIA and RVZ images keep their data.
#pragma once

#include "platform/disc_image/internal.h"

namespace disc_image {

enum class Packing : std::uint32_t { kNone, kPurge, kBzip2, kLzma, kLzma2, kZstd };

// The facts about the packing that the decoder needs.
struct Codec {
  Packing packing = Packing::kNone;
  base::Bytes properties;
};

// Unpacks a stream into `out` and returns its length. Returns nothing when the stream is damaged or longer than `out`.
std::optional<std::size_t> UnpackStream(const Codec& codec, base::ByteView stored, std::span<std::uint8_t> out);

// Unpacks a table, which has to fill `out`.
bool UnpackTable(const Codec& codec, base::ByteView stored, std::span<std::uint8_t> out);

struct Group {
  std::uint64_t place = 0;    // the offset in the file
  std::uint64_t stored = 0;   // the length in the file; 0 for a group of zeros
  std::uint64_t unfolded = 0; // the length before padding is made again; 0 when there is none to make
  bool plain = false;         // true when the group lacks the packing of the others
};

// The longest that a group of `size` bytes can reasonably be in the file.
constexpr std::uint64_t MostStored(std::uint64_t size) { return size + size / 4 + 0x10000; }

// The longest list that can stand before the data of a partition's group. It names the places where the disc's hashes
// differ from the computed ones.
constexpr std::uint64_t kLongestExceptionList = 2 + 3328 * 22;

// Unpacks the stored bytes of a group into `out`, which has the length of its data. `start` is the data's place on the
// disc or in the partition.
bool UnpackGroup(const Codec& codec, const Group& group, base::ByteView stored, std::uint64_t exception_lists,
                 std::uint64_t start, std::span<std::uint8_t> out);

// Makes the noise with which discs are padded from its seed, so that a few words stand for long stretches of it.
// `start` is the place on the disc or in the partition.
constexpr std::size_t kNoiseSeed = 68;
void MakeNoise(base::ByteView seed, std::uint64_t start, std::span<std::uint8_t> out);

} // namespace disc_image
