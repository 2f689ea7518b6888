// Puts records that point at each other together as an archive.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/model/hsd/layout.h"

#include <deque>
#include <span>
#include <string_view>
#include <vector>

namespace cmr::hsd {

// What the graphics processor reads must begin at a multiple of 32.
inline constexpr Offset kRecordAlignment = 4;
inline constexpr Offset kGraphicsAlignment = 32;

// These throw for a value that their type can't hold. An infinity stays one.
float to_single(double value);
std::uint16_t to_u16(std::int64_t value);
std::uint8_t to_colour_byte(double value);

// A record. Its writers throw for a value that the field can't hold.
class Blob {
public:
  Blob(base::Bytes bytes, Offset alignment) : bytes_(std::move(bytes)), alignment_(alignment) {}

  void put8(Offset offset, std::int64_t value);
  void put16(Offset offset, std::int64_t value) { put(offset, to_u16(value)); }
  void put32(Offset offset, std::uint32_t value) { put(offset, value); }
  void putf(Offset offset, double value) { put(offset, std::bit_cast<std::uint32_t>(to_single(value))); }
  void putf(Offset offset, std::span<const double> values);
  // Without a target the word stays 0.
  void ptr(Offset offset, const Blob* target);

private:
  friend class Builder;

  struct Pointer {
    Offset offset;
    const Blob* target;
  };

  template <typename T>
  void put(Offset offset, T value) {
    if (!base::PutNumber<std::endian::big>(bytes_, offset, value)) fail("pack out of range");
  }

  base::Bytes bytes_;
  Offset alignment_;
  std::vector<Pointer> pointers_;
  std::uint32_t placed_ = 0;
};

// Links records into a list through their field `next`.
class Chain {
public:
  explicit Chain(Offset next) : next_(next) {}

  void add(Blob& record);
  const Blob* first() const { return first_; }

private:
  Offset next_;
  Blob* first_ = nullptr;
  Blob* last_ = nullptr;
};

// Records lie in the file in the order in which they were made, and stay where they are in memory.
class Builder {
public:
  struct Root {
    std::string_view name;
    const Blob* record;
  };

  // Begins with a block of zeros, so that no record lies where "none" points.
  Builder() { make(kGraphicsAlignment, kGraphicsAlignment); }

  Blob& make(Offset size, Offset alignment = kRecordAlignment) { return add(base::Bytes(size), alignment); }
  Blob& add(base::Bytes bytes, Offset alignment = kRecordAlignment);
  // Writes pointers to the records, and a 0 behind them.
  Blob& list_of(const std::vector<Blob*>& records);

  base::Bytes finish(const std::vector<Root>& roots);

private:
  std::deque<Blob> records_;
};

} // namespace cmr::hsd
