/*
 * Reads whole files in two ways, one that throws with the system's reason and one that gives empty
 * content, and prepares texts for writing. With the second way a caller can't tell an empty file
 * from an unreadable one.
 */
#include "engine/formats/n3ds/support/files.h"

#include "base/files.h"

namespace n3ds {
namespace {

constexpr std::uint64_t kLargestFile = 256 << 20;

// `error` is a reference because the read that fills it is another argument of the same call. A
// `role` brings its own blank at the end.
template <typename Content>
Content or_unreadable(std::optional<Content> content, const std::filesystem::path& path, const std::error_code& error,
                      std::string_view role = "") {
  if (!content) throw Fail("cannot read " + std::string(role) + path.string() + " (" + error.message() + ")");
  return std::move(*content);
}

} // namespace

std::string read_text(const std::filesystem::path& path, std::string_view role) {
  std::error_code error;
  return or_unreadable(base::ReadTextFile(path, kLargestFile, error), path, error, role);
}

base::Bytes read_bytes(const std::filesystem::path& path) {
  std::error_code error;
  return or_unreadable(base::ReadFile(path, kLargestFile, error), path, error);
}

std::string text_or_empty(const std::filesystem::path& path) {
  std::error_code error;
  return base::ReadTextFile(path, kLargestFile, error).value_or("");
}

base::Bytes bytes_or_empty(const std::filesystem::path& path) {
  std::error_code error;
  return base::ReadFile(path, kLargestFile, error).value_or(base::Bytes{});
}

std::string jesc(std::string_view text) {
  std::string escaped;
  for (const char c : text) {
    if (c == '"' || c == '\\') escaped += '\\';
    // Without the cast, bytes from 0x80 up could count as negative and turn into blanks, which
    // would destroy UTF-8 text.
    escaped += static_cast<unsigned char>(c) < ' ' ? ' ' : c;
  }
  return escaped;
}

std::string eolfix(std::string_view text, bool crlf) {
  std::string fixed;
  fixed.reserve(text.size());
  for (const char c : text) {
    // Expects bare line feeds: "\r\n" would become "\r\r\n".
    if (crlf && c == '\n') fixed += '\r';
    fixed += c;
  }
  return fixed;
}

} // namespace n3ds
