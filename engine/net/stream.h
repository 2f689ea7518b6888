// Carries what travels inside a session's packets: messages that arrive whole and in order however many packets get
// lost, messages that may get lost, and probes of the line's delay.
#pragma once

#include "engine/net/session_types.h"

#include <deque>
#include <map>
#include <optional>
#include <vector>

namespace zorvnet {

class Stream {
public:
  // `config` and `stats` must outlive the stream.
  Stream(const SessionConfig& config, SessionStats& stats) : config_(config), stats_(stats) {}

  bool sendReliable(base::ByteView message);
  bool sendUnreliable(base::ByteView message);
  std::optional<Msg> receive();

  // Gives the reliable bytes that the other side hasn't acknowledged yet.
  std::uint64_t bytesQueued() const { return bytes_queued_; }
  // Gives `None` until the other side has said goodbye or broken the rules.
  CloseReason ended() const { return ended_; }

  // Reads the plaintext of one packet.
  void Read(base::ByteView plaintext, std::uint64_t now);
  // Gives the plaintexts of the packets that are due.
  std::vector<base::Bytes> flush(std::uint64_t now);
  base::Bytes Goodbye() const;

private:
  struct OutFrame {
    std::uint32_t sequence = 0;
    bool more = false;
    base::Bytes payload;
    std::uint64_t sentAt = 0;
    std::uint32_t sendCount = 0;
    bool acked = false;
    bool fastRetransmit = false;
  };
  struct InFrame {
    bool more = false;
    base::Bytes payload;
  };

  std::uint32_t HeldBits() const;
  void AddProbes(base::BigEndianWriter& packet, std::uint64_t now);
  void AddUnreliable(base::BigEndianWriter& packet);
  bool AddFragments(base::BigEndianWriter& packet, std::uint64_t now);
  bool IsDue(const OutFrame& frame, std::uint64_t now) const;

  void Acknowledge(std::uint32_t expected, std::uint32_t held, std::uint64_t now);
  bool parseFrames(base::ByteView frames, std::uint64_t now);
  std::uint64_t ReadFrame(const base::BigEndian& frame, std::uint64_t now);
  void AddRoundTrip(std::uint32_t sample);
  void deliverReliable();

  const SessionConfig& config_;
  SessionStats& stats_;
  CloseReason ended_ = CloseReason::None;

  std::deque<OutFrame> unacknowledged_;
  std::uint32_t next_send_seq_ = 0;
  std::uint64_t bytes_queued_ = 0;
  std::deque<base::Bytes> unreliable_;
  std::vector<std::uint64_t> pongs_;
  std::optional<std::uint64_t> last_ping_at_;
  bool ack_needed_ = false;

  std::optional<double> srtt_;
  double rttvar_ = 0;
  std::uint32_t rto_ms_ = 300;

  std::uint32_t next_expected_ = 0;
  std::map<std::uint32_t, InFrame> held_;
  base::Bytes partial_;
  std::deque<Msg> inbox_;
};

} // namespace zorvnet
