// What the game pays for scripts: a hook that nobody uses much, and a script that uses all it may.
#include "engine/script/host.h"

#include <chrono>
#include <cstdio>

using namespace engine::script;

namespace {

template <typename Code>
double Seconds(Code code) {
  const auto start = std::chrono::steady_clock::now();
  code();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void Report(const char* name, double figure, const char* unit, double goal) {
  std::printf("%-28s %8.2f %s  goal %g  %s\n", name, figure, unit, goal, figure <= goal ? "ok" : "short");
}

} // namespace

int main() {
  Host host({"hook"}, {.steps_per_frame = 0}, {});
  std::string error;
  host.AddMod("m", {{"a", "on('hook', function() end)"}}, error);
  Value event{.kind = Value::Kind::Record};
  event.Set("attacker", {.kind = Value::Kind::Text, .text = "somebody"});
  constexpr int kCalls = 200000;
  const double calls = Seconds([&] {
    for (int i = 0; i < kCalls; ++i) host.CallInt("hook", event, "value", i);
  });
  Report("hook with an empty handler", calls / kCalls * 1e6, "us", 2);

  const double steps = Seconds([&] { host.AddMod("n", {{"a", "while true do end"}}, error); });
  Report("2,000,000 steps", steps * 1e3, "ms", 150);
}
