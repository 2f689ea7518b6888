// Makes sound files and a bank of sound effects.
#pragma once

#include "base/bytes.h"

#include <utility>

namespace testkit {

struct WavFile {
  std::uint16_t format = 1; // 3 for floats
  std::uint16_t channels = 1;
  std::uint32_t rate = 32000;
  std::uint16_t bits = 16;
  bool extensible = false;
  bool odd_chunk = false;                       // adds a chunk of three bytes, and a byte to fill up, before the sound
  std::pair<std::uint32_t, std::uint32_t> loop; // the loop's first and last sample; there is no loop when both are 0
  base::Bytes data;

  base::Bytes Make() const;
};

// Makes 0.9 seconds of a tone at 8000 Hz, with the comments "loopstart=1000" and "LoopLength=5000".
base::Bytes SmallOgg();

// A bank with the samples 5, 6 and 7 of 140, 280 and 140 samples at 32000 Hz; 96 bytes lie free behind the first, and
// the second loops. Macro 1 starts samples 6 and 5, macro 2 sample 7. The first group has the effects 10 and 11 with
// these macros, the second effect 20 with a macro that isn't there.
struct SoundBank {
  base::Bytes directory;
  base::Bytes samples;
  base::Bytes project;
  base::Bytes pool;
};
SoundBank SmallSoundBank();

} // namespace testkit
