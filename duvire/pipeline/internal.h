// What the files of the GX pipelines share.
#pragma once

#include <webgpu/webgpu_cpp.h>

namespace duvire::gx {

// Of every GX pipeline. It doesn't change between `initialize` and `shutdown`.
const wgpu::PipelineLayout& pipeline_layout();

} // namespace duvire::gx
