// Finds out what an update changes for the saves of players who use the mod.
#pragma once

#include "engine/modcheck/rules.h"
#include "engine/mods/mod_list.h"

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace engine::modupdate {

// Names a place where saves are kept.
struct SavePlace {
  std::string name; // players know the place by this name
  std::filesystem::path folder;
  std::string game; // the target key; empty while it isn't known
};

struct Playthrough {
  // Says what CONTINUE does with another version of the mod.
  enum Answer : std::int32_t { kGoesOn, kAsks, kRefuses };

  std::string place;
  std::string title;
  std::string version{};           // of the mod
  bool keeps_numbers = false;      // the mod's scripts keep numbers with the save
  std::string game{};              // the target key
  std::vector<std::string> mods{}; // ids of all mods that it can't go on without
  Answer answer = kAsks;
};

// Lists the playthroughs that depend on the mod. Whether the game refuses them, only `Analyse` finds out.
std::vector<Playthrough> PlaythroughsUsing(const std::vector<SavePlace>& places, const std::string& mod_id);

struct Change {
  bool affects_saves = false; // playthroughs depend on something that it changes
  std::vector<std::string> texts;
};

struct Update {
  std::filesystem::path old_folder;
  std::filesystem::path new_folder;
  std::vector<mods::ModFolder> installed; // all mods, with the old version of this one
  mods::ModList::Profile list;            // the game is played with this list
  const modcheck::GameRules* rules = nullptr;
  mods::DiscView disc{}; // reads the disc of the saves' game; of other discs nobody knows what lies in their archives
};

// Finds out which playthroughs the game refuses after the update. Once `stop` says so, the rest is left out.
Change Analyse(const Update& update, std::vector<Playthrough>& playthroughs, const std::function<bool()>& stop = {});

} // namespace engine::modupdate
