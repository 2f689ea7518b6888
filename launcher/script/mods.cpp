// Script steps for the mod updater and the mod tools.
#include "launcher/script/steps.h"
#include "launcher/sys/text.h"

namespace launcher::script_steps {
namespace {

void AskModUpdater(App& app, const char* step, const std::string& argument) {
  app.ShowPage(Page::kMods);
  bool known = true;
  app.mod_updater.DoStep(step, argument, known);
  if (known) return;
  Log("expected modupdate:check|yes|always|no|get|install|keep|skip|close|rollback=<id>|rollbackyes, "
      "modneeds:<id|yes|download|no>, modlist:export=<f>|import=<f>|apply|download|close, modsort");
}

void AskModTools(App& app, const char* step, const std::string& argument) {
  app.ShowPage(Page::kMods);
  bool known = true;
  app.mod_tools.DoStep(step, argument, known);
  if (!known) Log("expected modcheck:<id>|close, modpack:<id>=<zip file>, modon:<id>, modtools:on|close");
}

void TurnOn(App& app, const std::string& id) {
  app.ShowPage(Page::kMods);
  app.mod_updater.BeginTurnOn(id);
}

} // namespace

std::span<const Step> StepsForMods() {
  static constexpr Step kSteps[] = {
      {"modupdate", [](App& app, const std::string& argument) { AskModUpdater(app, "modupdate", argument); }},
      {"modneeds", [](App& app, const std::string& argument) { AskModUpdater(app, "modneeds", argument); }},
      {"modlist", [](App& app, const std::string& argument) { AskModUpdater(app, "modlist", argument); }},
      {"modsort", [](App& app, const std::string& argument) { AskModUpdater(app, "modsort", argument); }},
      {"modcheck", [](App& app, const std::string& argument) { AskModTools(app, "modcheck", argument); }},
      {"modpack", [](App& app, const std::string& argument) { AskModTools(app, "modpack", argument); }},
      {"modon", TurnOn},
      {"modtools", [](App& app, const std::string& argument) { AskModTools(app, "modtools", argument); }},
  };
  return kSteps;
}

} // namespace launcher::script_steps
