// Tells whether the saves may be changed now, and keeps games and converters away while all of the data is moved or
// removed.
#include "launcher/app.h"
#include "platform/claim/folder_claim.h"

#include <algorithm>

namespace launcher {
namespace {

namespace fs = std::filesystem;

// Tells whether it is time for another look, and remembers this one. Looks are rare, since each reads files, or holds
// folders for an instant in which a game would find them taken.
bool LooksAgain(std::uint64_t& seen_at) {
  constexpr std::uint64_t kPause = 500; // milliseconds
  const std::uint64_t now = std::max<std::uint64_t>(SDL_GetTicks(), 1);
  if (seen_at != 0 && now - seen_at < kPause) return false;
  seen_at = now;
  return true;
}

fs::path DataFolder(const PlayerFilesState& files) { return PortUser_Folder(files.info.name.c_str()); }

// Launchers claim this name, which no folder has, so that others can tell them from a game. A launcher that changes
// saves claims nothing else. One that moves or removes all of the data also claims the folders of games.
fs::path WorkOnAllDataIn(const fs::path& folder) { return folder / "(all of the data)"; }
fs::path WorkOnAllData(const PlayerFilesState& files) { return WorkOnAllDataIn(DataFolder(files)); }

// Lists all folders that a game of any edition may claim while it runs.
std::vector<fs::path> FoldersOfGames(const PlayerFilesState& files) {
  const GameInfo::Saves& saves = files.info.saves;
  std::vector<fs::path> folders = {DataFolder(files)};
  if (saves.saves_root.empty()) {
    folders.push_back(files.info.card_backups_folder.parent_path());
    if (files.info.card_folder_of_key) folders.push_back(files.info.card_folder_of_key(kGamesCard));
    return folders;
  }
  for (const PlayerFilesState::EditionSaves& edition : files.SavesOfAllEditions()) {
    for (const engine::memcard::slots::Slot& slot : engine::memcard::slots::Load(edition.folder).slots) {
      folders.push_back(engine::memcard::slots::RootOf(edition.folder, slot.id));
      if (saves.card_folder_of) folders.push_back(saves.card_folder_of(folders.back(), kGamesCard));
    }
  }
  return folders;
}

bool IsFree(const fs::path& folder) { return PortFolderClaim_IsFree(folder.c_str()); }

// Keeps other launchers from moving, removing and changing what this frame may change, even if it takes long.
bool ClaimSaves(DataFolderState& state, const PlayerFilesState& files) {
  if (!state.saves_claim) {
    auto claim = std::make_unique<port_claim::FolderClaims>();
    if (!claim->Take(WorkOnAllData(files))) return false;
    state.saves_claim = std::move(claim);
  }
  // The data may have been moved since the frame began. The next one tells the player.
  const char* const name = files.info.name.c_str();
  return PortUser_FolderIsThere(name) && !PortUser_WasMoved(name);
}

Text GameHasSaves() { return Text("Close the game first: it has the memory card open."); }

Text LauncherIsAtWork() { return Text("The launcher is still working on your files; try again when it is done."); }

} // namespace

Text App::WhoHasSaves() {
  if (game_running) return GameHasSaves(); // one that is still to start looks at all of them again
  if (!LooksAgain(saves_in_use_seen_at)) return saves_in_use;
  if (!saves_claim && !IsFree(WorkOnAllData(*this))) {
    saves_in_use = LauncherIsAtWork();
  } else {
    saves_in_use = std::ranges::all_of(FoldersOfGames(*this), IsFree) ? Text() : GameHasSaves();
  }
  return saves_in_use;
}

bool App::ClaimAllData(Text& why, const fs::path& target) {
  saves_claim.reset(); // what this frame has changed is done
  saves_in_use_seen_at = 0;
  if (const Text lock = DataLocked(); !lock.empty()) return Fail(why, lock);
  auto claims = std::make_unique<port_claim::FolderClaims>();
  const auto take = [&](const fs::path& folder) { return claims->Take(folder); };
  const auto take_made = [&](const GameInfo::ExtraSource& source) {
    const extra::MadeFolders folders = ExtraFolders(source);
    return extra::ClaimWork(*claims, folders) && std::ranges::all_of(folders, take);
  };
  if (!take(WorkOnAllData(*this)) || !std::ranges::all_of(info.extra.sources, take_made) ||
      (!target.empty() && !take(WorkOnAllDataIn(target)))) {
    return Fail(why, LauncherIsAtWork());
  }
  if (!std::ranges::all_of(FoldersOfGames(*this), take) || !take(target)) return Fail(why, GameHasSaves());
  data_claims = std::move(claims);
  return true;
}

void App::GiveBackAllData() {
  data_claims.reset();
  saves_in_use_seen_at = 0;
}

Text App::SlotsLocked() {
  if (const Text holder = WhoHasSaves(); !holder.empty()) return holder;
  if (info.player_files_read_only) return Text("Test run on the player's own files: the saves are not changed.");
  return {};
}

bool App::TakeSaves(Text& why) {
  saves_in_use_seen_at = 0;
  if (const Text lock = SlotsLocked(); !lock.empty()) return Fail(why, lock);
  return ClaimSaves(*this, *this) || Fail(why, LauncherIsAtWork());
}

} // namespace launcher
