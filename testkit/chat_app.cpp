/*
 * Plays the listening side of a local socket that serves one caller at a time. Each message is an
 * opcode and a text length, both 32-bit little-endian, and then the text. Accept has to succeed
 * before messages can pass. A broken message or a failed send ends the connection, and Accept can
 * then take the next caller.
 */
#include "testkit/chat_app.h"

#include "base/bytes.h"

#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <array>

namespace testkit {
namespace {

bool Readable(int socket, std::chrono::milliseconds wait) {
  pollfd wanted = {socket, POLLIN, 0};
  return poll(&wanted, 1, static_cast<int>(wait.count())) > 0;
}

// MSG_WAITALL gathers a message that arrives in pieces. A short count, as when the caller leaves
// midway, is a failure.
bool ReadAll(int socket, void* out, std::size_t size) {
  return size == 0 || recv(socket, out, size, MSG_WAITALL) == static_cast<ssize_t>(size);
}

} // namespace

ChatApp::ChatApp(const std::filesystem::path& socket_path) : path_(socket_path) {
  const std::string path = socket_path.string();
  sockaddr_un address{};
  address.sun_family = AF_UNIX;
  // Leaves the last byte zero, so that a path cut to fit still ends.
  std::copy_n(path.begin(), std::min(path.size(), sizeof address.sun_path - 1), address.sun_path);
  // bind fails on a path that exists.
  unlink(path.c_str());
  listener_ = socket(AF_UNIX, SOCK_STREAM, 0);
  bind(listener_, reinterpret_cast<const sockaddr*>(&address), sizeof address);
  listen(listener_, 1);
}

ChatApp::~ChatApp() {
  HangUp();
  close(listener_);
  unlink(path_.c_str());
}

bool ChatApp::Accept(std::chrono::milliseconds wait) {
  HangUp();
  if (Readable(listener_, wait)) peer_ = accept(listener_, nullptr, nullptr);
  return connected();
}

std::optional<ChatApp::Message> ChatApp::Receive(std::chrono::milliseconds wait) {
  if (!connected() || !Readable(peer_, wait)) return std::nullopt;
  std::array<std::uint8_t, 8> header{};
  if (ReadAll(peer_, header.data(), header.size())) {
    const base::LittleEndian in(header);
    Message message = {in.U32(0), std::string(in.U32(4), '\0')};
    if (ReadAll(peer_, message.text.data(), message.text.size())) return message;
  }
  // After half a message the next header can't be found, so the connection is dropped. A mere
  // timeout above keeps it.
  HangUp();
  return std::nullopt;
}

void ChatApp::Send(std::uint32_t opcode, const std::string& text) {
  base::LittleEndianWriter out;
  out.U32(opcode).U32(static_cast<std::uint32_t>(text.size())).Text(text);
  // Without MSG_NOSIGNAL, writing to a caller that has gone would raise SIGPIPE and end the
  // process.
  if (send(peer_, out.bytes().data(), out.size(), MSG_NOSIGNAL) < 0) HangUp();
}

void ChatApp::HangUp() {
  if (connected()) close(peer_);
  peer_ = -1;
}

} // namespace testkit
