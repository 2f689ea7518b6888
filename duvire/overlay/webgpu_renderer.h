// Dear ImGui's renderer back end for the layer's device. An `ImTextureID` is a `WGPUTextureView`. The renderer belongs
// to the context that is current when it is made, and has to go before it. `new_frame` and `draw` share nothing and may
// run on two threads.
#pragma once

#include <imgui.h>
#include <webgpu/webgpu_cpp.h>

#include <array>
#include <cstdint>
#include <vector>

namespace duvire::imgui {

// Makes a texture of rows of R, G, B, A. The render worker fills it, before anything that is queued later.
wgpu::TextureView upload_texture(std::uint32_t width, std::uint32_t height, const void* rgba);

class WebGpuRenderer {
public:
  WebGpuRenderer();
  ~WebGpuRenderer();
  WebGpuRenderer(const WebGpuRenderer&) = delete;
  WebGpuRenderer& operator=(const WebGpuRenderer&) = delete;

  // Call this before `ImGui::NewFrame`. It builds the fonts if they have changed.
  void new_frame();

  // Stretches the frame's display over the whole target. It calls nothing of ImGui.
  void draw(const wgpu::RenderPassEncoder& pass, wgpu::Extent2D target, const ImDrawData& data);

private:
  struct Geometry {
    wgpu::Buffer vertices;
    wgpu::Buffer indices;
  };

  const Geometry& upload_geometry(const ImDrawData& data);
  void set_up_state(const wgpu::RenderPassEncoder& pass, const ImDrawData& data, const Geometry& geometry) const;

  ImGuiIO& io_;
  wgpu::RenderPipeline pipeline_;
  wgpu::Sampler sampler_;
  wgpu::TextureView fonts_;

  // Frames take these in turn, so that none waits for the GPU to finish those before.
  std::array<Geometry, 3> geometry_;
  std::size_t draws_ = 0;
  std::vector<ImDrawVert> vertices_; // these two are kept for their memory
  std::vector<ImDrawIdx> indices_;
};

} // namespace duvire::imgui
