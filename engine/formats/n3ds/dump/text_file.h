// The game's text files, whose lines are scrambled.
#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <string>
#include <vector>

namespace n3ds {

// Line i starts with the key `first + i * step`, which is rotated left after every unit.
struct TextKey {
  std::uint16_t first = 0;
  std::uint16_t step = 0;
  int rotation = 0;

  bool operator==(const TextKey&) const = default;
};

// These three throw `std::out_of_range` for a file that is cut short, and `Fail` for one that is damaged otherwise.

// Finds the keys under which every line ends in a unit 0, as all lines do. Several fit when the lines are equally long.
std::vector<TextKey> fitting_text_keys(base::ByteView file);

// Gives every unit of every line, unscrambled.
std::vector<std::u16string> unscramble_text(base::ByteView file, const TextKey& key);

// Leaves out the units 0. Variables stay as they are.
std::vector<std::u32string> decode_text_units(base::ByteView file, const TextKey& key);

} // namespace n3ds
