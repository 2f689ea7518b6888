// Maps the console's frame buffer to the render target's pixels. On a wider display a view of the full width is
// widened, and everything narrower keeps its shape and is centred.
#pragma once

#include <cstdint>
#include <optional>

#include "duvire/gx/state/state.h"

namespace duvire::gx {

// Any thread may call. The next `update`, which runs once a frame, applies the policy.
void set_viewport_policy(DuvireViewportPolicy policy);
void update();

gfx::TargetSize logical_fb_size();

struct WideMap {
  bool active = false;
  float fbWidth = 0;
  float displayWidth = 0;
  float scaleX = 1, scaleY = 1;
  float wideScale = 1;

  // Whether the map is active and this stretch of the frame buffer has its full width.
  bool widens(float left, float width) const { return active && left <= 0.5f && left + width >= fbWidth - 0.5f; }
  bool widens(const webgpu::Viewport& viewport) const { return widens(viewport.left, viewport.width); }
  bool widens(const gfx::ClipRect& rect) const {
    return widens(static_cast<float>(rect.x), static_cast<float>(rect.width));
  }
};
WideMap wide_map();

// Says how many pixels of the render target one pixel of the console's frame buffer covers.
struct Scale {
  float x, y;
};
std::optional<Scale> display_scale(); // nothing where coordinates stay as they are

webgpu::Viewport snap_viewport(const webgpu::Viewport& viewport);
webgpu::Viewport map_logical_viewport(const webgpu::Viewport& viewport);
gfx::ClipRect map_logical_scissor(const gfx::ClipRect& rect);

// These store the value in the state and, if it has changed, record it.
void set_logical_viewport(const webgpu::Viewport& viewport);
void set_render_viewport(const webgpu::Viewport& viewport);
void set_logical_scissor(const gfx::ClipRect& rect);
void set_render_scissor(const gfx::ClipRect& rect);

// The recorder, which records the view itself, calls these steps of `gfx::CommandStream`.
void fit_view_to_target();
void leave_scene();
void return_to_scene();

// This is set for a draw that has to cover the whole screen, however wide: its projection isn't widened.
extern bool g_wideStretchDraw;

// The factor for the current draw's x, and the part of a pixel that centring has lost, in clip space.
float wide_projection_scale();
float wide_projection_shift();

// The horizontal scale of the widened copy that a texture map shows, if it shows one.
std::optional<float> samples_wide_copy(std::uint32_t map);
// Whether the current draw lays a widened copy over the whole screen.
bool wide_copy_stretch_draw();
// The horizontal scale with which the current draw reads the copy at this address; 0 for none.
float wide_copy_uv_scale(const void* address);

} // namespace duvire::gx
