#include "launcher/sys/text.h"

#include "base/files.h"
#include "base/text.h"
#include "launcher/sys/sys.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>

namespace launcher {
namespace {

namespace fs = std::filesystem;
using engine::i18n::TrLater;

std::string_view WithoutSpaces(std::string_view text) {
  const std::size_t first = std::min(text.find_first_not_of(' '), text.size());
  return text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

std::string ReadSmallFile(const std::filesystem::path& file) {
  constexpr std::uint64_t kLongest = 1 << 16;
  std::error_code error;
  return base::ReadTextFile(file, kLongest, error).value_or("");
}

} // namespace

void Log(const std::string& text) {
  std::fprintf(stderr, "[launcher] %s\n", text.c_str());
  std::fflush(stderr);
}

std::vector<std::string> Split(std::string_view text, char separator) {
  std::vector<std::string> pieces;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(separator), text.size());
    const std::string_view piece = WithoutSpaces(text.substr(0, end));
    if (!piece.empty()) pieces.emplace_back(piece);
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return pieces;
}

std::string FirstLine(const std::filesystem::path& file) {
  std::string text = ReadSmallFile(file);
  text.resize(std::min(text.find_first_of("\r\n"), text.size()));
  return text;
}

std::vector<std::string> LinesIn(const std::filesystem::path& file) {
  std::vector<std::string> lines = Split(ReadSmallFile(file), '\n');
  for (std::string& line : lines) line.erase(line.find_last_not_of("\r ") + 1);
  std::erase(lines, "");
  return lines;
}

std::string SafeId(std::string id) {
  std::erase_if(id, [](unsigned char c) { return !(c < 0x80 && std::isalnum(c)) && c != '_' && c != '-'; });
  return id;
}

std::string HexId(unsigned value) { return base::Fmt("%08X", value); }

bool HasEnding(const fs::path& file) {
  const std::string ending = file.extension().string();
  return ending.size() > 1 && std::isalpha(static_cast<unsigned char>(ending[1])) != 0;
}

fs::path FreeName(const fs::path& name, const std::string& ending) {
  fs::path free = name.string() + ending;
  std::error_code error;
  const auto is_taken = [&] { return fs::exists(fs::symlink_status(free, error)); }; // by a link to nothing too
  for (int number = 2; is_taken(); ++number) free = base::Fmt("%s (%d)%s", name.c_str(), number, ending.c_str());
  return free;
}

fs::path WithEnding(const fs::path& name, const std::string& ending) {
  return HasEnding(name) ? name : FreeName(name, ending);
}

engine::i18n::Text SysWord(const char* word) {
  for (const char* known : {TrLater("the trash"), TrLater("user name"), TrLater("applications menu")}) {
    if (std::string_view(word) == known) return engine::i18n::Text::OfKey(known);
  }
  return std::string(word);
}

std::string ProgramsName() { return SysWord(sys::ProgramsFolderName()).Words(); }

} // namespace launcher
