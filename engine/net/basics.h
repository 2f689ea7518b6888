// Holds what all layers of the online stack share: addresses, the clock, chance, and the code by which two players
// meet.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace zorvnet {

struct Endpoint {
  std::array<std::uint8_t, 16> addr{}; // an IPv4 address takes the first four
  std::uint8_t family = 0;             // 4 or 6; 0 for none
  std::uint16_t port = 0;

  static Endpoint v4(std::uint8_t a, std::uint8_t b, std::uint8_t c, std::uint8_t d, std::uint16_t port);
  // Takes "203.0.113.7:40000" and nothing else; `out` changes only then.
  static bool parse(std::string_view text, Endpoint& out);

  bool empty() const { return family == 0 || port == 0; }
  std::string str() const;
  // Gives a text that a player may show to others: without the host's part and the port.
  std::string maskedStr() const;

  bool operator==(const Endpoint&) const = default;
};

// Gives a time of which only differences mean anything.
std::uint64_t nowMs();

// Fills `out` from the system's secure generator.
void randomBytes(std::span<std::uint8_t> out);
std::uint32_t RandomNumber();

std::string newRoomCode();
// Gives the six characters of a code that was typed in any case and with separators; empty when it is none.
std::string normalizeRoomCode(std::string_view typed);
// Writes "ABC-DEF"; a text of another length stays as it is.
std::string formatRoomCode(std::string_view code);

} // namespace zorvnet
