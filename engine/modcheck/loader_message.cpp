#include "engine/modcheck/loader_message.h"

#include <algorithm>
#include <charconv>
#include <optional>

namespace engine::modcheck {
namespace {

constexpr std::string_view kFolders[] = {"data/", "scripts/", "rooms/", "objects/", "fsys/", "files/", "textures/"};
constexpr std::string_view kNameEnds = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_#";

bool IsPathByte(char c) {
  return kNameEnds.find(c) != std::string_view::npos || c == '.' || c == '/' || c == '$' || c == '-';
}

// Gives the path with which the text begins, as far as `is_part` takes its letters. Empty when the text doesn't begin
// with one of a mod's folders.
template <typename IsPart>
std::string_view PathAt(std::string_view text, IsPart is_part) {
  const bool is_start = std::any_of(std::begin(kFolders), std::end(kFolders),
                                    [&](std::string_view folder) { return text.starts_with(folder); });
  if (!is_start) return {};
  return text.substr(0, static_cast<std::size_t>(std::find_if_not(text.begin(), text.end(), is_part) - text.begin()));
}

// Reads a path with its line. Names may hold blanks, so the path goes on until " line 12".
std::optional<MessagePlace> WithLine(std::string_view text) {
  constexpr std::string_view kLine = " line ";
  const std::string_view reach = PathAt(text, [](char c) { return IsPathByte(c) || c == ' '; });
  for (std::size_t end = reach.find(kLine); end != std::string_view::npos; end = reach.find(kLine, end + 1)) {
    MessagePlace place = {std::string(reach.substr(0, end))};
    const char* const digits = text.data() + end + kLine.size();
    const bool has_number = std::from_chars(digits, text.data() + text.size(), place.line).ec == std::errc();
    if (has_number && place.line > 0 && kNameEnds.find(place.path.back()) != std::string_view::npos) return place;
  }
  return std::nullopt;
}

std::optional<MessagePlace> WithoutLine(std::string_view text) {
  const std::string_view reach = PathAt(text, IsPathByte);
  const std::size_t last = reach.find_last_of(kNameEnds);
  // A path needs more than the folder's name.
  if (last == std::string_view::npos || last < reach.find('/')) return std::nullopt;
  return MessagePlace{std::string(reach.substr(0, last + 1))};
}

} // namespace

MessagePlace FindPlace(std::string_view text) {
  for (const auto find : {WithLine, WithoutLine}) {
    for (std::size_t start = 0; start < text.size(); ++start) {
      if (const std::optional<MessagePlace> place = find(text.substr(start))) return *place;
    }
  }
  return {};
}

} // namespace engine::modcheck
