// The Preset page: how the game is played, and what new playthroughs begin with.
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/look/widgets.h"

namespace launcher {
namespace {

using engine::i18n::Tr;

// The rows on the page follow this order.
constexpr const char* kPlaythroughSettings[] = {"playthrough.new_rule_set", "playthrough.new_vorling",
                                                "playthrough.new_looks"};

void DrawNewPlaythroughs(App& app) {
  std::vector<std::size_t> found;
  for (const char* id : kPlaythroughSettings) {
    // An id that the settings don't know is left out instead of being drawn with an invalid index.
    if (const std::size_t i = app.settings.Find(id); i != engine::settings::npos) found.push_back(i);
  }
  // Leaves before the heading, so that it doesn't stand above nothing.
  if (found.empty()) return;

  ImGui::Spacing();
  WrappedText(app.fonts.heading, kText, Tr("New playthroughs start with"));
  WrappedText(kDim, Tr("The New Game screen starts with these. Each playthrough keeps its own choices; only pictures "
                       "change with Looks."));
  // When this returns false no table was begun, and EndTable must not be called.
  if (!engine::settings_ui::BeginSettingRows("##newplay")) return;
  for (const std::size_t i : found) engine::settings_ui::DrawSettingRow(app.settings, i, app.options);
  ImGui::EndTable();
}

} // namespace

void App::DrawPresetPage() {
  PageTitle(Tr("How do you want to play?"),
            Tr("Pick a preset. You can change single settings later on the Settings page."));
  // Adds to the flag instead of setting it: a plain assignment would clear it on each frame in
  // which the button isn't pressed.
  show_welcome |= ImGui::Button(Lbl(Tr("What's the difference?"), "whatsdiff").c_str());
  ImGui::Spacing();
  engine::settings_ui::DrawPresetChooser(settings, options);
  DrawNewPlaythroughs(*this);
}

} // namespace launcher
