/*
 * Steps a 64-bit counter by a fixed odd number for each byte and scrambles it, so the seed alone
 * decides the bytes, and the first bytes don't depend on the count.
 */
#include "testkit/noise.h"

namespace testkit {

base::Bytes Noise(std::size_t count, std::uint64_t seed) {
  base::Bytes bytes(count);
  std::uint64_t state = seed;
  for (std::uint8_t& byte : bytes) {
    state += 0x9E3779B97F4A7C15;
    const std::uint64_t mixed = (state ^ state >> 30) * 0xBF58476D1CE4E5B9;
    byte = static_cast<std::uint8_t>((mixed ^ mixed >> 27) * 0x94D049BB133111EB >> 56);
  }
  return bytes;
}

} // namespace testkit
