/*
 * Builds the JSON texts for the handshake and for setting or clearing the activity. Members are
 * made as finished texts and nested from the inside out, so escaping happens once, where a text
 * becomes a member. The activity's own texts are also cleaned and shortened on the way, and left
 * out when empty.
 */
#include "engine/presence/messages.h"

#include "base/text.h"

#include <vector>

namespace engine::presence {
namespace {

// Counted in bytes and before escaping, so the JSON may get longer.
constexpr std::size_t kLongestText = 120;

// Makes one line of the text, and cuts it between characters.
std::string Clean(std::string text, std::size_t limit) {
  for (char& c : text) {
    if (static_cast<unsigned char>(c) < ' ' || c == '\x7F') c = ' ';
  }
  if (text.size() <= limit) return text;
  // In UTF-8 the later bytes of a character start with the bits 10. If a character fills bytes 118
  // to 120, the limit of 120 points at its last byte, moves back to 118, and the whole character
  // goes.
  const auto inside_character = [&](std::size_t at) { return (static_cast<unsigned char>(text[at]) & 0xC0) == 0x80; };
  while (limit > 0 && inside_character(limit)) --limit;
  text.resize(limit);
  return text;
}

// Takes finished JSON and doesn't escape the name, so only fixed names belong here. Plain texts go
// through `Str`.
std::string Member(const char* name, const std::string& json) { return base::Fmt("\"%s\":", name) + json; }
std::string Str(const char* name, const std::string& text) {
  return Member(name, "\"" + base::JsonEscape(text) + "\"");
}

// Leaves out empty texts.
void AddText(std::vector<std::string>& members, const char* name, const std::string& text) {
  if (!text.empty()) members.push_back(Str(name, Clean(text, kLongestText)));
}

std::string Object(const std::vector<std::string>& members) { return "{" + base::Join(members, ",") + "}"; }

std::string ActivityObject(const Activity& activity) {
  std::vector<std::string> members;
  AddText(members, "details", activity.details);
  AddText(members, "state", activity.state);
  // A start of 0 or below gives no timestamps.
  if (activity.start > 0) {
    members.push_back(Member("timestamps", Object({Member("start", std::to_string(activity.start))})));
  }
  // The texts belong to pictures: without any picture they are dropped too.
  if (!activity.large_image.empty() || !activity.small_image.empty()) {
    std::vector<std::string> assets;
    AddText(assets, "large_image", activity.large_image);
    AddText(assets, "large_text", activity.large_text);
    AddText(assets, "small_image", activity.small_image);
    AddText(assets, "small_text", activity.small_text);
    members.push_back(Member("assets", Object(assets)));
  }
  return Object(members);
}

// Setting and clearing share this command and differ only in the arguments. The nonce is sent as a
// text, "1" and not 1.
std::string Command(const std::vector<std::string>& arguments, std::uint32_t nonce) {
  return Object({Str("cmd", "SET_ACTIVITY"), Member("args", Object(arguments)), Str("nonce", std::to_string(nonce))});
}

} // namespace

std::string BuildHandshake(const std::string& client_id) {
  return Object({Member("v", "1"), Str("client_id", client_id)});
}

std::string BuildSetActivity(const Activity& activity, std::uint32_t pid, std::uint32_t nonce) {
  return Command({Member("pid", std::to_string(pid)), Member("activity", ActivityObject(activity))}, nonce);
}

// Leaving out the activity is what clears the status.
std::string BuildClearActivity(std::uint32_t pid, std::uint32_t nonce) {
  return Command({Member("pid", std::to_string(pid))}, nonce);
}

} // namespace engine::presence
