// Takes the player's name out of texts that are for others. Only whole names at places where they mean the player go,
// so that words which happen to contain the name survive.
#include "base/environment.h"
#include "base/text.h"
#include "launcher/reports/internal.h"

#include <algorithm>

namespace launcher::reports {
namespace {

using base::IsDigit;

constexpr std::string_view kHome = "%USERPROFILE%";
constexpr std::string_view kName = "%USERNAME%";

bool IsWordCharacter(char c) {
  return IsDigit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '-' || c == '.' || c == '_' ||
         static_cast<unsigned char>(c) >= 0x80;
}

std::size_t AfterDigits(std::string_view text, std::size_t at) {
  while (at < text.size() && IsDigit(text[at])) ++at;
  return at;
}

// Full stops belong to a word only when it goes on behind them; otherwise they end a sentence. A number may follow:
// "ann-1000" is named after Ann's account.
bool EndsWord(std::string_view text, std::size_t at) {
  if (at < text.size() && text[at] == '-' && AfterDigits(text, at + 1) > at + 1) at = AfterDigits(text, at + 1);
  at = text.find_first_not_of('.', at);
  return at == text.npos || !IsWordCharacter(text[at]);
}
bool StartsWord(std::string_view text, std::size_t at) { return at == 0 || !IsWordCharacter(text[at - 1]); }
bool FollowsSlash(std::string_view text, std::size_t at) {
  return at > 0 && (text[at - 1] == '/' || text[at - 1] == '\\');
}
// As in "/tmp/runtime-ann".
bool FollowsDashInPath(std::string_view text, std::size_t at) {
  if (at == 0 || text[at - 1] != '-') return false;
  while (at > 0 && IsWordCharacter(text[at - 1])) --at;
  return FollowsSlash(text, at);
}
// As in "user ann" and "User 'ann'".
bool FollowsUser(std::string_view text, std::size_t at) {
  const std::string_view word = text.substr(0, text.substr(0, at).find_last_not_of(" '\"") + 1);
  return word.size() < at &&
         base::AsciiLower(word.substr(word.size() - std::min<std::size_t>(word.size(), 4))) == "user";
}

// Replaces the pattern, in whatever letter case, where `end_of` finds that the hit counts: it gets the text with the
// hit's start and end, and returns where the replaced part ends, or 0.
std::string Replaced(std::string_view text, std::string_view pattern, std::string_view replacement,
                     const auto& end_of) {
  if (pattern.empty()) return std::string(text);
  const std::string lower = base::AsciiLower(text);
  const std::string lower_pattern = base::AsciiLower(pattern);
  std::string out;
  std::size_t copied = 0;
  for (std::size_t hit = lower.find(lower_pattern); hit != lower.npos;) {
    const std::size_t end = end_of(text, hit, hit + pattern.size());
    if (end != 0) {
      out.append(text.substr(copied, hit - copied)).append(replacement);
      copied = end;
    }
    hit = lower.find(lower_pattern, end != 0 ? end : hit + 1);
  }
  return out.append(text.substr(copied));
}

std::size_t WholeWord(std::string_view text, std::size_t start, std::size_t end) {
  return StartsWord(text, start) && EndsWord(text, end) ? end : 0;
}

std::size_t WhereItIsAName(std::string_view text, std::size_t start, std::size_t end) {
  const bool begins = FollowsSlash(text, start) || FollowsDashInPath(text, start) || FollowsUser(text, start);
  return begins && EndsWord(text, end) ? end : 0;
}

std::size_t ShortNameInPath(std::string_view text, std::size_t start, std::size_t end) {
  const std::size_t after = AfterDigits(text, end);
  return after > end && FollowsSlash(text, start) && EndsWord(text, after) ? after : 0;
}

std::string WithSlashes(const std::string& path, std::string_view slash) {
  std::string out;
  for (const char c : path) {
    if (c == '/' || c == '\\') {
      out += slash;
    } else {
      out += c;
    }
  }
  return out;
}

std::string WithoutHome(std::string text, std::string home) {
  constexpr std::size_t kShortest = 3;
  while (home.ends_with('/') || home.ends_with('\\')) home.pop_back();
  if (home.size() < kShortest) return text;
  // Texts in quotes double their backslashes.
  for (const char* slash : {"\\\\", "\\", "/"}) text = Replaced(text, WithSlashes(home, slash), kHome, WholeWord);
  return text;
}

// The other name that some systems give folders with long names, without its number. Empty when there is none.
std::string ShortName(const std::string& user) {
  constexpr std::size_t kLongest = 8, kKept = 6;
  if (user.size() <= kLongest && user.find_first_of(" .") == user.npos) return "";
  std::string name = user;
  std::erase_if(name, [](char c) { return c == ' ' || c == '.'; });
  return name.substr(0, kKept) + "~";
}

// The values of lines such as "owner=ann".
std::string WithoutNameInValues(const std::string& text, const std::string& user) {
  std::string out;
  for (std::string_view rest = text; !rest.empty();) {
    const std::size_t end = std::min(rest.find('\n'), rest.size() - 1) + 1;
    const std::string_view line = rest.substr(0, end);
    const std::size_t separator = line.find_first_of(":=");
    const std::size_t value = separator == 0 || separator == line.npos ? line.size() : separator + 1;
    out += line.substr(0, value);
    out += Replaced(line.substr(value), user, kName, WholeWord);
    rest.remove_prefix(end);
  }
  return out;
}

} // namespace

bool IsText(std::string_view content) {
  return std::ranges::none_of(content, [](char c) { return static_cast<unsigned char>(c) < '\t'; });
}

Identity CurrentIdentity() {
  Identity identity = {.user = base::Environment("USER")};
  if (identity.user.empty()) identity.user = base::Environment("LOGNAME");
  if (std::string home = base::Environment("HOME"); !home.empty()) identity.homes.push_back(std::move(home));
  return identity;
}

std::string Scrub(const std::string& text, const Identity& identity) {
  std::string scrubbed = text;
  for (const std::string& home : identity.homes) scrubbed = WithoutHome(std::move(scrubbed), home);
  if (identity.user.empty()) return scrubbed;
  scrubbed = Replaced(scrubbed, identity.user, kName, WhereItIsAName);
  scrubbed = Replaced(scrubbed, ShortName(identity.user), kName, ShortNameInPath);
  return WithoutNameInValues(scrubbed, identity.user);
}

} // namespace launcher::reports
