#include "engine/net/basics.h"

#include "base/text.h"

#include <charconv>
#include <chrono>
#include <cstdlib>

namespace zorvnet {
namespace {

constexpr std::string_view kAlphabet = "23456789ABCDEFGHJKMNPQRSTUVWXYZ"; // none that looks like another
constexpr std::size_t kCodeLength = 6;

// Takes a number and the text behind it from the front.
template <typename Number>
bool TakeNumber(std::string_view& text, Number& number, std::string_view behind) {
  const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), number);
  text.remove_prefix(static_cast<std::size_t>(end - text.data()));
  if (problem != std::errc() || !text.starts_with(behind)) return false;
  text.remove_prefix(behind.size());
  return true;
}

} // namespace

Endpoint Endpoint::v4(std::uint8_t a, std::uint8_t b, std::uint8_t c, std::uint8_t d, std::uint16_t port) {
  return {.addr = {a, b, c, d}, .family = 4, .port = port};
}

bool Endpoint::parse(std::string_view text, Endpoint& out) {
  Endpoint read{.family = 4};
  for (std::size_t i = 0; i < 4; ++i) {
    if (!TakeNumber(text, read.addr[i], i < 3 ? "." : ":")) return false;
  }
  if (!TakeNumber(text, read.port, "") || !text.empty() || read.empty()) return false;
  out = read;
  return true;
}

std::string Endpoint::str() const {
  if (family == 4) return base::Fmt("%u.%u.%u.%u:%u", addr[0], addr[1], addr[2], addr[3], port);
  if (family != 6) return "(none)";
  std::string text;
  for (std::size_t i = 0; i < addr.size(); i += 2) text += base::Fmt("%c%02x%02x", i ? ':' : '[', addr[i], addr[i + 1]);
  return text + base::Fmt("]:%u", port);
}

std::string Endpoint::maskedStr() const {
  if (family == 4) return base::Fmt("%u.%u.x.x", addr[0], addr[1]);
  return family == 6 ? base::Fmt("%02x%02x:x:x:x", addr[0], addr[1]) : "(none)";
}

std::uint64_t nowMs() {
  using namespace std::chrono;
  return static_cast<std::uint64_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

void randomBytes(std::span<std::uint8_t> out) { arc4random_buf(out.data(), out.size()); }

std::uint32_t RandomNumber() { return arc4random(); }

std::string newRoomCode() {
  std::string code;
  while (code.size() < kCodeLength) code += kAlphabet[arc4random_uniform(kAlphabet.size())];
  return code;
}

std::string normalizeRoomCode(std::string_view typed) {
  std::string code;
  for (const char c : typed) {
    if (c == ' ' || c == '-' || c == '_') continue;
    const char capital = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    if (kAlphabet.find(capital) == std::string_view::npos || code.size() == kCodeLength) return "";
    code += capital;
  }
  return code.size() == kCodeLength ? code : "";
}

std::string formatRoomCode(std::string_view code) {
  std::string shown(code);
  if (code.size() == kCodeLength) shown.insert(kCodeLength / 2, "-");
  return shown;
}

} // namespace zorvnet
