// Finds out how this copy of the program is installed, and does what the player wants about new versions.
#include "base/files.h"
#include "base/text.h"
#include "engine/update/mac.h"
#include "engine/update/version.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"

namespace launcher {
namespace {

constexpr char kMemoryFile[] = "updater.ini";
constexpr std::string_view kAsked = "asked=yes", kSkip = "skip=";

Text BackMessage(const VersionsState& versions, bool was_waiting, const std::string& from, const std::string& to) {
  const std::string& name = versions.info.name;
  if (was_waiting) {
    return Text("The waiting update (version %s) was set aside: version %s stays.", from, to);
  }
  if (versions.layout.mac) {
    return Text("Version %s is put in place when you restart %s (version %s is kept).", to, name, from);
  }
  return Text("Version %s starts the next time you open %s (version %s stays installed).", to, name, from);
}

void RestartApplication(App& app) {
  std::string error;
  if (engine::update::MacApplyPending(app.layout, error)) {
    Log("updates: restarting through the update helper");
    app.quit = true;
  } else if (error.empty()) {
    app.restart_message = Text("Nothing is waiting to be put in place.");
  } else {
    app.restart_message =
        Text("The restart didn't work: %s. Close this window and open %s again.", error, app.info.name);
  }
}

// The file that the player opens: only that one knows which version is to start.
std::filesystem::path Starter(const VersionsState& versions) {
  const engine::update::Layout& layout = versions.layout;
  if (!layout.starter.empty()) return layout.player_folder / layout.starter;
  return layout.player_folder /
         (layout.starter_names.empty() ? versions.info.updates.start_files : layout.starter_names.front());
}

} // namespace

void App::FindVersions() {
  const std::filesystem::path program_folder = sys::ProgramFolder();
  layout = engine::update::FindLayout(program_folder, info.updates.start_files);
  if (layout.ok || layout.mac) return;
  // Don't offer what would be refused.
  if (engine::update::WouldLeaveData(DataOfPlayer(), program_folder, layout.refusal)) layout.suggested_folder.clear();
}

std::string VersionsState::FolderVersionOf(const std::string& folder) const {
  if (!layout.ok || folder.empty()) return "";
  if (folder == layout.running) return info.updates.version;
  return engine::update::FolderVersion(GameFolderPath(layout, folder));
}

std::string VersionsState::NewestInstalled() const {
  const bool waits = layout.ok && layout.current != layout.running &&
                     engine::update::FolderUsable(GameFolderPath(layout, layout.current), info.updates.program_files);
  const std::string waiting = waits ? FolderVersionOf(layout.current) : "";
  return engine::update::IsNewer(waiting, info.updates.version) ? waiting : info.updates.version;
}

void App::StartUpdates() {
  std::string error;
  if (engine::update::MacApplyPending(layout, error)) {
    Log("updates: an update was waiting: the update helper puts it in place, then opens the app");
    quit = true;
    return;
  }
  if (!error.empty()) Log("updates: " + error);
  if (!info.updates.Available()) return;
  ReadUpdaterState();
  if (const std::string newest = NewestInstalled(); newest != info.updates.version) {
    // The player has opened an older version itself. Without a word he would do so for ever.
    update_state = UpdateState::kInstalled;
    update_message =
        Text("Version %s is installed. It starts the next time you open %s.", newest, Starter(*this).string());
    Log("updates: " + update_message.English());
    open_offer = true;
    return;
  }
  ask_updates = !updates_asked;
  if (updates_asked && settings.Bool("system.update_check")) StartUpdateCheck(false);
}

void App::TakeUpdateResults() {
  if (update_unpacking.exchange(false) && update_state == UpdateState::kInstalling) {
    update_message = Text("Checking and unpacking version %s...", update_manifest.version);
  }
  const auto done = [this](UpdateNews news) {
    update_state = news.state;
    update_manifest = std::move(news.manifest);
    update_message = std::move(news.message);
    open_offer |= news.offer;
    tell_failure = false;
    if (update_state != UpdateState::kInstalled) return;
    FindVersions();
    restart_message = {};
  };
  const auto failed = [this](const Text& sentence) {
    update_state = UpdateState::kFailed;
    update_message = sentence;
    open_offer |= std::exchange(tell_failure, false);
    Log("updates: " + sentence.English());
  };
  update_job.Take(done, failed, [&] {
    failed(
        Text("The update was cancelled. Nothing was changed: your version (%s) stays as it is.", info.updates.version));
  });
}

void VersionsState::SkipUpdate() {
  if (update_state != UpdateState::kOffered) return;
  skipped_version = update_manifest.version;
  Log("updates: skip version " + skipped_version);
  SaveUpdaterState();
}

bool App::GoBackVersion(std::string& error) {
  FindVersions();
  const std::string from = FolderVersionOf(layout.current), to = FolderVersionOf(layout.previous);
  const bool was_waiting = layout.mac && layout.current != layout.running;
  if (!engine::update::GoBack(layout, info.updates.program_files, error)) {
    Log("updates: go back refused: " + error);
    return false;
  }
  // Nobody wants to be offered at the next start what he has just left.
  if (engine::update::IsNewer(from, to)) {
    skipped_version = from;
    SaveUpdaterState();
  } else if (skipped_version == to) {
    skipped_version.clear();
    SaveUpdaterState();
  }
  FindVersions();
  restart_message = BackMessage(*this, was_waiting, from, to);
  Log("updates: " + restart_message.English());
  return true;
}

void App::RestartLauncher() {
  if (!layout.ok || game_running) return;
  if (!edit.changes.empty()) return LeaveEdit([this] { RestartLauncher(); });
  if (layout.mac) return RestartApplication(*this);
  const std::string program = Starter(*this).string();
  std::vector<std::string> dropped = {"ZORV_LAUNCHER_SCRIPT="}; // it would drive the new launcher to this point again
  if (!info.stand_in_folder.empty()) dropped.insert(dropped.end(), {"ZORV_DATA_FOLDER=", "ZORV_CACHE_DIR="});
  std::string error;
  sys::Process* const launcher = sys::StartProgram({.program = program,
                                                    .folder = layout.player_folder.string(),
                                                    .custom_environment = true,
                                                    .drop_prefixes = dropped},
                                                   error);
  if (launcher == nullptr) {
    restart_message =
        Text("Please close this window and open %s again (the restart didn't work: %s).", info.name, error);
    return;
  }
  sys::Close(launcher);
  Log("updates: restarted through " + program);
  quit = true;
}

void VersionsState::ReadUpdaterState() {
  updates_asked = false;
  skipped_version.clear();
  for (const std::string& line : LinesIn(info.updates.state_folder / kMemoryFile)) {
    updates_asked |= line == kAsked;
    if (line.starts_with(kSkip)) skipped_version = line.substr(kSkip.size());
  }
}

void VersionsState::SaveUpdaterState() const {
  if (info.player_files_read_only) return;
  std::string text = "# The launcher's updater (docs/UPDATER.md). Delete this file to be asked again.\r\n";
  if (updates_asked) text.append(kAsked).append("\r\n");
  if (!skipped_version.empty()) text.append(kSkip).append(skipped_version).append("\r\n");
  std::error_code error;
  std::filesystem::create_directories(info.updates.state_folder, error);
  if (base::ReplaceFile(info.updates.state_folder / kMemoryFile, std::string_view(text))) {
    Log("updates: updater.ini couldn't be saved in " + info.updates.state_folder.string());
  }
}

void App::AnswerUpdateQuestion(bool check_at_start) {
  settings.SetBool("system.update_check", check_at_start);
  SaveSettingsIfChanged();
  updates_asked = true;
  SaveUpdaterState();
  Log(std::string("updates: check at start: ") + (check_at_start ? "yes" : "no"));
  tell_failure = check_at_start;
  if (check_at_start) StartUpdateCheck(false);
}

} // namespace launcher
