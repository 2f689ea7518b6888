// Stands in for the chat app that shows the player's status: listens on a Unix socket and does as it is told.
#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

namespace testkit {

class ChatApp {
public:
  enum Opcode : std::uint32_t { kHandshake, kFrame, kClose, kPing, kPong };
  struct Message {
    std::uint32_t opcode = kFrame;
    std::string text;
  };

  // Removes an older socket of that name.
  explicit ChatApp(const std::filesystem::path& socket);
  ~ChatApp();
  ChatApp(const ChatApp&) = delete;
  ChatApp& operator=(const ChatApp&) = delete;

  // Waits for somebody to call and hang on; false when nobody does.
  bool Accept(std::chrono::milliseconds wait);
  // Returns nothing when no message comes in time, or when the other side is gone.
  std::optional<Message> Receive(std::chrono::milliseconds wait);
  void Send(std::uint32_t opcode, const std::string& text);
  void HangUp();

  bool connected() const { return peer_ >= 0; }

private:
  std::filesystem::path path_;
  int listener_ = -1;
  int peer_ = -1;
};

} // namespace testkit
