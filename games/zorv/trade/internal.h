// What both halves of the trader know.
#pragma once

#include "games/zorv/save/slot.h"

namespace zorv::trade {

inline constexpr save::ByteOrder kOrder = save::ByteOrder::kGameCube;

inline constexpr std::size_t kWireShadow = save::layout::vorling::kSize;
inline constexpr std::size_t kWireModified = kWireShadow + 1;
inline constexpr std::size_t kWireSize = kWireModified + 1;

// Methods of evolution.
inline constexpr std::uint8_t kByTrade = 5;
inline constexpr std::uint8_t kByTradeWithItem = 6;

} // namespace zorv::trade
