// The console's 4-bit sound (DSP-ADPCM) for short sounds such as cries, and the WAV files that they are made from.
//
// The same samples always give the same bytes, on every machine: players compare what their mods made.
#pragma once

#include "base/bytes.h"

#include <array>
#include <span>
#include <string>

namespace engine::dsp {

struct Pcm {
  std::uint32_t rate = 0;
  std::vector<std::vector<std::int16_t>> channels; // equally long
};

struct Encoded {
  std::array<std::int16_t, 16> coefficients{}; // a pair for each of the 8 predictors, in units of 1/2048
  base::Bytes data;                            // frames of 8 bytes for 14 samples
  std::uint32_t samples = 0;
};

// Gives false, with a reason in English, for a file that can't be used.
bool ReadWav(base::ByteView file, Pcm& out, std::string& error);

// Draws straight lines between the samples.
Pcm Resample(const Pcm& pcm, std::uint32_t rate);

Encoded Encode(std::span<const std::int16_t> samples);
std::vector<std::int16_t> Decode(const Encoded& sound);

} // namespace engine::dsp
