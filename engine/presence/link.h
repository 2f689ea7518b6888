// The connection to the chat client: frames of an opcode and a text, over a Unix socket.
#pragma once

#include <chrono>
#include <cstdint>
#include <span>
#include <string>

namespace engine::presence {

using std::chrono::milliseconds;

enum class Opcode : std::uint32_t { kHandshake, kFrame, kClose, kPing, kPong };

struct Frame {
  Opcode opcode = Opcode::kFrame; // may be one that has no name
  std::string text;
};

class Link {
public:
  enum class Result { kFrame, kNothing, kBroken };

  // `patience` is for the rest of a frame that has begun, either way.
  explicit Link(milliseconds patience) : patience_(patience) {}
  ~Link() { Close(); }
  Link(const Link&) = delete;
  Link& operator=(const Link&) = delete;

  // The error number, or 0. Paths that are too long for a socket have none: they count as missing.
  int Open(const std::string& path);
  void Close();
  bool IsOpen() const { return socket_ >= 0; }

  Result Read(Frame& frame, milliseconds wait);
  bool Send(Opcode opcode, const std::string& text);

private:
  using Clock = std::chrono::steady_clock;

  bool WaitFor(short event, Clock::time_point deadline) const;
  bool ReadAll(std::span<char> out);

  milliseconds patience_;
  int socket_ = -1;
};

} // namespace engine::presence
