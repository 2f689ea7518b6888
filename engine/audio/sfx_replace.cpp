/*
 * Fits a sound into the place of an existing sample. Replacer mixes it to one channel, brings it
 * to the wanted rate, settles the loop, encodes it, and then writes the data to the sample file
 * and the decoding values to the directory. The steps hand their results on through `old_`, `new_`
 * and `result_`, so their order matters: Find fills `old_`, FitLoop may shorten what Encode reads,
 * and Store needs the offset that Place chose. The first write comes after the last check, which
 * is why a refusal leaves both files alone.
 */
#include "base/text.h"
#include "engine/audio/resample.h"
#include "engine/audio/sfx_internal.h"

#include <algorithm>
#include <cmath>

namespace engine::audio::sfx {
namespace {

using base::Fmt;

constexpr std::uint64_t kTooManySamples = 0xFFFFF2; // the count has 24 bits, and a frame must still fit
constexpr std::int32_t kUsualRate = 32000;

// Takes the mean of the channels, so 0.8 and 0.4 give 0.6 and the mix can't get louder than its
// loudest channel. Every channel must hold at least pcm.length() samples.
std::vector<float> MixedDown(const Pcm& pcm) {
  std::vector<float> mono(pcm.length());
  const auto channels = static_cast<float>(pcm.channels.size());
  for (const std::vector<float>& channel : pcm.channels)
    for (std::size_t i = 0; i < mono.size(); ++i) mono[i] += channel[i] / channels;
  return mono;
}

// Holds a sound as the game will play it.
struct NewSample {
  std::vector<float> samples;
  std::uint32_t rate = 0;
  bool loops = false;
  // In samples and a multiple of kFrameSamples; stays 0 when the sound plays once.
  std::uint64_t loop_start = 0;
  AdpcmChannel channel;
  base::Bytes data;

  // Fits 32 bits, and the 24 of the directory too, because Replace refuses longer sounds.
  std::uint32_t count() const { return static_cast<std::uint32_t>(samples.size()); }
};

class Replacer {
public:
  Replacer(base::Bytes& directory, base::Bytes& sample_file, const ReplaceOptions& options, ReplaceResult& result)
      : directory_(directory), sample_file_(sample_file), options_(options), result_(result) {}

  // Says why the sound can't take that place; empty when it has.
  std::string Replace(std::uint16_t id, const Pcm& pcm, const LoopPoints& loop) {
    std::string problem = Find(id);
    if (!problem.empty()) return problem;
    if (pcm.length() == 0) return kEmpty;
    problem = CheckCoefBlock(directory_, old_);
    if (!problem.empty()) return problem;

    // The rate asked for comes first, then that of the old sample, and the usual one if the entry
    // holds 0.
    new_.rate = options_.rate != 0 ? options_.rate : old_rate() != 0 ? old_rate() : kUsualRate;
    const double ratio = static_cast<double>(new_.rate) / pcm.rate;
    // The new length is worked out before mixing and resampling, so a sound that is too long costs
    // no memory. 44100 samples at 44100 Hz become 32000 at 32000 Hz.
    const std::uint64_t length = ToCount(static_cast<double>(pcm.length()) * ratio);
    if (length == 0) return kEmpty;
    if (length >= kTooManySamples) return "the sound is too long for a sound effect";
    new_.samples = MixedDown(pcm);
    // At equal rates the samples skip the filter and stay exactly as they are.
    if (std::fabs(ratio - 1) > 1e-9) new_.samples = Resample(new_.samples, ratio, 0);
    FitLoop(loop, ratio);
    Encode();
    problem = Place();
    if (!problem.empty()) return problem;
    Store();
    TellChanges();
    return "";
  }

private:
  // Copies the entry into `old_`, which the later steps rely on. The whole list stays in
  // `samples_`, since RoomInPlace has to look at the neighbours.
  std::string Find(std::uint16_t id) {
    std::string error;
    if (!ParseSdir(directory_, samples_, error)) return error;
    const Sample* const sample = FindSample(samples_, id);
    if (!sample) return Fmt("there is no sample %d in this bank", id);
    old_ = *sample;
    if (old_.type == kAdpcm) return "";
    return Fmt("sample %d is not DSP-ADPCM (type %d); only that kind can be replaced", id, old_.type);
  }

  std::uint32_t old_rate() const { return old_.rate_word & kRateMask; }

  // The game can only go back from the end of a sample to the start of a frame, so the loop is moved to these.
  void FitLoop(const LoopPoints& file, double ratio) {
    const bool either_loops = old_.loop_length != 0 || file.loops;
    new_.loops = options_.loop_mode == 1 || (options_.loop_mode == 0 && either_loops);
    if (!new_.loops) return;

    const auto converted = [&](std::uint64_t position) { return ToCount(static_cast<double>(position) * ratio); };
    // Without loop points from the options or the file, the whole sound loops. This happens when
    // the old sample looped, or when looping was asked for.
    std::uint64_t start = 0, end = new_.samples.size();
    // The points in the options go before those of the file, and `loop_end` decides whether they
    // are used. Both kinds count in samples of the sound file, so they are scaled by the ratio
    // like the sound itself.
    if (options_.loop_end != 0) {
      start = converted(options_.loop_start);
      end = converted(options_.loop_end);
    } else if (file.loops) {
      start = converted(file.start);
      end = converted(file.end);
    }
    // Keeps at least one sample, as scaling can bring a very early end down to 0.
    end = std::max<std::uint64_t>(end, 1);
    if (end < new_.samples.size()) {
      new_.samples.resize(end);
      notes_.emplace_back("the sound after the loop's end is cut off (the game loops back at the end)");
    }
    // Rounds down to the start of a frame: with 14 samples a frame, 100 becomes 98. A start that
    // isn't before the end falls back to 0, which loops the whole sound.
    start = start / kFrameSamples * kFrameSamples;
    new_.loop_start = start < new_.samples.size() ? start : 0;
  }

  void Encode() {
    std::vector<std::int16_t> pcm(new_.samples.size());
    double peak = 0;
    for (std::size_t i = 0; i < pcm.size(); ++i) {
      // The peak is measured after the volume but before the conversion, since the 16-bit value no
      // longer shows an overshoot: 0.8 at volume 1.5 gives 1.2 and leads to the note.
      const double sample = new_.samples[i] * options_.volume;
      peak = std::max(peak, std::fabs(sample));
      pcm[i] = ToInt16(sample);
    }
    if (peak > 1)
      notes_.emplace_back("the sound is louder than the format allows and was clipped (lower \"volume\" or the file's "
                          "level)");
    // A start of -1 tells the encoder that there is no loop.
    AdpcmEncode(pcm, new_.loops ? static_cast<std::int64_t>(new_.loop_start) : -1, new_.channel, new_.data);
  }

  // Tells how far the sample may reach without touching the next one.
  std::uint64_t RoomInPlace() const {
    // Starts at the greatest value, which afterwards means that no sample lies behind this one.
    // Then only the old sample's own bytes count as room. Otherwise the nearest higher offset sets
    // the limit, so unused bytes before the next sample can be taken too.
    std::uint64_t room = ~std::uint64_t{0};
    for (const Sample& sample : samples_)
      if (sample.offset > old_.offset) room = std::min<std::uint64_t>(room, sample.offset - old_.offset);
    const std::uint64_t old_size = AdpcmSize(old_.sample_count);
    return room == ~std::uint64_t{0} ? old_size : std::max(room, old_size);
  }

  // Chooses the place in the sample file and writes there, unless the file would grow too much.
  std::string Place() {
    constexpr std::uint64_t kAlignment = 32;
    const std::uint64_t size = new_.data.size(), old_size = AdpcmSize(old_.sample_count);
    const std::uint64_t file_size = sample_file_.size();
    result_.in_place = size <= RoomInPlace();
    const std::uint64_t offset =
        result_.in_place ? old_.offset : (file_size + kAlignment - 1) / kAlignment * kAlignment;
    // In place, the range covers the longer of the two sounds, so that the zeros written below
    // also wipe what is left of a longer old one.
    const std::uint64_t end = offset + (result_.in_place ? std::max(size, old_size) : size);
    const std::uint64_t growth = end > file_size ? end - file_size : 0;
    // The growth includes the padding before an appended sound: in a file of 1000 bytes, 200 new
    // ones start at 1024 and end at 1224, which makes 224. The end must also fit 32 bits, because
    // the directory stores the offset in that size.
    if (growth > options_.max_growth || end > 0xFFFFFFFF) {
      const auto number = [](std::uint64_t value) { return std::to_string(value); };
      return "the new sound takes " + number(size) + " bytes in the game's format, the old one " + number(old_size) +
             "; that would grow the sample file by " + number(growth) + " bytes (at most " +
             number(options_.max_growth) + " allowed). Make the sound shorter";
    }

    if (end > file_size) sample_file_.resize(end);
    // Taken after the resize, which may move the bytes and would make an earlier iterator invalid.
    const auto at = sample_file_.begin() + static_cast<std::ptrdiff_t>(offset);
    std::fill(at, sample_file_.begin() + static_cast<std::ptrdiff_t>(end), 0);
    std::ranges::copy(new_.data, at);
    result_.new_offset = static_cast<std::uint32_t>(offset);
    result_.new_count = new_.count();
    result_.growth = result_.in_place ? 0 : growth;
    return "";
  }

  // Overwrites the old coefficient block and the changed words of the entry where they are. The id
  // and the block's offset stay the same, so nothing in the directory moves. Replace has already
  // checked that the block lies inside.
  void Store() {
    const AdpcmChannel& channel = new_.channel;
    base::BigEndianWriter block;
    block.U16(kFrameBytes).U8(static_cast<std::uint8_t>(channel.pred_scale));
    block.U8(static_cast<std::uint8_t>(channel.loop_pred_scale));
    block.U16(static_cast<std::uint16_t>(channel.loop_hist1)).U16(static_cast<std::uint16_t>(channel.loop_hist2));
    for (const std::int16_t coef : channel.coefs) block.U16(static_cast<std::uint16_t>(coef));
    std::ranges::copy(block.bytes(), directory_.begin() + old_.coef_offset);

    const std::uint64_t entry = old_.index * kEntrySize;
    const auto put = [&](std::uint64_t at, std::uint32_t value) {
      base::PutNumber<std::endian::big>(std::span(directory_), entry + at, value);
    };
    put(4, result_.new_offset);
    // Keeps the base note in the top byte: 0x3C005622 with a new rate of 32000 becomes 0x3C007D00.
    put(12, (old_.rate_word & ~kRateMask) | (new_.rate & kRateMask));
    put(16, kAdpcm << 24 | new_.count());
    put(20, static_cast<std::uint32_t>(new_.loop_start));
    // The loop runs to the end of the sound, as FitLoop has cut off the rest: 1000 samples with a
    // start at 98 give a length of 902. A length of 0 means that it plays once.
    put(24, new_.loops ? new_.count() - static_cast<std::uint32_t>(new_.loop_start) : 0);
  }

  // Can compare with the old sound even after Store, because `old_` is a copy of the entry. An old
  // rate of 0 is taken as 1 to avoid a division by zero.
  void TellChanges() {
    result_.notes.push_back(Fmt(
        "%.2f seconds at %u Hz (the old one: %.2f seconds)%s", static_cast<double>(new_.count()) / new_.rate, new_.rate,
        static_cast<double>(old_.sample_count) / std::max(old_rate(), 1U), new_.loops ? ", looping" : ""));
    result_.notes.insert(result_.notes.end(), notes_.begin(), notes_.end());
    if (!result_.in_place)
      result_.notes.push_back("it is longer than the old sound, so it was put at the end of the sample file (" +
                              std::to_string(result_.growth) + " bytes more)");
    if (old_.loop_length != 0 && !new_.loops)
      result_.notes.emplace_back("the old sound loops (the game repeats it while the effect lasts); yours plays once");
  }

  base::Bytes& directory_;
  base::Bytes& sample_file_;
  const ReplaceOptions& options_;
  ReplaceResult& result_;
  std::vector<Sample> samples_;
  Sample old_;
  NewSample new_;
  // Collects notes while the sound is prepared; they reach the result after the line about its
  // length, and only on success.
  std::vector<std::string> notes_;
};

} // namespace

bool ReplaceSample(base::Bytes& directory, base::Bytes& sample_file, std::uint16_t id, const Pcm& pcm,
                   const LoopPoints& loop, const ReplaceOptions& options, ReplaceResult& result, std::string& error) {
  result = {};
  const std::string problem = Replacer(directory, sample_file, options, result).Replace(id, pcm, loop);
  if (problem.empty()) return true;
  // Place sets a field of the result before it may refuse, so the result is cleared again.
  result = {};
  error = problem;
  return false;
}

} // namespace engine::audio::sfx
