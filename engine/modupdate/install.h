// Puts a downloaded version in a mod's place and keeps the one it replaces, so that players can go back.
#pragma once

#include "engine/modupdate/offer.h"

#include <filesystem>
#include <string>

namespace engine::modupdate {

struct InstallResult {
  bool ok = false;
  std::string error;            // then nothing was changed
  std::filesystem::path folder; // of the mod
  bool kept_previous = false;
  bool key_lost = false; // the mod is installed, but its author's key could not be remembered
};

// `mod_folder` is empty for a mod that isn't installed. The key is remembered for the mod unless it is empty.
InstallResult Install(const Folders& folders, const Staged& staged, const std::string& mod_id,
                      const std::filesystem::path& mod_folder, const std::string& key);

// At a launcher's start: puts in order what an `Install` or `RollBack` left that didn't come to its end.
void FinishBrokenOff(const Folders& folders);

struct PreviousInfo {
  bool exists = false;
  std::string version;
  std::string date;
};

PreviousInfo Previous(const Folders& folders, const std::string& mod_id);

// Swaps the mod with the version that was kept. False with a sentence in `error`.
bool RollBack(const Folders& folders, const std::string& mod_id, const std::filesystem::path& mod_folder,
              std::string& error);

} // namespace engine::modupdate
