// Finds the archives that the converter needs by their shape, since their paths differ between the game's editions.
#pragma once

#include "engine/formats/n3ds/dump/romfs.h"
#include "engine/formats/n3ds/dump/text_file.h"

#include <cstddef>
#include <string>

namespace n3ds {

// The model archive has one file of its own, then so many for each model group.
inline constexpr std::size_t kFilesPerGroup = 9;

// Paths in the `RomFs`.
struct Detected {
  std::string models;
  std::string personal;
  std::string levelup;
  std::string text;
  TextKey text_key; // the key of all text files
};

// Throws with the names of the archives that are missing.
Detected detect(const RomFs& rom);

} // namespace n3ds
