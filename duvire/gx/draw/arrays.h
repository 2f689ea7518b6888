// Brings the arrays that a draw's indices point into to the frame's storage data, each once.
#pragma once

#include <cstdint>

#include "base/bytes.h"
#include "duvire/gx/draw/vertices.h"

namespace duvire::gx::fifo {

// Returns as many of these bytes as lie within the array's size and, for an array in main memory, before that memory's
// end.
base::ByteView array_bytes(const ArrayState& array, std::uint32_t offset, std::uint32_t length);

// Says how many of an indexed attribute's elements the draw reaches: its largest index and one, or 0. The two ways give
// the same, and the plain one is there to check the other.
enum class Scan { Plain, Unrolled };
std::uint32_t elements_used(const Vertices& vertices, std::uint32_t attr, Scan scan);

// Gives every indexed attribute's array its `uploadRange`. Returns false when the storage data is full.
bool upload_arrays(const Vertices& vertices);

// Stores the same bytes from the same address once in a frame. The range is empty when there is no room.
gfx::Range push_array(base::ByteView bytes);

void forget_array_uploads(bool keep_arrays);

} // namespace duvire::gx::fifo
