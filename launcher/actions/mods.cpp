// Reads the mod list, and writes it after every change.
#include "engine/mods/games.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"

namespace launcher {

using engine::mods::Message;

void App::ReloadMods() {
  mod_load_messages.clear();
  mod_folders = engine::mods::FindMods(info.mods_folder, mod_load_messages);
  std::vector<std::string> problems;
  engine::mods::ModList list;
  const bool was_there = engine::mods::ReadModListFile(info.mod_list_file, list, problems);
  const engine::mods::ModList in_file = list;
  if (!mods_error.empty()) engine::mods::RepeatChanges(mods_saved, mods, list); // they still are to be saved
  mods = std::move(list);
  mods_saved = in_file;
  mods_outdated = false;
  for (const std::string& problem : problems) mod_load_messages.push_back({Message::Warning, problem});

  const std::vector<std::string> added = engine::mods::AddNewMods(mods, mod_folders);
  Set(ModReviewState{});
  for (const std::string& id : added) {
    const engine::mods::ModFolder* const folder = engine::mods::FindById(mod_folders, id);
    mod_load_messages.push_back(
        {Message::Note, folder != nullptr && folder->texture_pack
                            ? Text("New texture pack found: %s (added, switched on: it only changes pictures)", id)
                            : Text("New mod found: %s (added, switched off)", id)});
  }
  if (!added.empty() || (!was_there && !mod_folders.empty())) SaveMods();
}

void App::SaveMods() {
  review_dirty = true;
  mods_error = {};
  if (info.player_files_read_only) return Log("mods: " + info.read_only_notice);
  // The running game and a second launcher write the file too: only the player's own change goes on top of theirs.
  engine::mods::ModList list;
  std::vector<std::string> problems;
  if (engine::mods::ReadModListFile(info.mod_list_file, list, problems)) {
    engine::mods::RepeatChanges(mods_saved, mods, list);
  } else if (!list.file_unreadable) {
    list = mods;
  }
  if (engine::mods::WriteModListFile(info.mod_list_file, list)) {
    mods_saved = mods;
    mods_outdated = FormatModList(list) != FormatModList(mods); // not now: the caller may be going through `mods`
    return;
  }
  mods_error = Text("The mod list couldn't be saved to %s.", info.mod_list_file);
  mod_answers.Show();
  Log("mods: " + mods_error.English());
}

std::string DiscState::ModTarget() const {
  const DiscVerdict* const verdict = Verdict();
  return verdict != nullptr ? engine::mods::MakeTarget(verdict->disc_id, verdict->edition) : "";
}

} // namespace launcher
