#include "duvire/gx/state/view_override.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "duvire/gx/state/state.h"

namespace duvire::gx {
namespace {

const GXState& state = g_gxState;

constexpr std::size_t kMostProjections = 16;
constexpr float kDegreesInRadian = 57.29578f, kRadiansInDegree = 0.017453292f;

DuvireViewOverride s_viewOverride;
std::vector<DuvireViewProjection> s_projections;
std::uint32_t s_drawCount;
float s_overrideFovY;

bool same_projection(const Mat4x4& other) {
  return std::ranges::equal(other, state.proj, [](float a, float b) {
    return std::abs(a - b) <= std::max({std::abs(a), std::abs(b), 1.0f}) * 0.00001f;
  });
}

bool has_reference_projection() {
  if (!s_viewOverride.matchRecorded) return same_projection(s_viewOverride.projection);
  return !s_projections.empty() && same_projection(s_projections.front().projection);
}

bool is_wide_enough() { return state.logicalViewport.width >= s_viewOverride.minViewportWidth; }

void count_projection(std::uint32_t draw) {
  const auto seen = std::ranges::find_if(s_projections, same_projection, &DuvireViewProjection::projection);
  if (seen != s_projections.end())
    ++seen->draws;
  else if (s_projections.size() < kMostProjections)
    s_projections.push_back({.projection = state.proj, .draws = 1, .firstDraw = draw});
}

bool samples_copy(const TevStage& stage) {
  if (stage.texMap >= GX_MAX_TEXMAP) return false;
  const void* const address = state.textures[stage.texMap].data;
  return address && state.copyTextures.contains(address);
}

} // namespace

void set_view_override(const DuvireViewOverride* view_override) {
  s_viewOverride = view_override ? *view_override : DuvireViewOverride{};
  s_projections.clear();
  s_drawCount = 0;
}

std::uint32_t view_override_projections(DuvireViewProjection* out, std::uint32_t max) {
  const auto count = static_cast<std::uint32_t>(s_projections.size());
  std::copy_n(s_projections.begin(), std::min(count, max), out);
  return count;
}

float view_override_fov_y() { return s_overrideFovY; }

const Mat3x4* view_override_for_draw(float* zoom) {
  if (!s_viewOverride.enabled || state.projType != GX_PERSPECTIVE || !is_wide_enough()) return nullptr;
  if (s_viewOverride.matchProjection && !has_reference_projection()) return nullptr;

  *zoom = s_viewOverride.zoom > 0 ? s_viewOverride.zoom : 1;
  if (const float y_scale = state.proj[5]; y_scale > 0) {
    s_overrideFovY = 2 * std::atan(1 / y_scale) * kDegreesInRadian;
    if (s_viewOverride.fovY > 0) *zoom = 1 / (y_scale * std::tan(s_viewOverride.fovY * 0.5f * kRadiansInDegree));
  }
  return &s_viewOverride.view;
}

bool view_override_hides_draw() {
  if (!s_viewOverride.enabled) return false;
  const std::uint32_t draw = s_drawCount++;
  if (!is_wide_enough()) return false;
  if (state.projType == GX_PERSPECTIVE) count_projection(draw);

  return s_viewOverride.hideCopyDraws &&
         (state.projType == GX_ORTHOGRAPHIC || (s_viewOverride.matchProjection && has_reference_projection())) &&
         std::ranges::any_of(state.active_stages(), samples_copy);
}

} // namespace duvire::gx
