// Works out how big the new model is, and how it stands.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/convert/build.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/numbers/detmath.h"
#include "engine/formats/n3ds/numbers/sums.h"
#include "engine/formats/n3ds/pose/measures.h"

#include <algorithm>

namespace n3ds {
namespace {

using cmr::sf;

struct Stance {
  double floor = 0;
  double height = 0;
};

// Poses the kept points at a frame and measures them along y. Without points the stance is all
// zero, which choose_size refuses as a model without height.
Stance stance_at(const Build& build, double frame) {
  const std::vector<Vec3> points = build.kept_points(build.skeleton.sample_motion(build.idle, frame), 1);
  if (points.empty()) return {};
  const auto [lowest, highest] = std::ranges::minmax(points, {}, [](const Vec3& point) { return point[1]; });
  return {lowest[1], highest[1] - lowest[1]};
}

Stance mean_stance(const Build& build) {
  std::vector<double> floors, heights;
  // Samples the quarters of the idle motion but not its end: a length of 80 is measured at 0, 20,
  // 40 and 60.
  for (const double part : {0.0, 0.25, 0.5, 0.75}) {
    const Stance stance = stance_at(build, build.idle.length() * part);
    floors.push_back(stance.floor);
    heights.push_back(stance.height);
  }
  return {mean(floors), mean(heights)};
}

bool is_extent(double length) { return length > 0 && std::isfinite(length); }

// The size figure decides if the mode asks for it or the template's box has no usable height.
// Figures below 10 count as 10; a figure of 100 gives a height of about 9.40, so a model 50 high
// gets a scale of 0.188. Without a figure the box height decides, and 0.1 is the last resort.
double scale_for(const Opts& opts, double height, double box_height) {
  const bool has_figure = opts.size_mode != kSizeOfFirstFrame && opts.size_figure > 0;
  if (has_figure && (opts.size_mode == kSizeOfFigure || !is_extent(box_height))) {
    return dm::exp(dm::log(std::max(10.0, opts.size_figure)) * 0.8229 - 1.5484) / height;
  }
  return is_extent(box_height) ? box_height / height : 0.1;
}

// Reads build.height and build.scale, so both must be set. A floor of 15 under a height of 100 is
// above 0.12 and hovers at 3 with a scale of 0.2. The template's clearance is used unscaled, as it
// is already in the game's units.
double hover_for(const Build& build, const Stance& first) {
  if (build.opts.hover_from_idle) return first.floor / build.height > 0.12 ? first.floor * build.scale : 0;
  const double clearance =
      build.opts.hover_from_zorv ? idle_clearance(build.game, build.game_file) : mean_box_floor(build.game.model, 0);
  return clearance > kLeastHover && std::isfinite(clearance) ? clearance : 0;
}

// Multiplies the bone translations in place, so it must run just once, after add_joints. The
// vertices get the same vertex_scale in vertex_of.
void place_joints(Build& build) {
  cmr::Joint& body = build.model.joints[kBodyJoint];
  body.translation = {0, build.shift * build.scale, 0};
  body.scale.fill(build.body_scale());
  for (const int joint : build.bone_joints) {
    Vec3& translation = cmr::list_at(build.model.joints, joint).translation;
    translation = times(translation, build.vertex_scale());
  }
}

} // namespace

void choose_size(Build& build) {
  const bool by_mean = build.opts.size_mode != kSizeOfFirstFrame;
  const Stance first = stance_at(build, 0), idle = by_mean ? mean_stance(build) : first;
  if (!is_extent(idle.height) || !std::isfinite(first.floor)) throw Fail("model without height");
  const double box_height = mean_box_height(build.game.model, 0);
  build.height = idle.height;
  build.scale = scale_for(build.opts, idle.height, box_height);
  build.log(sf("INFO: height %.1f (3DS units), ZORV idle box height %.1f -> scale %.4f", idle.height, box_height,
               build.scale));
  if (by_mean) {
    build.log(sf("INFO: size rule: frame-0 height %.1f, idle mean %.1f, scale before the rule %.4f", first.height,
                 idle.height, box_height > 0 ? box_height / first.height : build.scale));
  }

  build.hover = hover_for(build, first);
  if (build.opts.grounding) {
    // The shift is in handheld units, so the hover is divided by the scale. A hover of 3 at scale
    // 0.2 over a floor of 10 gives 15 - 10 = 5: the floor lands at 2 and the body's lift of 1
    // brings it to 3. A hovering model is measured from its mean floor, a standing one from frame
    // 0.
    build.shift = build.hover / build.scale - (build.hover > kLeastHover ? idle.floor : first.floor);
    const std::string how =
        build.hover > 0.5 ? sf("hovers at %.1f like the ZORV flyers", build.hover) : "feet on the floor";
    build.log(sf("INFO: grounding: %s, shift %.2f", how.c_str(), build.shift));
  }
  place_joints(build);
}

} // namespace n3ds
