// Reads the pieces of a model group from front to back.
#pragma once

#include "engine/formats/cmr/checked_reader.h"
#include "engine/formats/n3ds/fail.h"

#include <array>
#include <cstdint>
#include <string>

namespace n3ds {

// Every read throws when the piece ends first. `position` may be set anywhere.
class R {
public:
  explicit R(base::ByteView piece) : in_(piece), allowance_(piece.size()) {}

  bool holds(std::uint64_t length) const { return in_.Holds(position, length); }
  void need(std::uint64_t length) const {
    if (!holds(length)) throw Fail("model file ends too early");
  }
  void skip(std::uint64_t length) { take(length); }
  void align(std::uint64_t multiple) { position = base::RoundUp(position, multiple); }

  std::uint8_t u8() { return in_.U8(take(1)); }
  std::uint16_t u16() { return in_.U16(take(2)); }
  std::uint32_t u32() { return in_.U32(take(4)); }
  std::int32_t i32() { return in_.I32(take(4)); }
  double f32() { return in_.F32(take(4)); }

  template <std::size_t kCount>
  std::array<double, kCount> floats() {
    std::array<double, kCount> values;
    for (double& value : values) value = f32();
    return values;
  }

  base::ByteView bytes(std::uint64_t length) { return in_.Slice(take(length), length); }
  // Gives as many bytes as there are.
  base::Bytes clipped(std::uint64_t length) {
    const base::ByteView there = in_.Slice(position, length);
    position += length;
    return {there.begin(), there.end()};
  }

  // Reads a field of that length, up to its first NUL.
  std::string padded_name(std::uint64_t length) { return std::string(in_.Text(take(length), length)); }
  // Reads a name behind a byte with its length.
  std::string name() {
    const base::ByteView text = bytes(u8());
    return {text.begin(), text.end()};
  }

  // Reads a section's header and returns the length of what follows it.
  std::uint32_t section() { return in_.U32(take(16) + 8); }

  // Call this before you spend memory on what the piece describes: small pieces can describe very much.
  void draw(std::uint64_t memory) {
    try {
      allowance_.draw(memory);
    } catch (const std::runtime_error& error) {
      throw Fail(error.what());
    }
  }

  std::uint64_t position = 0;

private:
  std::uint64_t take(std::uint64_t length) {
    need(length);
    position += length;
    return position - length;
  }

  base::LittleEndian in_;
  cmr::Allowance allowance_;
};

} // namespace n3ds
