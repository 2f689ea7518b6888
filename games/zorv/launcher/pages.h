// The pages of the window: presets, settings and controls.
#pragma once

#include "engine/settings_ui/controls_panel.h"
#include "games/zorv/launcher/style.h"

#include <filesystem>
#include <string>
#include <vector>

namespace zorv {

enum class Page { kPreset, kSettings, kControls };

struct PageName {
  Page page;
  const char* id;    // for options
  const char* label; // in English
};
inline constexpr PageName kPages[] = {{Page::kPreset, "preset", "Preset"},
                                      {Page::kSettings, "settings", "Settings"},
                                      {Page::kControls, "controls", "Controls"}};

struct Pages {
  engine::settings::Registry& registry;
  engine::settings_ui::ControlsPanel& controls;
  engine::settings_ui::Options options;
  Fonts fonts;
  float scale = 1;
  Page page = Page::kPreset;
  std::vector<std::string> notes; // about the settings file
  std::string problem;            // with saving

  // Fills the window.
  void Draw();

private:
  void DrawHeader() const;
  void DrawNavigation();
  bool DrawNavigationItem(const PageName& name) const; // true when clicked
  void DrawTitle(const char* title, const std::string& explanation) const;
  void DrawPresetPage();
  void DrawSettingsPage();
  void DrawSettingsTab(engine::settings::Category category);
  void DrawControlsPage();
};

} // namespace zorv
