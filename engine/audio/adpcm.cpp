#include "engine/audio/adpcm.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

namespace engine::audio {
namespace {

constexpr int kPairs = 8;
constexpr int kFractionBits = 11; // of the coefficients
constexpr int kHighestScale = 12;
constexpr int kTrainingPasses = 10;
constexpr double kWorstError = 1e300;

std::int16_t Clamped(std::int64_t sample) {
  return static_cast<std::int16_t>(std::clamp<std::int64_t>(sample, -32768, 32767));
}

// --- The coefficient table ---
// The order of the operations decides over the last bits, and with them over the bytes: it stays as it is.

struct Predictor {
  double a1 = 0, a2 = 0; // the weights of the last sample and the one before
};

// Sums over samples x, each with its two predecessors y1 and y2.
struct Statistics {
  double y1y1 = 0, y1y2 = 0, y2y2 = 0, xy1 = 0, xy2 = 0, xx = 0;

  void AddSample(double x, double y1, double y2) {
    y1y1 += y1 * y1;
    y1y2 += y1 * y2;
    y2y2 += y2 * y2;
    xy1 += x * y1;
    xy2 += x * y2;
    xx += x * x;
  }
  void Add(const Statistics& other) {
    y1y1 += other.y1y1;
    y1y2 += other.y1y2;
    y2y2 += other.y2y2;
    xy1 += other.xy1;
    xy2 += other.xy2;
    xx += other.xx;
  }

  // Finds the best predictor by ridge least squares; false when there is no telling.
  bool Solve(Predictor& best) const {
    const double ridge = (y1y1 + y2y2) * 0.001 + 1e-9;
    const double det = (y1y1 + ridge) * (y2y2 + ridge) - y1y2 * y1y2;
    if (std::fabs(det) < 1e-12) return false;
    best.a1 = ((y2y2 + ridge) * xy1 - y1y2 * xy2) / det;
    best.a2 = ((y1y1 + ridge) * xy2 - y1y2 * xy1) / det;
    return true;
  }

  double Error(const Predictor& p) const {
    return xx - 2 * (p.a1 * xy1 + p.a2 * xy2) + p.a1 * p.a1 * y1y1 + 2 * p.a1 * p.a2 * y1y2 + p.a2 * p.a2 * y2y2;
  }
};

struct ActiveFrame {
  Statistics statistics;
  Predictor own;
  int centre = 0;
};

// Gives every frame that isn't silent.
std::vector<ActiveFrame> ActiveFrames(const std::vector<std::int16_t>& pcm) {
  std::vector<ActiveFrame> frames;
  frames.reserve(AdpcmFrames(pcm.size()));
  double y1 = 0, y2 = 0;
  for (std::size_t start = 0; start < pcm.size(); start += kFrameSamples) {
    ActiveFrame frame;
    for (std::size_t i = start; i < start + kFrameSamples; ++i) {
      const double x = i < pcm.size() ? pcm[i] : 0;
      frame.statistics.AddSample(x, y1, y2);
      y2 = y1;
      y1 = x;
    }
    if (frame.statistics.xx <= 0) continue;
    frame.statistics.Solve(frame.own);
    frames.push_back(frame);
  }
  return frames;
}

using Centres = std::array<Predictor, kPairs>;

Centres FirstCentres(const std::vector<ActiveFrame>& frames) {
  std::vector<std::size_t> order(frames.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, {}, [&](std::size_t frame) { return frames[frame].own.a1; });
  Centres centres;
  for (std::size_t q = 0; q < kPairs; ++q)
    centres[q] = frames[order[std::min(((2 * q + 1) * frames.size()) >> 4, frames.size() - 1)]].own;
  return centres;
}

int NearestCentre(const Statistics& statistics, const Centres& centres) {
  int nearest = 0;
  double least = std::min(statistics.Error(centres[0]), kWorstError);
  for (int q = 1; q < kPairs; ++q) {
    const double error = statistics.Error(centres[static_cast<std::size_t>(q)]);
    if (error >= least) continue;
    least = error;
    nearest = q;
  }
  return nearest;
}

// Finds the frame that its centre serves worst.
const ActiveFrame& WorstServed(const std::vector<ActiveFrame>& frames, const Centres& centres) {
  const ActiveFrame* worst = &frames.front();
  double most = -1;
  for (const ActiveFrame& frame : frames) {
    const double error = frame.statistics.Error(centres[static_cast<std::size_t>(frame.centre)]);
    if (error <= most) continue;
    most = error;
    worst = &frame;
  }
  return *worst;
}

void Improve(std::vector<ActiveFrame>& frames, Centres& centres) {
  std::array<Statistics, kPairs> sums;
  std::array<bool, kPairs> used{};
  for (ActiveFrame& frame : frames) {
    frame.centre = NearestCentre(frame.statistics, centres);
    const auto centre = static_cast<std::size_t>(frame.centre);
    sums[centre].Add(frame.statistics);
    used[centre] = true;
  }
  for (std::size_t q = 0; q < kPairs; ++q)
    if (!used[q] || !sums[q].Solve(centres[q])) centres[q] = WorstServed(frames, centres).own;
}

std::int16_t Quantized(double coefficient) {
  return Clamped(std::llround(std::clamp(coefficient, -15.99, 15.99) * (1 << kFractionBits)));
}

std::array<std::int16_t, 16> TrainCoefficients(const std::vector<std::int16_t>& pcm) {
  std::vector<ActiveFrame> frames = ActiveFrames(pcm);
  if (frames.empty()) return {1024, 0, 1280, 0, 1536, 0, 1792, 0, 2048, 0, 2304, 0, 2560, 0, 2816, 0};
  Centres centres = FirstCentres(frames);
  for (int pass = 0; pass < kTrainingPasses; ++pass) Improve(frames, centres);
  std::array<std::int16_t, 16> coefs;
  for (std::size_t q = 0; q < kPairs; ++q) {
    coefs[2 * q] = Quantized(centres[q].a1);
    coefs[2 * q + 1] = Quantized(centres[q].a2);
  }
  return coefs;
}

// --- The frames ---

// Holds the two samples before the next one, the later one first.
struct History {
  std::int64_t h1 = 0, h2 = 0;

  void Push(std::int64_t sample) {
    h2 = h1;
    h1 = sample;
  }
};

struct Pair {
  std::int64_t c1, c2;

  // Gives a sum that is 11 bits too high, and has half of the last whole one added for the rounding.
  std::int64_t Predict(const History& history) const {
    return c1 * history.h1 + c2 * history.h2 + (1 << (kFractionBits - 1));
  }
};

std::int16_t NextSample(std::int64_t prediction, std::int64_t residual, int scale) {
  return Clamped((prediction + (residual << (scale + kFractionBits))) >> kFractionBits);
}

using FrameSamples = std::array<std::int64_t, kFrameSamples>;

struct Candidate {
  double error = kWorstError;
  int pair = 0, scale = 0;
  std::array<std::int8_t, kFrameSamples> residuals{};
  History history;
};

// Gives the smallest scale at which no residual would be cut off if the decoder's history were the input itself.
int StartScale(const FrameSamples& samples, const Pair& pair, History history) {
  std::int64_t bound = 0;
  for (const std::int64_t sample : samples) {
    bound = std::max(bound, std::abs((sample << kFractionBits) - pair.Predict(history)));
    history.Push(sample);
  }
  int scale = 0;
  while (scale < kHighestScale && bound > std::int64_t{7} << (scale + kFractionBits)) ++scale;
  return scale;
}

// Runs the decoder along; gives up once the error reaches the best one's.
void Try(const FrameSamples& samples, const Pair& pair, Candidate candidate, Candidate& best) {
  const int shift = candidate.scale + kFractionBits;
  const std::int64_t half = std::int64_t{1} << (shift - 1);
  std::int64_t error = 0;
  for (std::size_t i = 0; i < kFrameSamples; ++i) {
    const std::int64_t prediction = pair.Predict(candidate.history);
    const std::int64_t missing = (samples[i] << kFractionBits) - prediction;
    // Halves are rounded away from zero.
    const std::int64_t rounded = missing < 0 ? -((half - missing) >> shift) : (half + missing) >> shift;
    const std::int64_t residual = std::clamp<std::int64_t>(rounded, -8, 7);
    const std::int64_t decoded = NextSample(prediction, residual, candidate.scale);
    error += (samples[i] - decoded) * (samples[i] - decoded);
    if (static_cast<double>(error) >= best.error) return;
    candidate.residuals[i] = static_cast<std::int8_t>(residual);
    candidate.history.Push(decoded);
  }
  candidate.error = static_cast<double>(error);
  best = candidate;
}

Candidate EncodeFrame(const FrameSamples& samples, const AdpcmChannel& channel, const History& history) {
  Candidate best;
  for (int p = 0; p < kPairs; ++p) {
    const auto at = static_cast<std::size_t>(2 * p);
    const Pair pair{channel.coefs[at], channel.coefs[at + 1]};
    const int start = StartScale(samples, pair, history);
    for (int scale = start; scale <= std::min(start + 1, kHighestScale); ++scale)
      Try(samples, pair, {.pair = p, .scale = scale, .history = history}, best);
  }
  return best;
}

void WriteFrame(const Candidate& frame, std::uint8_t* out) {
  out[0] = static_cast<std::uint8_t>(frame.pair << 4 | frame.scale);
  for (std::size_t i = 0; i < kFrameSamples; i += 2)
    out[1 + i / 2] = static_cast<std::uint8_t>((frame.residuals[i] & 15) << 4 | (frame.residuals[i + 1] & 15));
}

} // namespace

std::vector<std::int16_t> AdpcmDecode(const std::uint8_t* data, std::size_t size, std::size_t count,
                                      const AdpcmChannel& channel, bool from_loop) {
  std::vector<std::int16_t> samples;
  samples.reserve(std::min(count, size / kFrameBytes * kFrameSamples));
  History history = from_loop ? History{channel.loop_hist1, channel.loop_hist2} : History{channel.hist1, channel.hist2};
  for (; size >= kFrameBytes && samples.size() < count; data += kFrameBytes, size -= kFrameBytes) {
    const auto at = static_cast<std::size_t>(data[0] >> 4 & 7) * 2;
    const Pair pair{channel.coefs[at], channel.coefs[at + 1]};
    for (std::size_t i = 0; i < kFrameSamples && samples.size() < count; ++i) {
      const int nibble = i % 2 == 0 ? data[1 + i / 2] >> 4 : data[1 + i / 2] & 15;
      samples.push_back(NextSample(pair.Predict(history), nibble < 8 ? nibble : nibble - 16, data[0] & 15));
      history.Push(samples.back());
    }
  }
  return samples;
}

void AdpcmEncode(const std::vector<std::int16_t>& pcm, std::int64_t loop_start, AdpcmChannel& channel,
                 std::vector<std::uint8_t>& out) {
  channel = {.coefs = TrainCoefficients(pcm)};
  out.assign(AdpcmSize(pcm.size()), 0);
  const std::uint64_t frames = AdpcmFrames(pcm.size());
  const std::uint64_t loop_frame = loop_start < 0 ? frames : static_cast<std::uint64_t>(loop_start) / kFrameSamples;

  History history;
  for (std::uint64_t frame = 0; frame < frames; ++frame) {
    if (frame == loop_frame) {
      channel.loop_hist1 = static_cast<std::int16_t>(history.h1);
      channel.loop_hist2 = static_cast<std::int16_t>(history.h2);
    }
    FrameSamples samples{};
    const std::size_t start = frame * kFrameSamples;
    std::copy_n(pcm.begin() + static_cast<std::ptrdiff_t>(start), std::min(kFrameSamples, pcm.size() - start),
                samples.begin());
    const Candidate best = EncodeFrame(samples, channel, history);
    WriteFrame(best, &out[frame * kFrameBytes]);
    history = best.history;
  }

  if (out.empty()) return;
  channel.pred_scale = out.front();
  channel.loop_pred_scale = loop_frame < frames ? out[loop_frame * kFrameBytes] : out.front();
}

} // namespace engine::audio
