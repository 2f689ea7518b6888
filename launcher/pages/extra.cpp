// The Extra assets page: what other games' discs can add to this one, in tabs, and where texture packs go.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/extra/extra_status.h"
#include "launcher/look/areas.h"
#include "launcher/look/widgets.h"
#include "launcher/pages/question.h"

#include <algorithm>

namespace launcher {
namespace {

using base::Fmt;
using engine::i18n::Tr;
using engine::i18n::TrLater;

constexpr float kLeastListHeight = 200;

struct Tab {
  const char* id;
  const char* label;
  bool always = false; // even without rows
  std::vector<int> rows{};
};

std::vector<Tab> MakeTabs(const GameInfo& info) {
  std::vector<Tab> tabs = {{"models", TrLater("Models")},
                           {"languages", TrLater("Languages")},
                           {"other", TrLater("Other"), !info.disc_id.empty()}};
  const std::vector<GameInfo::ExtraSource>& sources = info.extra.sources;
  for (std::size_t i = 0; i < sources.size(); ++i) {
    const auto tab = std::ranges::find_if(tabs, [&](const Tab& known) { return sources[i].tab == known.id; });
    (tab == tabs.end() ? tabs.back() : *tab).rows.push_back(static_cast<int>(i));
  }
  const auto order = [&](int row) { return sources[static_cast<std::size_t>(row)].order; };
  for (Tab& tab : tabs) std::ranges::stable_sort(tab.rows, {}, order);
  std::erase_if(tabs, [](const Tab& tab) { return tab.rows.empty() && !tab.always; });
  return tabs;
}

void DrawInstalled(const App& app) {
  std::vector<std::string> installed;
  for (const auto& state : app.extra_jobs) {
    for (const Text& title : extra::InstalledTitles(state->source, state->found)) {
      const std::string words = title.Words();
      if (std::ranges::find(installed, words) == installed.end()) installed.push_back(words);
    }
  }
  WrappedText(kDim, installed.empty() ? Tr("Installed: nothing yet.")
                                      : Fmt(Tr("Installed: %s."), base::Join(installed, ", ").c_str()));
}

void DrawTexturePacks(App& app) {
  const std::filesystem::path folder = app.info.settings_folder / "textures" / app.info.disc_id;
  {
    const Panel panel(app.scale);
    WrappedText(app.fonts.heading, kText, Tr("HD texture packs"));
    WrappedText(kDim,
                Fmt(Tr("Texture packs made for Dolphin work here with the same file names. Each pack in %s is listed "
                       "on the Mods page like a mod: on from the start (it only changes pictures), and the order there "
                       "says which pack wins when two replace the same picture. A pack that lies in a folder of its "
                       "own inside that folder is one entry; a mod can also carry a \"textures\" folder. The plain "
                       "GameCube game (the Original preset) never uses a pack. No pictures from the game are shipped "
                       "with the port."),
                    folder.c_str()));
    if (SmallButton(TrLbl("Open the textures folder").c_str())) {
      std::error_code error; // shows when the folder doesn't open
      std::filesystem::create_directories(folder, error);
      app.OpenInSystem(folder);
    }
    const std::string mods = TrLbl("Go to the Mods page");
    SameLineIfFits(ButtonWidth(mods));
    if (SmallButton(mods.c_str())) app.ShowPage(Page::kMods);
  }
  ImGui::Spacing();
}

void DrawTab(App& app, const Tab& tab) {
  app.extra_tabs.emplace_back(tab.id);
  const ImGuiTabItemFlags flags = app.extra_tab_wanted == tab.id ? ImGuiTabItemFlags_SetSelected : 0;
  if (!ImGui::BeginTabItem(TrLbl(tab.label).c_str(), nullptr, flags)) return;
  app.extra_tab = tab.id;
  // In a low window the page scrolls as a whole, since its title would leave no room to read.
  const bool is_low = ImGui::GetContentRegionAvail().y < kLeastListHeight * app.scale;
  if (!is_low) BeginArea("##extrascroll");
  for (const int row : tab.rows) app.DrawExtraRow(row);
  if (tab.always) DrawTexturePacks(app);
  WrappedText(kDim, Tr("More discs can be added to this page later."));
  if (!is_low) EndArea();
  ImGui::EndTabItem();
}

// ---- Questions. They belong to the page: a row may be in a tab that isn't open.

void AskBeforeLongWork(App& app, int source) {
  const auto* const long_work = app.info.extra.sources[static_cast<std::size_t>(source)].LongWork();
  if (long_work == nullptr) return;
  if (app.extra_warning == source) {
    app.extra_warning = -1;
    app.close_extra_warning = false;
    ImGui::OpenPopup("###extrawarn");
  }
  if (!BeginModal(Lbl(Tr("This takes a while"), "extrawarn"), app.prompt_bar_height)) return;
  BeginWindowTexts(app);
  WrappedText(kText, long_work->long_work_note);
  ImGui::Spacing();
  const bool start = ImGui::Button(TrLbl("Start making").c_str());
  ImGui::SetItemDefaultFocus();
  ImGui::SameLine();
  const bool later = ImGui::Button(TrLbl("Not now").c_str());
  EndWindowTexts();
  const bool began_elsewhere = std::exchange(app.close_extra_warning, false);
  if (start || later || began_elsewhere || app.script_close || app.BackPressed()) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
  if (start) app.ExtraMake(source, true);
}

void AskBeforeRemoval(App& app, int source) {
  if (app.remove_extra == source) {
    app.remove_extra = -1;
    ImGui::OpenPopup("###removeextra");
  }
  const GameInfo::ExtraSource& row = app.info.extra.sources[static_cast<std::size_t>(source)];
  const bool remove = Ask(app, {.id = "removeextra",
                                .title = TrLater("Remove this?"),
                                .text = Fmt(Tr("Remove \"%s\"?"), row.title.Words().c_str()),
                                .notes = {Fmt(Tr("The folder \"%s\" in extra_assets (in your data folder) is deleted. "
                                                 "Your own discs and dumps are not touched; you can make it again."),
                                              row.id.c_str())},
                                .yes = TrLater("Remove it"),
                                .no = TrLater("Keep it")});
  if (remove) app.ExtraRemove(source);
}

} // namespace

void App::ShowLanguagePacks() {
  ShowPage(Page::kExtra);
  extra_tab_wanted = "languages";
}

void App::DrawExtraPage() {
  PageTitle(Tr("Extra assets"),
            Tr("Discs of other games that this port can borrow assets from. Your discs are only read; what is made "
               "from them is made on this PC, kept in your own data folder (extra_assets) and never sent anywhere."));
  DrawInstalled(*this);
  extra_tabs.clear();
  if (ImGui::BeginTabBar("##extratabs")) {
    for (const Tab& tab : MakeTabs(info)) DrawTab(*this, tab);
    extra_tab_wanted.clear();
    ImGui::EndTabBar();
  }
  for (int source = 0; source < static_cast<int>(extra_jobs.size()); ++source) {
    ImGui::PushID(source);
    AskBeforeLongWork(*this, source);
    AskBeforeRemoval(*this, source);
    ImGui::PopID();
  }
}

} // namespace launcher
