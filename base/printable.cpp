#include "base/printable.h"

#include <algorithm>

namespace base {
namespace {

bool IsControl(char c) { return static_cast<unsigned char>(c) < 0x20 || c == 0x7F; }
bool ContinuesCharacter(char c) { return (c & 0xC0) == 0x80; }

} // namespace

std::string_view StartOf(std::string_view text, std::size_t most) {
  constexpr int kMostContinuing = 3;
  if (text.size() <= most) return text;
  for (int i = 0; i < kMostContinuing && most > 0 && ContinuesCharacter(text[most]); ++i) --most;
  return text.substr(0, most);
}

std::string Printable(std::string_view text, std::size_t most) {
  std::string line(StartOf(text, most));
  std::ranges::replace_if(line, IsControl, '?');
  if (text.size() > most) line += "...";
  return line;
}

} // namespace base
