// Makes the files in which a pack of further creatures tells the randomizer about them.
#pragma once

#include <cstdint>
#include <string>

namespace testkit {

struct PackSpecies {
  std::uint32_t first_slot = 0;
  std::uint32_t first_national = 0;
  std::uint32_t count = 0;

  std::string RandomizerTxt() const;
  std::string TablesTxt() const; // the creatures are called "Mon_0387" and so on
};

inline constexpr PackSpecies kGen4Species = {415, 387, 105}, kGen57Species = {520, 494, 314};

} // namespace testkit
