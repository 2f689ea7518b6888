// Reads files that may be damaged: every field is tested against the end, and the whole read has an allowance.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/errors.h"

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace cmr {

// What the reading of one file may spend: 64 MB, or 16 times the file if that is more. Whatever is kept draws its size
// and every record visited a little, so lists that lead back into themselves end too. Throws when it is spent.
class Allowance {
public:
  explicit Allowance(std::uint64_t file_size);

  void draw(std::uint64_t bytes) {
    if (bytes > left_) fail("the file asks for more memory or work than its size allows");
    left_ -= bytes;
  }

  // Call this for each step along a list or tree of records.
  void visit() { draw(kVisit); }
  // Call this instead for a node of a tree, whose root is at level 1.
  void visit_at_level(int level);

  // Draws the item's own size, not that of what it points to.
  template <typename T>
  T& append(std::vector<T>& list, std::type_identity_t<T> item) {
    draw(sizeof(T));
    return list.emplace_back(std::move(item));
  }

  base::Bytes copy(base::ByteView bytes);
  std::string copy(std::string_view text);

private:
  static constexpr std::uint64_t kVisit = 16;

  std::uint64_t left_;
};

// Numbers at byte offsets of a block that someone else owns. A field that doesn't lie inside it throws.
template <std::endian kOrder>
class CheckedReader {
public:
  // Words the exception for a field that is missing.
  using Complaint = std::function<std::string(std::uint64_t offset, std::uint64_t length)>;

  CheckedReader(base::ByteView bytes, Complaint complaint) : in_(bytes), complaint_(std::move(complaint)) {}
  CheckedReader(base::ByteView bytes, std::string text)
      : CheckedReader(bytes, [words = std::move(text)](std::uint64_t, std::uint64_t) { return words; }) {}

  std::uint64_t size() const { return in_.size(); }
  bool holds(std::uint64_t offset, std::uint64_t length) const { return in_.Holds(offset, length); }
  void need(std::uint64_t offset, std::uint64_t length) const {
    if (!holds(offset, length)) [[unlikely]]
      complain(offset, length);
  }

  std::uint8_t u8(std::uint64_t offset) const { return holding(offset, 1).U8(offset); }
  std::uint16_t u16(std::uint64_t offset) const { return holding(offset, 2).U16(offset); }
  std::uint32_t u32(std::uint64_t offset) const { return holding(offset, 4).U32(offset); }
  std::uint64_t u64(std::uint64_t offset) const { return holding(offset, 8).U64(offset); }
  std::int8_t i8(std::uint64_t offset) const { return holding(offset, 1).I8(offset); }
  std::int16_t i16(std::uint64_t offset) const { return holding(offset, 2).I16(offset); }
  std::int32_t i32(std::uint64_t offset) const { return holding(offset, 4).I32(offset); }
  double f32(std::uint64_t offset) const { return holding(offset, 4).F32(offset); }

  // Reads singles that follow each other.
  template <std::size_t kCount>
  std::array<double, kCount> floats(std::uint64_t offset) const {
    std::array<double, kCount> values;
    for (std::size_t i = 0; i < kCount; ++i) values[i] = f32(offset + 4 * i);
    return values;
  }

  base::ByteView bytes(std::uint64_t offset, std::uint64_t length) const {
    return holding(offset, length).Slice(offset, length);
  }
  // Gives as many of the bytes as there are; never throws.
  base::ByteView clipped(std::uint64_t offset, std::uint64_t length) const { return in_.Slice(offset, length); }

  // Gives the text up to its NUL, or nothing when the block ends first.
  std::optional<std::string_view> text(std::uint64_t offset) const {
    const std::string_view found = in_.Text(offset);
    if (!holds(offset, found.size() + 1)) return std::nullopt;
    return found;
  }

private:
  const base::ByteReader<kOrder>& holding(std::uint64_t offset, std::uint64_t length) const {
    need(offset, length);
    return in_;
  }
  [[noreturn, gnu::noinline]] void complain(std::uint64_t offset, std::uint64_t length) const {
    fail(complaint_(offset, length));
  }

  base::ByteReader<kOrder> in_;
  Complaint complaint_;
};

using CheckedBigEndian = CheckedReader<std::endian::big>;
using CheckedLittleEndian = CheckedReader<std::endian::little>;

// The complaint of the game's own model files: "unpack_from requires a buffer of at least ... bytes".
std::string buffer_too_short(std::uint64_t offset, std::uint64_t length);

} // namespace cmr
