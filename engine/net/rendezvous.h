// Makes and reads the packets of the public helper servers: STUN (RFC 5389) tells a player's address, and trackers (BEP
// 15) tell who else has named the same room. A parser that says false has changed nothing.
#pragma once

#include "engine/net/basics.h"
#include "engine/net/crypto.h"

#include <vector>

namespace zorvnet {

using StunTransaction = std::array<std::uint8_t, 12>;
using PeerId = std::array<std::uint8_t, 20>;

base::Bytes stunBuildRequest(const StunTransaction& transaction);
bool looksLikeStun(base::ByteView packet);
bool stunParseResponse(base::ByteView packet, const StunTransaction& transaction, Endpoint& own);

enum class TrackerEvent : std::uint32_t { None = 0, Started = 2, Stopped = 3 };

base::Bytes trackerBuildConnect(std::uint32_t transaction);
bool trackerParseConnect(base::ByteView packet, std::uint32_t transaction, std::uint64_t& connection);

base::Bytes trackerBuildAnnounce(std::uint64_t connection, std::uint32_t transaction, const Infohash& room,
                                 const PeerId& peer, TrackerEvent event, std::uint32_t key, std::uint16_t port);
// Takes at most 100 peers.
bool trackerParseAnnounce(base::ByteView packet, std::uint32_t transaction, std::uint32_t& interval,
                          std::vector<Endpoint>& peers);

// Tells what a tracker answers to: 0 connect, 1 announce, 3 an error. -1 for any other packet.
int trackerPeekAction(base::ByteView packet, std::uint32_t& transaction);

} // namespace zorvnet
