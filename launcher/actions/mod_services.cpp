// Connects the mod updater and the mod tools to the rest of the launcher.
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/mod_services/ui.h"
#include "launcher/sys/text.h"

namespace launcher {
namespace {

using engine::i18n::Tr;
using Mode = pad::FileBrowser::Mode;

constexpr std::size_t kMostMessages = 6;

void Tell(ModListState& list, const Text& text, bool ok = true) {
  list.mod_messages.push_back({text, ok});
  if (list.mod_messages.size() > kMostMessages) list.mod_messages.erase(list.mod_messages.begin());
  Log("mods: " + text.English());
}

// Lists the slots of all editions, each with the edition's name for mods.
std::vector<modupd::SavePlace> SavePlaces(const App& app) {
  std::vector<modupd::SavePlace> places;
  const DiscVerdict* const disc = app.Verdict();
  const bool is_usable = disc != nullptr && disc->type != DiscVerdict::kUnusable;
  for (const auto& [edition, folder] : app.SavesOfAllEditions()) {
    const std::string prefix = edition.empty() ? "" : engine::mods::GameNameOf(edition, true) + " - ";
    const std::string game = is_usable ? engine::mods::MakeTarget(disc->disc_id, edition) : "";
    for (const engine::memcard::slots::Slot& slot : engine::memcard::slots::Load(folder).slots) {
      places.push_back({prefix + slot.name, engine::memcard::slots::RootOf(folder, slot.id), game});
    }
  }
  return places;
}

bool OldModToTrash(App& app, const std::filesystem::path& version) {
  Text why;
  if (app.BinFolder(version, why, sys::OtherDisk::kNo)) return true; // the window waits for it
  Log("mods: " + why.English());
  Tell(app,
       Text("An older version of %s couldn't be moved to the trash. It stays in %s.", version.filename().string(),
            version.parent_path().string()),
       false);
  return false;
}

} // namespace

void App::InitModServices() {
  ModHost host;
  host.mods_folder = info.mods_folder;
  host.state_folder = info.settings_folder / "mod_updates";
  host.rules = info.mod_rules;
  host.read_only = info.player_files_read_only;
  host.mod_list = &mods;
  host.mods = &mod_folders;
  host.target = [this] { return ModTarget(); };
  host.save_places = [this] { return SavePlaces(*this); };
  host.playthrough_mods = [this] {
    const auto row = known_rows.find(slots.Active().id);
    return row == known_rows.end() ? std::vector<std::string>{} : row->second.row.mods;
  };
  host.who_has_mods = [this] { return WhoHasSaves(); };
  host.take_mods = [this](Text& why) { return TakeSaves(why); };
  host.save_mod_list = [this] { SaveMods(); };
  host.reload_mods = [this] { ReloadMods(); };
  host.give_up_play = [this] {
    if (std::exchange(play_pending, false)) Log("play: given up");
  };
  host.to_trash = [this](const std::filesystem::path& version) { return OldModToTrash(*this, version); };
  host.log = Log;
  host.notice = [this](const Text& text) {
    Tell(*this, text);
    mod_answers.Show();
  };
  host.aside = [this](const Text& text) { Tell(*this, text); };
  host.failure = [this](const Text& text) {
    Tell(*this, text, false);
    mod_answers.Show();
  };
  host.choose_file = [this](const char* type, const char* extension, const std::string& suggested_name,
                            std::function<void(const std::string&)> done) {
    pad::FileBrowser::Request request{.mode = Mode::OpenFile, .filters = {{type, {extension}}}};
    if (!suggested_name.empty()) {
      request.mode = Mode::SaveFile;
      request.start = sys::KnownFolder(sys::Folder::Documents, false) / suggested_name;
      done = [done = std::move(done), ending = "." + std::string(extension)](const std::string& name) {
        done(WithEnding(name, ending));
      };
    }
    BrowseFor(request, std::move(done));
  };
  host.save_refusal = [this](const std::filesystem::path& file) { return SaveAsRefusal(file); };
  host.disc_path = [this] { return settings.Text("system.disc_path"); };
  host.open_disc = info.open_disc;
  host.close_disc = info.close_disc;
  host.show_in_system = [this](const std::filesystem::path& folder) { OpenInSystem(folder); };
  host.work_folder = info.settings_folder / "mod_tools";
  if (!info.player_files_read_only) host.checked_file = engine::mods::CheckedModsFile(info.mod_list_file);
  mod_tools.Init(host);
  mod_updater.Init(host);
}

void App::DrawModWindows() {
  const modupd::Ui ui{.scale = scale,
                      .prompt_bar = prompt_bar_height,
                      .heading_font = fonts.heading,
                      .cancelled_window = cancelled_window,
                      .close_requested = script_close,
                      .open_by_itself = [this](const std::string& id) { OpenByItself(id); }};
  mod_updater.Draw(ui);
  mod_tools.Draw(ui);
}

} // namespace launcher
