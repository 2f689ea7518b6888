// Puts a downloaded version in a mod's place and keeps the one it replaces, so that players can go back.
#pragma once

#include "engine/i18n/text.h"
#include "engine/modupdate/offer.h"

#include <filesystem>
#include <optional>
#include <string>

namespace engine::modupdate {

struct PreviousInfo {
  bool exists = false;
  std::string version{};
  std::string date{};
};

// Gives the version of a mod that was kept when another one took its place.
PreviousInfo Previous(const Folders& folders, const std::string& mod_id);

struct InstallResult {
  bool ok = false;
  i18n::Text error;             // a reason without a full stop; then nothing was changed
  std::filesystem::path folder; // where the mod lies
  PreviousInfo kept;            // what the mod was before, if it was there
  bool key_lost = false;        // the mod is installed, but its author's key could not be remembered
};

// Puts the download in the mod's place. `before` is the version that the mod had when the update was prepared, which is
// an older one; nothing for a mod that wasn't there. An update of a mod that has changed since is refused, unless
// another launcher has installed the same. The key is remembered for the mod unless it is empty.
InstallResult Install(const Folders& folders, const Staged& staged, const std::string& mod_id,
                      const std::optional<std::string>& before, const std::string& key);

// Call this at a launcher's start: it puts in order what an `Install` or `RollBack` left that didn't come to its end.
void FinishBrokenOff(const Folders& folders);

// Swaps the mod with the version that was kept, which must still be the one that the player was asked about. False with
// a reason in `error`, which has no full stop.
bool RollBack(const Folders& folders, const std::string& mod_id, const std::string& version, i18n::Text& error);

} // namespace engine::modupdate
