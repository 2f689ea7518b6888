// Connects to the chat client: sends and reads frames of an opcode and a text, over a Unix socket.
#pragma once

#include <chrono>
#include <cstdint>
#include <span>
#include <string>

namespace engine::presence {

using std::chrono::milliseconds;

enum class Opcode : std::uint32_t { kHandshake, kFrame, kClose, kPing, kPong };

struct Frame {
  Opcode opcode = Opcode::kFrame; // may be a number without a name here
  std::string text;
};

class Link {
public:
  enum class Result { kFrame, kNothing, kBroken };

  // `patience` is how long the rest of a frame may take once it has begun, in both directions.
  explicit Link(milliseconds patience) : patience_(patience) {}
  ~Link() { Close(); }
  Link(const Link&) = delete;
  Link& operator=(const Link&) = delete;

  // Gives the error number, or 0. A path that is too long for a socket counts as missing.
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
