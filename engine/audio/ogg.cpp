#define STB_VORBIS_HEADER_ONLY
#include <stb_vorbis.h>

#include "base/fail.h"
#include "base/text.h"
#include "engine/audio/sound_file.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <map>
#include <memory>
#include <span>

namespace engine::audio {
namespace {

using base::LittleEndian;

constexpr std::uint64_t kFirstPageSize = 58; // a page header for one piece of 30 bytes, and that piece
constexpr int kFramesAtOnce = 4096;

// Holds the comments by their keys in small letters, as the stream's second packet has them.
using Comments = std::map<std::string, std::string>;

// Reads the packet that begins on the second page. False when it isn't whole.
bool ReadSecondPacket(const LittleEndian& file, base::Bytes& packet) {
  constexpr std::uint64_t kPageHeader = 27;
  for (std::uint64_t page = kFirstPageSize;;) {
    const std::uint64_t pieces = file.U8(page + 26);
    const bool continues = (file.U8(page + 5) & 1) != 0;
    if (file.Text(page, 4) != "OggS" || pieces == 0 || continues != (page != kFirstPageSize)) return false;
    std::uint64_t at = page + kPageHeader + pieces;
    for (std::uint64_t piece = 0; piece < pieces; ++piece) {
      const std::uint8_t size = file.U8(page + kPageHeader + piece);
      if (!file.Holds(at, size)) return false;
      const base::ByteView bytes = file.Slice(at, size);
      packet.insert(packet.end(), bytes.begin(), bytes.end());
      at += size;
      if (size < 0xFF) return true;
    }
    page = at;
  }
}

// The decoder believes every length in the comments and writes beyond its memory when one lies, so they are read here
// first. False when the decoder must not see the file.
bool ReadComments(const LittleEndian& file, Comments& comments) {
  const bool starts_well = file.Text(0, 4) == "OggS" && file.U8(26) == 1 && file.U8(27) == 30;
  if (!starts_well) return true; // the decoder gets no further than here and knows best what is wrong

  base::Bytes packet;
  if (!ReadSecondPacket(file, packet)) return false;
  const LittleEndian in(packet);
  std::uint64_t at = 7; // behind the packet's mark
  if (!in.Holds(at, 4) || !in.Holds(at + 4, in.U32(at))) return false;
  at += 4 + std::uint64_t{in.U32(at)}; // who made the file
  if (!in.Holds(at, 4)) return false;
  const std::uint32_t count = in.U32(at);
  at += 4;
  for (std::uint32_t i = 0; i < count; ++i) {
    const std::uint32_t size = in.U32(at);
    if (!in.Holds(at, 4) || !in.Holds(at + 4, size)) return false;
    const std::string_view text = in.Text(at + 4, size);
    const std::size_t equals = text.find('=');
    if (equals != std::string_view::npos) comments[base::AsciiLower(text.substr(0, equals))] = text.substr(equals + 1);
    at += 4 + std::uint64_t{size};
  }
  return true;
}

// Gives -1 when there is no such comment.
long long Number(const Comments& comments, const char* key) {
  const auto found = comments.find(key);
  return found == comments.end() ? -1 : std::strtoll(found->second.c_str(), nullptr, 10);
}

LoopPoints ReadLoop(const Comments& comments, std::uint64_t samples) {
  const long long start = Number(comments, "loopstart");
  const long long end = Number(comments, "loopend"), length = Number(comments, "looplength");
  if (start < 0 || (length <= 0 && start >= end)) return {};
  const std::uint64_t first = static_cast<std::uint64_t>(start);
  // Neither number is negative here, so the sum fits in 64 bits without their sign.
  const std::uint64_t after_last =
      length > 0 ? first + static_cast<std::uint64_t>(length) : static_cast<std::uint64_t>(end);
  return {.loops = true, .start = first, .end = std::min(after_last, samples)};
}

// Opens a stream for decoding. The decoder works in the memory that it is given: left to itself it takes as much as the
// file asks for, and loses some of it when the file is broken.
class Stream {
public:
  // Leaves the stream null, with the decoder's error number, when it can't be read.
  Stream(const base::Bytes& bytes, int& error) : memory_(new char[kMemory]) {
    const stb_vorbis_alloc memory{memory_.get(), kMemory};
    stream_ = stb_vorbis_open_memory(bytes.data(), static_cast<int>(bytes.size()), &error, &memory);
  }
  ~Stream() {
    if (stream_) stb_vorbis_close(stream_);
  }
  Stream(const Stream&) = delete;
  Stream& operator=(const Stream&) = delete;

  stb_vorbis* get() const { return stream_; }

private:
  static constexpr int kMemory = 16 << 20;

  std::unique_ptr<char[]> memory_;
  stb_vorbis* stream_ = nullptr;
};

// Gets the next frames, each with a sample of every channel. False ends the decoding.
using TakeFrames = std::function<bool(std::span<const float> frames, std::size_t channels)>;

// `length` counts the frames that `take` got.
bool Decode(const base::Bytes& bytes, Comments& comments, SoundLength& length, const TakeFrames& take,
            std::string& error) {
  const auto refuse = [&](int fault) {
    return base::Fail(error, base::Fmt("this is not an OGG Vorbis file that can be read (error %d)", fault));
  };
  const bool sound = bytes.size() <= std::numeric_limits<int>::max() && ReadComments(LittleEndian(bytes), comments);
  if (!sound) return refuse(VORBIS_invalid_setup);
  int fault = 0;
  const Stream stream(bytes, fault);
  if (!stream.get()) return refuse(fault);

  const stb_vorbis_info info = stb_vorbis_get_info(stream.get());
  const auto channels = static_cast<std::size_t>(info.channels);
  length = {.rate = static_cast<std::int32_t>(info.sample_rate)};
  std::vector<float> buffer(channels * kFramesAtOnce);
  for (;;) {
    const auto frames = static_cast<std::size_t>(stb_vorbis_get_samples_float_interleaved(
        stream.get(), info.channels, buffer.data(), static_cast<int>(buffer.size())));
    length.samples += frames;
    if (IsTooLong(length.samples, length.rate)) return base::Fail(error, kTooLong);
    if (!take(std::span(buffer).first(frames * channels), channels) || frames == 0) return true;
  }
}

bool IsWav(const base::Bytes& bytes) { return LittleEndian(bytes).Text(0, 4) == "RIFF"; }
bool IsOgg(const base::Bytes& bytes) { return LittleEndian(bytes).Text(0, 4) == "OggS"; }

constexpr const char* kOtherFormat = "the file is neither a WAV nor an OGG Vorbis file (other formats: convert it to "
                                     "WAV first, for example with Audacity or ffmpeg)";

} // namespace

bool ReadOgg(const base::Bytes& bytes, Pcm& pcm, LoopPoints& loop, std::string& error) {
  pcm = {};
  loop = {};
  const auto keep = [&](std::span<const float> frames, std::size_t channels) {
    pcm.channels.resize(std::min<std::size_t>(channels, 2));
    for (std::size_t c = 0; c < pcm.channels.size(); ++c)
      for (std::size_t i = c; i < frames.size(); i += channels)
        pcm.channels[c].push_back(std::isfinite(frames[i]) ? frames[i] : 0);
    return true;
  };
  Comments comments;
  SoundLength length;
  if (!Decode(bytes, comments, length, keep, error)) {
    pcm = {};
    return false;
  }
  pcm.rate = length.rate;
  loop = ReadLoop(comments, pcm.length());
  return true;
}

bool ReadSoundFile(const base::Bytes& bytes, Pcm& pcm, LoopPoints& loop, std::string& error) {
  if (IsWav(bytes)) return ReadWav(bytes, pcm, loop, error);
  if (IsOgg(bytes)) return ReadOgg(bytes, pcm, loop, error);
  loop = {};
  return base::Fail(error, kOtherFormat);
}

bool MeasureSoundFile(const base::Bytes& bytes, const GoOn& go_on, SoundLength& length, std::string& error) {
  if (IsWav(bytes)) return MeasureWav(bytes, length, error);
  if (!IsOgg(bytes)) return base::Fail(error, kOtherFormat);
  Comments unused;
  return Decode(
      bytes, unused, length, [&](std::span<const float>, std::size_t) { return go_on(length); }, error);
}

} // namespace engine::audio
