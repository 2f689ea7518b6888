// Where the player's saves and other data lie, and how they go to the trash.
#include "launcher/actions/player_files.h"

#include "base/files.h"
#include "base/text.h"
#include "engine/saveslots/slots.h"
#include "launcher/data_folder/data_folder.h"
#include "launcher/sys/text.h"

#include <algorithm>

namespace launcher {

namespace fs = std::filesystem;

std::vector<PlayerFilesState::EditionSaves> PlayerFilesState::SavesOfAllEditions() const {
  const GameInfo::Saves& saves = info.saves;
  if (saves.saves_root.empty()) return {};
  std::vector<EditionSaves> all = {{"", saves.saves_root}};
  for (const std::string& edition : saves.other_editions) {
    const fs::path folder = saves.saves_folder_of ? saves.saves_folder_of(edition) : fs::path{};
    if (!folder.empty() && folder != saves.saves_root) all.push_back({edition, folder});
  }
  return all;
}

fs::path PlayerFilesState::SavesFolder() const {
  return info.saves.saves_folder_of ? info.saves.saves_folder_of(slots_key) : info.saves.saves_root;
}

Text PlayerFilesState::DataFolderProblem() const {
  if (info.stand_in_folder.empty()) return {};
  return Text(
      "Your data folder can't be used, so your saves and settings aren't here. For now they are kept in %s. (%s)",
      info.stand_in_folder.string(), info.data_folder_note);
}

PlayerData PlayerFilesState::DataOfPlayer() const {
  PlayerData data = PlayerData::Of(info.name.c_str());
  for (const EditionSaves& edition : SavesOfAllEditions()) data.Add(edition.folder);
  return data;
}

Text PlayerFilesState::SaveAsRefusal(const std::filesystem::path& target) const {
  return DataOfPlayer().Holds(target) ? Text("That place lies in your data folder: choose another one.") : Text();
}

std::vector<std::pair<fs::path, fs::path>> PlayerFilesState::SetupFiles(const fs::path& save_file,
                                                                        const fs::path& copy) const {
  std::vector<std::pair<fs::path, fs::path>> files;
  if (!info.saves.setup_files_of) return files;
  for (const fs::path& file : info.saves.setup_files_of(save_file)) {
    files.emplace_back(file, copy.string() + file.extension().string());
  }
  return files;
}

// Makes the game load a slot, from now on even if another one was named for this run.
bool PlayerFilesState::MakeActive(const std::string& id, std::string& error) {
  if (!engine::memcard::slots::SetActive(SavesFolder(), id, error)) return false;
  if (info.saves.name_slot) info.saves.name_slot("");
  return true;
}

Text PlayerFilesState::BinName() const {
  const fs::path& bin = info.saves.save_bin_folder;
  return bin.empty() ? SysWord(sys::RecycleBinName()) : bin.string();
}

bool PlayerFilesState::BinFolder(const fs::path& folder, Text& error, sys::OtherDisk other_disk,
                                 fs::path* place) const {
  const fs::path& bin = info.saves.save_bin_folder;
  if (bin.empty()) {
    if (!sys::ToRecycleBin(folder, error, other_disk, place)) return false;
    Log(std::string("saves: to ") + sys::RecycleBinName() + ": " + folder.string());
    return true;
  }
  std::error_code problem;
  fs::create_directories(bin, problem);
  fs::path target;
  Text reason;
  constexpr int kMostOfOneName = 999;
  for (int number = 1; number <= kMostOfOneName; ++number) {
    target = bin / base::Fmt("%s_%d", folder.filename().c_str(), number);
    problem = other_disk == sys::OtherDisk::kCopy ? datafolder::MoveToFreeName(folder, target, reason)
                                                  : base::RenameToFreeName(folder, target);
    if (problem != std::errc::file_exists) break;
  }
  if (problem) {
    return Fail(error, Text("Can't move %s away (%s).", folder.string(), reason.empty() ? problem.message() : reason));
  }
  Log("saves: moved " + folder.string() + " to " + target.string());
  if (place != nullptr) *place = target;
  return true;
}

bool PlayerFilesState::BinTogether(const std::vector<fs::path>& folders, Text& error) const {
  std::vector<std::pair<fs::path, fs::path>> gone;
  const auto goes = [&](const fs::path& folder) {
    fs::path place;
    if (!BinFolder(folder, error, sys::OtherDisk::kCopy, &place)) return false;
    if (!place.empty()) gone.emplace_back(folder, place);
    return true;
  };
  if (std::ranges::all_of(folders, goes)) return true;

  std::string away;
  Text why_away;
  for (const auto& [folder, place] : gone) {
    Text reason;
    const bool is_back = info.saves.save_bin_folder.empty() ? sys::FromRecycleBin(place, folder, reason)
                                                            : !datafolder::MoveToFreeName(place, folder, reason);
    if (is_back) {
      Log("saves: moved back: " + folder.string());
    } else {
      why_away = reason;
      away += (away.empty() ? "" : ", ") + folder.string() + " -> " + place.string();
    }
  }
  if (away.empty()) return false;
  Log("saves: " + error.English());
  return Fail(error, Text("Only a part could be moved away, and not all of it could be brought back (%s). Where it is "
                          "now: %s",
                          why_away, away));
}

} // namespace launcher
