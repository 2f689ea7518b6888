// Holds what a connection is told, and what it tells.
#pragma once

#include "engine/net/session_types.h"

#include <string>
#include <vector>

namespace zorvnet {

struct ConnectionConfig : SessionConfig {
  std::vector<std::string> stunServers;     // as "host:port"; the first four that are found count
  std::vector<std::string> trackers;        // likewise, all of them
  std::vector<std::string> directAddresses; // the friend's, when they are known beforehand
  bool goBetween = true;                    // whether the helper servers are asked at all
  std::uint16_t localPort = 0;              // 0: the system chooses
  std::uint32_t waitTimeoutMs = 180000;     // how long to wait for a friend to turn up
  std::uint32_t connectTimeoutMs = 25000;   // how long the handshake may take from then on
  std::uint32_t announceIntervalMs = 4000;
};

enum class Phase : std::uint32_t { Idle, FindingAddress, WaitingForFriend, Connecting, Connected, Failed, Closed };
const char* phaseName(Phase phase);

enum class NatKind : std::uint32_t { Unknown, SamePort, PortPerDestination, NoAnswer };
const char* natKindName(NatKind kind);

enum class Failure : std::uint32_t { None, BadRoomCode, NoSocket, NoHelpers, NobodyCame, NoDirectPath, VersionDiffers };

// Addresses in the status are masked.
struct ConnectionStatus {
  Phase phase = Phase::Idle;
  Failure failure = Failure::None;
  CloseReason closeReason = CloseReason::None;
  std::string message; // one sentence for the player
  std::string roomCode;
  std::string publicAddress;
  NatKind natKind = NatKind::Unknown;
  std::int32_t candidates = 0;
  std::int32_t trackersAnswered = 0;
  std::int32_t stunAnswered = 0;
  std::string friendAddress;
  std::string detail;      // one line, once the connection has ended
  std::string diagnostics; // five lines for whoever looks for the reason
  bool lowerSide = false;  // true on exactly one of the two sides
  base::Bytes friendInfo;
  HandshakeFailure lastFailure = HandshakeFailure::None;
  SessionStats stats;
  std::uint64_t bytesQueued = 0; // bytes that `send` took and that aren't known to have arrived yet

  bool HasEnded() const { return phase == Phase::Failed || phase == Phase::Closed; }
};

// Gives the sentence for the status's phase, failure and close reason.
const char* MessageFor(const ConnectionStatus& status);

} // namespace zorvnet
