// Tells whether the saves may be changed now.
#include "launcher/app.h"
#include "platform/claim/folder_claim.h"

#include <algorithm>

namespace launcher {
namespace {

namespace fs = std::filesystem;

// Whether it is time for another look; this one then counts from now. Each look reads files, or holds folders for an
// instant in which a game would find them taken.
bool LooksAgain(std::uint64_t& seen_at) {
  constexpr std::uint64_t kPause = 500; // milliseconds
  const std::uint64_t now = std::max<std::uint64_t>(SDL_GetTicks(), 1);
  if (seen_at != 0 && now - seen_at < kPause) return false;
  seen_at = now;
  return true;
}

// All that a game may hold while it plays, whichever edition it is.
std::vector<fs::path> FoldersOfSaves(const PlayerFilesState& files) {
  const GameInfo::Saves& saves = files.info.saves;
  if (saves.saves_root.empty()) {
    std::vector<fs::path> folders = {files.info.card_backups_folder.parent_path()};
    if (files.info.card_folder_of_key) folders.push_back(files.info.card_folder_of_key(kGamesCard));
    return folders;
  }
  std::vector<fs::path> folders;
  for (const PlayerFilesState::EditionSaves& edition : files.SavesOfAllEditions()) {
    for (const engine::memcard::slots::Slot& slot : engine::memcard::slots::Load(edition.folder).slots) {
      folders.push_back(engine::memcard::slots::RootOf(edition.folder, slot.id));
      if (saves.card_folder_of) folders.push_back(saves.card_folder_of(folders.back(), kGamesCard));
    }
  }
  return folders;
}

} // namespace

bool App::SavesInUse() {
  if (game_running) return true;
  if (LooksAgain(saves_in_use_seen_at)) {
    saves_in_use = !std::ranges::all_of(FoldersOfSaves(*this),
                                        [](const fs::path& folder) { return PortFolderClaim_IsFree(folder.c_str()); });
  }
  return saves_in_use;
}

bool App::SlotsLocked(Text& why) {
  if (play_pending || SavesInUse()) {
    why = Text("Close the game first: it has the memory card open.");
  } else if (info.player_files_read_only) {
    why = Text("Test run on the player's own files: the saves are not changed.");
  } else {
    return false;
  }
  return true;
}

} // namespace launcher
