/*
 * Finds the materials whose colour texture slides in the creature's motions, and turns that
 * movement into texture offsets for the new model. `plan_eyes` gathers them once, each with its
 * rest position from the idle motion, its scale, and levels of v for open, half and closed.
 * `role_values` then follows a given motion, while `face_values` makes up a sleep, wake or wink
 * from the three levels. Both give offsets from the rest position, times the texture's scale.
 */
#include "engine/formats/n3ds/convert/eyes.h"

#include "engine/formats/cmr/numbers/arithmetic.h"
#include "engine/formats/n3ds/pose/skeleton.h"
#include "engine/formats/n3ds/support/contains.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>

namespace n3ds {
namespace {

// Finds the first track for the colour texture of that material; gives null when there is none.
const KqMatChan* colour_track(const KqMotion& motion, const std::string& name) {
  for (const KqMatChan& track : motion.materials) {
    if (track.unit == 0 && track.name == name) return &track;
  }
  return nullptr;
}

// `uv` stays for what the track doesn't say.
Vec2 uv_at(const KqMatChan& track, double time, Vec2 uv) {
  for (std::size_t axis = 0; axis < 2; ++axis) herp(track.translation(axis), time, &uv[axis]);
  return uv;
}

Vec2 to_thousandths(const Vec2& uv) { return {cmr::py_round(uv[0], 3), cmr::py_round(uv[1], 3)}; }

bool slides(const KqMatChan& track, int frames) {
  if (track.unit != 0 || contains_any(track.name, {"Fire", "Flame", "Aura", "Glow"})) return false;
  const Vec2 first = to_thousandths(uv_at(track, 0, {}));
  for (int frame = 1; frame <= frames; ++frame) {
    if (to_thousandths(uv_at(track, frame, {})) != first) return true;
  }
  return false;
}

std::vector<std::string> sliding_names(const Species& species) {
  std::vector<std::string> names;
  std::set<std::string> listed;
  for (const auto& [role, motion] : species.motions) {
    check_sample_count(static_cast<std::size_t>(motion.length()), motion.materials.size());
    for (const KqMatChan& track : motion.materials) {
      if (slides(track, motion.frames) && listed.insert(track.name).second) names.push_back(track.name);
    }
  }
  return names;
}

// The last material of that name with coordinates for texture 0 decides. Without one the result is
// empty, and the plan skips the name.
std::optional<Vec2> texture_scale(const KqModel& model, const std::string& name) {
  std::optional<Vec2> scale;
  for (const KqMaterial& material : model.materials) {
    if (material.name == name && material.coord_of(0)) scale = material.coord_of(0)->scale;
  }
  return scale;
}

Vec2 rest_of(const KqMotion& idle, const std::string& name) {
  Vec2 rest = {};
  for (const KqMatChan& track : idle.materials) {
    if (track.name == name && track.unit == 0) rest = uv_at(track, 0, {});
  }
  return rest;
}

std::set<double> seen_levels(const Species& species, const std::string& name, const Vec2& rest) {
  std::set<double> seen;
  for (const auto& [role, motion] : species.motions) {
    // If there is a `_blink` motion, its levels alone are used; otherwise those of every motion
    // but idle.
    if (species.mot("_blink") ? role != "_blink" : role == "idle") continue;
    // Without a track, the first frame tells all.
    const KqMatChan* track = colour_track(motion, name);
    const int last = track ? motion.frames : std::min(motion.frames, 0);
    for (int frame = 0; frame <= last; ++frame) {
      const double v = (track ? uv_at(*track, frame, rest) : rest)[1];
      if (std::isfinite(v)) seen.insert(cmr::py_round(v, 3));
    }
  }
  return seen;
}

// Chooses the lowest of the levels that are allowed and cost least.
template <typename Allowed, typename Cost>
std::optional<double> choose(std::set<double> levels, Allowed allowed, Cost cost, int& ties) {
  std::erase_if(levels, std::not_fn(allowed));
  if (levels.empty()) return std::nullopt;
  // The set is ascending and `min_element` returns the first of equals, so the lowest level wins a
  // tie.
  const double best = *std::ranges::min_element(levels, {}, cost);
  if (std::ranges::count(levels, cost(best), cost) > 1) ++ties;
  return best;
}

// Closed is the level below 0.7 that is farthest from open; half is the one nearest to the middle
// between them. With levels 0, 0.25, 0.5 and 0.75 and open at 0, closed is 0.5 and half 0.25. If
// no level fits, closed falls back to open and half to the exact middle.
Levels levels_among(const std::set<double>& seen, double open, int& ties) {
  const double closed = choose(
                            seen, [&](double v) { return std::fabs(v - open) > 0.01 && v < 0.7; },
                            [&](double v) { return -std::fabs(v - open); }, ties)
                            .value_or(open);
  const double middle = (open + closed) * 0.5;
  const auto is_between = [&](double v) {
    return v > std::min(closed, open) + 0.01 && v < std::max(closed, open) - 0.01;
  };
  return {open,
          choose(
              seen, is_between, [&](double v) { return std::fabs(v - middle); }, ties)
              .value_or(middle),
          closed};
}

double level_at(const Levels& levels, Face face, int frame, int frames) {
  if (face == Face::kWink) {
    if (frame == frames) return levels.open;
    // Too short for four steps: with a length of 3, frames 0 and 1 are half, 2 is closed and 3 is
    // open again.
    if (frames < 4) return 2 * frame < frames ? levels.half : levels.closed;
    const double steps[] = {levels.open, levels.half, levels.closed, levels.half};
    // A length of 8 gives two frames to each step. Frame 8 has returned above, as it would index
    // past the end.
    return steps[4 * frame / frames];
  }
  // Waking is sleeping played backwards. Falling asleep over a length of 10, frames 0 to 3 are
  // open, 4 to 6 half and 7 to 10 closed.
  const double asleep = static_cast<double>(face == Face::kSleep ? frame : frames - frame) / frames;
  return asleep < 0.34 ? levels.open : asleep < 0.67 ? levels.half : levels.closed;
}

} // namespace

std::vector<Slide> EyePlan::role_values(const KqMotion& motion, const std::vector<double>& times) const {
  check_sample_count(times.size(), materials.size());
  std::vector<Slide> result;
  for (const SlidingMaterial& material : materials) {
    Slide& slide = result.emplace_back(Slide{material.name});
    const KqMatChan* track = colour_track(motion, material.name);
    for (const double time : times) {
      const Vec2 uv = track ? uv_at(*track, time, material.rest) : material.rest;
      for (std::size_t axis = 0; axis < 2; ++axis) {
        // Snaps the sample to the nearest quarter: 0.3 becomes 0.25, which with a rest of 0 and a
        // scale of 0.5 gives an offset of 0.125.
        slide.offsets[axis].push_back((std::nearbyint(uv[axis] * 4) * 0.25 - material.rest[axis]) *
                                      material.scale[axis]);
      }
    }
  }
  return result;
}

std::vector<Slide> EyePlan::face_values(Face face, int frames) const {
  check_sample_count(static_cast<std::size_t>(frames), materials.size());
  std::vector<Slide> result;
  for (const SlidingMaterial& material : materials) {
    if (!contains_any(material.name, {"Eye", "Iris"})) continue;
    Slide& slide = result.emplace_back(Slide{material.name});
    // Both ends count, so there are `frames` + 1 offsets. Only v moves; u stays at rest.
    for (int frame = 0; frame <= frames; ++frame) {
      slide.offsets[0].push_back(0);
      slide.offsets[1].push_back((level_at(material.levels, face, frame, frames) - material.rest[1]) *
                                 material.scale[1]);
    }
  }
  return result;
}

EyePlan plan_eyes(const Species& species, const cmr::Log& log) {
  EyePlan plan;
  std::string line = "INFO: eyes: sliding materials ";
  for (const std::string& name : sliding_names(species)) {
    const std::optional<Vec2> scale = texture_scale(species.model, name);
    if (!scale) continue;
    const Vec2 rest = rest_of(species.motion_for("idle"), name);
    plan.materials.push_back({name, rest, *scale, levels_among(seen_levels(species, name, rest), rest[1], plan.ties)});
    line += name + " ";
  }
  log(line);
  return plan;
}

} // namespace n3ds
