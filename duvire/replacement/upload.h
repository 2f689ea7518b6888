// What it takes to bring a picture from a pack onto the device.
#pragma once

#include <cstdint>

#include <webgpu/webgpu_cpp.h>

namespace duvire::gfx::texture_replacement {

// Counts the bytes of upload data, with the padding of their rows. The picture must fit the device.
std::uint64_t upload_size(wgpu::TextureFormat format, std::uint32_t width, std::uint32_t height, std::uint32_t mips);
// Whether the device has textures of this size, and buffers for their largest level. Ask before allocating.
bool can_upload(wgpu::TextureFormat format, std::uint32_t width, std::uint32_t height, std::uint32_t mips);
// Asks for a format's support, because compressed ones are optional.
bool is_supported(wgpu::TextureFormat format);

} // namespace duvire::gfx::texture_replacement
