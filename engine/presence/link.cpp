/*
 * Moves frames over a Unix socket that never blocks by itself: each wait goes through `WaitFor`,
 * which has a deadline. A frame is the opcode and the length of the text, both as 32-bit
 * little-endian numbers, followed by the text. After a broken read or a failed send the stream may
 * stop in the middle of a frame, and the link doesn't close itself, so the caller must do it.
 */
#include "engine/presence/link.h"

#include "base/bytes.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>

namespace engine::presence {
namespace {

constexpr std::uint32_t kLongestFrame = 65536;
constexpr std::size_t kHeaderSize = 8;

// These only mean that nothing could be moved just now; other errors end the transfer.
bool MayGoOn(int error) { return error == EAGAIN || error == EWOULDBLOCK || error == EINTR; }

} // namespace

int Link::Open(const std::string& path) {
  constexpr std::size_t kLongestPath = 103; // some systems take no longer one
  if (path.size() > kLongestPath) return ENOENT;
  // Zeroed, so the copied path has its ending zero.
  sockaddr_un address{};
  address.sun_family = AF_UNIX;
  std::copy(path.begin(), path.end(), address.sun_path);

  Close();
  socket_ = socket(AF_UNIX, SOCK_STREAM, 0);
  if (socket_ < 0) return errno;
  fcntl(socket_, F_SETFD, FD_CLOEXEC);
  // Set before connecting, so `connect` can't block either.
  fcntl(socket_, F_SETFL, O_NONBLOCK);
  if (connect(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return 0;
  // Kept aside, because closing may change `errno`.
  const int error = errno;
  Close();
  return error;
}

void Link::Close() {
  if (socket_ >= 0) close(socket_);
  socket_ = -1;
}

// False when the time is up first.
bool Link::WaitFor(short event, Clock::time_point deadline) const {
  for (;;) {
    // Rounded up, or the last 0.4 ms would become 0 and the wait would end early. A deadline
    // already past gives 0, which still asks once without waiting.
    const auto left = std::chrono::ceil<milliseconds>(deadline - Clock::now());
    pollfd wanted = {socket_, event, 0};
    const int ready = poll(&wanted, 1, static_cast<int>(std::max(left, milliseconds(0)).count()));
    // Also true when the other side has hung up; the transfer that follows finds that out.
    if (ready > 0) return true;
    if (ready == 0 || errno != EINTR) return false;
  }
}

bool Link::ReadAll(std::span<char> out) {
  const Clock::time_point deadline = Clock::now() + patience_;
  while (!out.empty()) {
    if (!WaitFor(POLLIN, deadline)) return false;
    const ssize_t count = recv(socket_, out.data(), out.size(), 0);
    // A count of 0 means that the other side has closed the connection.
    if (count == 0 || (count < 0 && !MayGoOn(errno))) return false;
    if (count > 0) out = out.subspan(static_cast<std::size_t>(count));
  }
  return true;
}

Link::Result Link::Read(Frame& frame, milliseconds wait) {
  // Nothing has been taken yet, so the caller may simply ask again later. From here on, a missing
  // part makes the link broken.
  if (!WaitFor(POLLIN, Clock::now() + wait)) return Result::kNothing;
  std::array<char, kHeaderSize> header{};
  if (!ReadAll(header)) return Result::kBroken;
  const base::LittleEndian in({reinterpret_cast<const std::uint8_t*>(header.data()), header.size()});
  frame.opcode = static_cast<Opcode>(in.U32(0));
  // Checked before the text is given its memory.
  if (in.U32(4) > kLongestFrame) return Result::kBroken;
  frame.text.resize(in.U32(4));
  return ReadAll(frame.text) ? Result::kFrame : Result::kBroken;
}

bool Link::Send(Opcode opcode, const std::string& text) {
  const Clock::time_point deadline = Clock::now() + patience_;
  base::LittleEndianWriter out;
  // `kPong` with "hi" becomes the bytes 4 0 0 0, 2 0 0 0, then the two letters.
  out.U32(static_cast<std::uint32_t>(opcode)).U32(static_cast<std::uint32_t>(text.size())).Text(text);
  for (base::ByteView rest = out.bytes(); !rest.empty();) {
    if (!WaitFor(POLLOUT, deadline)) return false;
    // A closed connection has to give an error here and not a signal that ends the program.
    const ssize_t count = send(socket_, rest.data(), rest.size(), MSG_NOSIGNAL);
    if (count < 0 && !MayGoOn(errno)) return false;
    if (count > 0) rest = rest.subspan(static_cast<std::size_t>(count));
  }
  return true;
}

} // namespace engine::presence
