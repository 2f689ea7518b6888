// SHA-1's inner function, in one form for every processor and in one for those with instructions for it.
#pragma once

#include <cstddef>
#include <cstdint>

namespace port_sha1 {

inline constexpr std::size_t kBlock = 64;

// Mixes whole blocks into the five words of the state.
using AddBlocks = void (*)(std::uint32_t* state, const std::uint8_t* data, std::size_t blocks);

void AddBlocksAnywhere(std::uint32_t* state, const std::uint8_t* data, std::size_t blocks);

// Null when this processor lacks the instructions.
AddBlocks AddBlocksByInstruction();

} // namespace port_sha1
