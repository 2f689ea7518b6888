// The launcher's data and functions that the mod updater and the mod tools work with.
#pragma once

#include "base/text.h"
#include "engine/mods/mod_list.h"
#include "engine/modupdate/saves.h"
#include "launcher/game/game_info.h"

#include <algorithm>

namespace launcher {

// Set every function, but for those of the disc when the game has no deeper check. The UI thread calls them, unless a
// comment says otherwise.
struct ModHost {
  const engine::mods::ModFolder* FindMod(const std::string& id) const { return engine::mods::FindById(*mods, id); }
  bool IsOn(const std::string& id, const std::string& profile) const {
    const engine::mods::ModList::Profile* const list = mod_list->Find(profile);
    return list != nullptr && std::ranges::any_of(list->entries, [&](const auto& entry) {
             return entry.second && base::SameIgnoringCase(entry.first, id);
           });
  }

  std::filesystem::path mods_folder;
  std::filesystem::path state_folder; // of the updater
  const engine::modcheck::GameRules* rules = nullptr;
  bool read_only = false;
  engine::mods::ModList* mod_list = nullptr;
  const std::vector<engine::mods::ModFolder>* mods = nullptr;
  std::filesystem::path work_folder;                                      // of the tools
  std::filesystem::path checked_file;                                     // for `CheckedMods`
  std::function<std::string()> target;                                    // empty while the disc isn't known
  std::function<std::vector<engine::modupdate::SavePlace>()> save_places; // of all editions
  std::function<std::vector<std::string>()> playthrough_mods;             // that the save in use can't go on without
  // Says why mods can't be changed, such as a game that reads them while it runs, or nothing when they can.
  std::function<engine::i18n::Text()> who_has_mods;
  // Keeps games and other launchers from the mods until the frame ends, or says why it can't.
  std::function<bool(engine::i18n::Text& why)> take_mods;
  std::function<void()> save_mod_list;
  std::function<void()> reload_mods;
  std::function<void()> give_up_play;                                 // which may be waiting for mods
  std::function<bool(const std::filesystem::path& version)> to_trash; // tells the player when it can't
  std::function<std::string()> disc_path;                             // empty: no disc is chosen
  // These two run on the thread that does the work.
  std::function<bool(const std::string& disc, engine::mods::LoadOptions& out, std::string& error)> open_disc;
  std::function<void()> close_disc;
  // The player saves a file, or opens one if no name is suggested.
  std::function<void(const char* type, const char* extension, const std::string& suggested_name,
                     std::function<void(const std::string& path)> done)>
      choose_file;
  std::function<engine::i18n::Text(const std::filesystem::path& file)> save_refusal; // empty: the file may be written
  std::function<void(const std::filesystem::path& path)> show_in_system;
  std::function<void(const engine::i18n::Text& text)> notice;
  std::function<void(const engine::i18n::Text& text)> aside;   // a notice for which the page stays where it is
  std::function<void(const engine::i18n::Text& text)> failure; // a notice of something that didn't work
  std::function<void(const std::string& text)> log;            // any thread
};

} // namespace launcher
