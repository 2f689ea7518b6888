// Drives the launcher without a person: one step after the other, with enough frames between them for the page to
// react, and waits for what runs in the background.
#include "base/text.h"
#include "launcher/app.h"
#include "launcher/script/steps.h"
#include "launcher/sys/text.h"

#include <algorithm>

namespace launcher {
namespace {

constexpr int kFramesBetweenSteps = 3;

bool PicturesTaken(App& app) {
  const std::lock_guard lock(app.background.mutex);
  return app.background.pictures_made == app.pictures_seen;
}

bool SummaryRead(App& app) {
  SaveSummary summary;
  return app.OpenSummary(summary) && !app.background.save.Running() && !app.summary_job.Running() &&
         !app.open_summary_stale;
}

bool AllExtras(const App& app, const auto& test) {
  return std::ranges::all_of(app.extra_jobs, [&](const auto& state) { return test(*state); });
}

bool ExtrasRest(App& app) {
  return AllExtras(app, [](const App::ExtraState& state) { return !state.job.running() && !state.look.Running(); });
}

bool ConverterIsOnItsWay(App& app) {
  constexpr std::uint64_t kSteps = 2;
  return !app.ConverterRuns() || !AllExtras(app, [](const App::ExtraState& state) {
    return !state.job.running() || state.job.Get().step <= kSteps;
  });
}

struct Wait {
  const char* name;
  bool (*is_over)(App& app);
};
constexpr Wait kWaits[] = {
    {"disc",
     [](App& app) {
       return app.background.phase != DiscPhase::kReading && !app.settings.Text("system.disc_path").empty();
     }},
    {"save", [](App& app) { return app.background.phase != DiscPhase::kReading && SummaryRead(app); }},
    {"import", [](App& app) { return !app.import_job.Running(); }},
    {"pictures", [](App& app) { return app.background.phase == DiscPhase::kDone && PicturesTaken(app); }},
    {"shaders", [](App& app) { return app.background.phase > DiscPhase::kShaders; }},
    {"data", [](App& app) { return !app.data_job.Running(); }},
    {"update", [](App& app) { return !app.update_job.Running(); }},
    {"modupdate", [](App& app) { return !app.mod_updater.WaitPending(); }},
    {"modtools", [](App& app) { return !app.mod_tools.WaitPending(); }},
    {"game", [](App& app) { return !app.game_running && !app.play_pending; }},
    {"extra", ExtrasRest},
    {"extraprogress", ConverterIsOnItsWay},
    {"extradisc",
     [](App& app) {
       return AllExtras(app, [](const auto& state) { return state.disc_check.state() != extra::DiscCheck::kChecking; });
     }},
    {"icon",
     [](App& app) {
       return app.background.phase != DiscPhase::kReading && PicturesTaken(app) &&
              app.settings.Text("system.app_icon") == app.applied_icon;
     }},
};

constexpr std::string_view kStageWait = "extrastage="; // and the name of a converter's stage

// Tells whether a wait is over. One with an unknown name is.
bool IsOver(App& app, const std::string& name) {
  if (name.starts_with(kStageWait)) {
    return AllExtras(app, [stage = name.substr(kStageWait.size())](const App::ExtraState& state) {
      return !state.job.running() || state.job.Get().stage == stage;
    });
  }
  const auto wait = std::ranges::find_if(kWaits, [&](const Wait& known) { return name == known.name; });
  return wait == std::end(kWaits) || wait->is_over(app);
}

// Tells whether the step still works once the data has moved.
bool LeavesData(const std::string& name, const std::string& argument) {
  return name == "quit" || name == "wait" || name == "shot" || (name == "data" && argument == "restart");
}

} // namespace

void App::RunScript() {
  const auto is_done = [this] { return script_next >= script.size() && script_wait.empty(); };
  if (is_done()) return;
  if (!pad_buttons.empty() || pad_input.AnyDown()) {
    script_frames = 0;
    return;
  }
  if (!script_wait.empty()) {
    if (!data_moved && !IsOver(*this, script_wait)) return;
    Log("waited for " + script_wait);
    script_wait.clear();
    script_frames = 1;
    return;
  }
  if (script_frames++ < kFramesBetweenSteps || !shot_path.empty()) return;
  script_frames = 0;
  DoStep(script[script_next++]);
  if (is_done() && !game_running && shot_path.empty()) Log("script done");
}

void App::DoStep(const std::string& step) {
  const std::size_t colon = std::min(step.find(':'), step.size());
  const std::string name = base::AsciiLower(step.substr(0, colon));
  const std::string argument = colon < step.size() ? step.substr(colon + 1) : "";
  Log("step: " + step);
  if (data_moved && !LeavesData(name, argument)) return Log("refused: " + data_message.English());
  if (!script_steps::Do(*this, name, argument)) Log("unknown step: " + step);
}

} // namespace launcher
