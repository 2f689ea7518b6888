// Keeps one more bind group for every set of samplers that was ever bound together, so that the set lives as long as
// the device. Any thread may call.
#pragma once

#include <webgpu/webgpu_cpp.h>

#include <cstddef>

namespace duvire::webgpu {

// Makes the bind group and keeps its samplers.
wgpu::BindGroup create_bind_group(const wgpu::Device& device, const wgpu::BindGroupDescriptor& descriptor);

// Returns the number of kept sets if this one is new, else 0. Sets of more than 16 aren't kept.
std::size_t keep_sampler_set(const wgpu::Device& device, const wgpu::BindGroupDescriptor& descriptor);

std::size_t sampler_keeper_count();
void shutdown_sampler_keeper();

} // namespace duvire::webgpu
