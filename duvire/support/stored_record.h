// Checks records that were copied from a file byte for byte.
#pragma once

#include <concepts>

namespace duvire::gfx {

// Whether each of these members holds 0 or 1. Until that is known, it must not be read as a bool.
template <std::same_as<bool>... Flags>
bool are_flags(const Flags&... flags) {
  return ((*reinterpret_cast<const unsigned char*>(&flags) <= 1) && ...);
}

} // namespace duvire::gfx
