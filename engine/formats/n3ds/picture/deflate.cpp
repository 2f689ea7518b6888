// Writes one block with the fixed codes; every position takes the best match that it finds at once.
#include "engine/formats/n3ds/picture/deflate_codes.h"
#include "engine/formats/n3ds/picture/zlib_stream.h"

#include <algorithm>
#include <vector>
#include <zlib.h>

namespace n3ds {
namespace {

using namespace deflate;

// These are the limits of DEFLATE: lengths from 3 to 258, and distances up to 32768.
constexpr std::size_t kShortestMatch = 3, kLongestMatch = 258;
constexpr std::size_t kWindow = 32768;
// Bounds the work at each position when very many earlier ones share a chain, at the price of
// sometimes missing a longer match.
constexpr int kMostCandidates = 24;

// Gathers bits from the bottom of a buffer and writes each byte once it is full. Between calls
// fewer than 8 bits are held.
class BitW {
public:
  explicit BitW(base::BigEndianWriter& out) : out_(out) {}

  // Puts the lowest bit first.
  void put(std::size_t value, int count) {
    // The value must fit in the count, since higher bits would mix with those put next.
    buffer_ |= value << held_;
    for (held_ += count; held_ >= 8; held_ -= 8, buffer_ >>= 8) out_.U8(static_cast<std::uint8_t>(buffer_));
  }

  // Puts the highest bit first.
  void put(Code code) {
    std::size_t reversed = 0;
    // DEFLATE stores Huffman codes from their highest bit, but other numbers from their lowest.
    // The 7-bit code 0000001 is therefore put as 1000000, or 64.
    for (int i = 0; i < code.bits; ++i) reversed = reversed << 1 | (code.value >> i & 1);
    put(reversed, code.bits);
  }

  void fill_byte() { put(0, (8 - held_) % 8); }

private:
  base::BigEndianWriter& out_;
  std::size_t buffer_ = 0;
  int held_ = 0;
};

struct Match {
  std::size_t length = 0;
  std::size_t distance = 0;
};

// Chains the positions that begin with the same three bytes, the latest first.
class Matcher {
public:
  explicit Matcher(base::ByteView input) : in_(input), head_(1 << 15, kNone), chain_(input.size(), kNone) {}

  void insert(std::size_t at) {
    if (at + kShortestMatch > in_.size()) return;
    std::int32_t& latest = head_[hash(at)];
    // The chain entry keeps the position that was latest before, so following it leads ever
    // further back.
    chain_[at] = latest;
    latest = static_cast<std::int32_t>(at);
  }

  // Finds the longest match; of equally long ones, the nearest.
  Match longest(std::size_t at) const {
    if (at + kShortestMatch > in_.size()) return {};
    const std::uint8_t* const here = in_.data() + at;
    const std::size_t limit = std::min(kLongestMatch, in_.size() - at);
    Match best;
    std::int32_t candidate = head_[hash(at)];
    for (int tried = 0; tried < kMostCandidates && candidate != kNone && best.length < limit; ++tried) {
      const std::size_t distance = at - static_cast<std::size_t>(candidate);
      // Later candidates are further away still, so the search can end here.
      if (distance > kWindow) break;
      // The compared ranges may overlap. In "aaaaaa", position 1 matches position 0 at distance 1
      // for 5 bytes.
      const auto length = static_cast<std::size_t>(std::mismatch(here, here + limit, here - distance).first - here);
      if (length > best.length) best = {length, distance};
      candidate = chain_[at - distance];
    }
    return best;
  }

private:
  static constexpr std::int32_t kNone = -1;

  std::size_t hash(std::size_t at) const {
    // Five bits of the first byte keep the result below 1 << 15, the size of head_. Different
    // bytes can share a slot, so longest compares the bytes themselves.
    const std::size_t first = in_[at] & 31U, second = in_[at + 1], third = in_[at + 2];
    return (first << 10) ^ (second << 5) ^ third;
  }

  base::ByteView in_;
  std::vector<std::int32_t> head_, chain_;
};

// Gives the last code whose least value isn't above the value.
unsigned code_of(std::span<const std::uint16_t> bases, std::size_t value) {
  // For length 20 the last base not above it is 19, at index 12. put_match then writes symbol 269
  // and the remainder 1 in 2 bits.
  return static_cast<unsigned>(std::upper_bound(bases.begin(), bases.end(), value) - bases.begin() - 1);
}

void put_match(BitW& out, Match match) {
  const unsigned length_code = code_of(kLBase, match.length), distance_code = code_of(kDBase, match.distance);
  out.put(fixed_code(kFirstLength + length_code));
  out.put(match.length - kLBase[length_code], kLExt[length_code]);
  out.put(Code{distance_code, kFixedDistanceBits});
  out.put(match.distance - kDBase[distance_code], kDExt[distance_code]);
}

} // namespace

// Empty input gives a block with nothing but its end code.
base::Bytes zlib_deflate(base::ByteView input) {
  base::BigEndianWriter stream;
  BitW out(stream.U8(0x78).U8(0x01));
  out.put(1, 1); // the last block
  out.put(1, 2); // with the fixed codes

  Matcher matcher(input);
  for (std::size_t at = 0; at < input.size();) {
    // The search must come before the insert, or the position would find itself at distance 0.
    const Match match = matcher.longest(at);
    if (match.length < kShortestMatch) {
      out.put(fixed_code(input[at]));
      matcher.insert(at++);
      continue;
    }
    put_match(out, match);
    // Positions inside the match are inserted too, so that later matches can begin there.
    for (std::size_t i = 0; i < match.length; ++i) matcher.insert(at++);
  }
  out.put(fixed_code(kEndOfBlock));
  // The checksum goes straight to the stream, so the bits still held must be written first.
  out.fill_byte();
  return stream.U32(static_cast<std::uint32_t>(adler32_z(1, input.data(), input.size()))).Take();
}

} // namespace n3ds
