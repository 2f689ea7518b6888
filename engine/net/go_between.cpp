/*
 * Learns this computer's public address from STUN servers and the friend's from trackers. `Start`
 * looks up the names and asks the STUN servers; their answers come in through `OnDatagram` and
 * collect in `reflexive_`. `EnterRoom` settles our address from these, and only then does
 * `Announce` send to trackers, whose answers yield the peers. `SayGoodbye` takes us out of the
 * room again. The class has no lock, so one thread must make all the calls; only the name lookups
 * run on threads of their own.
 */
#include "engine/net/go_between.h"

#include "base/crash_stack.h"
#include "base/text.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>

namespace zorvnet {
namespace {

constexpr std::uint64_t kResolveLimitMs = 3000;
constexpr std::size_t kMostStunServers = 4;
constexpr std::uint64_t kConnectionLifeMs = 55000; // a tracker honours its connection number for a minute

const char* LogSetting() {
  // Read once, at the first use; a later change of the variable has no effect.
  static const char* const setting = std::getenv("ZORV_NET_LOG");
  return setting;
}

// This outlives the wait for it, since a resolver can't be stopped.
struct ResolveState {
  std::mutex lock;
  std::vector<Endpoint> addresses;
  // Counts the lookups that have finished, whether or not they found an address.
  std::size_t done = 0;
};

// Gives an address for each host; an empty one for those that aren't found in time.
std::vector<Endpoint> resolveAll(const std::vector<std::string>& hosts, const std::atomic<bool>& stop) {
  const auto state = std::make_shared<ResolveState>();
  state->addresses.resize(hosts.size());
  std::size_t asked = 0;
  try {
    for (; asked < hosts.size(); ++asked) {
      // The thread holds its own share of the state and a copy of the name, since it may still run
      // when the caller's list is gone.
      std::thread([state, host = hosts[asked], asked] {
        const base::CrashStack stack;
        Endpoint address;
        const bool found = UdpSocket::resolveHostPort(host, address);
        const std::lock_guard lock(state->lock);
        if (found) state->addresses[asked] = address;
        ++state->done;
      }).detach();
    }
  } catch (const std::system_error& no_thread) {
    // `asked` now counts the threads that did start, and the wait below is for these alone. If the
    // fourth of five fails to start, it waits for three, and the last two addresses stay empty.
    LogDetail(base::Fmt("[net] not all names are looked up: %s", no_thread.what()));
  }
  for (const std::uint64_t start = nowMs();; std::this_thread::sleep_for(std::chrono::milliseconds(10))) {
    const std::lock_guard lock(state->lock);
    // The list is copied under the lock, because a late thread may still write to it. The lock is
    // free again during the sleep between two looks.
    if (state->done == asked || stop || nowMs() - start >= kResolveLimitMs) return state->addresses;
  }
}

// Leaves out this computer's own network, and the addresses of groups.
bool CanBeReached(const Endpoint& peer) { return peer.addr[0] != 0 && peer.addr[0] != 127 && peer.addr[0] <= 223; }

// Writes "STUN answered 1/2 (a:1); silent: b:2; name not found: c:3".
template <typename Server>
std::string AnswersLine(const char* title, const std::vector<Server>& servers) {
  std::vector<std::string> answered, silent, unknown;
  for (const Server& server : servers) {
    (server.answered ? answered : server.address.empty() ? unknown : silent).push_back(server.name);
  }
  std::string line = base::Fmt("%s%zu/%zu", title, answered.size(), servers.size());
  if (!answered.empty()) line += " (" + base::Join(answered, ", ") + ")";
  if (!silent.empty()) line += "; silent: " + base::Join(silent, ", ");
  if (!unknown.empty()) line += "; name not found: " + base::Join(unknown, ", ");
  return line + "\n";
}

} // namespace

void LogDetail(const std::string& line) {
  if (LogSetting() != nullptr) std::fprintf(stderr, "%s\n", line.c_str());
}

std::string ForLog(const Endpoint& endpoint) {
  // Whole addresses appear only when the setting begins with 2; otherwise they are masked.
  return LogSetting() != nullptr && LogSetting()[0] == '2' ? endpoint.str() : endpoint.maskedStr();
}

// Until a STUN server tells the outer port, the local one is the best guess to announce.
GoBetween::GoBetween(const ConnectionConfig& config, const UdpSocket& socket)
    : config_(config), socket_(socket), announced_port_(socket.localPort()) {
  randomBytes(peer_id_);
}

void GoBetween::Start(const std::atomic<bool>& stop) {
  std::vector<std::string> hosts = config_.stunServers;
  hosts.insert(hosts.end(), config_.trackers.begin(), config_.trackers.end());
  const std::vector<Endpoint> addresses = resolveAll(hosts, stop);
  for (std::size_t i = 0; i < hosts.size(); ++i) {
    // The names lie in one list, STUN servers first: with two of them, index 2 is the first
    // tracker. A tracker without an address is kept for the diagnostics, but such a STUN server is
    // dropped, so that `AllStunAnswered` doesn't wait for it.
    if (i >= config_.stunServers.size()) {
      trackers_.push_back({.name = hosts[i], .address = addresses[i]});
      const std::string shown = addresses[i].empty() ? "(no address)" : ForLog(addresses[i]);
      LogDetail(base::Fmt("[net] tracker %s %s", hosts[i].c_str(), shown.c_str()));
    } else if (!addresses[i].empty() && stun_.size() < kMostStunServers) {
      Stun& server = stun_.emplace_back(Stun{.name = hosts[i], .address = addresses[i]});
      // The answer must carry this number, which ties it to this request.
      randomBytes(server.transaction);
      socket_.sendTo(server.address, stunBuildRequest(server.transaction));
    }
  }
}

std::vector<GoBetween::Peer> GoBetween::OnDatagram(const Endpoint& from, base::ByteView datagram, std::uint64_t now) {
  std::vector<Peer> peers;
  if (std::uint32_t transaction = 0; looksLikeStun(datagram)) {
    OnStunAnswer(from, datagram);
  } else if (room_ && trackerPeekAction(datagram, transaction) >= 0) {
    for (Tracker& tracker : trackers_) {
      // The loop goes on after a match, since two names may lead to one address. The transaction
      // numbers tell which of them is meant.
      if (tracker.address == from) OnTrackerAnswer(tracker, datagram, now, peers);
    }
  }
  return peers;
}

void GoBetween::OnStunAnswer(const Endpoint& from, base::ByteView datagram) {
  for (Stun& server : stun_) {
    Endpoint seen;
    // A repeated answer is passed over, so `reflexive_` has exactly one entry for each server that
    // answered.
    if (server.answered || server.address != from || !stunParseResponse(datagram, server.transaction, seen)) continue;
    server.answered = true;
    reflexive_.push_back(seen);
    LogDetail(base::Fmt("[net] STUN %s says we are %s", server.name.c_str(), ForLog(seen).c_str()));
    return;
  }
}

void GoBetween::OnTrackerAnswer(Tracker& tracker, base::ByteView datagram, std::uint64_t now,
                                std::vector<Peer>& peers) {
  if (std::uint64_t connection = 0; trackerParseConnect(datagram, tracker.connect_transaction, connection)) {
    tracker.connection = connection;
    tracker.connected_at = now;
    // A connect answer names nobody yet; the announcement that asks for players follows at once.
    return SendAnnounce(tracker);
  }
  // The interval is only logged. `Announce` keeps to the one in the settings.
  std::uint32_t interval = 0;
  std::vector<Endpoint> named;
  if (!trackerParseAnnounce(datagram, tracker.announce_transaction, interval, named)) return;
  tracker.answered = true;
  LogDetail(
      base::Fmt("[net] tracker %s answered: %zu peers, interval %us", tracker.name.c_str(), named.size(), interval));
  for (const Endpoint& peer : named) {
    // A tracker names us too, and for a while as we were before a crash, with another port. While we don't know our
    // address, only the port tells.
    const bool has_our_port = peer.port == announced_port_, has_our_address = peer.addr == own_.addr;
    if (!CanBeReached(peer) || (has_our_port && has_our_address)) continue;
    // Say we are A with port 5000. A:5000 was skipped above, A:6000 may be us, and B:5000 is
    // somebody else. While our address is unknown, B:5000 may be us as well.
    peers.push_back({.address = peer, .may_be_us = own_.empty() ? has_our_port : has_our_address});
  }
}

void GoBetween::EnterRoom(const Infohash& room) {
  room_ = room;
  nat_kind_ = NatKind::NoAnswer;
  if (reflexive_.empty()) return;
  own_ = reflexive_.front();
  announced_port_ = own_.port;
  // The same port seen by all servers, such as 5000 and 5000, suggests that the friend can reach
  // it too; 5000 and 5001 mean a new port for each destination. A single answer counts as the same
  // port.
  const bool keeps_port = std::ranges::all_of(reflexive_, [&](const Endpoint& seen) { return seen.port == own_.port; });
  nat_kind_ = keeps_port ? NatKind::SamePort : NatKind::PortPerDestination;
}

void GoBetween::Announce(std::uint64_t now) {
  if (!room_) return;
  for (Tracker& tracker : trackers_) {
    const bool is_due = !tracker.last_request_at || now - *tracker.last_request_at >= config_.announceIntervalMs;
    if (tracker.address.empty() || !is_due) continue;
    // Noted before any answer, so a silent tracker too is asked just once per interval.
    tracker.last_request_at = now;
    if (tracker.connection && now - tracker.connected_at < kConnectionLifeMs) {
      SendAnnounce(tracker);
    } else {
      // The old number has run out. Without it `SayGoodbye` skips this tracker until a new one
      // arrives, and the fresh transaction makes late answers to older requests fail to match.
      tracker.connection.reset();
      tracker.connect_transaction = RandomNumber();
      socket_.sendTo(tracker.address, trackerBuildConnect(tracker.connect_transaction));
    }
  }
}

void GoBetween::SayGoodbye() {
  for (Tracker& tracker : trackers_) {
    if (room_ && tracker.connection) SendAnnounce(tracker, TrackerEvent::Stopped);
  }
  // With no room, `Announce` does nothing and tracker answers are ignored.
  room_.reset();
}

void GoBetween::SendAnnounce(Tracker& tracker) {
  // A tracker hears `Started` once, with the first announcement, and `None` with the later ones.
  SendAnnounce(tracker, tracker.announced_before ? TrackerEvent::None : TrackerEvent::Started);
  tracker.announced_before = true;
}

// Needs both a connection number and a room, which the callers check before they come here.
void GoBetween::SendAnnounce(Tracker& tracker, TrackerEvent event) {
  tracker.announce_transaction = RandomNumber();
  socket_.sendTo(tracker.address, trackerBuildAnnounce(*tracker.connection, tracker.announce_transaction, *room_,
                                                       peer_id_, event, key_, announced_port_));
}

std::int32_t GoBetween::trackersAnswered() const {
  // Counts trackers that answered an announcement; a connect answer alone doesn't count.
  return static_cast<std::int32_t>(std::ranges::count(trackers_, true, &Tracker::answered));
}

std::string GoBetween::Diagnostics() const {
  return base::Fmt("NAT: %s\n", natKindName(nat_kind_)) + AnswersLine("STUN answered ", stun_) +
         AnswersLine("Trackers answered ", trackers_);
}

} // namespace zorvnet
