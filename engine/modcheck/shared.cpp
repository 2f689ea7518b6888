/*
 * Does the small jobs behind checking mods: it formats text, reads whole files up to a limit,
 * continues checksums through zlib and splits reader errors, with no state kept between calls.
 */
#include "engine/modcheck/shared.h"

#include "base/files.h"

#include <zlib.h>

#include <array>
#include <charconv>
#include <cstdarg>
#include <cstdio>

namespace engine::modcheck {

std::string Fmt(const char* format, ...) {
  std::array<char, 2048> text{};
  std::va_list values;
  va_start(values, format);
  // Ends the text with a zero even when it cuts, so the array can be returned as a string.
  std::vsnprintf(text.data(), text.size(), format, values);
  va_end(values);
  return text.data();
}

std::string PathText(const std::filesystem::path& path) { return path.generic_string(); }

bool ReadFileBytes(const std::filesystem::path& path, base::Bytes& out, std::uint64_t most) {
  std::error_code error;
  std::optional<base::Bytes> content = base::ReadFile(path, most, error);
  if (!content) return false;
  out = std::move(*content);
  return true;
}

std::uint32_t Crc32(const void* bytes, std::size_t count, std::uint32_t before) {
  return static_cast<std::uint32_t>(crc32_z(before, static_cast<const Bytef*>(bytes), count));
}

std::int32_t SplitReaderError(const std::string& error, std::string& message) {
  constexpr std::string_view kStart = "line ";
  message = error;
  const std::size_t colon = error.find(": ");
  if (!error.starts_with(kStart) || colon == std::string::npos) return 0;
  message = error.substr(colon + 2);
  std::int32_t line = 0;
  std::from_chars(error.data() + kStart.size(), error.data() + colon, line);
  return line;
}

} // namespace engine::modcheck
