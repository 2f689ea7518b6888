/*
 * Builds requests to STUN servers and trackers as big-endian bytes and reads what comes back,
 * keeping no state between calls. The caller remembers the transaction it sent and hands it to the
 * parser, which refuses a reply that carries another one. With a tracker the connect exchange has
 * to come first, because an announce must carry the connection number that the connect reply
 * gives.
 */
#include "engine/net/rendezvous.h"

#include <algorithm>

namespace zorvnet {
namespace {

constexpr std::uint32_t kCookie = 0x2112A442;
constexpr std::uint16_t kBindingRequest = 0x0001, kBindingSuccess = 0x0101;
constexpr std::uint16_t kMappedAddress = 0x0001, kXorMappedAddress = 0x0020;
constexpr std::uint64_t kStunHeader = 20, kAttributeHeader = 4;

constexpr std::uint64_t kTrackerProtocol = 0x41727101980;
constexpr std::uint32_t kConnect = 0, kAnnounce = 1, kError = 3;
constexpr std::uint32_t kPeersWanted = 20;
constexpr std::size_t kMostPeers = 100;

Endpoint EndpointOf(std::uint32_t address, std::uint32_t port) {
  Endpoint endpoint{.family = 4, .port = static_cast<std::uint16_t>(port)};
  base::PutNumber<std::endian::big>(endpoint.addr, 0, address);
  return endpoint;
}

// Gives no address when the attributes name none, or one of them is cut.
Endpoint AddressIn(const base::BigEndian& attributes) {
  Endpoint mapped;
  // An attribute is a 2-byte type, a 2-byte size and a value padded to a multiple of 4, so a
  // 5-byte value moves `at` by 4 + 8 = 12.
  for (std::uint64_t at = 0; attributes.Holds(at, kAttributeHeader);) {
    const std::uint16_t type = attributes.U16(at);
    const std::uint64_t size = attributes.U16(at + 2);
    if (!attributes.Holds(at + kAttributeHeader, size)) return {};
    const base::BigEndian value(attributes.Slice(at + kAttributeHeader, size));
    const bool is_ipv4 = size >= 8 && value.U8(1) == 1;
    // The XOR form wins at once; a plain address is only kept in case no XOR one follows. The
    // shift binds tighter than ^, so the port is mixed with the cookie's upper half, 0x2112.
    if (is_ipv4 && type == kXorMappedAddress) return EndpointOf(value.U32(4) ^ kCookie, value.U16(2) ^ kCookie >> 16);
    if (is_ipv4 && type == kMappedAddress) mapped = EndpointOf(value.U32(4), value.U16(2));
    at += kAttributeHeader + base::RoundUp(size, 4);
  }
  return mapped;
}

// The size is tested first, so the two reads stay inside the packet as long as least_size is 8 or
// more.
bool Answers(const base::BigEndian& in, std::uint32_t action, std::uint32_t transaction, std::uint64_t least_size) {
  return in.Holds(0, least_size) && in.U32(0) == action && in.U32(4) == transaction;
}

} // namespace

base::Bytes stunBuildRequest(const StunTransaction& transaction) {
  return base::BigEndianWriter().U16(kBindingRequest).U16(0).U32(kCookie).Add(transaction).Take();
}

bool looksLikeStun(base::ByteView packet) {
  // STUN keeps the top two bits of the first byte zero, while a session's packets start with 0xA1
  // to 0xA3, so neither passes for the other.
  return packet.size() >= kStunHeader && packet[0] < 64 && base::BigEndian(packet).U32(4) == kCookie;
}

bool stunParseResponse(base::ByteView packet, const StunTransaction& transaction, Endpoint& own) {
  const base::BigEndian in(packet);
  if (!looksLikeStun(packet) || in.U16(0) != kBindingSuccess) return false;
  // The size that the header names must really have arrived; bytes beyond it are ignored.
  if (!std::ranges::equal(in.Slice(8, transaction.size()), transaction) || !in.Holds(kStunHeader, in.U16(2)))
    return false;
  const Endpoint address = AddressIn(base::BigEndian(in.Slice(kStunHeader, in.U16(2))));
  if (address.empty()) return false;
  own = address;
  return true;
}

base::Bytes trackerBuildConnect(std::uint32_t transaction) {
  return base::BigEndianWriter().U64(kTrackerProtocol).U32(kConnect).U32(transaction).Take();
}

bool trackerParseConnect(base::ByteView packet, std::uint32_t transaction, std::uint64_t& connection) {
  const base::BigEndian in(packet);
  if (!Answers(in, kConnect, transaction, 16)) return false;
  connection = in.U64(8);
  return true;
}

base::Bytes trackerBuildAnnounce(std::uint64_t connection, std::uint32_t transaction, const Infohash& room,
                                 const PeerId& peer, TrackerEvent event, std::uint32_t key, std::uint16_t port) {
  // Trackers take a peer with nothing left for a seed, so 1 makes the player count as one who
  // still needs others.
  constexpr std::uint64_t kDownloaded = 0, kLeft = 1, kUploaded = 0;
  constexpr std::uint32_t kSendersAddress = 0;
  base::BigEndianWriter out;
  out.U64(connection).U32(kAnnounce).U32(transaction).Add(room).Add(peer).U64(kDownloaded).U64(kLeft).U64(kUploaded);
  return out.U32(static_cast<std::uint32_t>(event)).U32(kSendersAddress).U32(key).U32(kPeersWanted).U16(port).Take();
}

bool trackerParseAnnounce(base::ByteView packet, std::uint32_t transaction, std::uint32_t& interval,
                          std::vector<Endpoint>& peers) {
  constexpr std::uint64_t kFirstPeer = 20, kPeerSize = 6;
  const base::BigEndian in(packet);
  if (!Answers(in, kAnnounce, transaction, kFirstPeer)) return false;
  interval = in.U32(8);
  peers.clear();
  // A 32-byte reply holds (32 - 20) / 6 = 2 peers, and a cut one at the end is ignored. Empty
  // endpoints don't count towards the limit.
  for (std::uint64_t at = kFirstPeer; in.Holds(at, kPeerSize) && peers.size() < kMostPeers; at += kPeerSize) {
    if (const Endpoint peer = EndpointOf(in.U32(at), in.U16(at + 4)); !peer.empty()) peers.push_back(peer);
  }
  return true;
}

int trackerPeekAction(base::ByteView packet, std::uint32_t& transaction) {
  const base::BigEndian in(packet);
  if (!in.Holds(0, 8)) return -1;
  // Set for any packet of at least 8 bytes, even when the action then proves unknown and the
  // result is -1.
  transaction = in.U32(4);
  const std::uint32_t action = in.U32(0);
  return action == kConnect || action == kAnnounce || action == kError ? static_cast<int>(action) : -1;
}

} // namespace zorvnet
