/*
 * Turns the stored bytes of one group or table into data of a known length. UnpackGroup leads: a
 * stream with nothing around it goes straight to the output, and other data first loses its sum
 * and exception lists and is then spread over zeros, unfolded or copied. UnpackTable takes the
 * same path without lists. Lengths found in the data are checked against input and output before
 * they are used, and data that does not fit is refused as damaged. After a failure the output may
 * be partly written.
 */
#include "platform/disc_image/wia_groups.h"

#include <bzlib.h>
#include <lzma.h>
#include <zstd.h>

#include <algorithm>
#include <cstring>

namespace disc_image {
namespace {

// Returns the length written, which may be less than the output; the caller decides whether that
// will do.
std::optional<std::size_t> UnpackBzip2(base::ByteView stored, std::span<std::uint8_t> out) {
  auto length = static_cast<unsigned>(out.size());
  // Casting const away is safe, because the library leaves its input alone.
  auto* in = const_cast<char*>(reinterpret_cast<const char*>(stored.data()));
  const int result = BZ2_bzBuffToBuffDecompress(reinterpret_cast<char*>(out.data()), &length, in,
                                                static_cast<unsigned>(stored.size()), 0, 0);
  if (result != BZ_OK) return FailDamaged();
  return length;
}

std::optional<std::size_t> UnpackZstd(base::ByteView stored, std::span<std::uint8_t> out) {
  const std::size_t length = ZSTD_decompress(out.data(), out.size(), stored.data(), stored.size());
  if (ZSTD_isError(length)) return FailDamaged();
  return length;
}

// Turns the coder's properties into the library's options: five bytes for LZMA, one for LZMA2.
std::optional<lzma_options_lzma> LzmaOptions(const Codec& codec, std::size_t output) {
  const base::LittleEndian in(codec.properties);
  lzma_options_lzma options{};
  std::uint32_t dictionary = 0;
  if (codec.packing == Packing::kLzma) {
    constexpr std::uint32_t kPropertiesEnd = 9 * 5 * 5;
    const std::uint32_t packed = in.U8(0);
    if (!in.Holds(0, 5) || packed >= kPropertiesEnd) return FailDamaged();
    // One byte holds three numbers: 0x5D is 93, which gives lc 3, lp 0 and pb 2.
    options.lc = packed % 9;
    options.lp = packed / 9 % 5;
    options.pb = packed / 45;
    if (options.lc + options.lp > LZMA_LCLP_MAX) return FailDamaged();
    dictionary = in.U32(1);
  } else {
    const std::uint32_t power = in.U8(0);
    if (!in.Holds(0, 1) || power > 40) return FailDamaged();
    // Even powers give 2 and odd ones 3, shifted: 24 makes 2 << 23, or 16 MiB, and 25 makes 24
    // MiB. At 40 the shift would overflow 32 bits, so it stands for the largest size.
    dictionary = power == 40 ? ~0U : (2 | (power & 1)) << (power / 2 + 11);
  }
  // Limit the dictionary, because the decoder allocates all of it at once, and a file may claim 4 GiB. No more than the
  // output is ever looked at.
  const std::size_t enough = std::max<std::size_t>(output, LZMA_DICT_SIZE_MIN);
  options.dict_size = static_cast<std::uint32_t>(std::min<std::size_t>(dictionary, enough));
  return options;
}

std::optional<std::size_t> UnpackLzma(const Codec& codec, base::ByteView stored, std::span<std::uint8_t> out) {
  std::optional<lzma_options_lzma> options = LzmaOptions(codec, out.size());
  if (!options) return std::nullopt;
  const lzma_vli id = codec.packing == Packing::kLzma ? LZMA_FILTER_LZMA1 : LZMA_FILTER_LZMA2;
  // The entry with the unknown id ends the list of filters.
  const std::array<lzma_filter, 2> filters{{{id, &*options}, {LZMA_VLI_UNKNOWN, nullptr}}};
  lzma_stream stream = LZMA_STREAM_INIT;
  if (lzma_raw_decoder(&stream, filters.data()) != LZMA_OK) return FailDamaged();
  stream.next_in = stored.data();
  stream.avail_in = stored.size();
  stream.next_out = out.data();
  stream.avail_out = out.size();
  lzma_ret result = lzma_code(&stream, LZMA_FINISH);
  if (result == LZMA_OK && stream.avail_out == 0) {
    // The end mark may follow a full output; it is read only while there is room.
    std::uint8_t beyond = 0;
    // If the decoder writes into this byte, the data is longer than the output, and the check of
    // the length below refuses it.
    stream.next_out = &beyond;
    stream.avail_out = 1;
    result = lzma_code(&stream, LZMA_FINISH);
  }
  const std::uint64_t length = stream.total_out;
  // Frees the decoder before the result is judged, so that failures release it too.
  lzma_end(&stream);
  if (result != LZMA_STREAM_END || length > out.size()) return FailDamaged();
  return static_cast<std::size_t>(length);
}

// Relies on the order of Packing: kNone and kPurge come before kBzip2, the real compressors from
// there on.
bool IsStream(Packing packing) { return packing >= Packing::kBzip2; }

// Checks and removes the sum at the end of purged data.
std::optional<base::ByteView> WithoutSum(base::ByteView stored) {
  constexpr std::size_t kSum = 20;
  if (stored.size() < kSum) return FailDamaged();
  const base::ByteView content = stored.first(stored.size() - kSum);
  if (!HasSha1(content, stored.last(kSum))) return FailDamaged();
  return content;
}

// Unpacks purged data, which is segments in rising order, with zeros between them.
bool Unpurge(base::ByteView segments, std::span<std::uint8_t> out) {
  constexpr std::size_t kHead = 8;
  const base::BigEndian in(segments);
  // The end of the last segment. A segment may start right here but not before, so none overwrites
  // another.
  std::uint64_t done = 0;
  std::ranges::fill(out, std::uint8_t{0});
  for (std::uint64_t at = 0; at < in.size();) {
    const std::uint64_t start = in.U32(at);
    const std::uint64_t length = in.U32(at + 4);
    // Checks the segment's bytes in the input and its place in the output before copying. With an
    // output of 100 bytes, start 10 and length 20 pass, and the next segment may start at 30.
    if (!in.Holds(at, kHead + length) || start < done || !Fits(start, length, out.size())) return FailDamaged();
    std::ranges::copy(in.Slice(at + kHead, length), out.begin() + static_cast<std::ptrdiff_t>(start));
    done = start + length;
    // Moves on by at least the head, so empty segments cannot keep the loop going.
    at += kHead + length;
  }
  return true;
}

// Skips the lists in front of the data; their records are not applied.
std::optional<base::ByteView> WithoutExceptionLists(base::ByteView content, std::uint64_t lists, bool padded) {
  constexpr std::uint64_t kCount = 2;
  constexpr std::uint64_t kRecord = 22;
  const base::BigEndian in(content);
  std::uint64_t at = 0;
  for (std::uint64_t i = 0; i < lists; ++i) {
    // A count of 3 makes 2 + 3 * 22 = 68 bytes.
    const std::uint64_t length = kCount + in.U16(at) * kRecord;
    if (length > kLongestExceptionList || !in.Holds(at, length)) return FailDamaged();
    at += length;
  }
  // The padding comes once, behind the last list: 46 bytes of lists put the data at 48. It may
  // lead past the end, hence the check that follows.
  if (padded) at = DivideUp(at, 4) * 4;
  if (at > in.size()) return FailDamaged();
  return in.Slice(at);
}

// Unpacks folded data, which is stretches of bytes and seeds of noise, each behind a word with its length.
bool Unfold(base::ByteView folded, std::uint64_t start, std::span<std::uint8_t> out) {
  constexpr std::uint32_t kIsNoise = 0x80000000;
  const base::BigEndian in(folded);
  std::uint64_t at = 0;
  while (at < in.size()) {
    const std::uint32_t word = in.U32(at);
    const bool noise = (word & kIsNoise) != 0;
    // The word 0x80001000 asks for 4096 bytes of noise from one seed, while 0x00001000 has 4096
    // bytes behind it. Noise takes little input, so its length has to be held against the output.
    const std::size_t length = word & ~kIsNoise;
    const std::size_t stored = noise ? kNoiseSeed : length;
    if (!in.Holds(at, 4 + std::uint64_t{stored}) || length > out.size()) return FailDamaged();
    const base::ByteView bytes = in.Slice(at + 4, stored);
    if (noise)
      MakeNoise(bytes, start, out.first(length));
    else
      std::ranges::copy(bytes, out.begin());
    out = out.subspan(length);
    // The noise depends on its place, so the start has to move along with the output.
    start += length;
    at += 4 + stored;
  }
  // Data that ends early is damaged, because the rest of the output would be left unset.
  return out.empty() || FailDamaged();
}

} // namespace

// The last case takes LZMA and LZMA2. Data that is not a stream must not come here; UnpackGroup
// asks IsStream first.
std::optional<std::size_t> UnpackStream(const Codec& codec, base::ByteView stored, std::span<std::uint8_t> out) {
  switch (codec.packing) {
  case Packing::kBzip2:
    return UnpackBzip2(stored, out);
  case Packing::kZstd:
    return UnpackZstd(stored, out);
  default:
    return UnpackLzma(codec, stored, out);
  }
}

bool UnpackTable(const Codec& codec, base::ByteView stored, std::span<std::uint8_t> out) {
  return UnpackGroup(codec, {.stored = stored.size()}, stored, 0, 0, out);
}

// The start is the place of the output in its source and matters for noise alone. A plain group
// ignores the image's packing.
bool UnpackGroup(const Codec& codec, const Group& group, base::ByteView stored, std::uint64_t exception_lists,
                 std::uint64_t start, std::span<std::uint8_t> out) {
  const Packing packing = group.plain ? Packing::kNone : codec.packing;
  // Saves a buffer and a copy when there are no lists to remove and nothing to unfold.
  if (IsStream(packing) && exception_lists == 0 && group.unfolded == 0) {
    const std::optional<std::size_t> length = UnpackStream(codec, stored, out);
    return length && (*length == out.size() || FailDamaged());
  }

  base::Bytes unpacked;
  std::optional<base::ByteView> content = stored;
  if (IsStream(packing)) {
    const std::uint64_t data = group.unfolded != 0 ? group.unfolded : out.size();
    // The lists' real length is unknown until they are unpacked, so there is room for the longest;
    // the content is then cut to what came out.
    unpacked.resize(static_cast<std::size_t>(data + exception_lists * kLongestExceptionList));
    const std::optional<std::size_t> length = UnpackStream(codec, stored, unpacked);
    if (!length) return false;
    content = base::ByteView(unpacked).first(*length);
  } else if (packing == Packing::kPurge) {
    content = WithoutSum(stored);
  }
  // The lists are padded to four bytes when they are stored as they are, but not within a stream.
  if (content) content = WithoutExceptionLists(*content, exception_lists, !IsStream(packing));
  if (!content) return false;

  if (packing == Packing::kPurge) return Unpurge(*content, out);
  if (group.unfolded != 0) return Unfold(*content, start, out);
  if (content->size() != out.size()) return FailDamaged();
  std::ranges::copy(*content, out.begin());
  return true;
}

} // namespace disc_image
