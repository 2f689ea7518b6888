// Turns recorded operations into WebGPU commands, on the render worker.
#pragma once

#include <webgpu/webgpu_cpp.h>

#include <cstdint>

namespace duvire::gfx {

// Sets the pipeline unless the pass has it already.
void bind_pipeline(const wgpu::RenderPipeline& pipeline, const wgpu::RenderPassEncoder& pass);
// The same for a handle of the pipeline cache. False, and nothing set, while it isn't compiled.
bool bind_pipeline(std::uint64_t handle, const wgpu::RenderPassEncoder& pass);

namespace detail {

struct FrameOp;
struct FramePacket;

// First copies to the GPU what was written into the staging buffer before the operation.
void encode_op(const wgpu::CommandEncoder& encoder, FramePacket& packet, const FrameOp& op);

} // namespace detail
} // namespace duvire::gfx
