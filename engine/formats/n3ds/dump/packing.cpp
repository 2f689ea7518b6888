#include "engine/formats/n3ds/dump/packing.h"

#include "engine/formats/n3ds/dump/romfs.h"
#include "engine/formats/n3ds/fail.h"

#include <algorithm>
#include <optional>

namespace n3ds {
namespace {

constexpr std::uint8_t kLz11 = 0x11;

struct Stream {
  std::size_t next() {
    if (at >= bytes.size()) throw Fail("LZ11 ran past its input");
    return bytes[at++];
  }

  base::ByteView bytes;
  std::size_t at = 0;
};

// The top half of a reference's first byte is its length, or says that two or four more half bytes hold it.
void copy_reference(Stream& in, base::Bytes& out, std::size_t end) {
  std::size_t word = in.next(), shortest = 1;
  if (word >> 4 == 0) {
    word = word << 8 | in.next();
    shortest = 0x11;
  } else if (word >> 4 == 1) {
    word = (word & 15) << 8 | in.next();
    word = word << 8 | in.next();
    shortest = 0x111;
  }
  const std::size_t distance = ((word & 15) << 8 | in.next()) + 1;
  if (distance > out.size()) throw Fail("LZ11 back reference before the start");
  const std::size_t start = out.size();
  out.resize(std::min(end, start + (word >> 4) + shortest));
  for (std::size_t i = start; i < out.size(); ++i) out[i] = out[i - distance];
}

// Leaves `in` behind the header.
std::uint64_t unpacked_size(Stream& in) {
  if (in.bytes.size() < 4 || in.bytes[0] != kLz11) throw Fail("not LZ11");
  const base::LittleEndian header(in.bytes);
  in.at = 4;
  if (const std::uint32_t size = header.U32(0) >> 8; size != 0) return size;
  if (in.bytes.size() < 8) throw Fail("LZ11 short");
  in.at = 8;
  return header.U32(4);
}

base::Bytes unpack(Stream& in, std::uint64_t size) {
  base::Bytes out;
  out.reserve(std::min<std::uint64_t>(size, 8 * in.bytes.size())); // the size may be false
  while (out.size() < size) {
    const std::size_t flags = in.next();
    for (unsigned bit = 0x80; bit != 0 && out.size() < size; bit >>= 1) {
      if ((flags & bit) != 0) {
        copy_reference(in, out, size);
      } else {
        out.push_back(static_cast<std::uint8_t>(in.next()));
      }
    }
  }
  return out;
}

bool is_padding(base::ByteView rest) {
  return rest.size() < 4 || std::ranges::all_of(rest, [](std::uint8_t byte) { return byte == 0; });
}

std::optional<std::vector<base::Bytes>> pieces_of(const base::LittleEndian& in) {
  const std::uint64_t count = in.U16(2);
  if (in.Text(0, 2) != "PC" || !in.Holds(4, 4 * count + 4)) return std::nullopt;
  std::vector<base::Bytes> pieces;
  for (std::uint64_t i = 0; i < count; ++i) {
    const std::uint32_t start = in.U32(4 + 4 * i), end = in.U32(8 + 4 * i);
    if (start > end || end > in.size()) return std::nullopt;
    const base::ByteView piece = in.Slice(start, end - start);
    pieces.emplace_back(piece.begin(), piece.end());
  }
  return pieces;
}

} // namespace

base::Bytes lz11(base::ByteView stream, std::uint64_t limit) {
  Stream in{stream};
  std::uint64_t size = unpacked_size(in);
  if (limit != 0) size = std::min(size, limit);
  if (size > kLargestMember) throw Fail("LZ11 data too large");
  return unpack(in, size);
}

base::Bytes lz11_maybe(base::Bytes bytes, std::uint64_t limit) {
  if (bytes.empty() || bytes[0] != kLz11) return bytes;
  try {
    return lz11(bytes, limit);
  } catch (const Fail&) {
    return bytes; // plain data may begin with the same byte
  }
}

base::Bytes unpack_record(base::Bytes member) {
  constexpr std::uint64_t kLongestRecord = 4096; // records have some dozen bytes
  if (member.size() > kLongestRecord) throw Fail("a species' record is too long");
  if (member.empty() || member[0] != kLz11) return member;
  try {
    Stream in{member};
    const std::uint64_t size = unpacked_size(in);
    if (size > kLongestRecord) return member;
    base::Bytes unpacked = unpack(in, size);
    return is_padding(in.bytes.subspan(in.at)) ? unpacked : member;
  } catch (const Fail&) {
    return member;
  }
}

std::vector<base::Bytes> pc_split(base::ByteView package, bool* ok) {
  auto pieces = pieces_of(base::LittleEndian(package));
  if (ok) *ok = pieces.has_value();
  return pieces ? std::move(*pieces) : std::vector<base::Bytes>{};
}

} // namespace n3ds
