// The Settings page, with a tab for each category.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/look/areas.h"
#include "launcher/look/widgets.h"

namespace launcher {
namespace {

using base::Fmt;
using engine::i18n::Tr;
using engine::settings::Category;
using engine::settings::Preset;
using engine::settings_ui::PresetName;

// All categories but the controls, which have a page of their own.
constexpr Category kCategories[] = {Category::kVideo, Category::kAudio, Category::kGameplay, Category::kAccessibility,
                                    Category::kSystem};

void DrawResetButton(App& app, Category category) {
  const Preset preset = app.settings.preset == Preset::kCustom ? app.settings.based_on : app.settings.preset;
  const std::string text = Fmt(Tr("Back to %s on this page"), PresetName(preset).Words().c_str());
  if (ImGui::Button(Lbl(text, "reset").c_str())) {
    engine::settings_ui::ResetCategory(app.settings, category, app.options);
  }
}

void DrawFileNotes(const App& app) {
  std::vector<std::string> notes = app.settings_messages;
  // Put this into words only now: the language isn't known before the file is read.
  for (const std::string& id : app.settings.report.unknown_ids) {
    notes.push_back(Fmt(Tr("settings.ini has \"%s\", which this version doesn't know (kept as it is)"), id.c_str()));
  }
  if (notes.empty()) return;
  ImGui::Spacing();
  WrappedText(app.fonts.heading, kText, Tr("Notes about your settings file"));
  for (const std::string& note : notes) {
    ImGui::Bullet();
    WrappedText(kText, note);
  }
}

void DrawRows(App& app, Category category) {
  const TabArea area;
  engine::settings_ui::DrawCategory(app.settings, category, app.options);
  ImGui::Spacing();
  DrawResetButton(app, category);
  if (category == Category::kSystem) DrawFileNotes(app);
}

void DrawTab(App& app, Category category) {
  const char* const id = CategoryId(category);
  app.settings_tabs.emplace_back(id);
  const ImGuiTabItemFlags flags = app.settings_tab_wanted == id ? ImGuiTabItemFlags_SetSelected : 0;
  if (!ImGui::BeginTabItem(TrLbl(CategoryName(category)).c_str(), nullptr, flags)) return;
  app.settings_tab = id;
  DrawRows(app, category);
  ImGui::EndTabItem();
}

} // namespace

void App::DrawSettingsPage() {
  const std::string preset = PresetName(settings.preset).Words();
  PageTitle(Tr("Settings"),
            settings.preset == Preset::kOriginal
                ? Fmt(Tr("Preset: %s. Changing a game setting switches to Custom; volumes, window and controls never "
                         "do."),
                      preset.c_str())
                : Fmt(Tr("Preset: %s. Settings marked \"Changed\" are not as on the GameCube."), preset.c_str()));
  settings_tabs.clear();
  if (!ImGui::BeginTabBar("##cats", ImGuiTabBarFlags_FittingPolicyScroll)) return;
  for (const Category category : kCategories) {
    if (!engine::settings_ui::VisibleSettings(settings, category, options).empty()) DrawTab(*this, category);
  }
  settings_tab_wanted.clear();
  ImGui::EndTabBar();
}

} // namespace launcher
