// Shorter ways to write vertices, main memory and display lists.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

#include "base/bytes.h"
#include "duvire/gx/api/draws.h"
#include "duvire/gx/api/gx.h"
#include "duvire/gx/fifo/writer.h"

namespace testkit {

// Writes a position, normal or texture coordinate in GX_F32.
template <typename... Numbers>
void PutFloats(Numbers... numbers) {
  duvire::gx::fifo::write(std::bit_cast<std::uint32_t>(static_cast<float>(numbers))...);
}
inline void PutIndex8(unsigned index) { duvire::gx::fifo::write_u8(static_cast<std::uint8_t>(index)); }
inline void PutIndex16(unsigned index) { duvire::gx::fifo::write_u16(static_cast<std::uint16_t>(index)); }

// Gives zeroed main memory on a 32-byte boundary, or a copy there. It is never given back.
std::span<std::uint8_t> MainMemory(std::uint32_t size);
std::span<std::uint8_t> InMainMemory(base::ByteView bytes);

// Returns what `calls` writes, kept in main memory. It is empty if that is more than `capacity` bytes.
base::ByteView RecordList(const std::function<void()>& calls, std::uint32_t capacity = 1024);
void CallList(base::ByteView list);

} // namespace testkit
