// Keeps the encrypted line between two players. It finds out which of the friend's possible addresses answers, proves
// that both typed the same room code, and then carries messages.
//
// A session has no socket and no clock: its owner hands it every datagram and the time, all on one thread.
#pragma once

#include "engine/net/basics.h"
#include "engine/net/crypto.h"
#include "engine/net/stream.h"

#include <functional>

namespace zorvnet {

class Session {
public:
  enum class State { Handshaking, Connected, Closed };
  using Send = std::function<void(const Endpoint& to, base::ByteView datagram)>;

  // Tells by its first byte whether a datagram is a session's packet.
  static bool IsPacket(base::ByteView datagram);

  Session(std::string_view room_code, SessionConfig config, Send send);
  Session(const Session&) = delete;
  Session& operator=(const Session&) = delete;

  // Adds an address where the friend may be. At most 16 are tried.
  void addCandidate(const Endpoint& endpoint);
  void onDatagram(const Endpoint& from, base::ByteView datagram, std::uint64_t now);
  void update(std::uint64_t now);

  // False unless connected, and for a message that is too long or finds no room. The message leaves with the next
  // `update`.
  bool sendReliable(base::ByteView message);
  bool sendUnreliable(base::ByteView message);
  bool receive(base::Bytes& message, bool* reliable = nullptr);

  // Says goodbye to a friend who is connected.
  void close();
  void closeWith(CloseReason reason);

  State state() const { return state_; }
  CloseReason closeReason() const { return close_reason_; }
  HandshakeFailure lastFailure() const { return last_failure_; }
  const Endpoint& peer() const { return peer_; }
  const base::Bytes& peerInfo() const { return peer_info_; }
  bool lowerSide() const { return lower_side_; } // true on exactly one of two connected sides
  const SessionStats& stats() const { return stats_; }
  std::uint64_t bytesQueued() const { return stream_.bytesQueued(); }

private:
  struct Cand {
    Endpoint endpoint;
    bool uninvited = false; // known only from its own greeting, which anyone can forge
    std::optional<std::uint64_t> lastHelloAt;
    std::optional<std::uint64_t> lastAnswerAt;
    std::uint32_t failures = 0;
    std::uint64_t blockedUntil = 0;
    bool hasKeys = false;
    Key peerValue{};
    SessionKeys keys;
  };

  // Remembers which of the newest 64 packet numbers were seen.
  struct ReplayWindow {
    std::uint64_t highest = 0;
    std::uint64_t seen = 0;

    bool IsNew(std::uint64_t number) const;
    void Add(std::uint64_t number, std::uint64_t& lost);
  };

  void SetTime(std::uint64_t now);
  bool IsWithinRate();
  Cand* findCand(const Endpoint& endpoint);
  void GreetCandidates();
  void sendHello(Cand& candidate);
  void sendConfirm(const Cand& candidate);
  void sendPacket(base::ByteView plaintext);

  // False when the datagram is rejected.
  bool onHello(const Endpoint& from, base::ByteView datagram);
  bool onConfirm(const Endpoint& from, base::ByteView datagram);
  bool onData(const Endpoint& from, base::ByteView datagram);
  void CountWrongCode(Cand& candidate);
  void FollowStream();

  SessionConfig config_;
  Send send_;
  Pake pake_;
  SessionStats stats_;
  Stream stream_{config_, stats_};

  State state_ = State::Handshaking;
  CloseReason close_reason_ = CloseReason::None;
  HandshakeFailure last_failure_ = HandshakeFailure::None;
  std::vector<Cand> candidates_;
  Cand connected_; // a copy: nothing that arrives later changes its keys
  Endpoint peer_;  // follows the friend to a new address
  base::Bytes peer_info_;
  bool lower_side_ = false;

  std::uint64_t now_ = 0;
  std::optional<std::uint64_t> started_at_;
  std::uint64_t last_received_at_ = 0;
  std::uint64_t last_confirm_sent_at_ = 0;
  std::uint64_t rate_window_start_ = 0;
  std::uint64_t rate_window_count_ = 0;
  bool got_data_ = false;
  std::uint64_t next_packet_ = 1;
  ReplayWindow window_;
};

} // namespace zorvnet
