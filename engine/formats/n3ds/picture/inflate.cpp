/*
 * Unpacks a zlib stream into bytes, block by block. A bit reader feeds the Huffman decoder, and
 * the codes come either from the fixed set or from the block's own header. Blocks share one
 * output, because a match may copy from data that an earlier block wrote. Bad input and too much
 * output end in an exception, so no partial result is returned.
 */
#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/picture/deflate_codes.h"
#include "engine/formats/n3ds/picture/zlib_stream.h"

#include <vector>

namespace n3ds {
namespace {

using namespace deflate;
using cmr::fail;

constexpr std::size_t kHeaderSize = 2, kChecksumSize = 4;
constexpr std::size_t kLongestCode = 15;
constexpr std::size_t kMostBytes = 64 << 20; // a stream can grow a thousandfold

// The lowest bit of each byte comes first.
class InBits {
public:
  explicit InBits(base::ByteView bytes) : in_(bytes) {}

  // Takes whole bytes only as needed, so fewer than 8 bits are left after each call. A count of 0
  // reads nothing and gives 0, which suits length and distance codes without extra bits.
  unsigned bits(int count) {
    for (; held_ < count; held_ += 8) {
      if (at_ == in_.size()) fail("inflate: data ends too early");
      buffer_ |= unsigned{in_[at_++]} << held_;
    }
    const unsigned value = buffer_ & ((1U << count) - 1);
    buffer_ >>= count;
    held_ -= count;
    return value;
  }

  // Reads a block that begins at the next whole byte, with its length and that length's complement.
  base::ByteView stored_block() {
    // Drops the rest of the current byte. The bits held never reach a whole byte, so at_ is then
    // the block's first byte.
    bits(held_);
    const base::LittleEndian in(in_);
    const std::size_t length = in.U16(at_);
    // The 4 bytes are the length and its complement, 2 bytes each.
    if (!in.Holds(at_, 4 + length)) fail("inflate: stored block cut");
    at_ += 4 + length;
    return in.Slice(at_ - length, length);
  }

private:
  base::ByteView in_;
  std::size_t at_ = 0;
  unsigned buffer_ = 0;
  int held_ = 0;
};

// A canonical Huffman code, which may have too few or too many codes.
struct Huff {
  std::array<unsigned, kLongestCode + 1> count{}; // how many codes have each length
  // Has room for the 288 literal and length symbols that a block can list at most.
  std::array<std::uint16_t, 320> symbol{};        // symbols in the order of their codes
};

// Sorts the symbols by code length, and by number within a length. The lengths {2, 1, 0, 2} give
// the symbols 1, 0, 3 with the codes 0, 10 and 11. Lengths must not be above 15, and symbols of
// length 0 get no code.
Huff construct(base::ByteView lengths) {
  Huff code;
  for (const std::uint8_t length : lengths) ++code.count[length];
  std::array<unsigned, kLongestCode + 1> next{};
  for (std::size_t length = 1; length < kLongestCode; ++length) next[length + 1] = next[length] + code.count[length];
  for (std::size_t i = 0; i < lengths.size(); ++i) {
    if (lengths[i] != 0) code.symbol[next[lengths[i]]++] = static_cast<std::uint16_t>(i);
  }
  return code;
}

// Reads one bit at a time and keeps the code's place among those of its length. With the code
// above, the bits 1, 1 give rank 1, which isn't below the single 1-bit code, so rank becomes 0 and
// shorter 1. The next bit makes rank 1, and symbol[1 + 1] is 3. Bits that match no code fail after
// 15 steps.
unsigned decode_sym(InBits& in, const Huff& code) {
  unsigned shorter = 0, rank = 0; // codes of fewer bits, and the place among those of this length
  for (std::size_t length = 1; length <= kLongestCode; ++length) {
    rank = rank << 1 | in.bits(1);
    if (rank < code.count[length]) return code.symbol[shorter + rank];
    rank -= code.count[length];
    shorter += code.count[length];
  }
  fail("inflate: bad code");
}

struct BlockCodes {
  Huff literals; // literals and lengths
  Huff distances;
};

BlockCodes fixed_codes() {
  std::array<std::uint8_t, 288> lengths;
  for (unsigned i = 0; i < lengths.size(); ++i) lengths[i] = static_cast<std::uint8_t>(fixed_code(i).bits);
  return {construct(lengths), construct(base::Bytes(kDBase.size(), kFixedDistanceBits))};
}

// Symbols below 16 are lengths themselves. Symbol 16 repeats the last length 3 to 6 times, 17
// gives 3 to 10 zeros, and the remaining one, 18, gives 11 to 138.
base::Bytes read_lengths(InBits& in, const Huff& code, std::size_t count) {
  constexpr unsigned kRepeat = 16, kFewZeros = 17;
  base::Bytes lengths;
  while (lengths.size() < count) {
    const unsigned symbol = decode_sym(in, code);
    if (symbol < kRepeat) {
      lengths.push_back(static_cast<std::uint8_t>(symbol));
      continue;
    }
    if (symbol == kRepeat && lengths.empty()) fail("inflate: bad repeat");
    const std::uint8_t length = symbol == kRepeat ? lengths.back() : 0;
    const unsigned times = symbol == kRepeat ? 3 + in.bits(2) : symbol == kFewZeros ? 3 + in.bits(3) : 11 + in.bits(7);
    if (lengths.size() + times > count) fail("inflate: too many lengths");
    lengths.insert(lengths.end(), times, length);
  }
  return lengths;
}

BlockCodes read_codes(InBits& in) {
  constexpr std::array<std::uint8_t, 19> kOrder = {16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15};
  const unsigned literals = in.bits(5) + 257;
  const unsigned distances = in.bits(5) + 1;
  const unsigned listed = in.bits(4) + 4;
  std::array<std::uint8_t, kOrder.size()> lengths_of_lengths{};
  // The lengths come in the order of kOrder, and those not listed stay 0. At most 15 + 4 = 19 are
  // listed, which is the size of the array.
  for (unsigned i = 0; i < listed; ++i) lengths_of_lengths[kOrder[i]] = static_cast<std::uint8_t>(in.bits(3));
  // Literals and distances are read as one list, because a repeat may run across the border
  // between them.
  const base::Bytes lengths = read_lengths(in, construct(lengths_of_lengths), literals + distances);
  return {construct(std::span(lengths).first(literals)), construct(std::span(lengths).last(distances))};
}

void check_size(const base::Bytes& out) {
  if (out.size() > kMostBytes) fail("inflate: too much data");
}

void decode_block(InBits& in, const BlockCodes& codes, base::Bytes& out) {
  // The size check runs after each symbol, literals included, so the output passes the limit by
  // less than one match before it throws.
  for (unsigned symbol; (symbol = decode_sym(in, codes.literals)) != kEndOfBlock; check_size(out)) {
    if (symbol < kEndOfBlock) {
      out.push_back(static_cast<std::uint8_t>(symbol));
      continue;
    }
    const unsigned length_code = symbol - kFirstLength;
    // The symbols 286 and 287 can be decoded but stand for no length.
    if (length_code >= kLBase.size()) fail("inflate: bad length");
    const std::size_t length = kLBase[length_code] + in.bits(kLExt[length_code]);
    const unsigned distance_code = decode_sym(in, codes.distances);
    if (distance_code >= kDBase.size()) fail("inflate: bad distance");
    const std::size_t distance = kDBase[distance_code] + in.bits(kDExt[distance_code]);
    if (distance > out.size()) fail("inflate: distance too far");

    out.resize(out.size() + length);
    // The pointer is taken after the resize, which may move the data.
    std::uint8_t* const end = out.data() + out.size();
    // Copies forward byte by byte, because the source may overlap the new bytes. With "ab"
    // written, distance 2 and length 5 append "ababa".
    for (std::uint8_t* to = end - length; to != end; ++to) *to = *(to - distance);
  }
}

} // namespace

base::Bytes zlib_inflate(base::ByteView stream) {
  enum BlockType : unsigned { kStored, kFixed, kDynamic };
  // Built at the first call and shared by later ones.
  static const BlockCodes kFixedCodes = fixed_codes();
  if (stream.size() < kHeaderSize + kChecksumSize) fail("zlib: too short");

  InBits in(stream.subspan(kHeaderSize));
  base::Bytes out;
  for (bool is_last = false; !is_last; check_size(out)) {
    is_last = in.bits(1) != 0;
    switch (in.bits(2)) {
    case kStored: {
      const base::ByteView block = in.stored_block();
      out.insert(out.end(), block.begin(), block.end());
      break;
    }
    case kFixed:
      decode_block(in, kFixedCodes, out);
      break;
    case kDynamic:
      decode_block(in, read_codes(in), out);
      break;
    default:
      fail("inflate: bad block type");
    }
  }
  return out;
}

} // namespace n3ds
