// Asks the public helper servers where this computer is, and where the friend is. They only tell addresses: nothing
// that the players say to each other goes through them.
#pragma once

#include "engine/net/rendezvous.h"
#include "engine/net/status.h"
#include "engine/net/udp.h"

#include <atomic>

namespace zorvnet {

// These write a line on standard error when ZORV_NET_LOG is set, and an address as such a line may show it.
void LogDetail(const std::string& line);
std::string ForLog(const Endpoint& endpoint);

class GoBetween {
public:
  struct Peer {
    Endpoint address;
    bool may_be_us = false;
  };

  // `config` and `socket` must outlive it. Until `Start` it knows no server, and sends nothing.
  GoBetween(const ConnectionConfig& config, const UdpSocket& socket);

  // Looks the servers' names up, for three seconds at most, and asks for our address.
  void Start(const std::atomic<bool>& stop);

  // Takes what may be a server's answer; returns the other players that it names.
  std::vector<Peer> OnDatagram(const Endpoint& from, base::ByteView datagram, std::uint64_t now);

  bool AllStunAnswered() const { return stunAnswered() == std::ssize(stun_); }
  // Enters the room with the addresses told so far. From now on `Announce` names the room to the trackers.
  void EnterRoom(const Infohash& room);
  void Announce(std::uint64_t now);
  // Does nothing when it is called again.
  void SayGoodbye();

  const Endpoint& own() const { return own_; }
  NatKind natKind() const { return nat_kind_; }
  std::int32_t stunAnswered() const { return static_cast<std::int32_t>(reflexive_.size()); }
  std::int32_t trackersAnswered() const;
  // Writes three lines: the router, and which servers of each kind answered.
  std::string Diagnostics() const;

private:
  struct Stun {
    std::string name;
    Endpoint address;
    StunTransaction transaction{};
    bool answered = false;
  };
  struct Tracker {
    std::string name;
    Endpoint address; // empty when the name wasn't found
    bool answered = false;
    std::optional<std::uint64_t> connection;
    std::uint64_t connected_at = 0;
    std::uint32_t connect_transaction = RandomNumber();
    std::uint32_t announce_transaction = RandomNumber();
    std::optional<std::uint64_t> last_request_at;
    bool announced_before = false;
  };

  void OnStunAnswer(const Endpoint& from, base::ByteView datagram);
  void OnTrackerAnswer(Tracker& tracker, base::ByteView datagram, std::uint64_t now, std::vector<Peer>& peers);
  void SendAnnounce(Tracker& tracker);
  void SendAnnounce(Tracker& tracker, TrackerEvent event);

  const ConnectionConfig& config_;
  const UdpSocket& socket_;
  std::vector<Stun> stun_;
  std::vector<Tracker> trackers_;
  std::vector<Endpoint> reflexive_; // the addresses at which the servers see us, in the order of their answers
  Endpoint own_;
  NatKind nat_kind_ = NatKind::Unknown;
  std::uint16_t announced_port_;
  std::optional<Infohash> room_; // while we are in it
  PeerId peer_id_;
  std::uint32_t key_ = RandomNumber();
};

} // namespace zorvnet
