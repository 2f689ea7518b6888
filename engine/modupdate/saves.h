// What an update changes for the saves of players who use the mod.
#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine::modupdate {

struct Change {
  bool affects_saves = false; // playthroughs depend on something that it changes
  bool breaks_saves = false;  // those of the old version can't go on with it
  std::vector<std::string> texts;
};

// For the game of that target key. Once `stop` says so, the rest is left out.
Change Analyse(const std::filesystem::path& old_folder, const std::filesystem::path& new_folder,
               std::string_view target = {}, const std::function<bool()>& stop = {});

struct Playthrough {
  std::string place;
  std::string title;
  std::string version;        // of the mod
  bool keeps_numbers = false; // of the mod's scripts
};

// Looks through places where saves are kept, each with the name that players know it by.
std::vector<Playthrough> PlaythroughsUsing(const std::vector<std::pair<std::string, std::filesystem::path>>& places,
                                           const std::string& mod_id);

} // namespace engine::modupdate
