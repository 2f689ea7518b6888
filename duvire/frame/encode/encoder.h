// Turns recorded operations into WebGPU commands, on the render worker.
#pragma once

#include <webgpu/webgpu_cpp.h>

#include <cstdint>

namespace duvire::gfx {

// Sets the pipeline unless the pass has it already.
void bind_pipeline(const wgpu::RenderPipeline& pipeline, const wgpu::RenderPassEncoder& pass);
// Does the same for a handle of the pipeline cache. Returns false, and sets nothing, while it isn't compiled.
bool bind_pipeline(std::uint64_t handle, const wgpu::RenderPassEncoder& pass);

namespace detail {

struct FrameOp;
struct FramePacket;

// Copies to the GPU first what was written into the staging buffer before the operation.
void encode_op(const wgpu::CommandEncoder& encoder, FramePacket& packet, const FrameOp& op);

} // namespace detail
} // namespace duvire::gfx
