// Sends and receives datagrams over IPv4 on a socket that never blocks, and looks names up.
#pragma once

#include "base/bytes.h"
#include "engine/net/basics.h"

namespace zorvnet {

// Gives the share of outgoing datagrams that ZORV_NET_TEST_LOSS throws away, to try out a bad line on a good one.
double testLossPercent();

class UdpSocket {
public:
  UdpSocket() = default;
  ~UdpSocket() { close(); }
  UdpSocket(const UdpSocket&) = delete;
  UdpSocket& operator=(const UdpSocket&) = delete;

  // With port 0 the system chooses one.
  bool open(std::uint16_t port);
  void close();
  std::uint16_t localPort() const { return local_port_; }

  // True when the system took all of the bytes.
  bool sendTo(const Endpoint& to, base::ByteView bytes) const;
  // Gives the size of the next datagram, cut to the buffer; -1 when none is waiting.
  int recvFrom(Endpoint& from, std::span<std::uint8_t> buffer) const;
  bool waitReadable(int ms) const;

  // Both block for as long as the system's resolver takes. The second takes "host:port".
  static bool resolve(const std::string& host, std::uint16_t port, Endpoint& out);
  static bool resolveHostPort(std::string_view text, Endpoint& out);

private:
  int fd_ = -1;
  std::uint16_t local_port_ = 0;
};

} // namespace zorvnet
