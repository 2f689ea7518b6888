#include "launcher/app.h"

#include "launcher/launcher.h"
#include "launcher/sys/job_thread.h"

namespace launcher {

App::App(const GameInfo& description) : info(description) {
  if (!info.player_files_read_only) browser.recent_file = info.settings_folder / "launcher_recent_folders.txt";
}

App::~App() {
  StopWorker();
  StopUpdateJob();
  StopAndJoin(summary_thread, summary_stop);
  StopAndJoin(import_thread, import_stop);
  for (const std::unique_ptr<ExtraState>& state : extra_jobs) {
    state->job.Cancel();
    if (state->look_thread.joinable()) state->look_thread.join();
  }
  StopAndJoin(data_thread, data_stop);
}

void App::StopWorker() { StopAndJoin(background.thread, background.stop); }

void App::StopUpdateJob() { StopAndJoin(update_thread, update_stop); }

int Run(const GameInfo& info) { return App(info).Run(); }

} // namespace launcher
