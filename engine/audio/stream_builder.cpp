/*
 * Turns a sound in memory into the header and body of a stream the game can play. BuildStream
 * clears the result and runs a Builder once: it converts the rate, then either fits the loop to
 * whole blocks or cuts the sound to its slot, and encodes last. The steps share the samples, the
 * rate and the loop points and change them together, so their order matters. A step that refuses
 * returns a sentence, which ends the build and becomes the error.
 */
#include "base/crash_stack.h"
#include "base/text.h"
#include "engine/audio/resample.h"
#include "engine/audio/stream.h"

#include <algorithm>
#include <cmath>
#include <future>

namespace engine::audio {
namespace {

constexpr std::uint32_t kUsualRate = 32000, kLowestRate = 8000, kHighestRate = 48000;
constexpr double kHighestPlayedRate = 128000; // the console reads a sound at most four times as fast as it plays
constexpr double kLongestLoop = 600;          // in seconds
constexpr int kMostRepeats = 16;
constexpr double kGoodFit = 0.03;

using base::Fmt;

// Says how a loop becomes a whole number of blocks: it is repeated, and then resampled a little.
struct LoopFit {
  // Stays 0 when even a single repeat is too long, which FitLoop reports as an error.
  double ratio = 0;
  std::uint64_t blocks = 1;
  int repeats = 1;
};

// Tries 1 to 16 repeats and keeps the count that needs the least resampling. A loop of 20000
// samples gets 14: 280000 samples are 4.88 blocks of 57344, so they become 5 blocks at a ratio of
// 1.024. `length` must not be 0, as it is divided by.
LoopFit FitToBlocks(std::uint64_t length, double rate) {
  LoopFit best;
  double least = 1e30;
  for (int repeats = 1; repeats <= kMostRepeats; ++repeats) {
    const double samples = static_cast<double>(length) * repeats;
    if (samples > rate * kLongestLoop) break;
    const std::uint64_t blocks = std::max<std::uint64_t>(ToCount(samples / kBlockSamples), 1);
    const double ratio = static_cast<double>(blocks * kBlockSamples) / samples;
    // The logarithm weighs stretching and shrinking alike: a ratio of 2 counts as much as one of
    // 0.5.
    const double change = std::fabs(std::log(ratio));
    // The margin lets the fewest repeats win a tie despite rounding: 3, 6, 9 and 12 repeats of
    // 20000 samples all give 0.9557.
    if (change < least - 1e-9) {
      least = change;
      best = {.ratio = ratio, .blocks = blocks, .repeats = repeats};
    }
    // Ends the search at the first fit within about 3 percent, even if more repeats would come
    // closer.
    if (change < kGoodFit) break;
  }
  return best;
}

// Serves for one call of Build, since the steps overwrite the samples. It keeps references to the
// options and the result, which must outlive it.
class Builder {
public:
  Builder(const Pcm& pcm, const BuildOptions& options, BuildResult& result)
      : options_(options), result_(result),
        channels_(pcm.channels.begin(), pcm.channels.begin() + std::min<std::ptrdiff_t>(std::ssize(pcm.channels), 2)),
        rate_(pcm.rate), loop_start_(options.loop_start), loop_end_(options.loop_end) {}

  // Says why the stream can't be made; empty when it is.
  std::string Build() {
    if (length() == 0) return kEmpty;
    const std::string rate_problem = ConvertRate();
    if (!rate_problem.empty()) return rate_problem;
    if (options_.loop) {
      const std::string problem = FitLoop();
      if (!problem.empty()) return problem;
    } else {
      CutToSlot();
    }
    Encode();
    return "";
  }

private:
  std::uint64_t length() const { return channels_.empty() ? 0 : channels_.front().size(); }
  void Note(std::string text) { result_.notes.push_back(std::move(text)); }

  std::string ConvertRate() {
    const bool playable = rate_ >= kLowestRate && rate_ <= kHighestRate;
    // A sound that plays once keeps a rate from 8000 to 48000 Hz, while a loop is brought to 32000
    // Hz. A rate in the options goes before both, even one outside that range.
    const double chosen = options_.loop || !playable ? kUsualRate : rate_;
    const double target = options_.rate != 0 ? options_.rate : chosen;
    if (target == rate_) return "";
    const double ratio = target / rate_;
    const std::uint64_t new_length = ToCount(static_cast<double>(length()) * ratio);
    // One sample at 2 GHz becomes 0.000016 samples, so a sound that isn't empty can still end
    // here.
    if (new_length == 0) return kEmpty;
    if (new_length > kMostSamples) return kTooLong;
    channels_ = ResampleAll(channels_, ratio, 0);
    Note(Fmt("the sound was converted from %.0f Hz to %.0f Hz", rate_, target));
    // The loop points must follow the samples. An end of 0 stays 0 and still means the end of the
    // sound.
    loop_start_ = ToCount(static_cast<double>(loop_start_) * ratio);
    loop_end_ = ToCount(static_cast<double>(loop_end_) * ratio);
    rate_ = target;
    return "";
  }

  // Only for sounds without a loop: a cut would take away the end of a loop, so FitLoop refuses
  // what doesn't fit.
  void CutToSlot() {
    const std::uint64_t before = length(), most = options_.max_blocks * kBlockSamples;
    if (options_.max_blocks == 0 || before <= most) return;
    for (std::vector<float>& channel : channels_) channel.resize(most);
    Note(Fmt("the sound was cut at %.2f seconds (the longest this slot holds) of %.2f",
             static_cast<double>(most) / rate_, static_cast<double>(before) / rate_));
  }

  // Makes the loop begin and end with a block, and the sound end with the loop.
  std::string FitLoop() {
    // An end of 0 or behind the sound means the sound's own end.
    const std::uint64_t end = loop_end_ >= 1 && loop_end_ <= length() ? loop_end_ : length();
    if (end <= loop_start_) return "the loop start is not before the loop end";
    const LoopFit fit = FitToBlocks(end - loop_start_, rate_);
    if (fit.ratio == 0) return "the loop is too long (ten minutes are the most)";
    const double new_rate = std::round(fit.ratio * rate_);
    // At 32000 Hz a loop needs at least 896 samples: 16 repeats make 14336, which stretched by 4
    // fill one block.
    if (new_rate > kHighestPlayedRate)
      return "the loop is too short for the game to play (its start and end are counted in samples, not in seconds)";

    const std::uint64_t intro = ToCount(static_cast<double>(loop_start_) * fit.ratio);
    // With 1000 samples before the loop and a ratio of 1, the surplus is 1000: either those are
    // cut, or 56344 zeros go in front and fill up the block.
    const std::uint64_t surplus = intro % kBlockSamples;
    const std::uint64_t cut = options_.trim_intro ? surplus : 0;
    const std::uint64_t silence = surplus == 0 || options_.trim_intro ? 0 : kBlockSamples - surplus;
    const std::uint64_t loop = fit.blocks * kBlockSamples;
    if (intro + loop > kMostSamples) return kTooLong; // a short loop stretches all that comes before it

    // Must come before `rate_` changes, as the note names the old rate too.
    NoteFit(fit, new_rate, static_cast<double>(silence) / new_rate, static_cast<double>(cut) / new_rate);
    const std::uint64_t blocks = (silence + intro - cut + loop) / kBlockSamples;
    if (options_.max_blocks != 0 && blocks > options_.max_blocks)
      return Fmt("the sound needs %llu blocks but this slot holds %llu", static_cast<unsigned long long>(blocks),
                 static_cast<unsigned long long>(options_.max_blocks));

    Repeat(end, fit.repeats);
    // The length is given outright: rounded from the ratio it could be a sample off, and the loop
    // would no longer end with a block.
    channels_ = ResampleAll(channels_, fit.ratio, intro + loop);
    for (std::vector<float>& channel : channels_) {
      channel.erase(channel.begin(), channel.begin() + static_cast<std::ptrdiff_t>(cut));
      channel.insert(channel.begin(), silence, 0);
    }
    // From here on a multiple of kBlockSamples.
    loop_start_ = silence + intro - cut;
    rate_ = new_rate;
    return "";
  }

  void NoteFit(const LoopFit& fit, double new_rate, double silence, double cut) {
    if (std::fabs(fit.ratio - 1) > 0.0005)
      Note(
          Fmt("so the loop is a whole number of blocks the game can repeat, it is played at %.0f Hz instead of %.0f Hz "
              "(the same tune and speed: the loop was resampled by %.4f)",
              new_rate, rate_, fit.ratio));
    if (fit.repeats > 1) Note(Fmt("the loop is short, so it is repeated %d times inside the stream", fit.repeats));
    if (silence > 0)
      Note(Fmt("%.2f seconds of silence were put before the music so the loop starts where the game can jump back to",
               silence));
    if (cut > 0)
      Note(Fmt("%.2f seconds were cut from the start so the loop starts where the game can jump back to", cut));
  }

  // Drops what follows the loop, and writes the loop `times` times.
  void Repeat(std::uint64_t end, int times) {
    // Both positions count samples before the resampling, so the repeating has to come first.
    const std::uint64_t loop = end - loop_start_;
    for (std::vector<float>& channel : channels_) {
      channel.resize(end);
      channel.reserve(end + loop * static_cast<std::uint64_t>(times - 1));
      for (int i = 1; i < times; ++i)
        for (std::uint64_t k = 0; k < loop; ++k) channel.push_back(channel[loop_start_ + k]);
    }
  }

  // May run for both channels at the same time, so it must only read the members.
  EncodedChannel EncodeChannel(const std::vector<float>& samples) const {
    std::vector<std::int16_t> pcm(samples.size());
    std::ranges::transform(samples, pcm.begin(), ToInt16);
    EncodedChannel encoded;
    AdpcmEncode(pcm, options_.loop ? static_cast<std::int64_t>(loop_start_) : -1, encoded.channel, encoded.bytes);
    return encoded;
  }

  void Encode() {
    std::future<EncodedChannel> other;
    if (channels_.size() == 2) {
      // Should encoding the first channel throw, the future's destructor waits for a running task,
      // so `this` stays valid for it.
      other = std::async([this] {
        const base::CrashStack stack;
        return EncodeChannel(channels_.back());
      });
    }
    std::array<EncodedChannel, 2> sides = {EncodeChannel(channels_.front())};
    sides[1] = other.valid() ? other.get() : sides[0]; // a mono sound comes from both sides

    result_.body = MakeStreamBody(sides);
    result_.header = MakeStreamHeader({.rate = static_cast<std::uint32_t>(std::min(rate_, 4294967295.0)),
                                       .samples = static_cast<std::uint32_t>(length()),
                                       .loops = options_.loop,
                                       .loop_start_sample = loop_start_,
                                       .stamp = options_.stamp},
                                      sides);
    const std::uint64_t blocks = result_.body.size() / sides.size() / kBlockBytes;
    std::string error;
    // Reading the finished header back fills in what was not set above, such as the loop's end.
    ParseStreamHeader(result_.header, result_.info, nullptr, error);
    Note(Fmt("%.1f seconds, %llu blocks of 0x8000 bytes", static_cast<double>(length()) / rate_,
             static_cast<unsigned long long>(blocks)));
  }

  const BuildOptions& options_;
  BuildResult& result_;
  std::vector<std::vector<float>> channels_; // one or two
  double rate_;
  std::uint64_t loop_start_, loop_end_;
};

} // namespace

// On failure the header and body stay empty, though notes may already be there. `error` is written
// only then.
bool BuildStream(const Pcm& pcm, const BuildOptions& options, BuildResult& result, std::string& error) {
  result = {};
  const std::string problem = Builder(pcm, options, result).Build();
  if (problem.empty()) return true;
  error = problem;
  return false;
}

} // namespace engine::audio
