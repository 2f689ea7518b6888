// SHA-1's inner function in two forms: one for every processor, and one for processors with SHA instructions.
#pragma once

#include <cstddef>
#include <cstdint>

namespace port_sha1 {

inline constexpr std::size_t kBlock = 64;

// Mixes whole blocks into the five words of the state.
using AddBlocks = void (*)(std::uint32_t* state, const std::uint8_t* data, std::size_t blocks);

void AddBlocksAnywhere(std::uint32_t* state, const std::uint8_t* data, std::size_t blocks);

// Returns null when this processor lacks the instructions.
AddBlocks AddBlocksByInstruction();

} // namespace port_sha1
