// Holds what the checker knows of a game. Every part may be missing; the checker then leaves that check out.
#pragma once

#include "base/bytes.h"
#include "engine/modcheck/report.h"
#include "engine/mods/load.h"

#include <functional>
#include <string>
#include <vector>

namespace engine::modcheck {

struct Options;

// One value serves every check of the process, on any thread.
struct GameRules {
  // A folder at the top of a mod that this game reads. The kind is "entry" for files in the game's own formats and
  // "json" for data files.
  struct ExtraFolder {
    std::string folder;
    std::string kind;
  };

  struct Context {
    const Options& options;
    const engine::mods::Manifest& manifest;
    // The result of the game's loader, which tried the mod and those that it needs. Null when it didn't.
    const engine::mods::LoadResult* loaded = nullptr;
  };

  // An extra looks at the whole mod.
  struct Extra {
    std::string name;
    std::function<void(const Context& context, Report& report)> run;
  };

  std::string name;
  std::vector<std::string> game_codes;      // the disc ids of its editions
  std::vector<std::string> hooks;           // the events that scripts can wait for
  std::vector<std::string> game_only_names; // what only this game offers to scripts
  std::function<bool(const std::string& text, std::string& error)> check_text;
  engine::mods::MediaTest looks_or_sound;
  // Checks files in the game's own formats. They are never empty here.
  std::function<void(const std::string& path, const base::Bytes& bytes, Report& report)> check_story_file;
  std::vector<ExtraFolder> extra_folders;
  std::vector<Extra> extras;
  // Adds the story flags that the game makes for the mods' rows. Saves know them by their numbers.
  std::function<void(engine::mods::RowsJob& job)> build_marks;
};

} // namespace engine::modcheck
