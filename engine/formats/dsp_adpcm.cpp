// The encoder finds eight predictors that suit the sound's frames, then tries all of them with every scale on each
// frame.
#include "engine/formats/dsp_adpcm.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace engine::dsp {
namespace {

// A frame is one header byte and seven bytes with two 4-bit values each.
constexpr std::size_t kFrameSamples = 14;
constexpr std::size_t kFrameBytes = 8;
constexpr std::size_t kPredictors = 8;
// The scales are the powers 0 to 14, which fit the low half of the header.
constexpr int kScales = 15;

using Frame = std::span<const std::int16_t, kFrameSamples>;

std::int16_t ToSample(std::int64_t value) {
  return static_cast<std::int16_t>(std::clamp<std::int64_t>(value, -32768, 32767));
}

// The two samples before the next one.
struct History {
  // Kept in 64 bits, because the sum of two products of 16-bit numbers can reach 2^31.
  std::int64_t last = 0;
  std::int64_t before = 0;

  // What the predictor expects, times 2048.
  std::int64_t Predict(std::int16_t c1, std::int16_t c2) const { return c1 * last + c2 * before; }
  // Encoder and decoder both build samples here, so their histories stay equal. With a prediction
  // of 2048000 (a sample of 1000), value 3 and scale 2 the sum is 24576 + 2048000 + 1024, which
  // shifts down to 1012. The 1024 rounds to the nearest, and the clamped result is what the next
  // prediction sees.
  std::int16_t Add(std::int64_t prediction, std::int64_t value, int scale) {
    before = last;
    last = ToSample((value * (std::int64_t{1} << scale) * 2048 + prediction + 1024) >> 11);
    return static_cast<std::int16_t>(last);
  }
};

// The predictor that would suit one frame best, and how much the frame counts.
struct Point {
  double c1 = 0;
  double c2 = 0;
  double weight = 0;

  // The squared distance is enough, as it is only compared. The weight plays no part in it.
  double DistanceTo(const Point& other) const {
    return (c1 - other.c1) * (c1 - other.c1) + (c2 - other.c2) * (c2 - other.c2);
  }
};

// `samples` begins with the two samples before the frame.
Point FitPredictor(const double* samples) {
  // Sums for the least-squares fit of x = c1 * x1 + c2 * x2 over the frame.
  double r11 = 0, r22 = 0, r12 = 0, r1 = 0, r2 = 0, energy = 0;
  for (std::size_t i = 2; i < kFrameSamples + 2; ++i) {
    const double x = samples[i], x1 = samples[i - 1], x2 = samples[i - 2];
    r11 += x1 * x1;
    r22 += x2 * x2;
    r12 += x1 * x2;
    r1 += x * x1;
    r2 += x * x2;
    energy += x * x;
  }
  // Keeps the equations solvable for silent or very regular frames. For silence the damping is 1,
  // the determinant 1, and both coefficients come out as 0.
  const double damping = (r11 + r22) * 0.001 * 0.5 + 1.0;
  const double determinant = (r11 + damping) * (r22 + damping) - r12 * r12;
  // Loud frames pull harder on the centres, and the added 1 lets silent ones count a little.
  Point point = {.weight = energy + 1};
  if (std::fabs(determinant) > 1e-9) {
    point.c1 = std::clamp(((r22 + damping) * r1 - r12 * r2) / determinant, -1.99, 1.99);
    point.c2 = std::clamp(((r11 + damping) * r2 - r12 * r1) / determinant, -0.99, 0.99);
  }
  return point;
}

std::vector<Point> FitPredictors(const std::vector<std::int16_t>& samples) {
  // Two zeros stand for the history before the first sample. They also shift the list, so that
  // `values[at]` is two samples before the frame at `at`.
  std::vector<double> values(2);
  values.insert(values.end(), samples.begin(), samples.end());
  std::vector<Point> points;
  for (std::size_t at = 0; at < samples.size(); at += kFrameSamples) points.push_back(FitPredictor(&values[at]));
  return points;
}

// A weighted mean in the making.
struct Sum {
  double c1 = 0;
  double c2 = 0;
  double weight = 0;

  void Add(const Point& point) {
    c1 += point.c1 * point.weight;
    c2 += point.c2 * point.weight;
    weight += point.weight;
  }
  void MoveToMean(Point& centre) const {
    // A group without points leaves its centre where it was, and nothing is divided by 0.
    if (weight > 0) centre = {c1 / weight, c2 / weight};
  }
};

using Centres = std::array<Point, kPredictors>;

// The nearest of the first `count` centres.
std::size_t Nearest(const Centres& centres, std::size_t count, const Point& point) {
  std::size_t nearest = 0;
  for (std::size_t i = 1; i < count; ++i) {
    // On a tie the lower index stays, which keeps the grouping the same on each run.
    if (point.DistanceTo(centres[i]) < point.DistanceTo(centres[nearest])) nearest = i;
  }
  return nearest;
}

// Each new centre is the point that is farthest from those before it.
Centres ChooseCentres(const std::vector<Point>& points) {
  Centres centres;
  Sum all;
  for (const Point& point : points) all.Add(point);
  all.MoveToMean(centres[0]);
  for (std::size_t count = 1; count < kPredictors; ++count) {
    // Below every distance, so the first point is taken even if it lies on a centre. With fewer
    // than eight different points some centres are therefore equal.
    double farthest = -1;
    Point next;
    for (const Point& point : points) {
      const double distance = point.DistanceTo(centres[Nearest(centres, count, point)]);
      if (distance <= farthest) continue;
      farthest = distance;
      next = point;
    }
    centres[count] = next;
  }
  return centres;
}

std::array<std::int16_t, 2 * kPredictors> FindCoefficients(const std::vector<Point>& points) {
  constexpr int kRounds = 12;
  Centres centres = ChooseCentres(points);
  // Regroups the points and moves the centres in turns. The sums are complete before a centre
  // moves, so the order of the points within a round doesn't change their groups.
  for (int round = 0; round < kRounds; ++round) {
    std::array<Sum, kPredictors> sums;
    for (const Point& point : points) sums[Nearest(centres, kPredictors, point)].Add(point);
    for (std::size_t i = 0; i < kPredictors; ++i) sums[i].MoveToMean(centres[i]);
  }
  std::array<std::int16_t, 2 * kPredictors> coefficients;
  for (std::size_t i = 0; i < kPredictors; ++i) {
    // Coefficients are in units of 1/2048, so 1.5 becomes 3072.
    coefficients[2 * i] = ToSample(std::llround(centres[i].c1 * 2048));
    coefficients[2 * i + 1] = ToSample(std::llround(centres[i].c2 * 2048));
  }
  return coefficients;
}

// A frame with one predictor and one scale.
struct Candidate {
  std::array<std::int8_t, kFrameSamples> values{};
  // Stands for "nothing tried yet": the first candidate beats it.
  std::int64_t error = std::numeric_limits<std::int64_t>::max();
  History history;
  std::uint8_t header = 0;
};

// Rounds halves away from zero.
std::int64_t DivideByPower(std::int64_t value, int power) {
  // Shifting a negative number would round it down, so its positive counterpart is shifted: -5
  // with power 1 gives -((1 + 5) >> 1) = -3, just as 5 gives 3.
  const std::int64_t half = (std::int64_t{1} << power) >> 1;
  return value < 0 ? -((half - value) >> power) : (half + value) >> power;
}

// Gives up as soon as the error reaches `most`.
void TryFrame(Frame frame, std::int16_t c1, std::int16_t c2, int scale, std::int64_t most, Candidate& candidate) {
  candidate.error = 0;
  for (std::size_t i = 0; i < kFrameSamples && candidate.error < most; ++i) {
    const std::int64_t prediction = candidate.history.Predict(c1, c2);
    const std::int64_t rest = frame[i] - ((prediction + 1024) >> 11);
    const std::int64_t value = std::clamp<std::int64_t>(DivideByPower(rest, scale), -8, 7);
    // The error is measured on the sample that the decoder will get, so each later step can make
    // up for earlier rounding.
    const std::int64_t difference = candidate.history.Add(prediction, value, scale) - frame[i];
    candidate.values[i] = static_cast<std::int8_t>(value);
    candidate.error += difference * difference;
  }
}

Candidate EncodeFrame(Frame frame, const std::array<std::int16_t, 2 * kPredictors>& coefficients,
                      const History& history) {
  Candidate best;
  for (std::size_t predictor = 0; predictor < kPredictors; ++predictor) {
    for (int scale = 0; scale < kScales; ++scale) {
      // Every try starts from the same history. Predictor 3 with scale 5 gives the header 0x35.
      Candidate candidate = {.history = history, .header = static_cast<std::uint8_t>(predictor << 4 | scale)};
      TryFrame(frame, coefficients[2 * predictor], coefficients[2 * predictor + 1], scale, best.error, candidate);
      // A try that stopped early has an error of at least the best one, so its unfinished values
      // are never kept.
      if (candidate.error < best.error) best = candidate;
      if (best.error == 0) return best;
    }
  }
  return best;
}

} // namespace

Encoded Encode(std::span<const std::int16_t> sound) {
  // The length before padding, by which `Decode` drops the filler at the end.
  Encoded out = {.samples = static_cast<std::uint32_t>(sound.size())};
  if (sound.empty()) return out;
  std::vector<std::int16_t> samples(sound.begin(), sound.end());
  // Fills the last frame with zeros, so 15 samples become 28. `FitPredictors` and the loop below
  // read whole frames only.
  samples.resize((samples.size() + kFrameSamples - 1) / kFrameSamples * kFrameSamples);
  out.coefficients = FindCoefficients(FitPredictors(samples));

  History history;
  for (std::size_t at = 0; at < samples.size(); at += kFrameSamples) {
    const Candidate frame = EncodeFrame(Frame(&samples[at], kFrameSamples), out.coefficients, history);
    // Carries on with the decoded samples, not the original ones, since the decoder has no others.
    history = frame.history;
    out.data.push_back(frame.header);
    for (std::size_t i = 0; i < kFrameSamples; i += 2) {
      // The mask keeps the low four bits of a negative value: -3 becomes 13, so the pair 5 and -3
      // gives 0x5D.
      out.data.push_back(static_cast<std::uint8_t>((frame.values[i] & 15) << 4 | (frame.values[i + 1] & 15)));
    }
  }
  return out;
}

std::vector<std::int16_t> Decode(const Encoded& sound) {
  std::vector<std::int16_t> samples;
  History history;
  // An incomplete frame at the end is left out.
  for (std::size_t at = 0; at + kFrameBytes <= sound.data.size(); at += kFrameBytes) {
    // The mask keeps the index within the eight pairs, whatever the header says.
    const std::size_t predictor = sound.data[at] >> 4 & 7;
    const int scale = sound.data[at] & 15;
    for (std::size_t i = 0; i < kFrameSamples && samples.size() < sound.samples; ++i) {
      const int byte = sound.data[at + 1 + i / 2];
      const int nibble = i % 2 == 0 ? byte >> 4 : byte & 15;
      const std::int64_t prediction =
          history.Predict(sound.coefficients[2 * predictor], sound.coefficients[2 * predictor + 1]);
      // Undoes the 4-bit form: 13 becomes -3 again.
      samples.push_back(history.Add(prediction, nibble < 8 ? nibble : nibble - 16, scale));
    }
  }
  return samples;
}

} // namespace engine::dsp
