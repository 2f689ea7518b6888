/*
 * Wraps one IPv4 datagram socket and converts between Endpoint and the system's address structs.
 * open() must succeed before anything can be sent or received; until then those calls report
 * failure without asking the system. The name lookups are static and need no socket.
 */
#include "engine/net/udp.h"

#include "base/environment.h"
#include "base/text.h"

#include <charconv>
#include <cstring>
#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace zorvnet {
namespace {

sockaddr_in AddressOf(const Endpoint& endpoint) {
  sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(endpoint.port)};
  std::memcpy(&address.sin_addr, endpoint.addr.data(), sizeof address.sin_addr);
  return address;
}

Endpoint EndpointOf(const sockaddr_in& address) {
  Endpoint endpoint{.family = 4, .port = ntohs(address.sin_port)};
  std::memcpy(endpoint.addr.data(), &address.sin_addr, sizeof address.sin_addr);
  return endpoint;
}

sockaddr* Generic(sockaddr_in& address) { return reinterpret_cast<sockaddr*>(&address); }

} // namespace

double testLossPercent() {
  // Read once, at the first call; later changes to the variable have no effect. Text that isn't a
  // number leaves 0, which loses nothing.
  static const double percent = [] {
    const std::string text = base::Environment("ZORV_NET_TEST_LOSS");
    double number = 0;
    port_mac::from_chars(text.data(), text.data() + text.size(), number);
    return number;
  }();
  return percent;
}

bool UdpSocket::open(std::uint16_t port) {
  close();
  fd_ = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, IPPROTO_UDP);
  sockaddr_in address = AddressOf({.port = port});
  socklen_t size = sizeof address;
  // getsockname() replaces the requested port with the one really bound, which matters when 0 was
  // asked for.
  if (fd_ < 0 || bind(fd_, Generic(address), size) != 0 || getsockname(fd_, Generic(address), &size) != 0) {
    close();
    return false;
  }
  local_port_ = EndpointOf(address).port;
  return true;
}

void UdpSocket::close() {
  if (fd_ >= 0) ::close(fd_);
  fd_ = -1;
}

bool UdpSocket::sendTo(const Endpoint& to, base::ByteView bytes) const {
  if (fd_ < 0 || to.family != 4) return false;
  // The draw runs from 0.00 to 99.99, so a setting of 5 drops 500 of 10000 values. A dropped
  // datagram counts as sent, as the sender would see it on a bad line.
  if (testLossPercent() > 0 && testLossPercent() > RandomNumber() % 10000 / 100.0) return true;
  sockaddr_in address = AddressOf(to);
  return sendto(fd_, bytes.data(), bytes.size(), 0, Generic(address), sizeof address) == std::ssize(bytes);
}

int UdpSocket::recvFrom(Endpoint& from, std::span<std::uint8_t> buffer) const {
  sockaddr_in address{};
  socklen_t size = sizeof address;
  const ssize_t count = fd_ < 0 ? -1 : recvfrom(fd_, buffer.data(), buffer.size(), 0, Generic(address), &size);
  // A count of 0 is a real, empty datagram and has a sender too.
  if (count >= 0) from = EndpointOf(address);
  return static_cast<int>(count);
}

bool UdpSocket::waitReadable(int ms) const {
  pollfd wanted{.fd = fd_, .events = POLLIN};
  // An error on the socket also wakes poll(), so recvFrom() may still give -1 after a true.
  return fd_ >= 0 && poll(&wanted, 1, ms) > 0;
}

bool UdpSocket::resolve(const std::string& host, std::uint16_t port, Endpoint& out) {
  const addrinfo hints{.ai_family = AF_INET, .ai_socktype = SOCK_DGRAM};
  addrinfo* answers = nullptr;
  if (getaddrinfo(host.c_str(), nullptr, &hints, &answers) != 0) return false;
  // The first answer is taken. The cast holds because the hints ask for AF_INET alone.
  out = EndpointOf(*reinterpret_cast<const sockaddr_in*>(answers->ai_addr));
  out.port = port;
  freeaddrinfo(answers);
  return true;
}

bool UdpSocket::resolveHostPort(std::string_view text, Endpoint& out) {
  const std::size_t colon = text.rfind(':');
  if (colon == std::string_view::npos || colon == 0) return false;
  std::uint16_t port = 0;
  // Without digits, or with a number above 65535 such as 70000, port stays 0 and the text is
  // refused.
  std::from_chars(text.data() + colon + 1, text.data() + text.size(), port);
  return port != 0 && resolve(std::string(text.substr(0, colon)), port, out);
}

} // namespace zorvnet
