// Takes pictures to the GPU and back, and into files.
#pragma once

#include "duvire/gpu/gpu.h"
#include "testkit/picture.h"

#include <filesystem>
#include <optional>

namespace testkit {

// Makes a render texture with these pixels.
duvire::webgpu::TextureWithSampler UploadPicture(const Picture& picture);

// Waits for all that was recorded and submitted. The texture has one sample, is in RGBA8Unorm or BGRA8Unorm, and may be
// copied from.
Picture ReadPicture(const wgpu::Texture& texture);

std::optional<Picture> LoadPng(const std::filesystem::path& file);
bool SavePng(const std::filesystem::path& file, const Picture& picture);

} // namespace testkit
