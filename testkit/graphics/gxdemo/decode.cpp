// Prints what a scene's calls come to. The same process writes and decodes, since a stream holds host addresses.
#include <algorithm>

#include <fmt/format.h>

#include "testkit/graphics/description.h"
#include "testkit/graphics/gxdemo/command.h"
#include "testkit/graphics/layer.h"
#include "testkit/graphics/scenes.h"

namespace gxdemo {
namespace {

// The modes stand in the order of the configuration's numbers.
constexpr std::string_view kModes[]{"threaded", "inline", "deferred"};

int Decode(Arguments arguments) {
  if (arguments.empty() || arguments.size() > 2) return kBadArguments;
  const testkit::Scene* const scene = testkit::FindScene(arguments[0]);
  const auto mode = std::ranges::find(kModes, arguments.size() == 2 ? arguments[1] : kModes[0]);
  if (!scene || mode == std::end(kModes)) return kBadArguments;

  DuvireConfig config = testkit::HeadlessConfig();
  config.fifo_mode = static_cast<std::uint32_t>(mode - kModes);
  config.surface.width = 640;
  config.surface.height = 480;
  const bool drawn = testkit::GraphicsLayer(config).Frame([&] {
    GXInit(nullptr, 0);
    scene->draw();
    GXDrawDone();
    fmt::print("{}\n\n{}\n", fmt::join(testkit::DescribeState(), "\n"), fmt::join(testkit::DescribeFrame(), "\n"));
  });
  return drawn ? 0 : 1;
}

const Command kDecode{"decode", "init|triangle|strip|cube|copy|fog [threaded|inline|deferred]",
                      "prints the graphics state and the recorded frame that a scene's calls come to", Decode};

} // namespace
} // namespace gxdemo
