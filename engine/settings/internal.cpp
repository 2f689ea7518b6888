/*
 * Turns the small pieces of text that settings are read from and written as into trimmed views,
 * quoted words and numbers.
 */
#include "engine/settings/internal.h"

#include "base/text.h"

namespace engine::settings {

std::string_view Trimmed(std::string_view text) {
  const std::size_t first = text.find_first_not_of(" \t");
  if (first == text.npos) return {};
  text.remove_prefix(first);
  // For a lone "\r" the search finds nothing, and npos + 1 wraps to 0, so the result is empty.
  return text.substr(0, text.find_last_not_of(" \t\r\n") + 1);
}

std::string Quoted(std::string_view text) { return '"' + std::string(text) + '"'; }

// The end must match too: "12px" fails although `out` is then already 12.
bool ParseWhole(std::string_view text, std::int32_t& out) {
  const char* const end = text.data() + text.size();
  return std::from_chars(text.data(), end, out) == std::from_chars_result{end, std::errc{}};
}

bool ParseWhole(std::string_view text, float& out) {
  const char* const end = text.data() + text.size();
  return port_mac::from_chars(text.data(), end, out) == std::from_chars_result{end, std::errc{}};
}

std::string FloatText(float value) {
  char text[32];
  return {text, std::to_chars(text, text + sizeof text, value).ptr};
}

} // namespace engine::settings
