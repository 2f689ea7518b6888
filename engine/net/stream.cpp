// Writes and reads the plaintexts of packets. Each is the number of the next fragment that its sender expects, a bit
// for each of the 32 behind that one which it holds already, and frames.
#include "engine/net/stream.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace zorvnet {
namespace {

enum FrameKind : std::uint8_t { kReliable = 1, kUnreliable, kPing, kPong, kClose };

// These must match what is written: a reliable frame has 1 byte of kind, 4 of sequence, 1 of
// `more` and 2 of size, and a probe has a kind and an 8-byte time.
constexpr std::size_t kPacketHeader = 8, kReliableHeader = 8, kUnreliableHeader = 3, kProbeSize = 9;
// Even with 8 pongs and a ping, the longest unreliable message fits: 8 + 9 * 9 + 3 + 1000 = 1092.
// If it didn't, it could block its queue for good.
constexpr std::size_t kLongestPlaintext = 1100, kLongestFragment = 900;
// The send window is the smaller one, so a fragment within it is never too far ahead for the
// receiver to hold.
constexpr std::size_t kPacketsAtOnce = 8, kSendWindow = 64, kReceiveWindow = 256;
constexpr std::size_t kMostUnreliable = 256, kMostPongs = 8;
constexpr std::uint64_t kLongestRoundTrip = 59999;

bool Fits(const base::BigEndianWriter& packet, std::size_t size) { return packet.size() + size <= kLongestPlaintext; }

base::Bytes CopyOf(base::ByteView bytes) { return {bytes.begin(), bytes.end()}; }

} // namespace

bool Stream::sendReliable(base::ByteView message) {
  if (message.size() > kLongestReliable || bytes_queued_ + message.size() > config_.maxSendBytes) return false;
  bytes_queued_ += message.size();
  // The loop runs at least once, so an empty message still travels as one empty fragment. One of
  // 2000 bytes becomes 900, 900 and 200, with `more` set on the first two.
  do {
    const base::ByteView fragment = message.first(std::min(message.size(), kLongestFragment));
    message = message.subspan(fragment.size());
    unacknowledged_.push_back({.sequence = next_send_seq_++, .more = !message.empty(), .payload = CopyOf(fragment)});
  } while (!message.empty());
  return true;
}

bool Stream::sendUnreliable(base::ByteView message) {
  if (message.size() > kLongestUnreliable) return false;
  // The oldest message gives way to the new one, and the caller still gets true.
  if (unreliable_.size() == kMostUnreliable) unreliable_.pop_front();
  unreliable_.push_back(CopyOf(message));
  return true;
}

std::optional<Msg> Stream::receive() {
  if (inbox_.empty()) return std::nullopt;
  Msg message = std::move(inbox_.front());
  inbox_.pop_front();
  // Delivery stops while the inbox is full, so the place just freed lets held fragments move up
  // without waiting for a packet.
  deliverReliable();
  return message;
}

std::vector<base::Bytes> Stream::flush(std::uint64_t now) {
  std::vector<base::Bytes> packets;
  for (bool more = true; more && packets.size() < kPacketsAtOnce;) {
    base::BigEndianWriter packet;
    packet.U32(next_expected_).U32(HeldBits());
    AddProbes(packet, now);
    AddUnreliable(packet);
    more = !AddFragments(packet, now) || !unreliable_.empty();
    // The exchange must come first, so that the flag is cleared even when the packet has frames:
    // its header acknowledges either way. A bare header goes out only if an acknowledgement is
    // owed.
    if (std::exchange(ack_needed_, false) || packet.size() > kPacketHeader) packets.push_back(packet.Take());
  }
  return packets;
}

base::Bytes Stream::Goodbye() const {
  return base::BigEndianWriter().U32(next_expected_).U32(0).U8(kClose).U8(0).Take();
}

std::uint32_t Stream::HeldBits() const {
  std::uint32_t bits = 0;
  for (const auto& [sequence, frame] : held_) {
    // With 10 expected, holding 11 and 13 gives bits 0 and 2, so 5. While the inbox is full, 10
    // itself can be held; its difference wraps to a huge number and is left out.
    if (const std::uint32_t bit = sequence - next_expected_ - 1; bit < 32) bits |= 1U << bit;
  }
  return bits;
}

// Probes come first in a packet, where all of them fit.
void Stream::AddProbes(base::BigEndianWriter& packet, std::uint64_t now) {
  for (; !pongs_.empty(); pongs_.pop_back()) packet.U8(kPong).U64(pongs_.back());
  if (last_ping_at_ && now - *last_ping_at_ < config_.pingIntervalMs) return;
  packet.U8(kPing).U64(now);
  last_ping_at_ = now;
}

void Stream::AddUnreliable(base::BigEndianWriter& packet) {
  while (!unreliable_.empty() && Fits(packet, kUnreliableHeader + unreliable_.front().size())) {
    packet.U8(kUnreliable).U16(static_cast<std::uint16_t>(unreliable_.front().size())).Add(unreliable_.front());
    unreliable_.pop_front();
  }
}

// False when the packet was full before all fragments that are due were in it.
bool Stream::AddFragments(base::BigEndianWriter& packet, std::uint64_t now) {
  for (std::size_t i = 0; i < std::min(unacknowledged_.size(), kSendWindow); ++i) {
    OutFrame& frame = unacknowledged_[i];
    // Fragments that aren't due keep their place in the window, so at most 64 are under way at
    // once.
    if (!IsDue(frame, now)) continue;
    if (!Fits(packet, kReliableHeader + frame.payload.size())) return false;
    packet.U8(kReliable).U32(frame.sequence).U8(frame.more).U16(static_cast<std::uint16_t>(frame.payload.size()));
    packet.Add(frame.payload);
    if (frame.sendCount++ != 0) ++stats_.retransmits;
    frame.fastRetransmit = false;
    frame.sentAt = now;
  }
  return true;
}

bool Stream::IsDue(const OutFrame& frame, std::uint64_t now) const {
  if (frame.acked) return false;
  if (frame.sendCount == 0 || frame.fastRetransmit) return true;
  // The wait doubles with each sending up to 16 times: with rto_ms_ at 100 it is 100, 200, 400,
  // 800 and then 1600 ms.
  return now - frame.sentAt >= rto_ms_ << std::min(frame.sendCount - 1, 4U);
}

void Stream::Read(base::ByteView plaintext, std::uint64_t now) {
  const base::BigEndian in(plaintext);
  if (!in.Holds(0, kPacketHeader)) return;
  Acknowledge(in.U32(0), in.U32(4), now);
  // After a frame that ended the reading, nothing is delivered now, but fragments read before it
  // stay in held_.
  if (parseFrames(in.Slice(kPacketHeader), now)) deliverReliable();
}

void Stream::Acknowledge(std::uint32_t expected, std::uint32_t held, std::uint64_t now) {
  std::size_t acked_later = 0;
  // Going from the newest to the oldest lets acked_later count the fragments after this one that
  // have arrived. Three of them suggest a loss, and the time limit keeps a fragment that was just
  // sent again from being repeated at once.
  for (auto frame = unacknowledged_.rbegin(); frame != unacknowledged_.rend(); ++frame) {
    // The signed difference survives the wrap of sequence numbers: 0xFFFFFFFF is 3 behind an
    // expected 2.
    const auto ahead = static_cast<std::int32_t>(frame->sequence - expected);
    if (ahead < 0 || (ahead >= 1 && ahead <= 32 && (held >> (ahead - 1) & 1))) frame->acked = true;
    if (frame->acked) {
      ++acked_later;
    } else if (frame->sendCount != 0 && acked_later >= 3 && now - frame->sentAt >= std::max(rto_ms_ / 4, 20U)) {
      frame->fastRetransmit = true;
    }
  }
  // Only the front is removed, so bytes_queued_ still includes acknowledged fragments that wait
  // behind a missing one.
  for (; !unacknowledged_.empty() && unacknowledged_.front().acked; unacknowledged_.pop_front()) {
    bytes_queued_ -= unacknowledged_.front().payload.size();
  }
}

// False when a frame ended the reading early.
bool Stream::parseFrames(base::ByteView frames, std::uint64_t now) {
  while (!frames.empty()) {
    const std::uint64_t size = ReadFrame(base::BigEndian(frames), now);
    if (size == 0) return false;
    frames = frames.subspan(size);
  }
  return true;
}

// Gives the frame's size; 0 for the last word, and for a frame that is cut, too long or unknown.
std::uint64_t Stream::ReadFrame(const base::BigEndian& frame, std::uint64_t now) {
  switch (frame.U8(0)) {
  case kReliable: {
    const std::uint32_t sequence = frame.U32(1), size = frame.U16(6);
    if (size > kLongestFragment || !frame.Holds(kReliableHeader, size)) return 0;
    // Duplicates are acknowledged as well, since they may mean that the last acknowledgement was
    // lost.
    ack_needed_ = true;
    // The unsigned difference turns a sequence that was already delivered into a huge number, so
    // one test refuses both old fragments and those too far ahead.
    if (sequence - next_expected_ < kReceiveWindow) {
      held_.try_emplace(sequence, InFrame{frame.U8(5) != 0, CopyOf(frame.Slice(kReliableHeader, size))});
    }
    return kReliableHeader + size;
  }
  case kUnreliable: {
    const std::uint32_t size = frame.U16(1);
    if (size > kLongestUnreliable || !frame.Holds(kUnreliableHeader, size)) return 0;
    // With a full inbox the message is dropped, but its size is still returned so that the frames
    // after it are read.
    if (inbox_.size() < config_.maxQueued) inbox_.push_back({CopyOf(frame.Slice(kUnreliableHeader, size)), false});
    return kUnreliableHeader + size;
  }
  case kPing:
    if (!frame.Holds(0, kProbeSize)) return 0;
    ack_needed_ = true;
    if (pongs_.size() < kMostPongs) pongs_.push_back(frame.U64(1));
    return kProbeSize;
  case kPong:
    if (!frame.Holds(0, kProbeSize)) return 0;
    // A pong brings back our own ping's time, so the two clocks needn't agree. A time in the
    // future would make the subtraction wrap.
    if (const std::uint64_t sent = frame.U64(1); sent <= now && now - sent <= kLongestRoundTrip) {
      AddRoundTrip(static_cast<std::uint32_t>(now - sent));
    }
    return kProbeSize;
  case kClose:
    ended_ = CloseReason::PeerClosed;
    return 0;
  default:
    return 0;
  }
}

void Stream::AddRoundTrip(std::uint32_t sample) {
  const double time = sample;
  if (srtt_) {
    const double jitter = stats_.jitterMs;
    // This needs the old srtt_, so it comes before the update. After a first sample of 80, one of
    // 120 gives a variation of 40, an average of 85 and a resend time of 85 + 160 = 245 ms.
    rttvar_ = 0.75 * rttvar_ + 0.25 * std::abs(*srtt_ - time);
    srtt_ = 0.875 * *srtt_ + 0.125 * time;
    stats_.jitterMs = static_cast<std::uint32_t>(jitter + (std::abs(time - stats_.lastRttMs) - jitter) / 16 + 0.5);
  } else {
    srtt_ = time;
    rttvar_ = time / 2;
  }
  stats_.lastRttMs = sample;
  stats_.srttMs = static_cast<std::uint32_t>(*srtt_ + 0.5);
  rto_ms_ = std::clamp(static_cast<std::uint32_t>(*srtt_ + 4 * rttvar_), 100U, 2000U);
}

void Stream::deliverReliable() {
  // While the inbox is full, next_expected_ stands still, so the sender keeps its fragments and
  // its own queue limit slows it down.
  while (inbox_.size() < config_.maxQueued && ended_ != CloseReason::Invalid) {
    const auto next = held_.extract(next_expected_);
    // The next fragment is missing; partial_ keeps the start of the message until it comes.
    if (next.empty()) return;
    ++next_expected_;
    partial_.insert(partial_.end(), next.mapped().payload.begin(), next.mapped().payload.end());
    if (partial_.size() > kLongestReliable) {
      // Without this limit, a sender that always sets `more` could make partial_ grow without end.
      // The session sees the reason in FollowStream and closes.
      ended_ = CloseReason::Invalid;
    } else if (!next.mapped().more) {
      inbox_.push_back({std::exchange(partial_, {}), true});
    }
  }
}

} // namespace zorvnet
