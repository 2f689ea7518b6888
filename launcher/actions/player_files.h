// Where the player's saves and other data lie.
#pragma once

#include "launcher/game/game_info.h"
#include "launcher/sys/sys.h"
#include "platform/player_data.h"

namespace launcher {

struct SaveCount {
  int found = 0;
  Text problem; // why there may be more; otherwise empty

  bool MayBeAny() const { return found > 0 || !problem.empty(); }
};

struct PlayerFilesState {
  struct EditionSaves {
    std::string edition; // empty for the plain game
    std::filesystem::path folder;
  };

  std::filesystem::path SavesFolder() const; // of the edition in use
  std::vector<EditionSaves> SavesOfAllEditions() const;
  bool MakeActive(const std::string& id, std::string& error);
  PlayerData DataOfPlayer() const;
  // Says why the launcher writes no file in a place that the player has chosen: a save may lie there. Returns nothing
  // when it may write.
  Text SaveAsRefusal(const std::filesystem::path& target) const;
  // The files that tell how a save on a card is played, be they there or not. Each comes with its place beside a copy
  // of the save: "Trip.gci.json".
  std::vector<std::pair<std::filesystem::path, std::filesystem::path>>
  SetupFiles(const std::filesystem::path& save_file, const std::filesystem::path& copy) const;
  SaveCount CountSaves() const;   // those that go with the data folder
  Text DataFolderProblem() const; // empty unless a folder stands in for the player's
  // Moves a folder to the trash, or to the folder that stands in for it.
  bool BinFolder(const std::filesystem::path& folder, Text& error, sys::OtherDisk other_disk = sys::OtherDisk::kCopy,
                 std::filesystem::path* place = nullptr) const;
  // Moves all folders to the trash, or none: if one has to stay, those that went before it come back.
  bool BinTogether(const std::vector<std::filesystem::path>& folders, Text& error) const;
  Text BinName() const;

  const GameInfo& info;
  std::string slots_key; // the edition in use; empty for the plain game
};

} // namespace launcher
