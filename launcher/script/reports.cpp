// The steps of launcher scripts that work the Reports page.
#include "base/text.h"
#include "launcher/script/steps.h"
#include "launcher/sys/text.h"

#include <algorithm>
#include <cstdlib>

namespace launcher::script_steps {
namespace {

void ChooseReport(App& app, const std::string& argument) {
  app.ShowPage(Page::kReports);
  app.LookAtReports(true);
  const auto number = static_cast<std::size_t>(std::max(std::atoi(argument.c_str()), 0));
  for (std::size_t i = 0; i < app.reports.size(); ++i) {
    if (number != i + 1 && !base::SameIgnoringCase(app.reports[i].name, argument)) continue;
    app.chosen_report = app.reports[i].name;
    return;
  }
  Log("no such report: " + argument);
}

void SetExportOption(App& app, const std::string& argument) {
  const Pair option(argument);
  const std::string name = base::AsciiLower(option.key);
  const bool on = base::AsciiLower(option.value) == "on";
  if (name == "name") {
    app.export_options.hide_user_name = on;
  } else if (name == "dump") {
    app.export_options.include_crash_dump = on;
  } else {
    Log("expected exportoption:name=on|off or exportoption:dump=on|off");
  }
}

void ExportReport(App& app, const std::string& path) {
  app.ExportReport(app.chosen_report, path);
  Log(app.report_message.English());
}

void DeleteReport(App& app, const std::string&) {
  app.DeleteReport();
  Log(app.report_message.English());
}

void ShowSession(App& app, const std::string& argument) {
  app.ShowPage(Page::kReports);
  app.LookAtSessions();
  const int number = argument.empty() ? 1 : std::atoi(argument.c_str());
  const std::size_t count = app.sessions.size();
  if (number <= 0 || static_cast<std::size_t>(number) > count) {
    return Log("no such session: " + argument + " (" + std::to_string(count) + " found)");
  }
  app.chosen_session = static_cast<std::size_t>(number) - 1;
  app.session_window = true;
  Log("session " + std::to_string(number) + ": " + app.sessions[app.chosen_session].name);
}

void SaveSession(App& app, const std::string& path) {
  if (app.sessions.empty()) app.LookAtSessions();
  app.SaveSession(app.chosen_session < app.sessions.size() ? app.sessions[app.chosen_session].name : "", path);
  Log(app.session_message.English());
}

constexpr Step kSteps[] = {
    {"report", ChooseReport},       {"exportoption", SetExportOption}, {"export", ExportReport},
    {"deletereport", DeleteReport}, {"session", ShowSession},          {"savesession", SaveSession},
};

} // namespace

std::span<const Step> StepsForReports() { return kSteps; }

} // namespace launcher::script_steps
