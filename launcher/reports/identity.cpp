// Takes the player's name out of texts that are for others. Only whole words go, so that others which happen to contain
// the name survive. A name that is also a word of the texts themselves goes only where it surely means the player.
#include "base/environment.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/reports/internal.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <functional>

namespace launcher::reports {
namespace {

using base::IsDigit;

constexpr std::string_view kHome = "%USERPROFILE%";
constexpr std::string_view kName = "%USERNAME%";

bool IsLetterOrDigit(char c) { return IsDigit(c) || (base::AsciiLower(c) >= 'a' && base::AsciiLower(c) <= 'z'); }
// Outside ASCII, letters that join a name have two bytes. Quotes, dashes, and scripts without spaces have others.
bool BeginsLetter(char c) {
  const auto byte = static_cast<unsigned char>(c);
  return IsLetterOrDigit(c) || (byte >= 0xC3 && byte < 0xE0);
}
bool EndsWord(std::string_view text, std::size_t at) { return at == text.size() || !BeginsLetter(text[at]); }
bool StartsWord(std::string_view text, std::size_t at) {
  if (at == 0) return true;
  const bool follows_ascii = static_cast<unsigned char>(text[at - 1]) < 0x80;
  return follows_ascii ? !IsLetterOrDigit(text[at - 1]) : at == 1 || !BeginsLetter(text[at - 2]);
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

// In a text of 16-bit characters, where a zero stands between any two letters.
std::size_t WholeWideWord(std::string_view text, std::size_t start, std::size_t end) {
  const bool goes_on =
      (start >= 2 && IsLetterOrDigit(text[start - 2])) || (end + 1 < text.size() && IsLetterOrDigit(text[end + 1]));
  return goes_on ? 0 : end;
}

bool IsSlash(char c) { return c == '/' || c == '\\'; }

// Of what stands before a name in its line: whether the name is part of a path, as in "/tmp/runtime-ann-1000". A slash
// between two words, as in "7f/ed", begins none.
bool LeadsIntoPath(std::string_view before) {
  const std::size_t last = before.find_last_of("/\\ \t\"'");
  if (last == before.npos || !IsSlash(before[last])) return false;
  for (std::size_t i = 0; i <= last; ++i) {
    if (IsSlash(before[i]) && (i == 0 || !IsLetterOrDigit(before[i - 1]))) return true;
  }
  return false;
}

// Likewise, as in "user ann" and "USERNAME='ann'".
bool AnnouncesUser(std::string_view before) {
  constexpr std::string_view kWords[] = {"user",  "username", "user name", "login",     "logname",
                                         "owner", "account",  " in as",    "running as"};
  const std::size_t end = before.find_last_not_of(" \t\"'`=:(<") + 1;
  constexpr std::size_t kLongest = 10;
  const std::string words = base::AsciiLower(before.substr(end - std::min(end, kLongest), std::min(end, kLongest)));
  return end < before.size() && std::ranges::any_of(kWords, [&](auto word) { return words.ends_with(word); });
}

// Where the word surely means the player.
std::size_t LoginName(std::string_view text, std::size_t start, std::size_t end) {
  if (WholeWord(text, start, end) == 0) return 0;
  constexpr std::size_t kLongestPath = 1024;
  std::string_view before = text.substr(start - std::min(start, kLongestPath), std::min(start, kLongestPath));
  before.remove_prefix(before.rfind('\n') + 1);
  return LeadsIntoPath(before) || AnnouncesUser(before) || text.substr(end).starts_with('@') ? end : 0;
}

std::size_t NumberedWord(std::string_view text, std::size_t start, std::size_t end) {
  const std::size_t after = std::min(text.find_first_not_of("0123456789", end), text.size());
  return after > end ? WholeWord(text, start, after) : 0;
}

std::string Wide(std::string_view text) {
  std::string wide;
  for (const char c : text) wide.append(wide.empty() ? 0 : 1, '\0') += c;
  return wide;
}

std::string Without(std::string_view name, std::string_view replacement, std::string_view text, const auto& end_of) {
  std::string out = Replaced(text, name, replacement, end_of);
  return out.find('\0') == out.npos ? out : Replaced(out, Wide(name), Wide(replacement), WholeWideWord);
}

std::string WithSlashes(const std::string& path, std::string_view slash) {
  std::string out;
  for (const char c : path) {
    if (IsSlash(c)) {
      out += slash;
    } else {
      out += c;
    }
  }
  return out;
}

std::string WithoutHome(std::string text, std::string home) {
  constexpr std::size_t kShortest = 3;
  while (!home.empty() && IsSlash(home.back())) home.pop_back();
  if (home.size() < kShortest) return text;
  // Texts in quotes double their backslashes.
  for (const char* slash : {"\\\\", "\\", "/"}) text = Without(WithSlashes(home, slash), kHome, text, WholeWord);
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

// Of the setting's name in lines such as "max_speed = 3". The game must know it again, though the player be called Max.
std::size_t KeyLength(std::string_view line) {
  const std::size_t length = line.find('=');
  if (length == line.npos) return 0;
  const auto is_of_key = [](char c) { return IsLetterOrDigit(c) || c == '_' || c == '.' || c == '-'; };
  return std::ranges::all_of(base::TrimBlanks(line.substr(0, length)), is_of_key) ? length : 0;
}

std::string WithoutName(std::string_view text, const std::string& user) {
  std::string out;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, std::min(text.find('\n'), text.size() - 1) + 1);
    const std::size_t key = KeyLength(line);
    out.append(line.substr(0, key)).append(Without(user, kName, line.substr(key), WholeWord));
    text.remove_prefix(line.size());
  }
  return out;
}

// Whether the launcher's own English texts use the word, as they do "game", "frame" and "log". Logs are full of those.
bool IsOrdinaryWord(const std::string& word) {
  const std::string texts = base::AsciiLower(engine::i18n::EmbeddedLocaleText("de"));
  const std::string wanted = base::AsciiLower(word);
  for (std::size_t hit = texts.find(wanted); hit != texts.npos; hit = texts.find(wanted, hit + 1)) {
    const bool is_english = texts.compare(texts.rfind('\n', hit) + 1, 2, "= ") == 0;
    if (is_english && WholeWord(texts, hit, hit + wanted.size()) != 0) return true;
  }
  return false;
}

// What the game program plays again. Its words and numbers may be anybody's name.
bool IsRecording(const std::string& file) {
  return IsSessionRecording(file) || base::SameIgnoringCase(file.substr(file.rfind('/') + 1), "recording.txt");
}

std::string Scrubbed(std::string text, const Identity& identity, bool is_recording) {
  for (const std::string& home : identity.homes) text = WithoutHome(std::move(text), home);
  const std::string& user = identity.user;
  if (user.size() < 2) return text; // a single letter names nobody, and stands in every text
  text = Replaced(text, ShortName(user), kName, NumberedWord);
  return is_recording || identity.is_ordinary_word ? Without(user, kName, text, LoginName) : WithoutName(text, user);
}

} // namespace

bool IsText(std::string_view content) {
  return std::ranges::none_of(content, [](char c) { return static_cast<unsigned char>(c) < '\t'; });
}

Identity CurrentIdentity() {
  Identity identity = {.user = base::Environment("USER")};
  if (identity.user.empty()) identity.user = base::Environment("LOGNAME");
  if (const passwd* const known = identity.user.empty() ? getpwuid(getuid()) : nullptr) identity.user = known->pw_name;
  identity.is_ordinary_word = IsOrdinaryWord(identity.user);

  const std::string home = base::Environment("HOME");
  if (home.empty()) return identity;
  std::error_code error;
  identity.homes = {home};
  const std::string place = std::filesystem::canonical(home, error); // many programs tell where a link leads
  if (!error && place != home) identity.homes.push_back(place);
  std::ranges::sort(identity.homes, std::greater(), std::size<std::string>); // "/home/ann.smith" before "/home/ann"
  return identity;
}

std::string Scrub(const std::string& text, const Identity& identity) { return Scrubbed(text, identity, false); }

std::string ScrubFile(const std::string& name, const std::string& text, const Identity& identity) {
  return Scrubbed(text, identity, IsRecording(name));
}

} // namespace launcher::reports
