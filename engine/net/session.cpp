// Both sides do the same: they send HELLO, with their public value, to every candidate; they answer a HELLO with a
// CONFIRM, sealed with the keys that it gives; and they are connected by the first CONFIRM that opens. DATA follows.
#include "engine/net/session.h"

#include <algorithm>

namespace zorvnet {
namespace {

// The kinds must stay consecutive, because IsPacket tests only the two ends of the range.
enum PacketKind : std::uint8_t { kHello = 0xA1, kConfirm, kData };

// A HELLO is longer than its answer, so that nobody can use a session to flood a third party.
constexpr std::size_t kHelloSize = 600;
constexpr std::size_t kLongestInfo = 400;
// The 21 bytes are the kind, a 2-byte size, an empty info, "OK" and 16 more for the seal. The
// longest info adds 400, which still leaves a CONFIRM shorter than a HELLO.
constexpr std::size_t kShortestConfirm = 21, kLongestConfirm = 600;
constexpr std::size_t kDataHeader = 9, kShortestData = 33, kLongestDatagram = 1200;
constexpr std::size_t kMostCandidates = 16;
constexpr std::uint64_t kAnswerGapMs = 100;
constexpr std::uint32_t kFailuresToBlock = 3;
// Valid DATA numbers lie between 1 and this limit, exclusive. Number 0 is used up by CONFIRM,
// which is sealed with the same keys.
constexpr std::uint64_t kPacketNumbers = std::uint64_t{1} << 62;
constexpr std::string_view kConfirmEnd = "OK";

// This is authenticated but not sent: both sides work it out, so a CONFIRM opens only if their
// transcripts agree.
base::Bytes ConfirmContext(const SessionKeys& keys) {
  return base::BigEndianWriter().U8(kConfirm).Add(keys.transcript).Take();
}

} // namespace

// Bit n of `seen` stands for the number highest - n. With highest at 100, number 98 is new if bit
// 2 is clear, and 36 is refused as too old to tell, since 100 - 36 = 64.
bool Session::ReplayWindow::IsNew(std::uint64_t number) const {
  if (number == 0 || number >= kPacketNumbers) return false;
  return number > highest || (highest - number < 64 && (seen >> (highest - number) & 1) == 0);
}

// Expects a number that IsNew has just accepted. Going from 10 to 13 counts 11 and 12 as lost; if
// 11 turns up later, it sets bit 2 and takes one loss back.
void Session::ReplayWindow::Add(std::uint64_t number, std::uint64_t& lost) {
  if (number < highest) {
    seen |= std::uint64_t{1} << (highest - number);
    if (lost > 0) --lost;
    return;
  }
  const std::uint64_t step = number - highest;
  // Numbers before the first packet aren't counted as lost, which is why the subtraction above has
  // to guard against going below zero.
  if (highest != 0) lost += step - 1;
  // Shifting a 64-bit value by 64 or more is undefined, so a long jump clears the window instead.
  seen = (step < 64 ? seen << step : 0) | 1;
  highest = number;
}

bool Session::IsPacket(base::ByteView datagram) {
  return !datagram.empty() && datagram[0] >= kHello && datagram[0] <= kData;
}

Session::Session(std::string_view room_code, SessionConfig config, Send send)
    : config_(std::move(config)), send_(std::move(send)), pake_(room_code, config_.version) {
  // The other side's onConfirm refuses a longer info, and then the handshake could not finish.
  if (config_.info.size() > kLongestInfo) config_.info.resize(kLongestInfo);
}

void Session::addCandidate(const Endpoint& endpoint) {
  if (endpoint.empty()) return;
  if (Cand* const known = findCand(endpoint)) {
    // The entry keeps its keys and counters; it merely can't be pushed out by a later invited
    // address any more. When all 16 places hold invited addresses, a new one is dropped.
    known->uninvited = false;
  } else if (candidates_.size() < kMostCandidates) {
    candidates_.push_back({.endpoint = endpoint});
  } else if (const auto stranger = std::ranges::find(candidates_, true, &Cand::uninvited);
             stranger != candidates_.end()) {
    *stranger = {.endpoint = endpoint}; // otherwise forged greetings could keep the friend out for good
  }
}

void Session::onDatagram(const Endpoint& from, base::ByteView datagram, std::uint64_t now) {
  if (state_ == State::Closed) return;
  SetTime(now);
  const bool has_size = !datagram.empty() && datagram.size() <= kLongestDatagram;
  // The rate is counted before the kind is looked at, so foreign datagrams use up the allowance
  // too. A handler also returns true for packets that it merely ignores, and `rejected` leaves
  // those out.
  const bool taken = has_size && IsWithinRate() && IsPacket(datagram) &&
                     (datagram[0] == kData      ? onData(from, datagram)
                      : datagram[0] == kConfirm ? onConfirm(from, datagram)
                                                : onHello(from, datagram));
  if (!taken) ++stats_.rejected;
}

void Session::update(std::uint64_t now) {
  if (state_ == State::Closed) return;
  SetTime(now);
  if (state_ == State::Handshaking) {
    // SetTime has filled started_at_ by now. The timeout runs from the first call that brought a
    // time, not from construction.
    if (now - *started_at_ > config_.handshakeTimeoutMs) return closeWith(CloseReason::HandshakeTimedOut);
    return GreetCandidates();
  }
  if (now - last_received_at_ > config_.idleTimeoutMs) return closeWith(CloseReason::TimedOut);
  // Until DATA arrives, it isn't known whether the friend got our CONFIRM, so the greeting goes
  // on.
  if (!got_data_ && now - last_confirm_sent_at_ >= config_.helloIntervalMs) {
    sendHello(connected_); // a greeting forged in our name may have replaced the friend's keys for us
    sendConfirm(connected_);
  }
  for (const base::Bytes& plaintext : stream_.flush(now)) sendPacket(plaintext);
}

bool Session::sendReliable(base::ByteView message) {
  return state_ == State::Connected && stream_.sendReliable(message);
}

bool Session::sendUnreliable(base::ByteView message) {
  return state_ == State::Connected && stream_.sendUnreliable(message);
}

bool Session::receive(base::Bytes& message, bool* reliable) {
  std::optional<Msg> next = stream_.receive();
  if (!next) return false;
  // Taking a message can make room for fragments that end the stream as invalid. The state isn't
  // checked here, so messages already received can still be taken after closing.
  FollowStream();
  message = std::move(next->data);
  if (reliable != nullptr) *reliable = next->reliable;
  return true;
}

void Session::close() {
  constexpr int kGoodbyes = 3; // nobody answers a goodbye, so it is said several times
  for (int i = 0; i < kGoodbyes && state_ == State::Connected; ++i) sendPacket(stream_.Goodbye());
  closeWith(CloseReason::Local);
}

void Session::closeWith(CloseReason reason) {
  // The first reason stands: a close after a timeout still reports the timeout.
  if (state_ == State::Closed) return;
  state_ = State::Closed;
  close_reason_ = reason;
}

void Session::SetTime(std::uint64_t now) {
  now_ = now;
  if (!started_at_) started_at_ = now;
}

bool Session::IsWithinRate() {
  // The windows are fixed, not sliding, so a burst around a boundary can pass up to twice the
  // limit.
  if (now_ - rate_window_start_ >= 1000) {
    rate_window_start_ = now_;
    rate_window_count_ = 0;
  }
  return ++rate_window_count_ <= config_.maxDatagramsPerSecond;
}

// The pointer goes stale as soon as candidates_ grows.
Session::Cand* Session::findCand(const Endpoint& endpoint) {
  const auto found = std::ranges::find(candidates_, endpoint, &Cand::endpoint);
  return found == candidates_.end() ? nullptr : &*found;
}

void Session::GreetCandidates() {
  for (Cand& candidate : candidates_) {
    const bool is_due = !candidate.lastHelloAt || now_ - *candidate.lastHelloAt >= config_.helloIntervalMs;
    if (candidate.blockedUntil > now_ || !is_due) continue;
    sendHello(candidate);
    // An earlier CONFIRM may have been lost, so it is repeated along with the greeting.
    if (candidate.hasKeys) sendConfirm(candidate);
  }
}

void Session::sendHello(Cand& candidate) {
  candidate.lastHelloAt = now_;
  ++stats_.hellosSent;
  base::BigEndianWriter hello;
  // The view points into a local writer, so `send_` must be done with the bytes when it returns.
  // The public value starts at offset 3, where onHello reads it.
  send_(candidate.endpoint, hello.U8(kHello).U16(config_.version).Add(pake_.publicValue()).PadTo(kHelloSize).bytes());
}

void Session::sendConfirm(const Cand& candidate) {
  base::BigEndianWriter plain, packet;
  plain.U16(static_cast<std::uint16_t>(config_.info.size())).Add(config_.info).Text(kConfirmEnd);
  // Repeats use number 0 with the same key again, which holds only because info never changes
  // after construction and the plaintext is therefore the same.
  packet.U8(kConfirm).Add(aeadSeal(candidate.keys.send, 0, ConfirmContext(candidate.keys), plain.bytes()));
  last_confirm_sent_at_ = now_;
  send_(candidate.endpoint, packet.bytes());
}

void Session::sendPacket(base::ByteView plaintext) {
  // A number must never be used twice with one key, so it is spent even if the packet gets lost.
  const std::uint64_t number = next_packet_++;
  base::LittleEndianWriter packet;
  packet.U8(kData).U64(number);
  // The 9 header bytes are authenticated along with the plaintext, so a changed number makes
  // opening fail.
  packet.Add(aeadSeal(connected_.keys.send, number, packet.bytes(), plaintext));
  ++stats_.packetsSent;
  stats_.bytesSent += packet.size();
  send_(peer_, packet.bytes());
}

bool Session::onHello(const Endpoint& from, base::ByteView datagram) {
  if (datagram.size() != kHelloSize) return false;
  if (base::BigEndian(datagram).U16(1) != config_.version) {
    last_failure_ = HandshakeFailure::OtherVersion;
    return true;
  }
  Key value;
  std::copy_n(datagram.begin() + 3, value.size(), value.begin());

  Cand* candidate = state_ == State::Connected ? &connected_ : findCand(from);
  // Once connected, only the friend's own repeated greeting gets an answer, in case our CONFIRM
  // was lost. As its value is the known one, the keys below stay as they are.
  if (state_ == State::Connected && (from != connected_.endpoint || value != connected_.peerValue)) return true;
  if (candidate == nullptr) {
    if (candidates_.size() == kMostCandidates || stats_.keyFailures >= config_.maxKeyFailures) return true;
    candidate = &candidates_.emplace_back(Cand{.endpoint = from, .uninvited = true});
  }
  if (candidate->blockedUntil > now_) return true;
  // The block has run out, so the address gets a fresh count of three.
  if (candidate->blockedUntil != 0) candidate->blockedUntil = candidate->failures = 0;

  ++stats_.hellosReceived;
  // This stands before `finish`, so that a flood of greetings with changing values costs at most
  // one key computation per gap once an answer has gone out.
  if (candidate->lastAnswerAt && now_ - *candidate->lastAnswerAt < kAnswerGapMs) return true;
  if (!candidate->hasKeys || value != candidate->peerValue) {
    if (!pake_.finish(value, candidate->keys)) return false;
    candidate->peerValue = value;
    candidate->hasKeys = true;
  }
  candidate->lastAnswerAt = now_;
  sendConfirm(*candidate);
  return true;
}

bool Session::onConfirm(const Endpoint& from, base::ByteView datagram) {
  Cand* const candidate = findCand(from);
  if (datagram.size() < kShortestConfirm || datagram.size() > kLongestConfirm) return false;
  if (candidate == nullptr || !candidate->hasKeys || candidate->blockedUntil > now_) return false;
  // The friend repeats its CONFIRM until it gets DATA, so late ones are normal and aren't counted
  // as rejected.
  if (state_ == State::Connected) return true;

  base::Bytes plain;
  if (!aeadOpen(candidate->keys.recv, 0, ConfirmContext(candidate->keys), datagram.subspan(1), plain)) {
    // Different room codes give different keys, so failing to open is taken as a sign of a wrong
    // code.
    CountWrongCode(*candidate);
    return false;
  }
  const base::BigEndian in(plain);
  const std::size_t size = in.U16(0);
  // The sizes must add up exactly: an info of 10 bytes needs a plaintext of 2 + 10 + 2 = 14.
  if (size > kLongestInfo || plain.size() != 2 + size + kConfirmEnd.size() || in.Text(2 + size) != kConfirmEnd) {
    return false;
  }
  peer_info_.assign(plain.begin() + 2, plain.end() - kConfirmEnd.size());
  connected_ = *candidate;
  peer_ = from;
  // The friend compares the same two values the other way round, so the sides get opposite
  // answers.
  lower_side_ = pake_.publicValue() < connected_.peerValue;
  last_received_at_ = now_;
  state_ = State::Connected;
  last_failure_ = HandshakeFailure::None;
  sendConfirm(connected_); // the friend may have missed the last one
  return true;
}

void Session::CountWrongCode(Cand& candidate) {
  last_failure_ = HandshakeFailure::OtherCode;
  ++stats_.keyFailures;
  // With the default blockMs, a third failure at time 5000 blocks the address until 15000.
  // keyFailures counts for the whole session and isn't reset with the block.
  if (++candidate.failures < kFailuresToBlock || candidate.blockedUntil != 0) return;
  candidate.blockedUntil = now_ + config_.blockMs;
  ++stats_.blockedAddresses;
}

bool Session::onData(const Endpoint& from, base::ByteView datagram) {
  const std::uint64_t number = base::LittleEndian(datagram).U64(1);
  if (state_ != State::Connected || datagram.size() < kShortestData || !window_.IsNew(number)) return false;
  base::Bytes plain;
  if (!aeadOpen(connected_.keys.recv, number, datagram.first(kDataHeader), datagram.subspan(kDataHeader), plain)) {
    return false;
  }
  // Only a packet that opened may move the window; otherwise a forged high number would make the
  // real ones look too old.
  window_.Add(number, stats_.lostPackets);
  ++stats_.packetsReceived;
  stats_.bytesReceived += datagram.size();
  last_received_at_ = now_;
  got_data_ = true;
  // Opening proves who sent it, so replies go to wherever the friend's newest accepted packet came
  // from.
  peer_ = from;
  stream_.Read(plain, now_);
  FollowStream();
  return true;
}

void Session::FollowStream() {
  if (stream_.ended() != CloseReason::None) closeWith(stream_.ended());
}

} // namespace zorvnet
