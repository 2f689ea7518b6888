// What the mod system tells the player.
#pragma once

#include <cstdint>
#include <string>

namespace engine::mods {

// One whole sentence in the player's language.
struct Message {
  // Each worse than the one before. A warning says that something is odd or ignored, a problem that a mod isn't used.
  enum Level : std::int32_t { Note, Warning, Problem };

  Level level = Note;
  std::string text;
};

} // namespace engine::mods
