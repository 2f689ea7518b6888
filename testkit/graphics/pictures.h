// Pictures on their way to the GPU and back, and in files.
#pragma once

#include "duvire/gpu/gpu.h"
#include "testkit/picture.h"

#include <filesystem>
#include <optional>

namespace testkit {

// A render texture with these pixels.
duvire::webgpu::TextureWithSampler UploadPicture(const Picture& picture);

// Waits for all that was recorded and submitted. For a texture of one sample, in RGBA8Unorm or BGRA8Unorm, that may be
// copied from.
Picture ReadPicture(const wgpu::Texture& texture);

std::optional<Picture> LoadPng(const std::filesystem::path& file);
bool SavePng(const std::filesystem::path& file, const Picture& picture);

} // namespace testkit
