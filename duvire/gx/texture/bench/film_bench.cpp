// Measures what a film leaves in memory: each of its pictures is set up as three new textures. Without a GPU they lie
// in the memory of the process.
#include "testkit/bench.h"
#include "testkit/graphics/draw.h"
#include "testkit/graphics/layer.h"
#include "testkit/graphics/scenes.h"

namespace {

using namespace testkit;

constexpr std::uint16_t kWidth = 640, kHeight = 480;

struct Plane {
  std::uint16_t width, height;
  std::span<std::uint8_t> texels = MainMemory(width * height);
};

// Each number gives other texels.
void Show(const Plane& plane, int number) {
  std::ranges::fill(plane.texels, static_cast<std::uint8_t>(number));
  plane.texels[0] = static_cast<std::uint8_t>(number >> 8);
  GXTexObj texture;
  GXInitTexObj(&texture, plane.texels.data(), plane.width, plane.height, GX_TF_I8, GX_CLAMP, GX_CLAMP, false);
  UseTexture(texture);
  DrawTexturedRect(kWholeScreen);
}

} // namespace

int main() {
  GraphicsLayer layer(HeadlessConfig(DUVIRE_BACKEND_VULKAN));
  GXInit(nullptr, 0);
  UseScreenProjection();
  const Plane planes[]{{kWidth, kHeight}, {kWidth / 2, kHeight / 2}, {kWidth / 2, kHeight / 2}};
  double before = 0;
  for (int picture = 0; picture < 1500; ++picture) {
    layer.Frame([&] {
      for (int i = 0; i < 3; ++i) Show(planes[i], 3 * picture + i);
    });
    if (picture == 10) before = PeakMegabytes();
  }
  ExpectAtMost("MB for a film of 1,500 pictures", PeakMegabytes() - before, 400);
}
