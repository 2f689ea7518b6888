// Sound files as people make them.
#pragma once

#include "engine/audio/pcm.h"

#include <string>

namespace engine::audio {

// All readers keep the first two channels. False with a whole sentence, in English, for a file that can't be used.

// A WAV or an Ogg Vorbis file, whichever it is.
bool ReadSoundFile(const base::Bytes& bytes, Pcm& pcm, LoopPoints& loop, std::string& error);

bool ReadWav(const base::Bytes& bytes, Pcm& pcm, LoopPoints& loop, std::string& error);

// Takes the loop from the comments LOOPSTART with LOOPLENGTH or LOOPEND.
bool ReadOgg(const base::Bytes& bytes, Pcm& pcm, LoopPoints& loop, std::string& error);

// With 16 bits. `loop` may be null.
base::Bytes WriteWav(const Pcm& pcm, const LoopPoints* loop);

} // namespace engine::audio
