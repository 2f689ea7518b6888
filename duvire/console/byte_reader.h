// Reads a command stream from front to back. Reading past its end is fatal.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <type_traits>

namespace duvire {

// Turns a number of the stream into one of the host, and back.
template <typename T>
constexpr T swap_bytes(T value) {
  static_assert(std::endian::native == std::endian::little && std::is_unsigned_v<T>);
  if constexpr (sizeof(T) == 2) return __builtin_bswap16(value);
  if constexpr (sizeof(T) == 4) return __builtin_bswap32(value);
  if constexpr (sizeof(T) == 8) return __builtin_bswap64(value);
  return value;
}

// Checks nothing: the range of the bytes must have been tested as a whole.
template <typename T>
T load_number(const std::uint8_t* bytes, std::endian order = std::endian::big) {
  if constexpr (std::is_same_v<T, float>) {
    return std::bit_cast<float>(load_number<std::uint32_t>(bytes, order));
  } else {
    std::make_unsigned_t<T> value;
    std::memcpy(&value, bytes, sizeof value);
    return static_cast<T>(order == std::endian::big ? swap_bytes(value) : value);
  }
}

class ByteReader {
public:
  ByteReader(const std::uint8_t* data, std::uint64_t size) : data_(data), size_(size) {}

  std::uint64_t size() const { return size_; }
  std::uint64_t position() const { return position_; }
  std::uint64_t remaining() const { return size_ - position_; }

  std::span<const std::uint8_t> rest() const { return {data_ + position_, remaining()}; }

  template <typename T>
  T read() {
    return load_number<T>(take(sizeof(T)).data());
  }

  std::span<const std::uint8_t> take(std::uint64_t count) {
    if (count > remaining()) [[unlikely]]
      overrun(count, position_, remaining());
    position_ += count;
    return {data_ + position_ - count, count};
  }

  void skip(std::uint64_t count) { take(count); }

  // Reads a u16 length and that many bytes.
  std::string read_string() {
    const auto text = take(read<std::uint16_t>());
    return {text.begin(), text.end()};
  }

  // Gives a message the bytes from `first` to before `end`, as far as there are any, with one of them in brackets.
  std::string hex_dump(std::uint64_t first, std::uint64_t end, std::uint64_t marked) const;

private:
  [[noreturn]] static void overrun(std::uint64_t needed, std::uint64_t position, std::uint64_t remaining);

  const std::uint8_t* data_;
  std::uint64_t size_;
  std::uint64_t position_ = 0;
};

} // namespace duvire
