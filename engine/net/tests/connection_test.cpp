/*
 * Runs whole connections over real sockets on this machine and checks the failure, message and
 * diagnostics they end with. The test itself plays the tracker, answering or staying silent, while
 * the connection works in the background. Since that work runs on real time, each test polls
 * status() until the connection has ended and keeps the timeouts short.
 */
#include "engine/net/connection.h"
#include "engine/net/udp.h"

#include <gmock/gmock.h>

namespace zorvnet {
namespace {

using testing::HasSubstr;

// Opening port 0 lets the system pick a free port, so the real one has to be asked for.
std::string AddressOf(const UdpSocket& socket) { return Endpoint::v4(127, 0, 0, 1, socket.localPort()).str(); }

// Plays a tracker that names these hosts, at the port that was announced, until the connection has ended.
ConnectionStatus RunWithTracker(const std::optional<std::vector<std::uint32_t>>& hosts) {
  UdpSocket tracker;
  EXPECT_TRUE(tracker.open(0));
  ConnectionConfig config;
  // The second name can't be resolved but still counts as a tracker, hence the "0/2" in the
  // diagnostics.
  config.trackers = {AddressOf(tracker), "no port"};
  config.waitTimeoutMs = hosts ? 3000 : 0;
  config.connectTimeoutMs = 0;
  Connection connection;
  EXPECT_TRUE(connection.start("abc 234", config));
  while (!connection.status().HasEnded()) {
    std::array<std::uint8_t, 98> request{};
    Endpoint from;
    // Waits 5 ms at most, so that the loop soon notices when the connection has ended.
    if (!tracker.waitReadable(5) || tracker.recvFrom(from, request) < 0 || !hosts) continue;
    const base::BigEndian in(request);
    base::BigEndianWriter answer;
    // One layout answers both kinds of request. After action and transaction, a connect request
    // reads the zeros as its connection id, and an announce request reads them as interval and two
    // counts, followed by the peers.
    answer.U32(in.U32(8)).U32(in.U32(12)).Zeros(12);
    for (const std::uint32_t host : *hosts) answer.U32(host).U16(in.U16(96));
    tracker.sendTo(from, answer.bytes());
  }
  return connection.status();
}

TEST(Connection, SaysThatNoHelperAnswered) {
  const ConnectionStatus status = RunWithTracker(std::nullopt);
  EXPECT_EQ(status.failure, Failure::NoHelpers);
  EXPECT_EQ(status.roomCode, "ABC-234");
  EXPECT_THAT(status.diagnostics, testing::ContainsRegex("STUN answered 0/0\nTrackers answered 0/2; silent: 127.0.0.1:"
                                                         "[0-9]+; name not found: no port\nCandidates: 0;"));
  EXPECT_THAT(status.detail, HasSubstr("offline); helper servers answered: 0 address, 0 matchmaking"));
}

TEST(Connection, TakesNoLocalOrGroupAddressForTheFriend) {
  const ConnectionStatus status = RunWithTracker({{0x7F000001, 0x00000001, 0xE0000001}});
  EXPECT_EQ(status.failure, Failure::NobodyCame);
  EXPECT_EQ(status.candidates, 0);
}

TEST(Connection, RunsOnceAndSaysWhyItEnded) {
  UdpSocket taken;
  ASSERT_TRUE(taken.open(0));
  ConnectionConfig config;
  config.goBetween = false;
  Connection bad_code, cancelled, no_socket, no_path;
  EXPECT_FALSE(bad_code.start("ABC10", config));
  // The code is good this time, but the failed start has used up the object, and its first failure
  // stays.
  EXPECT_FALSE(bad_code.start("ABC234", config));
  EXPECT_EQ(bad_code.status().failure, Failure::BadRoomCode);

  ASSERT_TRUE(cancelled.start("ABC234", config));
  EXPECT_FALSE(cancelled.send({}, true));
  // Closing from two threads at once must work. The thread is declared after `cancelled`, so it's
  // joined before the connection goes away.
  std::jthread other([&] { cancelled.close(); });
  cancelled.close();
  EXPECT_EQ(cancelled.status().message, "Cancelled.");

  // The first address can't be read and the second belongs to a socket that doesn't answer, yet
  // the diagnostics count both.
  config.directAddresses = {"nonsense", AddressOf(taken)};
  config.connectTimeoutMs = 20;
  no_path.start("ABC234", config);
  // Set only after `no_path` has started, because this port is in use and opening it again has to
  // fail.
  config.localPort = taken.localPort();
  no_socket.start("ABC234", config);
  while (!no_path.status().HasEnded() || !no_socket.status().HasEnded()) std::this_thread::yield();
  EXPECT_EQ(no_socket.status().failure, Failure::NoSocket);
  EXPECT_EQ(no_path.status().failure, Failure::NoDirectPath);
  EXPECT_THAT(no_path.status().diagnostics, HasSubstr("connected never; go-between off, direct addresses 2\n"));
}

} // namespace
} // namespace zorvnet
