// Times reading and writing a settings.ini with every standard setting and the bindings of four players.
#include "engine/settings/standard_settings.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace {

using engine::settings::Category;
using engine::settings::Definition;
using engine::settings::Registry;

constexpr double kGoalMilliseconds = 2;

template <typename Work>
void Report(const char* name, const Work& work) {
  // Keeps the fastest of 50 runs, since other work on the machine can only add time. The start
  // value is larger than any real run.
  double best = 1e9;
  for (int run = 0; run < 50; ++run) {
    const auto start = std::chrono::steady_clock::now();
    work();
    const std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - start;
    best = std::min(best, taken.count());
  }
  std::printf("%-28s %6.3f ms  goal %5.2f  %s\n", name, best, kGoalMilliseconds,
              best <= kGoalMilliseconds ? "ok" : "short");
}

void AddBindings(Registry& registry) {
  // 232 is four players with 58 keys each: i = 59 gives "keyboard2.key1".
  for (int i = 0; i < 232; ++i) {
    registry.Add(Definition::Text("keyboard" + std::to_string(i / 58 + 1) + ".key" + std::to_string(i % 58),
                                  Category::kControls, "Key", std::string(200, 'x'), "none", "")
                     .Preference()
                     .Implemented(true));
  }
}

} // namespace

int main() {
  // mkdtemp writes the folder's final name over the X's, so it needs a buffer it may change.
  std::string folder = "/tmp/settings_bench_XXXXXX";
  if (mkdtemp(folder.data()) == nullptr) return 1;
  Registry registry;
  engine::settings::RegisterStandardSettings(registry);
  AddBindings(registry);
  // Nothing in the file is at its default.
  registry.ApplyPreset(engine::settings::Preset::kCustom);
  for (std::size_t i = 0; i < registry.entries.size(); ++i) {
    // Stops at the first text that differs from the present value and is accepted: a switch that
    // is on refuses "on" here and takes "off".
    for (const char* const text : {"on", "off", "3", "200", "60", "2x", "another text"}) {
      if (registry.ValueText(i) != text && registry.SetFromText(registry.entries[i].def.id, text)) break;
    }
  }

  // Save must run first, because Load reads the file it leaves in the new folder.
  Report("Registry::Save", [&] { registry.Save(folder); });
  Report("Registry::Load", [&] { registry.Load(folder); });
  std::filesystem::remove_all(folder);
}
