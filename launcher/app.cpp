/*
 * Builds the launcher's state from one game description and, in the destructor, ends its threads
 * before the members they use are destroyed.
 */
#include "launcher/app.h"

#include "launcher/launcher.h"

namespace launcher {

// SettingsState is the first base, so its settings exist before the later states receive them.
App::App(const GameInfo& description)
    : SettingsState(description), FirstStartState(description), DiscState(description, SettingsState::settings),
      PresenceState(description, SettingsState::settings), PlayerFilesState(description),
      ExtraAssetsState(description, SettingsState::settings), ReportsState({}, description),
      VersionsState(description) {
  if (!info.player_files_read_only) browser.recent_file = info.settings_folder / "launcher_recent_folders.txt";
}

App::~App() { EndWork(); }

void App::EndWork() {
  StopWorker();
  mod_tools.EndWork();
  mod_updater.EndWork();
  update_job.Drop();
  summary_job.Drop();
  import_job.Drop();
  extra_jobs.clear();
  data_job.Drop();
}

int Run(const GameInfo& info) { return App(info).Run(); }

} // namespace launcher
