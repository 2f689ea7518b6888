// The Disc page's part about the program's own version: looking for newer ones, and which one starts next time.
#include "engine/update/version.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/frame.h"
#include "launcher/look/widgets.h"

namespace launcher {
namespace {

using base::Fmt;
using engine::i18n::Tr;
using engine::i18n::TrLater;

// Draws the lines and buttons about the program's version, from top to bottom: its name, the check
// at start, the check by hand, what starts next time, and the way back to the other installed
// version. The work is done elsewhere: buttons start a job or a restart through the shared state,
// or set open_offer and open_go_back, which the update windows pick up. The last two parts need a
// usable folder layout; without one its refusal is shown, if there is any.
void DrawVersionName(const VersionsState& versions) {
  WrappedText(kText, Fmt(Tr("Version %s"), versions.info.updates.version.c_str()));
  if (!versions.layout.ok || versions.layout.running == "game") return;
  ImGui::SameLine();
  WrappedText(kFaint, Fmt(Tr("(in the folder %s)"), versions.layout.running.c_str()));
}

void DrawStartCheck(App& app) {
  bool check = app.settings.Bool("system.update_check");
  if (CheckBox(TrLbl("Check for updates when the launcher starts"), check)) {
    app.settings.SetBool("system.update_check", check);
    // Using the box also marks the question of the first start as asked.
    app.updates_asked = true;
    app.SaveUpdaterState();
  }
  WrappedText(kDim, Tr("It only looks. If there is a newer version, the launcher shows what's new and asks you first: "
                       "nothing is ever downloaded or installed without your yes. Your saves, settings and mods are "
                       "never touched by an update."));
}

ImVec4 ColourOf(UpdateState state, bool busy) {
  if (state == UpdateState::kFailed) return kWarn;
  if (state == UpdateState::kNewest) return kGood;
  // An offer is highlighted only once the job has ended; while it runs, and in the remaining
  // states, the neutral colour is used.
  return state == UpdateState::kOffered && !busy ? kAccentHover : kBusy;
}

void DrawCheck(VersionsState& versions) {
  // A copy, so a click on the button below doesn't change the branches of this frame. The message
  // and the offered version are references and follow at once.
  const UpdateState state = versions.update_state;
  const Text& message = versions.update_message;
  const std::string& offered = versions.update_manifest.version;
  const bool busy = versions.update_job.Running();
  ImGui::BeginDisabled(busy);
  const char* const label = state == UpdateState::kChecking ? TrLater("Checking...") : TrLater("Check now");
  // The ID stays "Check now" while the label changes, so ImGui sees the same button throughout.
  if (ImGui::Button(Lbl(Tr(label), "Check now").c_str())) versions.StartUpdateCheck(true);
  ImGui::EndDisabled();
  if (!busy && state == UpdateState::kOffered) {
    // With |= a frame without a click leaves a request from elsewhere standing.
    versions.open_offer |= ButtonRow(true).Button(Lbl(Fmt(Tr("See version %s..."), offered.c_str()), "seeversion"));
  }
  if (!message.empty() && state != UpdateState::kInstalled) WrappedText(ColourOf(state, busy), message);
  const std::uint64_t total = versions.update_progress.total;
  if (state == UpdateState::kInstalling && total != 0) {
    ImGui::ProgressBar(static_cast<float>(versions.update_progress.done) / static_cast<float>(total));
  }
  busy ? versions.update_answer.StayNew() : versions.update_answer.ScrollIfNew();
}

void DrawNextStart(App& app) {
  // The running version also starts next time, so there is nothing to announce except a message
  // left behind, such as a failed switch.
  if (app.layout.current == app.layout.running) {
    if (!app.restart_message.empty()) WrappedText(kDim, app.restart_message);
    return;
  }
  // Can be empty; the text below then names the folder instead.
  const std::string version = app.FolderVersionOf(app.layout.current);
  WrappedText(kGood, !app.restart_message.empty()
                         ? app.restart_message
                         : Text("Version %s starts the next time you open %s.",
                                version.empty() ? app.layout.current : version, app.info.name));
  if (!app.game_running && ImGui::Button(TrLbl("Restart now").c_str())) app.RestartLauncher();
}

void DrawWayBack(VersionsState& versions) {
  const engine::update::Layout& layout = versions.layout;
  // The way back is shown only if the earlier folder is recorded and still usable.
  if (layout.previous.empty() ||
      !engine::update::FolderUsable(GameFolderPath(layout, layout.previous), versions.info.updates.program_files)) {
    return;
  }
  const std::string version = versions.FolderVersionOf(layout.previous);
  // After a switch back, the previous folder holds the newer version: with 1.2 running and 1.3
  // there, the button offers to use 1.3 again.
  const char* const label = engine::update::IsNewer(version, versions.info.updates.version)
                                ? Tr("Use version %s again...")
                                : Tr("Go back to the previous version (%s)...");
  // No switching while a job runs, as it may be changing the installed versions.
  ImGui::BeginDisabled(versions.update_job.Running());
  versions.open_go_back |= ButtonRow().Button(Lbl(Fmt(label, version.c_str()), "goback"));
  ImGui::EndDisabled();
}

} // namespace

void DrawVersion(App& app) {
  DrawVersionName(app);
  if (!app.info.updates.Available()) return;
  DrawStartCheck(app);
  DrawCheck(app);
  if (app.layout.ok) {
    DrawNextStart(app);
    DrawWayBack(app);
  } else if (!app.layout.refusal.empty()) {
    WrappedText(kFaint, app.layout.refusal);
  }
}

} // namespace launcher
