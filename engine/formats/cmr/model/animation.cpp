/*
 * Stores animations by joint and samples their tracks. `track_segments` turns the keys into
 * stretches, and `track_value_segs` finds the stretch for a frame and interpolates in it.
 * `track_value` does both and builds the stretches anew at each call, so keep them when one track
 * is sampled at many frames.
 */
#include "engine/formats/cmr/model/animation.h"

#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>

namespace cmr {
namespace {

// The returned reference lasts only until another joint is added, as the vector may then move its
// entries.
template <typename Value>
Value& set_entry(std::vector<std::pair<int, Value>>& entries, int joint, Value value) {
  count_work(entries.size());
  if (Value* const stored = entry_of(entries, joint)) return *stored = std::move(value);
  return entries.emplace_back(joint, std::move(value)).second;
}

// Slopes are per frame, hence the factor of the length. The length must not be 0, which the search
// in `track_value_segs` ensures.
double hermite(const Seg& seg, double x) {
  const double s = x / seg.length;
  const double s2 = s * s;
  const double s3 = s * s2;
  const double from_values = (3 * s2 - (s3 + s3)) * seg.p1 + (((s3 + s3) - 3 * s2) + 1) * seg.p0;
  return ((seg.length * (s3 - (s2 + s2) + s)) * seg.d0 + from_values) + (seg.length * (s3 - s2)) * seg.d1;
}

} // namespace

AnimObj& Animation::set_joint(int joint, AnimObj obj) { return set_entry(joints, joint, std::move(obj)); }

void Animation::set_material(int joint, std::optional<MatList> list) { set_entry(materials, joint, std::move(list)); }

std::vector<Seg> track_segments(const Track& track) {
  std::vector<Seg> segments;
  Seg open; // begun by the keys so far, and waiting for its end
  double slope_before = 0;
  bool has_begun = false;
  for (const Key& key : track.keys) {
    if (key.op == kKeySlope) {
      // Which end the slope is for shows only at the next key, so the old start slope is put
      // aside.
      slope_before = std::exchange(open.d0, key.slope);
      open.op = key.op;
      continue;
    }
    open.p1 = key.value;
    if (key.op == kKeySpline) {
      open.d1 = key.slope;
    } else if (open.op == kKeySlope && key.op != kKeyFlatSpline) { // the slope key was meant for this end
      open.d1 = std::exchange(open.d0, slope_before);
    }
    if (std::exchange(has_begun, true)) segments.push_back(open);
    slope_before = open.d0;
    open = {.start = open.start + open.length,
            .length = static_cast<double>(key.wait),
            .op = key.op,
            .p0 = key.value,
            .d0 = open.d1};
  }
  // The last key's wait is dropped: 2 (wait 10) and 5 (wait 4) give one stretch over frames 0 to
  // 10, then 5 for good. A track without keys gives 0.
  segments.push_back({.start = open.start, .p0 = open.p0, .p1 = open.p0});
  return segments;
}

double track_value_segs(const std::vector<Seg>& segments, double start, double t) {
  const double u = t - start;
  // The first end beyond u wins, so a frame on a border takes the later stretch.
  const auto seg = std::ranges::upper_bound(segments, u, {}, [](const Seg& s) { return s.start + s.length; });
  if (seg == segments.end()) return segments.back().p1;

  const double x = u - seg->start;
  if (x <= 0 || seg->op == kKeyConstant || seg->op == kKeyHold) return seg->p0;
  if (seg->op == kKeyLinear) return (x * (seg->p1 - seg->p0)) / seg->length + seg->p0;
  return hermite(*seg, x);
}

double track_value(const Track& track, double t) { return track_value_segs(track_segments(track), track.start, t); }

} // namespace cmr
