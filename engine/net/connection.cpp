#include "engine/net/connection.h"

#include "engine/net/basics.h"

#include <system_error>

namespace zorvnet {

ConnectionConfig Connection::defaultConfig() {
  ConnectionConfig config;
  config.stunServers = {"stun.l.google.com:19302", "stun.cloudflare.com:3478", "global.stun.twilio.com:3478",
                        "stun.nextcloud.com:3478", "stun1.l.google.com:19302"};
  config.trackers = {"tracker.opentrackr.org:1337", "open.demonii.com:1337", "tracker.torrent.eu.org:451",
                     "exodus.desync.com:6969",      "open.stealth.si:80",    "explodie.org:6969",
                     "p4p.arenabg.com:1337",        "tracker.dler.org:6969"};
  return config;
}

bool Connection::start(std::string_view room_code, const ConnectionConfig& config) {
  const std::string code = normalizeRoomCode(room_code);
  const std::lock_guard lock(lock_);
  if (status_.phase != Phase::Idle) return false;
  if (code.empty()) {
    Fail(Failure::BadRoomCode);
    return false;
  }
  status_.roomCode = formatRoomCode(code);
  status_.phase = Phase::FindingAddress;
  status_.message = "Starting...";
  try {
    worker_ = std::thread(&Connection::run, this, code, config);
  } catch (const std::system_error&) {
    Fail(Failure::NoSocket); // this comes nearest: the PC has no room for a connection
  }
  return worker_.joinable();
}

ConnectionStatus Connection::status() const {
  const std::lock_guard lock(lock_);
  return status_;
}

bool Connection::send(base::ByteView message, bool reliable) {
  constexpr std::uint64_t kOutboxBytes = 2097152;
  const std::lock_guard lock(lock_);
  if (message.size() > (reliable ? kLongestReliable : kLongestUnreliable)) return false;
  if (status_.phase != Phase::Connected || outbox_bytes_ + message.size() > kOutboxBytes) return false;
  outbox_.push_back({{message.begin(), message.end()}, reliable});
  outbox_bytes_ += message.size();
  status_.bytesQueued += message.size();
  return true;
}

bool Connection::receive(base::Bytes& message, bool* reliable) {
  const std::lock_guard lock(lock_);
  if (inbox_.empty()) return false;
  message = std::move(inbox_.front().data);
  if (reliable != nullptr) *reliable = inbox_.front().reliable;
  inbox_.pop_front();
  return true;
}

void Connection::close() {
  stop_ = true;
  const std::lock_guard closing(closing_);
  std::unique_lock lock(lock_);
  std::thread worker = std::move(worker_);
  lock.unlock();
  if (worker.joinable()) worker.join();
}

void Connection::Fail(Failure failure) {
  status_.phase = Phase::Failed;
  status_.failure = failure;
  status_.message = MessageFor(status_);
}

} // namespace zorvnet
