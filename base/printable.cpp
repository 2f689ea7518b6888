#include "base/printable.h"

#include <algorithm>

namespace base {
namespace {

bool IsControl(char c) { return static_cast<unsigned char>(c) < 0x20 || c == 0x7F; }
bool ContinuesCharacter(char c) { return (c & 0xC0) == 0x80; }

} // namespace

std::string Printable(std::string_view text, std::size_t most) {
  constexpr int kMostContinuing = 3;
  const bool is_cut = text.size() > most;
  for (int i = 0; is_cut && i < kMostContinuing && most > 0 && ContinuesCharacter(text[most]); ++i) --most;
  std::string line(text.substr(0, most));
  std::ranges::replace_if(line, IsControl, '?');
  if (is_cut) line += "...";
  return line;
}

} // namespace base
