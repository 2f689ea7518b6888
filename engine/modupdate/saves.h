// What an update changes for the saves of players who use the mod.
#pragma once

#include "engine/modcheck/rules.h"
#include "engine/mods/mod_list.h"

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace engine::modupdate {

// A place where saves are kept.
struct SavePlace {
  std::string name; // that players know it by
  std::filesystem::path folder;
  std::string game; // the target key; empty while it isn't known
};

struct Playthrough {
  // What CONTINUE does with another version of the mod.
  enum Answer : std::int32_t { kGoesOn, kAsks, kRefuses };

  std::string place;
  std::string title;
  std::string version{};           // of the mod
  bool keeps_numbers = false;      // of the mod's scripts
  std::string game{};              // the target key
  std::vector<std::string> mods{}; // ids of all that it can't go on without
  Answer answer = kAsks;
};

// Those that depend on the mod. Whether the game refuses them, only `Analyse` finds out.
std::vector<Playthrough> PlaythroughsUsing(const std::vector<SavePlace>& places, const std::string& mod_id);

struct Change {
  bool affects_saves = false; // playthroughs depend on something that it changes
  std::vector<std::string> texts;
};

struct Update {
  std::filesystem::path old_folder;
  std::filesystem::path new_folder;
  std::vector<mods::ModFolder> installed; // with the old version
  mods::ModList::Profile list;            // with which the game is played
  const modcheck::GameRules* rules = nullptr;
  mods::DiscView disc{}; // for the saves of its game; of other discs nobody knows what lies in their archives
};

// Finds out which playthroughs the game refuses after the update. Once `stop` says so, the rest is left out.
Change Analyse(const Update& update, std::vector<Playthrough>& playthroughs, const std::function<bool()>& stop = {});

} // namespace engine::modupdate
