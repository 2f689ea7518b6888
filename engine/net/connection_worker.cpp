// Runs a connection's thread: one pass after the other, it reads the socket, drives the helper servers and the session,
// and tells the status.
#include "base/crash_stack.h"
#include "base/text.h"
#include "engine/net/connection.h"
#include "engine/net/go_between.h"
#include "engine/net/session.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>

namespace zorvnet {
namespace {

constexpr int kPassMs = 3;
// Bounds one pass, so that a flood of datagrams can't hold up the sending and the status. What is
// left over waits in the socket for the next pass.
constexpr int kDatagramsInAPass = 512;
// When the inbox holds this many, further messages stay in the session until `receive` makes room.
constexpr std::size_t kInboxMessages = 4096;
constexpr std::uint64_t kStunWaitMs = 2500, kDiagnosticsAgeMs = 500, kLastWordsMs = 1000;

// A mark is how many milliseconds after the start something has happened, once it has.
using Mark = std::optional<std::uint64_t>;

std::string TextOf(const Mark& mark) { return mark ? base::Fmt("%.1f s", static_cast<double>(*mark) / 1000) : "never"; }

// An empty endpoint becomes empty text, so the status shows no address instead of a masked blank
// one.
std::string Masked(const Endpoint& endpoint) { return endpoint.empty() ? "" : endpoint.maskedStr(); }

} // namespace

class Connection::Worker {
public:
  Worker(Connection& owner, const std::string& room_code, const ConnectionConfig& config, const UdpSocket& socket)
      : owner_(owner), room_code_(room_code), config_(config), socket_(socket), helpers_(config, socket),
        session_(room_code, config, [&socket](const Endpoint& to, base::ByteView bytes) { socket.sendTo(to, bytes); }) {
  }

  void Run();

private:
  bool IsConnected() const { return session_.state() == Session::State::Connected; }
  bool HasEnded() const { return phase_ == Phase::Failed || phase_ == Phase::Closed; }
  // Only the first call for a mark counts; later ones leave it as it is. With a start at 1000 and
  // `now_` at 3400 the mark is 2400, which `TextOf` shows as "2.4 s".
  void Reach(Mark& mark) const { mark = mark.value_or(now_ - started_at_); }
  void Fail(Failure failure);

  void Begin();
  void Pass();
  void ReadSocket();
  void AddCandidate(const GoBetween::Peer& peer);
  void EnterRoom();
  void ExchangeMessages();
  void StepPhase();
  void Publish();
  void Stop();
  bool HasUnsentWords();
  std::string Diagnostics() const;

  // The worker only refers to these four. It is a temporary inside `run`, so the socket and the
  // settings there outlive it.
  Connection& owner_;
  const std::string& room_code_;
  const ConnectionConfig& config_;
  const UdpSocket& socket_;
  GoBetween helpers_;
  Session session_;

  Phase phase_ = Phase::FindingAddress;
  Failure failure_ = Failure::None;
  std::vector<Endpoint> candidates_;
  std::uint64_t started_at_ = nowMs();
  std::uint64_t now_ = started_at_;
  // Taken after the servers' names are looked up, so that a slow lookup doesn't use up the time
  // for STUN or for the friend.
  std::uint64_t waiting_since_ = 0;
  // Starts the limit for connecting. A candidate that may be ourselves doesn't set it.
  std::optional<std::uint64_t> friend_found_at_;
  std::optional<std::uint64_t> diagnosed_at_;
  bool has_mail_ = false;
  Mark stun_done_, first_tracker_answer_, first_candidate_, connected_;
};

void Connection::run(const std::string& room_code, ConnectionConfig config) {
  const base::CrashStack stack;
  UdpSocket socket;
  if (!socket.open(config.localPort)) {
    // No worker exists yet to publish a status, so the failure is written here, under the lock
    // that `Connection::Fail` needs.
    const std::lock_guard lock(lock_);
    return Fail(Failure::NoSocket);
  }
  // The session may take longer than the connection's own limits, which have the better sentences.
  const std::uint64_t handshake = std::uint64_t{config.waitTimeoutMs} + config.connectTimeoutMs + 5000;
  // The sum is made in 64 bits and then capped, so that huge limits don't wrap round to a short
  // one. Limits of 60000 and 20000 ms, for example, give 85000.
  config.handshakeTimeoutMs = static_cast<std::uint32_t>(std::min<std::uint64_t>(handshake, UINT32_MAX));
  Worker(*this, room_code, config, socket).Run();
}

void Connection::Worker::Run() {
  Begin();
  while (!HasEnded() && !owner_.stop_) {
    Pass();
    if (!HasEnded()) has_mail_ = socket_.waitReadable(kPassMs);
  }
  // A pass that ends the connection has already published how. `Stop` is for an end that was asked
  // for, and would otherwise overwrite a failure with a plain close.
  if (!HasEnded()) Stop();
  helpers_.SayGoodbye();
}

// Only takes a note, and needs no lock. `Publish` shows it at the end of the same pass.
void Connection::Worker::Fail(Failure failure) {
  phase_ = Phase::Failed;
  failure_ = failure;
}

void Connection::Worker::Begin() {
  if (config_.goBetween && !owner_.stop_) helpers_.Start(owner_.stop_);
  waiting_since_ = now_ = nowMs();
  for (const std::string& text : config_.directAddresses) {
    // Text that doesn't parse is skipped. A direct address counts as the friend's at once, so the
    // limit for connecting runs from here.
    if (Endpoint address; Endpoint::parse(text, address)) AddCandidate({address});
  }
}

void Connection::Worker::Pass() {
  // Read once, so that all steps of a pass reckon with the same time.
  now_ = nowMs();
  if (has_mail_) ReadSocket();
  // With no STUN server at all, none is outstanding and this is true at once. Otherwise a silent
  // server costs at most the 2500 ms.
  const bool stun_is_over = helpers_.AllStunAnswered() || now_ - waiting_since_ > kStunWaitMs;
  // `EnterRoom` sets `stun_done_` first of all, which keeps this to a single call even when it
  // fails.
  if (config_.goBetween && !stun_done_ && stun_is_over) EnterRoom();
  if (session_.state() == Session::State::Handshaking) helpers_.Announce(now_);
  ExchangeMessages();
  // `EnterRoom` may just have failed, and `StepPhase` would replace that phase with another.
  if (!HasEnded()) StepPhase();
  Publish();
}

void Connection::Worker::ReadSocket() {
  std::array<std::uint8_t, 2048> buffer;
  for (int i = 0; i < kDatagramsInAPass; ++i) {
    Endpoint from;
    const int size = socket_.recvFrom(from, buffer);
    if (size < 0) break;
    const base::ByteView datagram(buffer.data(), static_cast<std::size_t>(size));
    // Servers and friend share one socket, because the address that a STUN server sees belongs to
    // this socket's port. Each datagram is therefore sorted by its content.
    if (Session::IsPacket(datagram)) {
      session_.onDatagram(from, datagram, now_);
    } else {
      for (const GoBetween::Peer& peer : helpers_.OnDatagram(from, datagram, now_)) AddCandidate(peer);
    }
  }
  if (helpers_.trackersAnswered() > 0) Reach(first_tracker_answer_);
}

void Connection::Worker::AddCandidate(const GoBetween::Peer& peer) {
  // Trackers name the same players again with each answer.
  if (std::ranges::find(candidates_, peer.address) != candidates_.end()) return;
  candidates_.push_back(peer.address);
  LogDetail(
      base::Fmt("[net] candidate %s (%d so far)", ForLog(peer.address).c_str(), static_cast<int>(candidates_.size())));
  Reach(first_candidate_);
  session_.addCandidate(peer.address);
  // Our own address may come back from a tracker. It is tried, but if it started the limit for
  // connecting, waiting alone would end as `NoDirectPath` instead of `NobodyCame`.
  if (!peer.may_be_us && !friend_found_at_) friend_found_at_ = now_;
}

void Connection::Worker::EnterRoom() {
  Reach(stun_done_);
  // This hash is slow and holds up the whole pass, but it runs just once.
  const std::optional<Infohash> room = roomInfohash(room_code_);
  if (!room) return Fail(Failure::NoHelpers);
  helpers_.EnterRoom(*room);
  // With a direct address the phase may already be `Connecting`, and must not fall back.
  if (phase_ == Phase::FindingAddress) phase_ = Phase::WaitingForFriend;
}

void Connection::Worker::ExchangeMessages() {
  std::unique_lock lock(owner_.lock_);
  for (std::deque<Msg>& outbox = owner_.outbox_; IsConnected() && !outbox.empty(); outbox.pop_front()) {
    const Msg& next = outbox.front();
    const bool taken = next.reliable ? session_.sendReliable(next.data) : session_.sendUnreliable(next.data);
    // A refused reliable message stays at the front and stops the loop, so that order is kept and
    // nothing is lost. A refused unreliable one is dropped, and its bytes are taken off the count
    // like those of a sent one.
    if (!taken && next.reliable) break;
    owner_.outbox_bytes_ -= next.data.size();
  }
  // The session sends on the network in `update`, and other threads must not wait for that.
  lock.unlock();
  session_.update(now_);
  lock.lock();
  for (Msg next; owner_.inbox_.size() < kInboxMessages && session_.receive(next.data, &next.reliable);) {
    owner_.inbox_.push_back(std::move(next));
  }
}

void Connection::Worker::StepPhase() {
  if (session_.state() == Session::State::Closed) {
    phase_ = Phase::Closed;
  } else if (IsConnected()) {
    phase_ = Phase::Connected;
    // What follows happens once, at the first pass that finds the session connected. Leaving the
    // room then tells the trackers to stop naming us.
    if (connected_) return;
    Reach(connected_);
    std::fprintf(stderr, "[net] connected after %s\n%s", TextOf(connected_).c_str(), Diagnostics().c_str());
    helpers_.SayGoodbye();
  } else if (friend_found_at_) {
    phase_ = Phase::Connecting;
    // Until the limit has passed the phase stays `Connecting`; after it, `Fail` replaces that
    // phase.
    if (now_ - *friend_found_at_ <= config_.connectTimeoutMs) return;
    Fail(session_.lastFailure() == HandshakeFailure::OtherVersion ? Failure::VersionDiffers : Failure::NoDirectPath);
  } else if (phase_ == Phase::WaitingForFriend && now_ - waiting_since_ > config_.waitTimeoutMs) {
    // If any tracker answered, the help worked and the friend is missing; if none did, the helpers
    // are to blame.
    Fail(helpers_.trackersAnswered() > 0 ? Failure::NobodyCame : Failure::NoHelpers);
  }
}

void Connection::Worker::Publish() {
  // The long text is made anew about twice a second, but in any case at the end, so that the last
  // one is up to date.
  const bool diagnoses = HasEnded() || !diagnosed_at_ || now_ - *diagnosed_at_ > kDiagnosticsAgeMs;
  if (diagnoses) diagnosed_at_ = now_;

  const std::lock_guard lock(owner_.lock_);
  ConnectionStatus& status = owner_.status_;
  status.phase = phase_;
  status.failure = failure_;
  status.closeReason = session_.closeReason();
  // The message is chosen from the status itself, so phase, failure and close reason must be set
  // before it.
  status.message = MessageFor(status);
  status.publicAddress = Masked(helpers_.own());
  status.natKind = helpers_.natKind();
  status.candidates = static_cast<std::int32_t>(candidates_.size());
  status.trackersAnswered = helpers_.trackersAnswered();
  status.stunAnswered = helpers_.stunAnswered();
  status.friendAddress = Masked(session_.peer());
  status.lowerSide = session_.lowerSide();
  status.friendInfo = session_.peerInfo();
  status.lastFailure = session_.lastFailure();
  status.stats = session_.stats();
  // A message leaves the outbox's count when the session takes it, so no byte is counted twice.
  status.bytesQueued = session_.bytesQueued() + owner_.outbox_bytes_;
  if (diagnoses) status.diagnostics = Diagnostics();
  if (!HasEnded()) return;
  status.detail = base::Fmt("NAT: %s; helper servers answered: %d address, %d matchmaking", natKindName(status.natKind),
                            status.stunAnswered, status.trackersAnswered);
  std::fprintf(stderr, "[net] ended (%s): %s\n%s", phaseName(phase_), status.message.c_str(),
               status.diagnostics.c_str());
}

// The last message may be the one that tells the friend to save, or why we left.
void Connection::Worker::Stop() {
  // Called at 10000, this goes on until about 11000 at the latest. It ends sooner when both queues
  // are empty or the connection is lost, and doesn't start without one.
  for (const std::uint64_t since = nowMs(); IsConnected() && HasUnsentWords() && now_ < since + kLastWordsMs;) {
    socket_.waitReadable(kPassMs);
    now_ = nowMs();
    ReadSocket();
    ExchangeMessages();
  }
  session_.close();
  const std::lock_guard lock(owner_.lock_);
  ConnectionStatus& status = owner_.status_;
  status.phase = Phase::Closed;
  status.closeReason = CloseReason::Local;
  // `MessageFor` reads the phase and reason set just above. Somebody who never got connected has
  // merely cancelled.
  status.message = connected_ ? MessageFor(status) : "Cancelled.";
}

bool Connection::Worker::HasUnsentWords() {
  const std::lock_guard lock(owner_.lock_);
  // The outbox counts too, since it keeps the reliable messages that the session had no room for.
  return !owner_.outbox_.empty() || session_.bytesQueued() != 0;
}

std::string Connection::Worker::Diagnostics() const {
  const SessionStats& stats = session_.stats();
  return helpers_.Diagnostics() +
         base::Fmt(
             "Candidates: %zu; handshake: hello sent %" PRIu64 ", valid hello received %" PRIu64
             ", key failures %u, blocked addresses %u, rejected datagrams %" PRIu64 ", friend's version differs: %s\n",
             candidates_.size(), stats.hellosSent, stats.hellosReceived, stats.keyFailures, stats.blockedAddresses,
             stats.rejected, session_.lastFailure() == HandshakeFailure::OtherVersion ? "yes" : "no") +
         base::Fmt("Timings: STUN done %s, first tracker answer %s, first friend address %s, connected %s; "
                   "go-between %s, direct addresses %zu\n",
                   TextOf(stun_done_).c_str(), TextOf(first_tracker_answer_).c_str(), TextOf(first_candidate_).c_str(),
                   TextOf(connected_).c_str(), config_.goBetween ? "on" : "off", config_.directAddresses.size());
}

} // namespace zorvnet
