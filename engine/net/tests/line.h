// Joins two sessions by a line in memory, with a made-up clock.
#pragma once

#include "engine/net/session.h"

#include <map>
#include <random>

namespace zorvnet {

// A session's datagrams wait in `under_way_` until Step() has moved the clock to their arrival, so
// minutes of traffic need no real waiting. The send callbacks hold `this`, so a Line must stay
// where it was made.
class Line {
public:
  struct Datagram {
    Endpoint from, to;
    base::Bytes bytes;
  };

  static inline const Endpoint kA = Endpoint::v4(203, 0, 113, 1, 1000), kB = Endpoint::v4(203, 0, 113, 2, 2000);

  explicit Line(unsigned seed = 1, std::string_view code_of_b = "ABC234", const SessionConfig& config_of_b = {})
      : a("ABC234", {.info = {'A'}}, SenderAt(kA)), b(code_of_b, config_of_b, SenderAt(kB)), random(seed) {}

  void Introduce() {
    a.addCandidate(kB);
    b.addCandidate(kA);
  }

  void Step(std::uint64_t ms = 10) {
    now += ms;
    while (!under_way_.empty() && under_way_.begin()->first <= now) {
      // Taken out of the map before delivery, because the receiver may answer at once and so add
      // to the map.
      const Datagram arrived = std::move(under_way_.extract(under_way_.begin()).mapped());
      // Datagrams for other addresses, such as answers to a stranger, vanish here.
      if (arrived.to == kA || arrived.to == kB) (arrived.to == kA ? a : b).onDatagram(arrived.from, arrived.bytes, now);
    }
    a.update(now);
    b.update(now);
  }

  // Calls `reached` before each step and once more at the end. It may therefore send and receive
  // messages itself, but must stay true once it was true.
  bool RunUntil(const std::function<bool()>& reached, std::uint64_t most_ms = 60000) {
    for (const std::uint64_t end = now + most_ms; !reached() && now < end;) Step();
    return reached();
  }
  void Run(std::uint64_t ms) {
    RunUntil([] { return false; }, ms);
  }
  bool BothConnected() const { return a.state() == Session::State::Connected && b.state() == a.state(); }
  bool Connect() {
    Introduce();
    return RunUntil([&] { return BothConnected(); });
  }

  Session a, b;
  std::mt19937 random;
  std::uint64_t now = 1000;
  unsigned loss = 0, doubles = 0; // percent
  // In milliseconds. A jitter of 80 gives delays from 10 to 90, so later datagrams can overtake
  // earlier ones.
  unsigned delay = 10, jitter = 0;
  std::vector<Datagram> sent; // has the lost ones too

private:
  Session::Send SenderAt(const Endpoint& from) {
    return [this, from](const Endpoint& to, base::ByteView bytes) {
      sent.push_back({from, to, {bytes.begin(), bytes.end()}});
      // Each copy draws its own loss and delay, so a doubled datagram may arrive twice, once or
      // not at all.
      for (int copies = random() % 100 < doubles ? 2 : 1; copies > 0; --copies) {
        if (random() % 100 >= loss) under_way_.emplace(now + delay + random() % (jitter + 1), sent.back());
      }
    };
  }

  std::multimap<std::uint64_t, Datagram> under_way_;
};

} // namespace zorvnet
