// Holds what a session is told, and what it tells.
#pragma once

#include "base/bytes.h"

namespace zorvnet {

inline constexpr std::size_t kLongestReliable = 65536;
inline constexpr std::size_t kLongestUnreliable = 1000;

struct SessionConfig {
  std::uint16_t version = 1;
  base::Bytes info; // goes to the other side; the first 400 bytes count
  std::uint32_t handshakeTimeoutMs = 60000;
  std::uint32_t idleTimeoutMs = 10000;
  std::uint32_t pingIntervalMs = 1000;
  std::uint32_t helloIntervalMs = 250;
  std::uint32_t maxDatagramsPerSecond = 4000;
  std::uint32_t maxKeyFailures = 12; // after so many wrong codes, unknown addresses get no answer
  std::uint32_t blockMs = 10000;     // how long an address is ignored after its third wrong code
  std::uint64_t maxSendBytes = 1048576;
  std::uint64_t maxQueued = 1024; // received messages that wait to be taken
};

enum class CloseReason : std::uint32_t { None, Local, PeerClosed, TimedOut, HandshakeTimedOut, Invalid };

// Says what last stood in the way of a handshake.
enum class HandshakeFailure : std::uint32_t { None, OtherVersion, OtherCode };

struct SessionStats {
  std::uint32_t srttMs = 0;
  std::uint32_t lastRttMs = 0;
  std::uint32_t jitterMs = 0;
  std::uint64_t packetsSent = 0;
  std::uint64_t packetsReceived = 0;
  std::uint64_t lostPackets = 0;
  std::uint64_t retransmits = 0;
  std::uint64_t rejected = 0;
  std::uint64_t bytesSent = 0;
  std::uint64_t bytesReceived = 0;
  std::uint64_t hellosSent = 0;
  std::uint64_t hellosReceived = 0;
  std::uint32_t keyFailures = 0;
  std::uint32_t blockedAddresses = 0;
};

struct Msg {
  base::Bytes data;
  bool reliable = false;
};

} // namespace zorvnet
