/*
 * Turns version texts into lists of numbers and compares these from left to right; IsNewer rests
 * on CompareVersions, which rests on ParseVersion, so an unreadable text is never newer.
 */
#include "engine/update/version.h"

#include <charconv>

namespace engine::update {
namespace {

constexpr std::size_t kLongestVersion = 40;
constexpr std::size_t kMostParts = 4;

} // namespace

bool ParseVersion(std::string_view text, std::vector<std::uint32_t>& parts) {
  parts.clear();
  if (text.starts_with('v') || text.starts_with('V')) text.remove_prefix(1);
  if (text.size() > kLongestVersion) return false;
  const char* const end = text.data() + text.size();
  for (const char* at = text.data(); parts.size() < kMostParts; ++at) {
    std::uint32_t number = 0;
    const auto [next, error] = std::from_chars(at, end, number);
    if (error != std::errc{}) return false;
    parts.push_back(number);
    if (next == end) return true;
    if (*next != '.') return false;
    // Leaves `at` on the dot, which the loop's ++at then skips. "1." thus fails at its empty
    // second number.
    at = next;
  }
  return false;
}

int CompareVersions(std::string_view a, std::string_view b) {
  std::vector<std::uint32_t> parts_a, parts_b;
  if (!ParseVersion(a, parts_a) || !ParseVersion(b, parts_b)) return 0;
  parts_a.resize(kMostParts);
  parts_b.resize(kMostParts);
  return parts_a < parts_b ? -1 : parts_b < parts_a ? 1 : 0;
}

bool IsNewer(std::string_view a, std::string_view b) { return CompareVersions(a, b) > 0; }

} // namespace engine::update
