// Kinds of draws and of encoder tasks that the game adds at run time. An id is never 0, and a stale one is recognised.
#pragma once

#include <webgpu/webgpu_cpp.h>

#include <cstddef>
#include <cstdint>
#include <optional>

namespace duvire::gfx {

// The largest payload of a custom draw or an encoder task.
inline constexpr std::size_t InlineDrawPayloadSize = 128;

struct DrawContext {
  wgpu::Device device;
  wgpu::Queue queue;
  wgpu::Buffer vertex_buffer;
  wgpu::Buffer index_buffer;
  wgpu::Buffer uniform_buffer;
  wgpu::Buffer storage_buffer;
};
using EncoderTaskContext = DrawContext;

struct EncoderTaskCompletionContext {
  wgpu::Device device;
  wgpu::Queue queue;
};

// All callbacks run on the render worker.
struct DrawTypeDescriptor {
  const char* name = nullptr;
  void (*callback)(const DrawContext&, const wgpu::RenderPassEncoder&, const void* payload, std::size_t size,
                   void* user_data) = nullptr;
  void* user_data = nullptr;
};

struct EncoderTaskDescriptor {
  const char* name = nullptr;
  void (*callback)(const EncoderTaskContext&, const wgpu::CommandEncoder&, const void* payload, std::size_t size,
                   void* user_data) = nullptr;
  void* user_data = nullptr;
  // Runs after the frame's submission; may be null.
  void (*completion)(const EncoderTaskCompletionContext&, const void* payload, std::size_t size,
                     void* user_data) = nullptr;
};

// Any thread may call these. A type without a callback gets the id 0.
std::uint64_t register_draw_type(const DrawTypeDescriptor& descriptor);
void unregister_draw_type(std::uint64_t id);
std::uint64_t register_encoder_task_type(const EncoderTaskDescriptor& descriptor);
void unregister_encoder_task_type(std::uint64_t id);

namespace detail {

// The descriptors come without their names.
std::optional<DrawTypeDescriptor> find_runtime_draw_type(std::uint64_t id);
std::optional<EncoderTaskDescriptor> find_runtime_encoder_task_type(std::uint64_t id);
void clear_runtime_types();

} // namespace detail
} // namespace duvire::gfx
