// The textures of the console's embedded frame buffer. The main thread changes them, between frames.
#pragma once

#include "duvire/gpu/gpu.h"

#include <cstdint>

namespace duvire::webgpu {

inline constexpr wgpu::TextureFormat kNormalBufferFormat = wgpu::TextureFormat::RGB10A2Unorm;

extern TextureWithSampler g_frameBuffer; // with the configured number of samples
extern TextureWithSampler g_frameBufferResolved;
extern TextureWithSampler g_depthBuffer;
extern TextureWithSampler g_normalBuffer; // empty until `enable_normal_buffer`

// Filters linearly and clamps at the edges.
wgpu::Sampler create_linear_sampler(const char* label);

// Makes a texture in `g_efbFormat`, for drawing, sampling and copying. A size of 0 ends the process.
TextureWithSampler create_render_texture(std::uint32_t width, std::uint32_t height, bool multisampled);

// Replaces the textures, unless they have this size or it is 0.
void resize_efb(std::uint32_t width, std::uint32_t height);

// Fails with multisampling, and on a device without the core features. Once on, the normals stay.
bool enable_normal_buffer();

// Call this as a step of `shutdown`.
void release_frame_buffer();

} // namespace duvire::webgpu
