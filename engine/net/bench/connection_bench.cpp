// Measures what a connection costs the game around it while nothing is said.
#include "engine/net/connection.h"
#include "engine/net/udp.h"
#include "testkit/bench.h"

#include <ctime>

int main() {
  using namespace zorvnet;
  UdpSocket free;
  if (!free.open(0)) return 1;
  ConnectionConfig waits, calls;
  waits.goBetween = calls.goBetween = false;
  waits.localPort = free.localPort();
  calls.directAddresses = {Endpoint::v4(127, 0, 0, 1, free.localPort()).str()};
  free.close();

  Connection first, second;
  first.start("ABC234", waits);
  second.start("ABC234", calls);
  std::this_thread::sleep_for(std::chrono::seconds(1));
  if (first.status().phase != Phase::Connected) return 1;

  constexpr int kSeconds = 5;
  const std::clock_t before = std::clock();
  std::this_thread::sleep_for(std::chrono::seconds(kSeconds));
  const double busy = static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC / 2;
  testkit::ExpectAtMost("idle connection, % of one core", 100 * busy / kSeconds, 2);
}
