// Puts a downloaded version in a mod's place and keeps the one it replaces, so that players can go back.
#pragma once

#include "engine/modupdate/offer.h"

#include <filesystem>
#include <string>

namespace engine::modupdate {

struct PreviousInfo {
  bool exists = false;
  std::string version{};
  std::string date{};
};

// The version of a mod that was kept when another one took its place.
PreviousInfo Previous(const Folders& folders, const std::string& mod_id);

struct InstallResult {
  bool ok = false;
  std::string error;            // then nothing was changed
  std::filesystem::path folder; // of the mod
  PreviousInfo kept;            // what the mod was before, if it was there
  bool key_lost = false;        // the mod is installed, but its author's key could not be remembered
};

// What the player was told about a mod. Another launcher, or the player, may have changed it since.
enum class Was : bool { kMissing, kInstalled };

// The key is remembered for the mod unless it is empty.
InstallResult Install(const Folders& folders, const Staged& staged, const std::string& mod_id, Was was,
                      const std::string& key);

// At a launcher's start: puts in order what an `Install` or `RollBack` left that didn't come to its end.
void FinishBrokenOff(const Folders& folders);

// Swaps the mod with the version that was kept, which must still be the one that the player was asked about. False with
// a sentence in `error`.
bool RollBack(const Folders& folders, const std::string& mod_id, const std::string& version, std::string& error);

} // namespace engine::modupdate
