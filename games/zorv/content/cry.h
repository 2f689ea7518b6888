// Turns a sound file into a cry as the game keeps them.
#pragma once

#include "base/bytes.h"

#include <string>

namespace zorv::species {

struct Cry {
  base::Bytes header;
  base::Bytes data;     // both channels in blocks, one after the other
  base::Bytes waveform; // its outline for the game's dex: how many points, then the points
  bool cut = false;     // the sound was longer than a cry can be
  double seconds = 0;
};

// Returns false with a reason, in English, for a file that can't be used.
bool MakeCry(const base::Bytes& wav, Cry& cry, std::string& error);

} // namespace zorv::species
