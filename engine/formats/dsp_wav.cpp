// Reads WAV files for short sounds, and changes their rate.
#include "engine/formats/dsp_adpcm.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace engine::dsp {
namespace {

constexpr std::uint16_t kInteger = 1;
constexpr std::uint16_t kFloat = 3;
constexpr std::uint16_t kExtensible = 0xFFFE; // the format then stands behind the usual fields
// Counted per channel. At 48000 Hz it is a little under seven minutes.
constexpr std::uint64_t kMostFrames = 20'000'000;

struct Format {
  std::uint16_t tag = 0;
  std::uint16_t channels = 0;
  std::uint32_t rate = 0;
  std::uint16_t bits = 0;

  // Bytes for one sample of every channel: 6 for 24-bit stereo. It is a divisor in `ReadWav`, so
  // the format must pass `ProblemWith` first.
  std::uint64_t frame_size() const { return std::uint64_t{channels} * bits / 8; }
};

// Having no data part is kept apart from having an empty one, as the two give different errors. If
// a part comes twice, the last one counts.
struct Chunks {
  std::optional<Format> format;
  std::optional<base::ByteView> sound;
};

Format ReadFormat(const base::LittleEndian& chunk) {
  Format format = {chunk.U16(0), chunk.U16(2), chunk.U32(4), chunk.U16(14)};
  // Reading at 24 needs 26 bytes. A shorter part keeps the extensible tag, which `ProblemWith`
  // then refuses.
  if (format.tag == kExtensible && chunk.size() >= 26) format.tag = chunk.U16(24);
  return format;
}

Chunks ReadChunks(const base::LittleEndian& file) {
  Chunks chunks;
  // The first part follows the 12 bytes of "RIFF", a size and "WAVE". That size isn't used: the
  // loop ends where no further part header fits.
  for (std::uint64_t at = 12; file.Holds(at, 8);) {
    const std::uint64_t size = file.U32(at + 4);
    const base::LittleEndian chunk(file.Slice(at + 8, size));
    const std::string_view id(reinterpret_cast<const char*>(file.Slice(at, 4).data()), 4);
    if (id == "fmt " && chunk.size() >= 16) chunks.format = ReadFormat(chunk);
    if (id == "data") chunks.sound = chunk.bytes();
    // Parts of odd length are followed by a filler byte, so one of 5 bytes takes 14 with its
    // header. In 64 bits a huge size ends the loop instead of wrapping back.
    at += 8 + size + size % 2;
  }
  return chunks;
}

// Gives null for a format that `ReadSample` can handle.
const char* ProblemWith(const Format& format) {
  const bool is_float = format.tag == kFloat;
  if ((format.tag != kInteger && !is_float) || format.channels < 1 || format.channels > 8 || format.rate < 4000 ||
      format.rate > 192000) {
    return "the WAV file must be plain PCM (or float) with 1 to 8 channels and a rate from 4000 to 192000 Hz";
  }
  const bool is_usual = format.bits == 8 || format.bits == 16 || format.bits == 24 || format.bits == 32;
  if (is_float ? format.bits != 32 : !is_usual) return "the WAV file must be 8, 16, 24 or 32-bit PCM, or 32-bit float";
  return nullptr;
}

std::int16_t ReadSample(const base::LittleEndian& sound, std::uint64_t at, const Format& format) {
  if (format.tag == kFloat) {
    const float value = sound.F32(at);
    // Infinities and NaN become silence, as they have no sensible whole number. A value of 0.5
    // becomes 16384.
    return std::isfinite(value) ? static_cast<std::int16_t>(std::lround(std::clamp(value, -1.0F, 1.0F) * 32767.0F)) : 0;
  }
  // 8-bit samples are unsigned with their middle at 128. Flipping the top bit turns 128 into 0 and
  // 0 into -32768.
  if (format.bits == 8) return static_cast<std::int16_t>(sound.U8(at) << 8 ^ 0x8000);
  // Takes the two highest bytes, which come last: offset 0 for 16 bits, 1 for 24 and 2 for 32. The
  // lower bits are cut off.
  return sound.I16(at + format.bits / 8 - 2);
}

} // namespace

bool ReadWav(base::ByteView bytes, Pcm& out, std::string& error) {
  const auto fail = [&](const char* why) {
    error = why;
    return false;
  };
  const base::LittleEndian file(bytes);
  if (!file.Holds(0, 12) || file.Text(0, 4) != "RIFF" || file.Text(8, 4) != "WAVE") {
    return fail("not a WAV file (no RIFF/WAVE header)");
  }
  const auto [format, sound] = ReadChunks(file);
  if (!format || !sound) return fail("the WAV file has no fmt or data part");
  if (const char* const problem = ProblemWith(*format)) return fail(problem);
  // Bytes at the end that don't make up a whole frame are ignored.
  const std::uint64_t frames = sound->size() / format->frame_size();
  if (frames == 0) return fail("the WAV file holds no sound");
  if (frames > kMostFrames) return fail("the WAV file is far too long");

  const base::LittleEndian samples(*sound);
  // `out` is changed only after the last check, so a refused file leaves it as it was.
  out.rate = format->rate;
  out.channels.assign(format->channels, std::vector<std::int16_t>(frames));
  for (std::uint64_t channel = 0; channel < format->channels; ++channel) {
    // The channels alternate within a frame: in 16-bit stereo the second one is read at 2, 6, 10
    // and so on.
    std::uint64_t at = channel * format->bits / 8;
    for (std::int16_t& sample : out.channels[channel]) {
      sample = ReadSample(samples, at, *format);
      at += format->frame_size();
    }
  }
  return true;
}

Pcm Resample(const Pcm& pcm, std::uint32_t rate) {
  if (pcm.channels.empty() || pcm.channels[0].empty() || rate == pcm.rate || rate == 0) return pcm;
  const std::size_t last = pcm.channels[0].size() - 1;
  // Keeps the duration: 3 samples at 8000 Hz become 6 at 16000 Hz. At least one sample is left,
  // however low the new rate.
  const std::uint64_t count = std::max<std::uint64_t>(std::uint64_t{rate} * (last + 1) / pcm.rate, 1);
  Pcm out = {rate, {}};
  for (const std::vector<std::int16_t>& in : pcm.channels) {
    std::vector<std::int16_t>& channel = out.channels.emplace_back(count);
    for (std::uint64_t i = 0; i < count; ++i) {
      // In that example output 3 falls on 1.5, halfway between inputs 1 and 2.
      const double place = static_cast<double>(i) * pcm.rate / rate;
      const std::size_t before = std::min(static_cast<std::size_t>(place), last);
      // Behind the last input sample both neighbours are that sample, so its value is held to the
      // end.
      const std::size_t after = std::min(before + 1, last);
      const double share = place - static_cast<double>(before);
      const long sample = std::lround(in[after] * share + (1 - share) * in[before]);
      channel[i] = static_cast<std::int16_t>(std::clamp(sample, -32768L, 32767L));
    }
  }
  return out;
}

} // namespace engine::dsp
