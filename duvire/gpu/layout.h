// The attachments of a render pass, by which pipelines are keyed, and the facts of the device behind them.
#pragma once

#include <webgpu/webgpu_cpp.h>

#include <array>
#include <cstddef>
#include <cstdint>

namespace duvire::gfx {

inline constexpr std::size_t kMaxColorAttachments = 8;

enum class AttachmentKind : std::uint8_t {
  Color,   // the scene's colour, or the caller's target
  Normals, // the scene's normals, written together with depth
  None,
};

struct RenderTargetLayout {
  struct Attachment {
    AttachmentKind kind = AttachmentKind::None;
    wgpu::TextureFormat format = wgpu::TextureFormat::Undefined;
    std::uint32_t width = 0;
    std::uint32_t height = 0;

    bool operator==(const Attachment&) const = default;
  };

  std::uint64_t key = 0; // of all but the sizes; stored in the pipeline cache
  std::uint32_t color_count = 0;
  std::array<Attachment, kMaxColorAttachments> colors;
  wgpu::TextureFormat depth_format = wgpu::TextureFormat::Undefined;
  std::uint32_t sample_count = 1;

  bool operator==(const RenderTargetLayout&) const = default;
};

RenderTargetLayout scene_render_target_layout();

wgpu::Device device();
wgpu::Queue queue();
wgpu::TextureFormat color_format();
wgpu::TextureFormat depth_format();
std::uint32_t sample_count();
constexpr bool uses_reversed_z() { return true; }

namespace detail {

void finalize_render_target_layout(RenderTargetLayout& layout);

} // namespace detail
} // namespace duvire::gfx
