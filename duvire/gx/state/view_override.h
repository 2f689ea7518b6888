// Lets the game look at its perspective draws from elsewhere, and hide the draws that show copies of the frame.
#pragma once

#include <cstdint>

#include "duvire/gx/state/matrices.h"

struct DuvireViewOverride {
  bool enabled;
  bool hideCopyDraws;
  bool matchProjection; // only for draws with the reference projection
  bool matchRecorded;   // the reference is the first projection seen, not `projection`
  float fovY;           // degrees; above 0 it takes the place of `zoom`
  duvire::gx::Mat3x4 view;
  float zoom;
  float minViewportWidth;
  duvire::gx::Mat4x4 projection;
};
static_assert(sizeof(DuvireViewOverride) == 128);

struct DuvireViewProjection {
  duvire::gx::Mat4x4 projection;
  std::uint32_t draws;
  std::uint32_t firstDraw;
};
static_assert(sizeof(DuvireViewProjection) == 72);

namespace duvire::gx {

// The game calls this between frames. Null switches the override off.
void set_view_override(const DuvireViewOverride* view_override);
// Copies at most `max` of the perspective projections seen since the override was set; returns how many there are.
std::uint32_t view_override_projections(DuvireViewProjection* out, std::uint32_t max);
float view_override_fov_y();

// Returns the view in front of the current draw's matrices, and the factor for its projection; null where none applies.
const Mat3x4* view_override_for_draw(float* zoom);
// Ask once for each draw, because this counts it.
bool view_override_hides_draw();

} // namespace duvire::gx
