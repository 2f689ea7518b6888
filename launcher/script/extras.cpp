// The script steps of the Extra assets page.
#include "base/text.h"
#include "launcher/extra/converters.h"
#include "launcher/script/steps.h"
#include "launcher/sys/text.h"

namespace launcher::script_steps {
namespace {

// Shows the page and calls `act` with the source of that id, or with the first one if the id is empty.
void WithSource(App& app, const std::string& id, const std::function<void(int source)>& act) {
  const std::vector<GameInfo::ExtraSource>& sources = app.info.extra.sources;
  app.ShowPage(Page::kExtra);
  const GameInfo::ExtraSource* const source = id.empty() ? sources.data() : extra::FindSource(sources, id);
  if (!id.empty() && source == nullptr) return Log("no such extra source: " + id);
  if (app.extra_jobs.empty()) return Log("no extra assets in this launcher");
  app.extra_tab_wanted = source->tab;
  act(static_cast<int>(source - sources.data()));
}

// Takes "id=path", or a path alone for the first source.
void ChooseDisc(App& app, const std::string& argument) {
  const Pair choice(argument);
  const bool is_named = choice.complete && extra::FindSource(app.info.extra.sources, choice.key) != nullptr;
  WithSource(app, is_named ? choice.key : "",
             [&](int source) { app.ExtraSelectDisc(source, is_named ? choice.value : argument); });
}

void ShowTab(App& app, const std::string& id) {
  app.ShowPage(Page::kExtra);
  app.extra_tab_wanted = base::AsciiLower(id);
}

constexpr Step kSteps[] = {
    {"extradisc", ChooseDisc},
    {"extramake",
     [](App& app, const std::string& id) { WithSource(app, id, [&](int source) { app.ExtraMake(source, false); }); }},
    {"extraconfirm",
     [](App& app, const std::string& id) { WithSource(app, id, [&](int source) { app.ExtraMake(source, true); }); }},
    {"extracancel",
     [](App& app, const std::string& id) { WithSource(app, id, [&](int source) { app.ExtraCancel(source); }); }},
    {"extraremove",
     [](App& app, const std::string& id) { WithSource(app, id, [&](int source) { app.ExtraRemove(source); }); }},
    {"extraask",
     [](App& app, const std::string& id) { WithSource(app, id, [&](int source) { app.remove_extra = source; }); }},
    {"extratab", ShowTab},
};

} // namespace

std::span<const Step> StepsForExtras() { return kSteps; }

} // namespace launcher::script_steps
