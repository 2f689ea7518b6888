/*
 * Decodes RIFF/WAVE bytes into float channels and encodes such channels as 16-bit PCM. Both
 * readers go through ReadUsable, which checks the header, has ReadChunks walk the file into one
 * Chunks value, and turns away what the later steps could not divide by or decode. MeasureWav
 * stops there and takes the length from the size of the data, while ReadWav goes on to decode the
 * samples. WriteWav shares none of that path, but puts its loop fields at the offsets that
 * Chunks::Read looks at.
 */
#include "engine/audio/sound_file.h"

#include "base/text.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace engine::audio {
namespace {

using base::LittleEndian;

constexpr std::uint16_t kPcm = 1, kFloat = 3, kExtensible = 0xFFFE;
constexpr std::uint64_t kChunkHeader = 8;
constexpr std::uint32_t kFormatSize = 16, kSamplerSize = 60;

struct Format {
  std::uint16_t tag = 0;
  std::uint16_t channels = 0;
  std::uint32_t rate = 0;
  std::uint16_t bits = 0;

  std::uint64_t SampleSize() const { return bits / 8; }
  std::uint64_t FrameSize() const { return channels * SampleSize(); }
  // Lets through sizes of at least two whole bytes, so SampleSize loses nothing to rounding and
  // ReadSample has a case for each combination.
  bool IsKnown() const {
    if (tag == kPcm) return bits == 16 || bits == 24 || bits == 32;
    return tag == kFloat && (bits == 32 || bits == 64);
  }
};

struct Chunks {
  Format format;
  base::ByteView data;
  bool has_data = false;
  LoopPoints loop;

  // Rounds down, so an incomplete last frame is dropped: 10 bytes of 4-byte frames give 2.
  // FrameSize must not be 0 here.
  std::uint64_t Frames() const { return data.size() / format.FrameSize(); }
  void Read(std::string_view id, const LittleEndian& chunk);
};

Format ReadFormat(const LittleEndian& chunk) {
  constexpr std::uint64_t kSubFormat = 24;
  Format format{.tag = chunk.U16(0), .channels = chunk.U16(2), .rate = chunk.U32(4), .bits = chunk.U16(14)};
  // An extensible chunk keeps the real tag in the first two bytes of its sub-format. One too short
  // to hold them stays 0xFFFE, which IsKnown refuses.
  if (format.tag == kExtensible && chunk.Holds(kSubFormat, 2)) format.tag = chunk.U16(kSubFormat);
  return format;
}

// Skips unknown ids and chunks too short for the fields read from them. The chunks may come in any
// order, and a later "fmt " or "data" replaces an earlier one.
void Chunks::Read(std::string_view id, const LittleEndian& chunk) {
  if (id == "fmt " && chunk.size() >= kFormatSize) {
    format = ReadFormat(chunk);
  } else if (id == "data") {
    data = chunk.bytes();
    has_data = true;
  } else if (id == "smpl" && chunk.size() >= kSamplerSize && chunk.U32(28) != 0) {
    // Takes the first loop. The file names the last frame played, while `end` is one past it, so
    // 999 becomes 1000. Widening before the addition keeps 0xFFFFFFFF from wrapping to 0.
    loop = {.loops = true, .start = chunk.U32(44), .end = std::uint64_t{chunk.U32(48)} + 1};
  }
}

// Finds the chunks. One that claims to be longer than the file ends with it.
Chunks ReadChunks(const LittleEndian& file) {
  Chunks chunks;
  for (std::uint64_t at = 12; file.Holds(at, kChunkHeader);) {
    const LittleEndian chunk(file.Slice(at + kChunkHeader, file.U32(at + 4)));
    const base::ByteView id = file.Slice(at, 4);
    chunks.Read({reinterpret_cast<const char*>(id.data()), id.size()}, chunk);
    // A chunk of odd size is followed by a pad byte that its size leaves out: 5 bytes at position
    // 12 put the next header at 12 + 8 + 5 + 1 = 26. Each step is at least 8, so the walk ends
    // even with empty chunks.
    at += kChunkHeader + chunk.size() + chunk.size() % 2;
  }
  return chunks;
}

float ReadSample(const LittleEndian& data, std::uint64_t at, const Format& format) {
  if (format.tag == kFloat) {
    const double value = format.bits == 64 ? std::bit_cast<double>(data.U64(at)) : data.F32(at);
    const auto sample = static_cast<float>(value);
    // NaN and infinity become silence; finite values beyond -1 to 1 pass through unclamped.
    return std::isfinite(sample) ? sample : 0;
  }
  switch (format.bits) {
  case 16:
    return static_cast<float>(data.I16(at) * 0x1p-15);
  case 24:
    // The highest byte is read as signed and so carries the sign: bytes 00 00 80 give -128 * 65536
    // = -8388608, which scales to -1.
    return static_cast<float>((data.I8(at + 2) * 0x10000 + data.U16(at)) * 0x1p-23);
  default:
    return static_cast<float>(data.I32(at) * 0x1p-31);
  }
}

// Gives the chunks only of a file that can be used.
std::optional<Chunks> ReadUsable(const base::Bytes& bytes, std::string& error) {
  const LittleEndian file(bytes);
  if (file.size() < 12 || file.Text(0, 4) != "RIFF" || file.Text(8, 4) != "WAVE") {
    error = "this is not a WAV file (no RIFF/WAVE header)";
    return std::nullopt;
  }
  const Chunks chunks = ReadChunks(file);
  const Format& format = chunks.format;
  // Both readers cast the rate to a signed 32-bit number, so anything larger is refused here.
  const bool has_rate = format.rate != 0 && format.rate <= std::numeric_limits<std::int32_t>::max();
  // The order of these checks matters: Frames divides by the frame size, which is sure not to be 0
  // once the channel count and IsKnown have passed.
  if (!chunks.has_data || format.channels == 0 || !has_rate) {
    error = "the WAV file has no sound data or no format chunk";
  } else if (!format.IsKnown()) {
    error = base::Fmt("only 16, 24 and 32-bit PCM and 32-bit float WAV files are read (this one is format %d, %d bits)",
                      format.tag, format.bits);
  } else if (IsTooLong(chunks.Frames(), format.rate)) {
    error = kTooLong;
  } else {
    return chunks;
  }
  return std::nullopt;
}

} // namespace

bool MeasureWav(const base::Bytes& bytes, SoundLength& length, std::string& error) {
  const std::optional<Chunks> chunks = ReadUsable(bytes, error);
  if (chunks) length = {.rate = static_cast<std::int32_t>(chunks->format.rate), .samples = chunks->Frames()};
  return chunks.has_value();
}

bool ReadWav(const base::Bytes& bytes, Pcm& pcm, LoopPoints& loop, std::string& error) {
  // The loop is cleared even when reading fails, while `pcm` is left as it was.
  loop = {};
  const std::optional<Chunks> chunks = ReadUsable(bytes, error);
  if (!chunks) return false;
  const Format& format = chunks->format;
  const std::uint64_t frames = chunks->Frames();
  pcm.rate = static_cast<std::int32_t>(format.rate);
  // Keeps the first two channels at most. The offsets below still step by the file's full frame,
  // which skips the others: in 16-bit stereo, frame 3 of the second channel is at 3 * 4 + 2 = 14.
  pcm.channels.assign(std::min<std::size_t>(format.channels, 2), std::vector<float>(frames));
  const LittleEndian data(chunks->data);
  for (std::size_t c = 0; c < pcm.channels.size(); ++c)
    for (std::uint64_t i = 0; i < frames; ++i)
      pcm.channels[c][i] = ReadSample(data, i * format.FrameSize() + c * format.SampleSize(), format);
  loop = chunks->loop;
  if (loop.loops) loop.end = std::min(loop.end, frames);
  return true;
}

base::Bytes WriteWav(const Pcm& pcm, const LoopPoints* loop) {
  const bool loops = loop && loop->loops;
  // A Pcm without channels gets a header for one channel, as a count and frame size of 0 would
  // describe no valid format.
  const std::size_t channels = std::max<std::size_t>(pcm.channels.size(), 1);
  const auto frame_size = static_cast<std::uint16_t>(2 * channels);
  const auto data_size = static_cast<std::uint32_t>(pcm.length() * frame_size);
  const auto rate = static_cast<std::uint32_t>(pcm.rate);

  base::LittleEndianWriter out;
  // The RIFF size counts all that follows it: 4 for "WAVE", 24 for the format chunk and 8 for the
  // data header make 36, and a loop adds 68. With 1000 bytes of data that is 1036 or 1104.
  out.Text("RIFF").U32(data_size + 36 + (loops ? 8 + kSamplerSize : 0)).Text("WAVE");
  out.Text("fmt ").U32(kFormatSize).U16(kPcm).U16(static_cast<std::uint16_t>(channels)).U32(rate);
  out.U32(rate * frame_size).U16(frame_size).U16(16);
  if (loops) {
    // The last field is the length of a sample in nanoseconds, 22675 at a rate of 44100. The
    // maximum avoids dividing by a rate of 0.
    out.Text("smpl").U32(kSamplerSize).U32(0).U32(0).U32(1'000'000'000 / std::max(rate, 1U));
    out.U32(0).U32(0).U32(0).U32(0).U32(1).U32(0); // among them the number of loops
    out.U32(0).U32(0).U32(static_cast<std::uint32_t>(loop->start));
    // Goes back from one past the end to the last frame played; an end of 0 stays 0 instead of
    // wrapping.
    out.U32(static_cast<std::uint32_t>(loop->end == 0 ? 0 : loop->end - 1)).U32(0).U32(0);
  }
  out.Text("data").U32(data_size);
  // Interleaves the channels frame by frame, so each channel must hold at least `pcm.length()`
  // samples. Samples of two bytes keep the chunk's size even, and no pad byte is needed.
  for (std::size_t i = 0; i < pcm.length(); ++i)
    for (const std::vector<float>& channel : pcm.channels) out.U16(static_cast<std::uint16_t>(ToInt16(channel[i])));
  return out.Take();
}

} // namespace engine::audio
