// Tells whether the saves may be changed now.
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "platform/claim/folder_claim.h"

#include <algorithm>

namespace launcher {
namespace {

namespace fs = std::filesystem;
using engine::i18n::Tr;

// Between two looks, in milliseconds. Each holds the folders for an instant, in which a game would find them taken.
constexpr std::uint64_t kPause = 500;

// All that a game may hold while it plays, whichever edition it is.
std::vector<fs::path> FoldersOfSaves(App& app) {
  const GameInfo::Saves& saves = app.info.saves;
  if (saves.saves_root.empty()) {
    std::vector<fs::path> folders = {app.info.card_backups_folder.parent_path()};
    if (app.info.card_folder_of_key) folders.push_back(app.info.card_folder_of_key(kGamesCard));
    return folders;
  }
  std::vector<fs::path> folders;
  for (const App::EditionSaves& edition : app.SavesOfAllEditions()) {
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
  const std::uint64_t now = std::max<std::uint64_t>(SDL_GetTicks(), 1);
  if (saves_in_use_seen_at == 0 || now - saves_in_use_seen_at >= kPause) {
    saves_in_use_seen_at = now;
    saves_in_use = !std::ranges::all_of(FoldersOfSaves(*this),
                                        [](const fs::path& folder) { return PortFolderClaim_IsFree(folder.c_str()); });
  }
  return saves_in_use;
}

bool App::SlotsLocked(std::string& why) {
  why = DataMovedAway();
  if (!why.empty()) return true;
  if (play_pending || SavesInUse()) {
    why = Tr("Close the game first: it has the memory card open.");
  } else if (info.player_files_read_only) {
    why = Tr("Test run on the player's own files: the saves are not changed.");
  } else {
    return false;
  }
  return true;
}

} // namespace launcher
