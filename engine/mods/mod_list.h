// Reads and writes `mods.ini`: which mods are on and in which order, in profiles that players switch between or edit by
// hand.
#pragma once

#include "engine/mods/finder.h"

#include <filesystem>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine::mods {

struct ModList {
  struct Profile {
    std::string name;
    // Each entry is an id and whether the mod is on. Where two mods change the same thing, the later one wins.
    std::vector<std::pair<std::string, bool>> entries;
    std::set<std::string> no_scripts;
  };

  std::string active = "default";
  std::vector<Profile> profiles;
  // The file is there but could not be read, so it may hold the player's profiles: nothing is written over it.
  bool file_unreadable = false;

  const Profile* Find(std::string_view name) const;
  // Both make an empty profile when there is none of that name. That may move the others in memory.
  Profile& Active() { return Named(active); }
  Profile& Named(std::string_view name);
};

// Leaves out each line that can't be used, with a message.
ModList ParseModList(std::string_view text, std::vector<std::string>& messages);
std::string FormatModList(const ModList& list);

// Gives false and a new list when there is no file, or one that can't be read.
bool ReadModListFile(const std::filesystem::path& file, ModList& list, std::vector<std::string>& messages);
bool WriteModListFile(const std::filesystem::path& file, const ModList& list);

// Makes the changes that lead from `before` to `after` in a list that somebody else has changed in the meantime.
void RepeatChanges(const ModList& before, const ModList& after, ModList& list);

// Puts the mods that the active profile lacks at its end, switched off, and texture packs switched on. Returns their
// ids.
std::vector<std::string> AddNewMods(ModList& list, const std::vector<ModFolder>& found);

} // namespace engine::mods
