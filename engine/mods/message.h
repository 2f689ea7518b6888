// What the mod system tells the player.
#pragma once

#include "base/printable.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace engine::mods {

// A name in a mod's file may be long, and each message about what stands below it repeats it: this many bytes are
// shown.
inline constexpr std::size_t kLongestShownName = 100;

// One whole sentence in the player's language.
struct Message {
  // Each level is worse than the one before. A warning says that something is odd or ignored, a problem that a mod
  // isn't used.
  enum Level : std::int32_t { Note, Warning, Problem };

  Level level = Note;
  std::string text;
};

// Makes one line of at most 4 KB, whatever a mod has put into the text.
inline Message MakeMessage(Message::Level level, std::string_view text) {
  constexpr std::size_t kLongest = 4092;
  return {level, base::Printable(text, kLongest)};
}

// Takes a message that belongs to somebody else's list.
using SayFunction = std::function<void(Message::Level level, const std::string& text)>;

} // namespace engine::mods
