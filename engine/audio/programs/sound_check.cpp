// Tries the console's music format on a sound.
//   sound_check encode SOUND FILE   makes a stream of it, in a wrapping that other players read, and measures it
//   sound_check compare SOUND OTHER measures how far the other one is from the first
#include "base/files.h"
#include "engine/audio/sound_file.h"
#include "engine/audio/stream.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string_view>

using namespace engine::audio;

namespace {

[[noreturn]] void Fail(const std::string& why) {
  std::fprintf(stderr, "sound_check: %s\n", why.c_str());
  std::exit(1);
}

Pcm Read(const char* path) {
  std::error_code problem;
  const auto bytes = base::ReadFile(path, 1 << 30, problem);
  if (!bytes) Fail(std::string(path) + ": " + problem.message());
  Pcm pcm;
  LoopPoints loop;
  std::string error;
  if (!ReadSoundFile(*bytes, pcm, loop, error)) Fail(error);
  return pcm;
}

// Gives the ratio in dB, over the channels that both have.
double SignalToNoise(const Pcm& pcm, const Pcm& other) {
  double signal = 0, noise = 0;
  for (std::size_t c = 0; c < std::min(pcm.channels.size(), other.channels.size()); ++c)
    for (std::size_t i = 0; i < std::min(pcm.length(), other.length()); ++i) {
      const double sample = pcm.channels[c][i], difference = sample - other.channels[c][i];
      signal += sample * sample;
      noise += difference * difference;
    }
  return 10 * std::log10(signal / noise);
}

// Wraps the stream in a format that players know for sounds of the console's kind.
base::Bytes Wrapped(const BuildResult& stream) {
  constexpr std::uint32_t kNoLoop = 0xFFFFFFFF, kKind = 12, kHeaderSize = 0x40;
  base::LittleEndianWriter out;
  out.Text("GENH").U32(2).U32(kBlockBytes).U32(stream.info.rate).U32(kNoLoop).U32(stream.info.samples).U32(kKind);
  out.U32(kHeaderSize + static_cast<std::uint32_t>(stream.header.size())).U32(kHeaderSize);
  out.U32(kHeaderSize + 0x40).U32(kHeaderSize + 0x80); // where each channel's coefficients are
  out.PadTo(kHeaderSize).Add(stream.header).Add(stream.body);
  return out.Take();
}

void Encode(const char* from, const char* to) {
  const Pcm pcm = Read(from);
  BuildResult stream;
  std::string error;
  if (!BuildStream(pcm, {}, stream, error)) Fail(error);
  for (const std::string& note : stream.notes) std::printf("%s\n", note.c_str());
  if (const std::error_code problem = base::ReplaceFileUnflushed(to, Wrapped(stream))) Fail(problem.message());

  Pcm decoded;
  LoopPoints loop;
  StreamInfo info;
  if (stream.info.rate != static_cast<std::uint32_t>(pcm.rate)) return; // the rates differ, so nothing can be compared
  if (!DecodeStream(stream.header, stream.body, decoded, loop, info, error)) Fail(error);
  std::printf("signal-to-noise ratio: %.1f dB\n", SignalToNoise(pcm, decoded));
}

} // namespace

int main(int argc, char** argv) {
  const std::string_view command = argc == 4 ? argv[1] : "";
  if (command == "encode") {
    Encode(argv[2], argv[3]);
  } else if (command == "compare") {
    std::printf("signal-to-noise ratio: %.1f dB\n", SignalToNoise(Read(argv[2]), Read(argv[3])));
  } else {
    std::fprintf(stderr, "usage: sound_check encode SOUND FILE | compare SOUND OTHER\n");
    return 2;
  }
}
