/*
 * Turns a track's keys into bytes and back. The encoder cuts the keys into runs of one opcode and
 * writes a header, then the numbers and wait of each key; the decoder walks the same layout with a
 * reader that remembers its place. Both sides ask the same two predicates which fields an opcode
 * carries, so a change there alters the stream for both. The format byte that scales a number
 * isn't in the stream: the caller must hand the decoder the one used for encoding.
 */
#include "engine/formats/cmr/model/hsd/key_stream.h"

#include "engine/formats/cmr/model/hsd/builder.h"

#include <algorithm>
#include <cmath>

namespace cmr::hsd {
namespace {

// The type fills the upper three bits and the fraction count the lower five: 0x2B is kSigned16
// with 11 fraction bits.
constexpr int kTypeBits = 0xE0, kFractionBits = 0x1F;

// A run begins with its opcode and the low bits of its count less one; the higher bits may follow.
constexpr unsigned kOpBits = 0x0F;
constexpr int kCountShift = 4, kCountBitsInHeader = 3;
// In a run's header and in a variable-length number, this bit says that another byte follows.
constexpr unsigned kMore = 0x80;

// Keys with a value have a wait too.
bool has_value(int op) { return (op >= kKeyConstant && op <= kKeySpline) || op == kKeyHold; }
bool has_slope(int op) { return op == kKeySpline || op == kKeySlope; }

// Writes seven bits a byte, the lowest first: 300 becomes 0xAC 0x02.
void put_varint(base::LittleEndianWriter& out, std::uint64_t number) {
  for (; number >= kMore; number >>= 7) out.U8(static_cast<std::uint8_t>(number | kMore));
  out.U8(static_cast<std::uint8_t>(number));
}

// The count must be at least 1, or count - 1 wraps. For 20 keys of opcode 2, 19 splits into low 3
// and high 2, which gives the bytes 0xB2 0x02.
void put_run_header(base::LittleEndianWriter& out, int op, std::uint64_t count) {
  const std::uint64_t high = (count - 1) >> kCountBitsInHeader;
  const std::uint64_t low = (count - 1) - (high << kCountBitsInHeader);
  out.U8(
      static_cast<std::uint8_t>((static_cast<unsigned>(op) & kOpBits) | low << kCountShift | (high != 0 ? kMore : 0)));
  if (high != 0) put_varint(out, high);
}

class StreamReader {
public:
  explicit StreamReader(base::ByteView stream) : in_(stream, buffer_too_short) {}

  bool at_end() const { return at_ >= in_.size(); }

  std::uint8_t byte() {
    if (at_end()) fail("index out of range");
    return in_.u8(at_++);
  }

  // Reads a number whose lowest bit has the weight 2 ^ `shift`.
  std::int64_t varint(int shift) {
    // With 63 bits at most, the result is never negative as a signed number. The test of the shift
    // comes first, because shifting by a negative amount is undefined.
    constexpr int kBits = 63;
    std::uint64_t number = 0;
    for (bool more = true; more; shift += 7) {
      const std::uint8_t next = byte();
      const std::uint64_t group = next & ~kMore;
      if (shift >= kBits || group >> (kBits - shift) != 0) fail("a number in a key stream is too large");
      number |= group << shift;
      more = (next & kMore) != 0;
    }
    return static_cast<std::int64_t>(number);
  }

  double number(int format) {
    const auto scaled = [&](int stored) { return std::ldexp(stored, -(format & kFractionBits)); };
    switch (format & kTypeBits) {
    case kSingle:
      return in_.f32(take(4));
    case kSigned16:
      return scaled(in_.i16(take(2)));
    case kUnsigned16:
      return scaled(in_.u16(take(2)));
    case kSigned8:
      return scaled(in_.i8(take(1)));
    case kUnsigned8:
      return scaled(in_.u8(take(1)));
    default:
      fail("unknown track number format");
    }
  }

private:
  std::uint64_t take(std::uint64_t bytes) { return std::exchange(at_, at_ + bytes); }

  CheckedLittleEndian in_;
  std::uint64_t at_ = 0;
};

} // namespace

// Tries the fraction counts from the finest down; the first that fits decides, since a coarser one
// would round worse. For a largest value of 3.5, 13 bits give 28672 and fit, while 14 would give
// 57344. The tolerance must then be at least half a step, 2 ^ -14, or singles are taken.
int choose_format(const std::vector<double>& values, double tolerance) {
  if (values.empty()) return kSigned16;
  double largest = 0;
  for (const double value : values) largest = std::max(largest, std::abs(value));
  if (largest == 0) return kSigned8;

  for (int bits = 15; bits >= 0; --bits) {
    if (std::ldexp(largest, bits) <= 32767) return tolerance >= std::ldexp(0.5, -bits) ? kSigned16 + bits : kSingle;
  }
  return kSingle;
}

void pack_num(base::LittleEndianWriter& out, double x, int format) {
  const double rounded = std::nearbyint(std::ldexp(x, format & kFractionBits));
  // NaN and magnitudes from 2 ^ 63 up give the least value, whatever their sign; NaN must not
  // reach the cast to int, which is undefined for it.
  const auto within = [&](double least, double greatest) {
    return static_cast<int>(std::abs(rounded) < 0x1p63 ? std::clamp(rounded, least, greatest) : least);
  };
  switch (format & kTypeBits) {
  case kSingle:
    out.F32(to_single(x));
    break;
  case kSigned16:
    out.U16(static_cast<std::uint16_t>(within(-32768, 32767)));
    break;
  case kUnsigned16:
    out.U16(static_cast<std::uint16_t>(within(0, 65535)));
    break;
  case kSigned8:
    out.U8(static_cast<std::uint8_t>(within(-128, 127)));
    break;
  default:
    out.U8(static_cast<std::uint8_t>(within(0, 255)));
  }
}

base::Bytes encode_keys(const std::vector<Key>& keys, int value_format, int slope_format) {
  base::LittleEndianWriter out;
  for (auto key = keys.begin(); key != keys.end();) {
    const int op = key->op;
    // The key at the start matches its own opcode, so a run has at least one key, as
    // put_run_header needs.
    const auto run_end = std::find_if(key, keys.end(), [op](const Key& other) { return other.op != op; });
    put_run_header(out, op, static_cast<std::uint64_t>(run_end - key));
    for (; key != run_end; ++key) {
      if (has_value(op)) pack_num(out, key->value, value_format);
      if (has_slope(op)) pack_num(out, key->slope, slope_format);
      // A zero wait after the very last key is left out. decode_keys meets the end of the stream
      // in its place and leaves that wait at its default.
      if (!has_value(op) || (key + 1 == keys.end() && key->wait == 0)) continue;
      if (key->wait < 0) fail("negative wait");
      put_varint(out, static_cast<std::uint64_t>(key->wait));
    }
  }
  return out.Take();
}

std::vector<Key> decode_keys(base::ByteView stream, int value_format, int slope_format, Allowance& allowance) {
  StreamReader in(stream);
  std::vector<Key> keys;
  while (!in.at_end()) {
    const std::uint8_t header = in.byte();
    const auto op = static_cast<int>(header & kOpBits);
    std::int64_t more_keys = (header & ~kMore) >> kCountShift;
    if ((header & kMore) != 0) more_keys += in.varint(kCountBitsInHeader);
    // Opcode 0 ends the keys, even if bytes follow.
    if (op == 0) break;

    // The count is stored less one, so the loop runs through 0: a header of 0x32 gives 3 here and
    // yields four keys.
    for (; more_keys >= 0; --more_keys) {
      Key& key = allowance.append(keys, {.op = op});
      if (has_value(op)) key.value = in.number(value_format);
      if (has_slope(op)) key.slope = in.number(slope_format);
      if (!has_value(op)) continue;
      if (in.at_end()) return keys;
      key.wait = in.varint(0);
    }
  }
  return keys;
}

} // namespace cmr::hsd
