// Reads and writes sound files as people make them.
#pragma once

#include "engine/audio/pcm.h"

#include <functional>
#include <string>

namespace engine::audio {

// All readers keep the first two channels. They return false with a whole sentence, in English, for a file that can't
// be used.

// Reads a WAV or an Ogg Vorbis file, whichever it is.
bool ReadSoundFile(const base::Bytes& bytes, Pcm& pcm, LoopPoints& loop, std::string& error);

bool ReadWav(const base::Bytes& bytes, Pcm& pcm, LoopPoints& loop, std::string& error);

// Takes the loop from the comments LOOPSTART with LOOPLENGTH or LOOPEND.
bool ReadOgg(const base::Bytes& bytes, Pcm& pcm, LoopPoints& loop, std::string& error);

struct SoundLength {
  std::int32_t rate = 32000;
  std::uint64_t samples = 0; // of a channel
};
// Gets the length that the sound has turned out to have so far. False ends the counting there, which is no failure.
using GoOn = std::function<bool(const SoundLength& so_far)>;

// These judge a file as the readers do, but only count its samples: a small one may hold gigabytes of them.
bool MeasureSoundFile(const base::Bytes& bytes, const GoOn& go_on, SoundLength& length, std::string& error);
bool MeasureWav(const base::Bytes& bytes, SoundLength& length, std::string& error);

// Writes 16 bits a sample. `loop` may be null.
base::Bytes WriteWav(const Pcm& pcm, const LoopPoints* loop);

} // namespace engine::audio
