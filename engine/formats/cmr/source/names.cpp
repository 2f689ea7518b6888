#include "engine/formats/cmr/source/names.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <limits>

namespace cmr {

std::string model_key(std::string_view name) { return std::string(name.substr(0, name.find(':'))); }

int leading_number(std::string_view text) {
  using Limits = std::numeric_limits<int>;
  const long long number = std::strtoll(std::string(text).c_str(), nullptr, 10);
  return static_cast<int>(std::clamp<long long>(number, Limits::min(), Limits::max()));
}

std::optional<int> archive_number(std::string_view archive) {
  constexpr std::string_view kPrefix = "pkx_";
  if (!archive.starts_with(kPrefix) || archive == kPrefix) return std::nullopt;
  return leading_number(archive.substr(kPrefix.size()));
}

bool is_plain_file_name(std::string_view name) {
  constexpr std::size_t kLongest = 200; // leaves room for what is put around it
  if (name.empty() || name.size() > kLongest || name == "." || name == "..") return false;
  return std::ranges::none_of(name, [](unsigned char c) { return c < ' ' || c == '/' || c == '\\'; });
}

bool stays_below(std::string_view path) {
  if (path.empty() || path.starts_with('/') || path.find('\0') != path.npos) return false;
  const std::filesystem::path parts(path);
  return std::find(parts.begin(), parts.end(), "..") == parts.end();
}

std::string collapse(std::string_view text) {
  std::string words;
  for (std::size_t start = 0; (start = text.find_first_not_of(kWhiteSpace, start)) != text.npos;) {
    const std::size_t end = text.find_first_of(kWhiteSpace, start);
    if (!words.empty()) words += ' ';
    words += text.substr(start, end - start);
    start = end;
  }
  return words;
}

} // namespace cmr
