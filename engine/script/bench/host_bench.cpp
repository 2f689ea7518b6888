// Measures what the game pays for scripts: a hook that nobody uses much, and a script that uses all it may.
#include "engine/script/host.h"
#include "testkit/bench.h"

using namespace engine::script;

int main() {
  Host host({"hook"}, {.steps_per_frame = 0}, {});
  std::string error;
  host.AddMod("m", {{"a", "on('hook', function() end)"}}, error);
  Value event{.kind = Value::Kind::Record};
  event.Set("attacker", {.kind = Value::Kind::Text, .text = "somebody"});
  constexpr int kCalls = 200000;
  const double calls = testkit::BestSeconds([&] {
    for (int i = 0; i < kCalls; ++i) host.CallInt("hook", event, "value", i);
  });
  testkit::ExpectAtMost("empty handler, in microseconds", calls / kCalls * 1e6, 2);

  const double steps = testkit::BestSeconds([&] { host.AddMod("n", {{"a", "while true do end"}}, error); });
  testkit::ExpectAtMost("2,000,000 steps, in milliseconds", steps * 1e3, 150);
}
