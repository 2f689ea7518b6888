/*
 * Runs the phases of a conversion and repeats them until the result fits or nothing coarser is
 * left. The loop in `convert` coarsens the skin weights while there are too many drawing pieces;
 * the one around it, in `convert_ladder`, lowers texture size, triangles and animation precision
 * while the file is too large. Each attempt builds its whole state anew from the creature and the
 * template.
 */
#include "engine/formats/n3ds/convert/convert.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fitting/weights.h"
#include "engine/formats/cmr/numbers/arithmetic.h"
#include "engine/formats/cmr/support/model_work.h"
#include "engine/formats/n3ds/convert/build.h"
#include "engine/formats/n3ds/numbers/detmath.h"

#include <algorithm>
#include <mutex>

namespace n3ds {
namespace {

struct Built {
  cmr::Pkx pkx;
  ConvertInfo info;
};

// Later phases read what earlier ones left in `state`: the size has to be chosen before `scale` is
// reported, and the eyes planned and the pieces placed before the animations slide textures. The
// archive is written last, from the finished model.
Built build(const Species& species, base::ByteView zorv_bytes, const Opts& opts, const cmr::Log& log, double coarse) {
  if (opts.scale != 0) throw Unsupported("option scale");
  Build state(species, zorv_bytes, opts, log);
  add_joints(state);
  choose_size(state);
  add_inverse_binds(state);
  add_materials(state);
  if (opts.eye_plan) state.eyes = plan_eyes(species, log);
  Built built{.info = {.triangles = add_pieces(state, coarse), .scale = state.scale}};
  add_animations(state);
  if (opts.fire_effects) {
    add_particle_tracks(state);
    add_fire_scroll(state);
  }
  built.pkx = make_container(state);
  built.pkx.archive = cmr::hsd_write_archive(state.model, &built.info.report);
  return built;
}

// The step's five figures replace those of `opts_gen4`, and the extras below are off on every
// step.
Opts opts_of(const LadderStep& step, double size_figure) {
  Opts opts = opts_gen4(size_figure);
  opts.texture_edge = step.texture_edge;
  opts.triangle_budget = step.triangle_budget;
  opts.key_tolerance = step.key_tolerance;
  opts.still_factor = step.still_factor;
  opts.normal_grid = step.normal_grid;
  opts.fire_effects = opts.bake_scale = opts.eye_pictures = opts.lure_glow = false;
  opts.steel_tint = opts.cheek_boost = opts.body_add = 0;
  return opts;
}

} // namespace

const std::vector<LadderStep>& ladder() {
  static const std::vector<LadderStep> steps = {{256, 2600, 1, 1, 0},   {256, 2600, 3, 2, 0},   {128, 2600, 3, 2, 0},
                                                {128, 2600, 8, 3, 0},   {128, 2600, 16, 3, 32}, {128, 2600, 16, 4, 16},
                                                {128, 2000, 24, 4, 16}, {64, 1600, 24, 5, 12},  {64, 1200, 32, 6, 8},
                                                {64, 900, 32, 6, 8},    {64, 600, 32, 6, 8}};
  return steps;
}

void use_deterministic_maths() {
  static std::once_flag math_set;
  // The two functions are shared by all threads, so they are set once and not written again while
  // another thread may be reading them.
  std::call_once(math_set, [] {
    cmr::mat_rot_sin = dm::sin;
    cmr::mat_rot_cos = dm::cos;
  });
}

base::Bytes convert(const Species& species, base::ByteView zorv_bytes, const Opts& opts, const cmr::Log& log,
                    ConvertInfo* info, double coarse) {
  const cmr::ModelWork work;
  use_deterministic_maths();
  Built built = build(species, zorv_bytes, opts, log, coarse);
  // Ends at the coarsest step even when there are still too many pieces. The count comes from the
  // archive just written, so each try has to run all phases.
  while (built.info.report.pobj > cmr::kMostDrawingPieces && coarse < cmr::kCoarsestWeightStep) {
    log(cmr::sf("INFO: %d drawing pieces: skin weights redone coarser", static_cast<int>(built.info.report.pobj)));
    coarse = cmr::coarser_step(coarse);
    built = build(species, zorv_bytes, opts, log, coarse);
  }
  base::Bytes file = built.pkx.build();
  built.info.bytes = file.size();
  if (info) *info = built.info;
  log(cmr::sf("written %zu bytes (ZORV original %zu)", file.size(), zorv_bytes.size()));
  return file;
}

base::Bytes convert_one(const Species& species, base::ByteView zorv_bytes, const Opts& opts, ConvertInfo* info,
                        std::vector<std::string>* lines) {
  const cmr::Log log = [lines](const std::string& line) {
    if (lines) lines->push_back(line);
  };
  return convert(species, zorv_bytes, opts, log, info);
}

base::Bytes convert_ladder(const Species& species, base::ByteView zorv_bytes, double size_figure, int first_step,
                           ConvertInfo* info) {
  constexpr std::uint64_t kLargeAttempts = 3; // later steps make the creature smaller
  const cmr::ModelWork work(kLargeAttempts);
  const int last = static_cast<int>(ladder().size()) - 1;
  // A first step outside the ladder moves to its nearest end: 20 becomes 10, the last of the
  // eleven.
  for (int step = std::clamp(first_step, 0, last);; ++step) {
    base::Bytes file =
        convert_one(species, zorv_bytes, opts_of(cmr::list_at(ladder(), step), size_figure), info, nullptr);
    // `convert` overwrites the whole of `info`, which puts the step back to 0, so it has to be
    // filled in afterwards.
    if (info) info->step = step;
    if (file.size() <= kLargestModelFile || step == last) return file;
  }
}

} // namespace n3ds
