// Models, cries, dex marks and move animations that mods give to the species and moves that they add.
#pragma once

#include "engine/mods/load.h"

namespace zorv::species {

void BuildSpecies(engine::mods::RowsJob& job);

// Makes only the flags with which a save remembers the species.
void BuildMarks(engine::mods::RowsJob& job);

// How many numbers are in use beyond the game's own.
struct Taken {
  std::uint32_t models = 0;
  std::uint32_t cries = 0; // their outlines
  std::uint32_t sound_files = 0;
  std::uint32_t sounds = 0;
  std::uint32_t marks = 0;
  std::uint32_t animations = 0;
};

// Call this before mods are loaded.
void SetTaken(const Taken& taken);

} // namespace zorv::species
