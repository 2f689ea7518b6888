/*
 * Checks sessions and the stream inside them on a made-up clock. Most tests join two sessions by a
 * Line, spoil it with loss, jitter or forged datagrams, and look at what arrives and why a session
 * ends. The stream tests at the end do without encryption: they feed hand-made plaintexts to
 * Read() and look at what flush() and receive() give.
 */
#include "engine/net/tests/line.h"

#include <gmock/gmock.h>

namespace zorvnet {
namespace {

using State = Session::State;

const Endpoint kStranger = Endpoint::v4(198, 51, 100, 9, 9);

// Lays out a well-formed hello: type 0xA1, version 1 and the public value, padded to 600 bytes.
base::Bytes HelloOf(const Pake& pake) {
  return base::BigEndianWriter().U8(0xA1).U16(1).Add(pake.publicValue()).PadTo(600).Take();
}

// Size and content follow from the number, so the receiver can work out what must come next.
// Number 7 has the longest size allowed, 50 has 2,000 bytes, 9 is empty and 10 has one byte.
base::Bytes Numbered(std::uint32_t number) {
  const std::size_t size = number % 1000 == 7 ? kLongestReliable : number % 50 == 0 ? 2000 : number % 9;
  return base::Bytes(size, static_cast<std::uint8_t>(number));
}

TEST(Session, PassesMessagesInOrderOverALineThatLosesDoublesAndReorders) {
  Line line;
  line.loss = 20, line.doubles = 10, line.jitter = 80;
  ASSERT_TRUE(line.Connect());
  EXPECT_NE(line.a.lowerSide(), line.b.lowerSide());
  EXPECT_EQ(line.b.peerInfo(), base::Bytes{'A'});
  EXPECT_FALSE(line.a.sendReliable(base::Bytes(kLongestReliable + 1)));

  constexpr std::uint32_t kCount = 10000;
  std::uint32_t sent = 0, received = 0;
  // Runs before every step and so also drives the traffic. When the queue is full, `sent` stays
  // put and the same message is tried again in the next step.
  const auto all_arrived = [&] {
    while (sent < kCount && line.a.sendReliable(Numbered(sent))) ++sent;
    for (base::Bytes message; line.b.receive(message);) EXPECT_EQ(message, Numbered(received++));
    return received == kCount && line.a.bytesQueued() == 0;
  };
  ASSERT_TRUE(line.RunUntil(all_arrived, 900'000));
  EXPECT_GT(line.a.stats().retransmits, 0U);
  // Each way takes 10 to 90 ms, 50 on average, and then up to 10 ms more until the next step,
  // which makes about 110 both ways.
  EXPECT_NEAR(line.a.stats().srttMs, 110, 60);
}

TEST(Session, EndsWithItsReason) {
  Line wrong_code(1, "ABC235", {.handshakeTimeoutMs = 3000}), other_version(1, "ABC234", {.version = 2}), cut, left;
  wrong_code.Introduce();
  // Goes just past the 3,000 ms that `b` allows for the handshake.
  wrong_code.Run(3100);
  EXPECT_EQ(wrong_code.b.closeReason(), CloseReason::HandshakeTimedOut);
  EXPECT_EQ(wrong_code.b.lastFailure(), HandshakeFailure::OtherCode);
  EXPECT_EQ(wrong_code.b.stats().blockedAddresses, 1U);

  EXPECT_FALSE(other_version.Connect());
  EXPECT_EQ(other_version.a.lastFailure(), HandshakeFailure::OtherVersion);

  ASSERT_TRUE(cut.Connect() && left.Connect());
  cut.loss = 100;
  cut.Run(10100);
  EXPECT_EQ(cut.a.closeReason(), CloseReason::TimedOut);
  left.a.close();
  // Far too short for a timeout, so `b` can only have learned of the end from a goodbye.
  left.Run(50);
  EXPECT_EQ(left.b.closeReason(), CloseReason::PeerClosed);
}

TEST(Session, TakesEachOfTheLast64PacketsOnce) {
  Line line;
  ASSERT_TRUE(line.Connect());
  line.Run(100);
  // From here on the line delivers nothing. The packets are only recorded, and the test hands them
  // over in its own order.
  line.loss = 100;
  std::vector<base::Bytes> packets;
  while (packets.size() < 65) {
    line.a.sendUnreliable(base::Bytes{1});
    line.a.update(line.now);
    packets.push_back(line.sent.back().bytes);
  }
  const auto takes = [&](std::size_t index) {
    const std::uint64_t before = line.b.stats().packetsReceived;
    line.b.onDatagram(Line::kA, packets[index], line.now);
    return line.b.stats().packetsReceived > before;
  };
  // Packet 64 moves the window up. Packet 1 lies 63 behind it and is still taken, once; packet 0
  // lies 64 behind and is refused although it was never seen. The braces guarantee that the calls
  // run from left to right.
  EXPECT_THAT((std::array{takes(64), takes(64), takes(1), takes(1), takes(0)}),
              testing::ElementsAre(true, false, true, false, false));
}

TEST(Session, AStrangerCantBreakOrReadARunningConnection) {
  Line line;
  ASSERT_TRUE(line.Connect());
  const bool lower = line.a.lowerSide();
  const base::Bytes secret = base::BigEndianWriter().Text("for your eyes only").Take();
  std::size_t received = 0;
  for (int step = 0; step < 400; ++step) {
    const base::Bytes hello = HelloOf(Pake("ZZZ999", 1));
    for (int i = 0; i < 8; ++i) { // with the rest, 3,200 a second
      // The first is a stranger's hello, the others repeat recorded datagrams. Those with an odd
      // `i` get one flipped bit, while 2, 4 and 6 are exact replays.
      base::Bytes forged = i == 0 ? hello : line.sent[line.random() % line.sent.size()].bytes;
      if (i % 2) forged[line.random() % forged.size()] ^= 1;
      // The sender's address can be forged too, so `a` also gets them as if from its friend and
      // from itself.
      for (const Endpoint& from : {kStranger, Line::kA, Line::kB}) line.a.onDatagram(from, forged, line.now);
      line.b.onDatagram(Line::kA, forged, line.now);
    }
    if (step < 100) line.a.sendReliable(secret), line.b.sendReliable(secret);
    line.Step();
    for (Session* const side : {&line.a, &line.b}) {
      for (base::Bytes message; side->receive(message); ++received) EXPECT_EQ(message, secret);
    }
  }
  EXPECT_TRUE(line.BothConnected());
  // Two sides sent 100 each. More would mean that a replay was taken, fewer that a message got
  // lost.
  EXPECT_EQ(received, 200U);
  EXPECT_EQ(line.a.lowerSide(), lower);
  for (const Line::Datagram& datagram : line.sent) EXPECT_TRUE(std::ranges::search(datagram.bytes, secret).empty());
}

TEST(Session, AStrangerOnlyDelaysTheHandshake) {
  for (unsigned seed = 0; seed < 60; ++seed) {
    Line line(seed);
    line.loss = 20, line.jitter = 200;
    const base::Bytes hello = HelloOf(Pake("ZZZ999", 1));
    base::Bytes confirm(21);
    confirm[0] = 0xA2;
    // With odd seeds, hellos from twenty ports of the stranger arrive before the friend's address
    // is even known.
    for (std::uint16_t port = 1; port <= 20 && seed % 2; ++port) {
      line.a.onDatagram(Endpoint::v4(198, 51, 100, 9, port), hello, line.now);
    }
    line.Introduce();
    for (std::uint64_t steps = line.random() % 100; steps > 0; --steps) {
      const base::Bytes& forged = line.random() % 4 ? hello : confirm;
      // In about one step of ten, the forgery seems to come from the friend's own address.
      if (line.random() % 10 == 0) line.a.onDatagram(Line::kB, forged, line.now);
      line.a.onDatagram(kStranger, hello, line.now);
      line.Step();
    }
    // A friend who connected meanwhile may have given up on the blocked side. Then both start again.
    const auto settled = [&] { return line.BothConnected() || line.b.state() == State::Closed; };
    ASSERT_TRUE(line.RunUntil(settled, 25000)) << seed;
    // Without a connection, `a` must at least have blocked an address, which explains why the
    // friend gave up.
    EXPECT_TRUE(line.BothConnected() || line.a.stats().blockedAddresses > 0) << seed;
    EXPECT_TRUE(!line.BothConnected() || line.a.lowerSide() != line.b.lowerSide()) << seed;
  }
}

// Begins a plaintext: the next fragment expected, then one bit for each later fragment that is
// already held. With 0 and 7, fragment 0 is missing and 1, 2 and 3 have arrived.
base::BigEndianWriter Header(std::uint32_t expected = 0, std::uint32_t held = 0) {
  return base::BigEndianWriter().U32(expected).U32(held);
}

TEST(Stream, SendsAgainAfterEverLongerWaitsOrOnceThreeLaterFragmentsHaveArrived) {
  // With 1,000 seconds between pings, no ping adds a packet between the expected times.
  const SessionConfig config = {.pingIntervalMs = 1'000'000};
  SessionStats stats;
  Stream patient(config, stats), hasty(config, stats);
  patient.sendReliable({});
  std::vector<std::uint64_t> times;
  for (std::uint64_t now = 0; now < 15000; now += 100) {
    if (!patient.flush(now).empty()) times.push_back(now);
  }
  // The waits are 300, 600, 1,200, 2,400 and 4,800 ms, and then stay at 4,800.
  EXPECT_THAT(times, testing::ElementsAre(0, 300, 900, 2100, 4500, 9300, 14100));

  for (int i = 0; i < 4; ++i) hasty.sendReliable({});
  hasty.flush(0);
  // Three later fragments have arrived, but 74 ms after sending is still too soon to send fragment
  // 0 again. At 75 ms it goes out, long before the first wait of 300 ms is over.
  hasty.Read(Header(0, 7).bytes(), 74);
  EXPECT_TRUE(hasty.flush(74).empty());
  hasty.Read(Header(0, 7).bytes(), 75);
  EXPECT_EQ(hasty.flush(75).size(), 1U);
}

TEST(Stream, HoldsNoMoreThanItsLimits) {
  const SessionConfig config = {.maxQueued = 2};
  SessionStats stats;
  Stream full(config, stats), endless(config, stats);
  for (std::uint32_t i = 0; i < 1000; ++i) {
    // Each packet has an empty, complete reliable message and an empty unreliable one. Nobody
    // receives meanwhile, so the limits decide how many of the 2,000 are kept.
    full.Read(Header().U8(1).U32(i).U8(0).U16(0).U8(2).U16(0).bytes(), 0);
    // Every fragment says that more follow, so the message would grow to 900,000 bytes without an
    // end. The stream has to give up instead of collecting them.
    endless.Read(Header().U8(1).U32(i).U8(1).U16(900).Zeros(900).bytes(), 0);
  }
  std::size_t count = 0;
  while (full.receive()) ++count;
  EXPECT_EQ(count, 2U + 256U);
  EXPECT_EQ(endless.ended(), CloseReason::Invalid);
}

} // namespace
} // namespace zorvnet
