// Times the pipelines of a new scene, beside the same with every helper function in their shaders.
#include "duvire/gpu/gpu.h"
#include "duvire/gpu/layout.h"
#include "duvire/gx/state/state.h"
#include "duvire/pipeline/pipeline.h"
#include "duvire/pipeline/shader/internal.h"
#include "duvire/pipeline/shader/module.h"
#include "testkit/bench.h"
#include "testkit/graphics/layer.h"
#include "testkit/graphics/scenes.h"

namespace {

using namespace duvire;

constexpr int kPipelines = 300;

// A textured rectangle. Each variant has a program of its own, so that no cache knows it.
gx::PipelineConfig Config(int variant) {
  gx::PipelineConfig config;
  gx::populate_pipeline_config(config, GX_QUADS, GX_VTXFMT0);
  config.shaderConfig.alphaTest = {.comp0 = GX_GREATER,
                                   .ref0 = static_cast<std::uint8_t>(1 + variant % 200),
                                   .logicOp = GX_AOP_AND,
                                   .comp1 = GX_LESS,
                                   .ref1 = static_cast<std::uint8_t>(210 + variant / 200)};
  return config;
}

std::string WithAllFunctions(const std::string& source) {
  return source.substr(0, source.find("\nfn ")) + std::string(gx::shader::all_helper_functions()) +
         source.substr(source.find("\nstruct "));
}

double SecondsFor(const gx::PipelineConfig& config, bool all_functions) {
  return testkit::BestSeconds(
      [&] {
        std::string source =
            gx::build_shader_source(config.shaderConfig, gx::DstAlphaMode::Off, gx::kNoNormalAttachment);
        if (all_functions) source = WithAllFunctions(source);
        gx::build_pipeline(config, gfx::scene_render_target_layout(), {}, {},
                           webgpu::create_shader_module("benchmark", source), "benchmark");
      },
      1);
}

void Compare() {
  GXInit(nullptr, 0);
  GXTexObj texture = testkit::QuarteredTexture();
  testkit::UseTexture(texture);
  GXDrawDone();
  double ours = 0, with_all = 0;
  for (int i = 0; i < kPipelines; ++i) {
    ours += SecondsFor(Config(2 * i), false);
    with_all += SecondsFor(Config(2 * i + 1), true);
  }
  std::printf("%d new pipelines: %.2f s, with all functions %.2f s\n", kPipelines, ours, with_all);
  testkit::ExpectAtMost("pipelines, times those with all", ours / with_all, 0.5);
}

} // namespace

int main() { testkit::GraphicsLayer(testkit::HeadlessConfig(DUVIRE_BACKEND_VULKAN)).Frame(Compare); }
