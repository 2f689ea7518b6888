/*
 * Turns names into the forms used for lookup and output; only ASCII letters change case, and other
 * bytes pass through `upper_case` as they are.
 */
#include "engine/formats/cmr/rows/names.h"

#include "base/text.h"
#include "engine/formats/cmr/fail.h"

#include <algorithm>

namespace cmr {

std::string norm(std::string_view name) {
  const std::string upper = upper_case(name);
  std::string key;
  for (std::size_t i = 0; i < upper.size(); ++i) {
    const char c = upper[i];
    if ((c >= 'A' && c <= 'Z') || base::IsDigit(c)) key += c;
    // The first byte of é adds one E and the second adds nothing: "Café 2" gives CAFE2. The index
    // fits both strings because `upper_case` keeps the length.
    if (name.substr(i).starts_with("\xC3\xA9")) key += 'E';
  }
  return key;
}

int port_move_named(const std::map<std::string, int>& moves, const std::string& name) {
  const auto found = moves.find(norm(name));
  if (found == moves.end()) throw Fail("no ZORV move named " + name);
  return found->second;
}

std::string upper_case(std::string_view name) {
  std::string upper(name);
  for (char& c : upper) {
    if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
  }
  return upper;
}

std::string underscored(std::string_view name) {
  std::string word(name);
  std::ranges::replace(word, ' ', '_');
  return word;
}

} // namespace cmr
