// Decodes register writes into the graphics state. A write that changes nothing is dropped, and marks nothing dirty.
#pragma once

#include <bit>
#include <cstdint>
#include <span>

#include "duvire/gx/state/matrices.h"

namespace duvire::gx::fifo {

// The register's number is the top byte.
void handle_bp(std::uint32_t command);
void handle_cp(std::uint8_t reg, std::uint32_t value);
// Takes big-endian words for XF memory or, from 0x1000 on, for a run of registers.
void handle_xf(std::uint16_t address, std::span<const std::uint8_t> data);

// Loads the one matrix or light that holds the address; further words are ignored. Returns false where there is none.
bool copy_xf_data(std::uint32_t address, const std::uint8_t* data, std::uint32_t count, std::endian order);

// Red is the top byte.
Vec4 unpack_color(std::uint32_t value);

} // namespace duvire::gx::fifo
