/*
 * Turns the states of a connection into fixed English text: sentences for the player, and short
 * names for phases and router kinds. The public MessageFor goes by the phase and hands over to one
 * of two private overloads, for the failure once the phase is Failed and for the close reason once
 * it is Closed. The results are string literals, so they are never null, stay valid for the whole
 * run and must not be freed.
 */
#include "engine/net/status.h"

namespace zorvnet {
namespace {

// There is no default, so that a compiler can warn when a new Failure has no sentence. None, or a
// value outside the enum, gives an empty text.
const char* MessageFor(Failure failure) {
  switch (failure) {
  case Failure::None:
    break;
  case Failure::BadRoomCode:
    return "That room code is not valid. Check the letters and numbers.";
  case Failure::NoSocket:
    return "This PC would not open a network port. Check the firewall or other programs.";
  case Failure::NoHelpers:
    return "Could not reach the public matchmaking servers. Check the internet connection or a firewall.";
  case Failure::NobodyCame:
    return "Nobody else showed up with this room code. Check that your friend typed the same code, and that you both "
           "started at about the same time.";
  case Failure::NoDirectPath:
    return "Found your friend but could not open a direct connection. One of your networks (router, VPN or mobile "
           "carrier) blocks it. Try turning a VPN off, or another network such as a phone hotspot.";
  case Failure::VersionDiffers:
    return "Your friend has a different online version. Both need the same version of the game.";
  }
  return "";
}

const char* MessageFor(CloseReason reason) {
  switch (reason) {
  case CloseReason::Local:
    return "Disconnected.";
  case CloseReason::PeerClosed:
    return "Your friend left.";
  case CloseReason::TimedOut:
    return "The connection was lost.";
  case CloseReason::Invalid:
    return "The connection was closed: your friend sent something invalid.";
  // Takes in None and HandshakeTimedOut, and any reason that is added without a sentence of its
  // own.
  default:
    return "Closed.";
  }
}

} // namespace

const char* phaseName(Phase phase) {
  // The order must match Phase in status.h: Connecting is 3 and finds "connecting". A phase put in
  // the middle needs its name at the same place.
  constexpr const char* kNames[] = {"idle",   "finding address", "waiting for friend", "connecting", "connected",
                                    "failed", "closed"};
  // The cast to unsigned leaves one bound to check, and a number past the end gives "?" instead of
  // a read outside the array.
  const auto number = static_cast<std::uint32_t>(phase);
  return number < std::size(kNames) ? kNames[number] : "?";
}

const char* natKindName(NatKind kind) {
  switch (kind) {
  case NatKind::SamePort:
    return "router keeps one outside port (good for connecting)";
  case NatKind::PortPerDestination:
    return "router uses a different outside port per destination (hard: VPN, mobile or strict network)";
  case NatKind::NoAnswer:
    return "no answer from the address helpers (UDP blocked, or offline)";
  // Unknown lands here, as does a kind without a text.
  default:
    return "unknown";
  }
}

const char* MessageFor(const ConnectionStatus& status) {
  switch (status.phase) {
  case Phase::Idle:
    break;
  case Phase::FindingAddress:
    return "Finding out how the internet sees this PC...";
  case Phase::WaitingForFriend:
    return "Waiting for your friend to join this room code...";
  case Phase::Connecting:
    return "Found your friend, opening the connection...";
  case Phase::Connected:
    return "Connected.";
  case Phase::Failed:
    // The argument's type picks the overload, so this gives the text for a Failure and the line
    // for Closed the one for a CloseReason.
    return MessageFor(status.failure);
  case Phase::Closed:
    return MessageFor(status.closeReason);
  }
  return "";
}

} // namespace zorvnet
