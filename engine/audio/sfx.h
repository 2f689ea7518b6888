// Reads and changes the game's sound effects: a directory of samples with the decoding data of each, a file with the
// samples themselves, and the effects that start them.
#pragma once

#include "engine/audio/pcm.h"

#include <string>

namespace engine::audio::sfx {

struct Sample {
  std::uint16_t id = 0;
  std::uint32_t offset = 0;    // in the sample file
  std::uint32_t rate_word = 0; // the base note, above 24 bits of sample rate
  std::uint32_t sample_count = 0;
  std::uint8_t type = 0;
  std::uint32_t loop_start = 0;
  std::uint32_t loop_length = 0; // 0 when it doesn't loop
  std::uint32_t coef_offset = 0; // in the directory
  std::size_t index = 0;         // the number of its entry
};

struct Effect {
  std::uint16_t id = 0;
  std::uint16_t macro = 0;
  std::vector<std::uint16_t> sample_ids; // the samples that the macro starts, each once
  std::uint8_t setting6 = 0;
  std::uint8_t setting5 = 0;
  std::uint8_t setting4 = 0;
};

struct ReplaceOptions {
  std::int32_t loop_mode = 0;   // 0: as the old sample or the sound file does, 1: loop, others: play once
  std::uint64_t loop_start = 0; // both ends are counted in samples of the sound file
  std::uint64_t loop_end = 0;   // 0 when not given
  std::uint32_t rate = 0;       // 0 takes the old sample's
  double volume = 1;
  std::uint64_t max_growth = 0; // how many bytes longer the sample file may become
};

struct ReplaceResult {
  bool in_place = false;
  std::uint32_t new_offset = 0;
  std::uint32_t new_count = 0;
  std::uint64_t growth = 0;
  std::vector<std::string> notes; // what was done and changed, in whole sentences
};

// All of these return false with a whole sentence, in English, for what can't be used.

bool ParseSdir(const base::Bytes& directory, std::vector<Sample>& samples, std::string& error);
bool ParseEffects(const base::Bytes& project, const base::Bytes& pool, std::vector<Effect>& effects,
                  std::string& error);
bool DecodeSample(const base::Bytes& directory, const base::Bytes& sample_file, std::uint16_t id, Pcm& pcm,
                  LoopPoints& loop, std::string& error);

// Puts a sound in the place of a sample. When it is refused, both files stay as they were.
bool ReplaceSample(base::Bytes& directory, base::Bytes& sample_file, std::uint16_t id, const Pcm& pcm,
                   const LoopPoints& loop, const ReplaceOptions& options, ReplaceResult& result, std::string& error);

} // namespace engine::audio::sfx
