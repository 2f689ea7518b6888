// What an update changes for the saves of players who use the mod.
#pragma once

#include "engine/modcheck/rules.h"

#include <filesystem>
#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace engine::modupdate {

struct Change {
  bool affects_saves = false; // playthroughs depend on something that it changes
  bool breaks_saves = false;  // those of the old version can't go on with it
  std::vector<std::string> texts;
};

struct Update {
  std::filesystem::path old_folder;
  std::filesystem::path new_folder;
  // The folders of all mods that the saves go on with, in load order, so `old_folder` too. Each moves the rows of those
  // behind it.
  std::vector<std::filesystem::path> mods;
  std::string target; // the key of the game
  const modcheck::GameRules* rules = nullptr;
};

// Once `stop` says so, the rest is left out.
Change Analyse(const Update& update, const std::function<bool()>& stop = {});

struct Playthrough {
  std::string place;
  std::string title;
  std::string version;             // of the mod
  bool keeps_numbers = false;      // of the mod's scripts
  std::vector<std::string> mods{}; // ids of all that it can't go on without
};

// Looks through places where saves are kept, each with the name that players know it by.
std::vector<Playthrough> PlaythroughsUsing(const std::vector<std::pair<std::string, std::filesystem::path>>& places,
                                           const std::string& mod_id);

} // namespace engine::modupdate
