// Short forms for the WebGPU objects of the layer's own small passes.
#pragma once

#include "duvire/gpu/gpu.h"

#include <cstdint>
#include <initializer_list>
#include <string_view>

namespace duvire::webgpu {

// Make entries of a layout. A sampler filters; a texture is 2D.
wgpu::BindGroupLayoutEntry sampler_entry(std::uint32_t binding);
wgpu::BindGroupLayoutEntry texture_entry(std::uint32_t binding,
                                         wgpu::TextureSampleType type = wgpu::TextureSampleType::Float,
                                         wgpu::ShaderStage stages = wgpu::ShaderStage::Fragment);
wgpu::BindGroupLayoutEntry buffer_entry(std::uint32_t binding,
                                        wgpu::BufferBindingType type = wgpu::BufferBindingType::Uniform,
                                        wgpu::ShaderStage stages = wgpu::ShaderStage::Fragment);

wgpu::BindGroupLayout create_layout(std::initializer_list<wgpu::BindGroupLayoutEntry> entries,
                                    const char* label = nullptr);
wgpu::PipelineLayout create_pipeline_layout(const wgpu::BindGroupLayout& only_group);
wgpu::BindGroup bind(const wgpu::BindGroupLayout& layout, std::initializer_list<wgpu::BindGroupEntry> entries,
                     const char* label = nullptr);

// Puts a vertex stage before the fragment shader. Its three vertices cover the target, and give the fragments a
// `Corner` with `position` and `uv`.
wgpu::ShaderModule create_full_screen_module(const char* label, std::string_view fragment_shader);
wgpu::RenderPipeline create_full_screen_pipeline(const char* label, const wgpu::ShaderModule& module,
                                                 const char* fragment_entry, const wgpu::BindGroupLayout& layout,
                                                 const wgpu::ColorTargetState& target);

// Begins a pass on one colour target, which a clear makes transparent black. `zone` names it in the GPU's timing.
wgpu::RenderPassEncoder begin_plain_pass(const wgpu::CommandEncoder& encoder, const wgpu::TextureView& target,
                                         wgpu::LoadOp load_op, const char* label, std::string_view zone);
// Makes a whole pass that replaces the target's picture.
void draw_full_screen(const wgpu::CommandEncoder& encoder, const wgpu::TextureView& target,
                      const wgpu::RenderPipeline& pipeline, const wgpu::BindGroup& group, const char* label,
                      std::string_view zone);

} // namespace duvire::webgpu
