// Says what the player is doing, and writes the messages that tell the chat client of it.
#pragma once

#include <cstdint>
#include <string>

namespace engine::presence {

struct Activity {
  std::string details; // the first line
  std::string state;   // the second line
  std::string large_image;
  std::string large_text; // shown over the picture
  std::string small_image;
  std::string small_text;
  std::int64_t start = 0; // in Unix seconds; with 0 no time is shown

  bool operator==(const Activity&) const = default;
};

std::string BuildHandshake(const std::string& client_id);
std::string BuildSetActivity(const Activity& activity, std::uint32_t pid, std::uint32_t nonce);
std::string BuildClearActivity(std::uint32_t pid, std::uint32_t nonce);

} // namespace engine::presence
