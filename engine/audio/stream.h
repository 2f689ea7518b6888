// Makes and reads the game's music: a header and blocks of 4-bit sound, one channel's after the other's. The game can
// only jump back to the start of a block, so a loop is fitted to whole ones.
#pragma once

#include "engine/audio/adpcm.h"
#include "engine/audio/pcm.h"

#include <string>

namespace engine::audio {

inline constexpr std::size_t kStreamHeaderSize = 192;
inline constexpr std::uint32_t kBlockBytes = 0x8000; // the size of one channel's block
inline constexpr std::uint32_t kBlockSamples = kBlockBytes / kFrameBytes * kFrameSamples;

struct StreamInfo {
  std::uint32_t rate = 32000;
  std::uint32_t samples = 0; // of each channel
  std::uint32_t channels = 2;
  bool loops = false;
  std::uint32_t loop_start_address = 0; // both addresses count half bytes
  std::uint32_t loop_end_address = 0;
  std::uint32_t blocks = 0; // of each channel
  std::uint64_t loop_start_sample = 0;
  std::uint64_t loop_end_sample = 0;
  std::uint32_t stamp = 0x20040109;
};

struct EncodedChannel {
  AdpcmChannel channel;
  base::Bytes bytes;
};

struct BuildOptions {
  bool loop = false;
  std::uint64_t loop_start = 0; // both ends are counted in samples of the sound
  std::uint64_t loop_end = 0;   // 0 for the end of the sound
  bool trim_intro = false;      // cut the start to fit the loop, where silence would be put before it
  std::uint64_t max_blocks = 0; // how many the slot holds; 0 for no limit
  std::uint32_t stamp = 0x20040109;
  std::uint32_t rate = 0; // 0 lets the builder choose
};

struct BuildResult {
  base::Bytes header;
  base::Bytes body;
  StreamInfo info;
  std::vector<std::string> notes; // what was changed, in whole sentences
};

// Addresses count half bytes, of which each frame has two for its header.
constexpr std::uint32_t SampleAddress(std::uint64_t sample) {
  return static_cast<std::uint32_t>(sample / kFrameSamples * 16 + 2 + sample % kFrameSamples);
}

// Takes one or two channels. A loop ends where the sound does, so only `loops` and `loop_start_sample` count of it.
base::Bytes MakeStreamHeader(const StreamInfo& info, std::span<const EncodedChannel> channels);
// Writes as many blocks of each channel as the first one needs.
base::Bytes MakeStreamBody(std::span<const EncodedChannel> channels);
// Gives the bytes of one of the `info.channels`, of which there must be at least one. When the body ends early, they
// are fewer than `info.samples` need.
base::Bytes ChannelBytes(base::ByteView body, std::uint32_t channel, const StreamInfo& info);

// These return false with a whole sentence, in English, for what can't be used. `channels` has room for two, or is
// null.
bool ParseStreamHeader(const base::Bytes& header, StreamInfo& info, AdpcmChannel* channels, std::string& error);
bool DecodeStream(const base::Bytes& header, const base::Bytes& body, Pcm& pcm, LoopPoints& loop, StreamInfo& info,
                  std::string& error);
bool BuildStream(const Pcm& pcm, const BuildOptions& options, BuildResult& result, std::string& error);

} // namespace engine::audio
