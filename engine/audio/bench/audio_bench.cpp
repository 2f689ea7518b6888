// Times what a player waits for: a song of three minutes, resampled and encoded. The encoder is timed beside ffmpeg's
// for another 4-bit format, when that is installed.
#include "base/files.h"
#include "engine/audio/sound_file.h"
#include "engine/audio/stream.h"
#include "testkit/bench.h"
#include "testkit/scratch.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <tuple>

using namespace engine::audio;

namespace {

Pcm Song(std::int32_t rate, std::size_t channels) {
  Pcm pcm{.rate = rate, .channels = std::vector(channels, std::vector<float>(static_cast<std::size_t>(rate) * 180))};
  for (std::size_t c = 0; c < channels; ++c)
    for (std::size_t i = 0; i < pcm.length(); ++i) {
      const double time = static_cast<double>(i) / rate, beat = std::exp(-4 * std::fmod(time, 0.5));
      const double sound = std::sin(time * 1382 * static_cast<double>(c + 1)) + 0.3 * std::sin(time * 9001);
      pcm.channels[c][i] = static_cast<float>(0.6 * beat * sound);
    }
  return pcm;
}

void TimeEncoder() {
  const testkit::ScratchFolder scratch;
  const Pcm song = Song(32000, 1);
  const std::string wav = scratch.Write("song.wav", WriteWav(song, nullptr));
  const std::string command =
      "ffmpeg -v error -y -threads 1 -i " + wav + " -c:a adpcm_ima_wav -trellis 5 " + wav + ".out.wav";
  if (std::system(command.c_str()) != 0) return;
  const double theirs = testkit::BestSeconds([&] { std::ignore = std::system(command.c_str()); }, 3);

  std::vector<std::int16_t> pcm(song.length());
  std::ranges::transform(song.channels[0], pcm.begin(), ToInt16);
  const double ours = testkit::BestSeconds(
      [&] {
        AdpcmChannel channel;
        base::Bytes out;
        AdpcmEncode(pcm, -1, channel, out);
      },
      3);
  testkit::ExpectAtMost("encoder, times ffmpeg's time", ours / theirs, 2.5);
}

} // namespace

int main() {
  const Pcm song = Song(44100, 2);
  const double seconds = testkit::BestSeconds(
      [&] {
        BuildResult result;
        std::string error;
        BuildStream(song, {.loop = true, .loop_start = 441000}, result, error);
      },
      3);
  testkit::ExpectAtMost("song of three minutes, in seconds", seconds, 5);
  TimeEncoder();
}
