// A rectangle of a render target, in pixels, with its range of depths.
#pragma once

namespace duvire::webgpu {

struct Viewport {
  float left;
  float top;
  float width;
  float height;
  float znear;
  float zfar;

  bool operator==(const Viewport&) const = default;
};

} // namespace duvire::webgpu
