// Times reading and writing a settings.ini in which most values have changed.
#include "games/zorv/settings/zorv_settings.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace {

constexpr double kGoalMilliseconds = 2;

template <typename Work>
void Report(const char* name, const Work& work) {
  // Keeps the fastest of 50 runs, the one least disturbed by whatever else the machine is doing.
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

} // namespace

int main() {
  std::string folder = "/tmp/settings_bench_XXXXXX";
  // Replaces the X's in place, so `folder` holds the real path from here on.
  if (mkdtemp(folder.data()) == nullptr) return 1;
  engine::settings::Registry registry;
  zorv_settings::Register(registry);
  for (std::size_t i = 0; i < registry.entries.size(); ++i) {
    // Takes the first text that differs from the present value and that the entry accepts; the mix
    // serves switches, numbers and names alike. An entry that accepts none keeps its value.
    for (const char* const text : {"on", "off", "3", "200", "60", "2x", "space", "south", "another text"}) {
      if (registry.ValueText(i) != text && registry.SetFromText(registry.entries[i].def.id, text)) break;
    }
  }

  Report("Registry::Save", [&] { registry.Save(folder); });
  // Has to follow the save, which leaves the file that is read here.
  Report("Registry::Load", [&] { registry.Load(folder); });
  std::filesystem::remove_all(folder);
}
