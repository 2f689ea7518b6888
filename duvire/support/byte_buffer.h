// Bytes that are only ever appended to: in memory of their own, or in a window of a mapped staging buffer.
#pragma once

#include "base/bytes.h"

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>
#include <utility>

namespace duvire {

class ByteBuffer {
public:
  ByteBuffer() = default;
  explicit ByteBuffer(std::size_t zeros) : ByteBuffer(base::Bytes(zeros)) {}
  explicit ByteBuffer(base::Bytes bytes) : owned_(std::move(bytes)), room_(owned_), size_(owned_.size()) {}
  ByteBuffer(ByteBuffer&& other) noexcept { *this = std::move(other); }
  ByteBuffer& operator=(ByteBuffer&& other) noexcept;

  // Makes an empty buffer in another's memory. It can't grow: to need more than the window ends the process.
  static ByteBuffer window(std::span<std::uint8_t> memory);

  std::uint8_t* data() { return room_.data(); }
  const std::uint8_t* data() const { return room_.data(); }
  std::size_t size() const { return size_; }
  std::size_t capacity() const { return room_.size(); }
  bool empty() const { return size_ == 0; }
  base::ByteView bytes() const { return room_.first(size_); }

  void clear() { size_ = 0; }

  // Adds `length` bytes without writing them, and returns the first.
  std::uint8_t* extend(std::size_t length) {
    if (length > room_.size() - size_) grow(size_ + length);
    return room_.data() + std::exchange(size_, size_ + length);
  }
  void append(base::ByteView bytes) {
    if (!bytes.empty()) std::memcpy(extend(bytes.size()), bytes.data(), bytes.size());
  }

private:
  void grow(std::size_t needed);

  base::Bytes owned_;
  std::span<std::uint8_t> room_;
  std::size_t size_ = 0;
};

// A record as the GPU reads it.
template <typename Record>
requires std::is_trivially_copyable_v<Record> base::ByteView bytes_of(const Record& record) {
  return {reinterpret_cast<const std::uint8_t*>(&record), sizeof record};
}

} // namespace duvire
