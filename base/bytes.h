// Reads and writes binary records without ever leaving their bytes.
#pragma once

#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace base {

using Bytes = std::vector<std::uint8_t>;
using ByteView = std::span<const std::uint8_t>;

// The nearest multiple that isn't below the value.
template <std::unsigned_integral T>
constexpr T RoundUp(T value, std::type_identity_t<T> multiple) {
  return (value + multiple - 1) / multiple * multiple;
}

// Numbers at byte offsets of a block. What lies outside reads as 0 or as nothing: test a record with `Holds` once, then
// read its fields.
template <std::endian kOrder>
class ByteReader {
public:
  ByteReader() = default;
  explicit ByteReader(ByteView bytes) : bytes_(bytes) {}

  ByteView bytes() const { return bytes_; }
  std::uint64_t size() const { return bytes_.size(); }

  bool Holds(std::uint64_t offset, std::uint64_t length) const {
    return offset <= bytes_.size() && length <= bytes_.size() - offset;
  }

  std::uint8_t U8(std::uint64_t offset) const { return Number<std::uint8_t>(offset); }
  std::uint16_t U16(std::uint64_t offset) const { return Number<std::uint16_t>(offset); }
  std::uint32_t U32(std::uint64_t offset) const { return Number<std::uint32_t>(offset); }
  std::uint64_t U64(std::uint64_t offset) const { return Number<std::uint64_t>(offset); }
  std::int8_t I8(std::uint64_t offset) const { return static_cast<std::int8_t>(U8(offset)); }
  std::int16_t I16(std::uint64_t offset) const { return static_cast<std::int16_t>(U16(offset)); }
  std::int32_t I32(std::uint64_t offset) const { return static_cast<std::int32_t>(U32(offset)); }
  float F32(std::uint64_t offset) const { return std::bit_cast<float>(U32(offset)); }

  // The bytes from `offset` on, at most `length` of them.
  ByteView Slice(std::uint64_t offset, std::uint64_t length = ~std::uint64_t{0}) const {
    if (offset >= bytes_.size()) return {};
    const std::uint64_t left = bytes_.size() - offset;
    return bytes_.subspan(static_cast<std::size_t>(offset), static_cast<std::size_t>(length < left ? length : left));
  }

  // The text up to its first NUL, the block's end or `longest` bytes.
  std::string_view Text(std::uint64_t offset, std::uint64_t longest = ~std::uint64_t{0}) const {
    const ByteView rest = Slice(offset, longest);
    const std::string_view text(reinterpret_cast<const char*>(rest.data()), rest.size());
    return text.substr(0, text.find('\0'));
  }

private:
  template <typename T>
  T Number(std::uint64_t offset) const {
    if (!Holds(offset, sizeof(T))) return 0;
    std::uint64_t value = 0;
    for (std::size_t i = 0; i < sizeof(T); ++i) {
      const std::size_t at = kOrder == std::endian::big ? i : sizeof(T) - 1 - i;
      value = value << 8 | bytes_[static_cast<std::size_t>(offset) + at];
    }
    return static_cast<T>(value);
  }

  ByteView bytes_;
};

using BigEndian = ByteReader<std::endian::big>;
using LittleEndian = ByteReader<std::endian::little>;

// Stores a number at `offset` of a block; false, and nothing stored, when it doesn't fit there.
template <std::endian kOrder, typename T>
bool PutNumber(std::span<std::uint8_t> bytes, std::uint64_t offset, T value) {
  if (offset > bytes.size() || sizeof(T) > bytes.size() - offset) return false;
  for (std::size_t i = 0; i < sizeof(T); ++i) {
    const std::size_t shift = 8 * (kOrder == std::endian::big ? sizeof(T) - 1 - i : i);
    bytes[static_cast<std::size_t>(offset) + i] = static_cast<std::uint8_t>(static_cast<std::uint64_t>(value) >> shift);
  }
  return true;
}

// Builds a record from front to back; `Put` overwrites what is already there.
template <std::endian kOrder>
class ByteWriter {
public:
  const Bytes& bytes() const { return bytes_; }
  Bytes Take() { return std::move(bytes_); }
  std::size_t size() const { return bytes_.size(); }

  ByteWriter& U8(std::uint8_t value) { return Append(value); }
  ByteWriter& U16(std::uint16_t value) { return Append(value); }
  ByteWriter& U32(std::uint32_t value) { return Append(value); }
  ByteWriter& U64(std::uint64_t value) { return Append(value); }
  ByteWriter& F32(float value) { return Append(std::bit_cast<std::uint32_t>(value)); }

  ByteWriter& Add(ByteView bytes) {
    bytes_.insert(bytes_.end(), bytes.begin(), bytes.end());
    return *this;
  }
  // Adds the text without a NUL at its end.
  ByteWriter& Text(std::string_view text) {
    bytes_.insert(bytes_.end(), text.begin(), text.end());
    return *this;
  }
  ByteWriter& Zeros(std::size_t count) {
    bytes_.resize(bytes_.size() + count);
    return *this;
  }
  ByteWriter& PadTo(std::size_t multiple) { return Zeros((multiple - bytes_.size() % multiple) % multiple); }

  template <typename T>
  bool Put(std::size_t offset, T value) {
    return PutNumber<kOrder>(std::span(bytes_), offset, value);
  }

private:
  template <typename T>
  ByteWriter& Append(T value) {
    const std::size_t at = bytes_.size();
    bytes_.resize(at + sizeof(T));
    Put(at, value);
    return *this;
  }

  Bytes bytes_;
};

using BigEndianWriter = ByteWriter<std::endian::big>;
using LittleEndianWriter = ByteWriter<std::endian::little>;

} // namespace base
