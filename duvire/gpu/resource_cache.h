// Keeps one bind group and one sampler for all equal descriptors. Any thread may call.
#pragma once

#include <cstdint>

#include <webgpu/webgpu_cpp.h>

namespace duvire::gfx {

// The id stays good for 32 frames after it was last asked for.
std::uint64_t bind_group_ref(const WGPUBindGroupDescriptor& descriptor);
// Returns an empty group for an id that isn't cached.
wgpu::BindGroup find_bind_group(std::uint64_t id);
wgpu::Sampler sampler_ref(const wgpu::SamplerDescriptor& descriptor);

namespace detail {

// Call this at every frame's end.
void expire_cached_bind_groups();
void clear_bind_group_cache();
void shutdown_resource_cache();

} // namespace detail
} // namespace duvire::gfx
