#include "engine/formats/n3ds/support/files.h"

#include "base/files.h"
#include "engine/formats/cmr/support/output_folder.h"

namespace n3ds {
namespace {

constexpr std::uint64_t kLargestFile = 256 << 20;

template <typename Content>
Content or_unreadable(std::optional<Content> content, const std::filesystem::path& path, const std::error_code& error) {
  if (!content) throw Fail("cannot read " + path.string() + " (" + error.message() + ")");
  return std::move(*content);
}

} // namespace

void spit(const std::filesystem::path& path, base::ByteView bytes) {
  const std::error_code error = cmr::try_write_file(path, bytes);
  if (error) throw WriteFailed("cannot write " + path.string() + " (" + error.message() + ")");
}

void write_all(const std::filesystem::path& path, std::string_view text) {
  spit(path, {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
}

std::string read_text(const std::filesystem::path& path) {
  std::error_code error;
  return or_unreadable(base::ReadTextFile(path, kLargestFile, error), path, error);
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
    escaped += static_cast<unsigned char>(c) < ' ' ? ' ' : c;
  }
  return escaped;
}

std::string eolfix(std::string_view text, bool crlf) {
  std::string fixed;
  fixed.reserve(text.size());
  for (const char c : text) {
    if (crlf && c == '\n') fixed += '\r';
    fixed += c;
  }
  return fixed;
}

} // namespace n3ds
