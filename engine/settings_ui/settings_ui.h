// Draws presets and settings with Dear ImGui, inside whatever window the caller has opened, on the UI thread. Changes
// go through the registry's own setters at once; what returns true has stored one in this frame.
#pragma once

#include "engine/i18n/text.h"
#include "engine/settings/settings.h"

#include <imgui.h>

#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace engine::settings_ui {

struct Options {
  std::string game; // only this game's settings are shown; empty: every game's
  std::vector<std::string> hidden_ids;
  std::vector<std::string> hidden_prefixes;
  ImVec4 accent_rgba = {0.70F, 0.55F, 1.00F, 1.00F};
  ImVec4 dim_rgba = {0.68F, 0.70F, 0.78F, 1.00F};
  ImVec4 muted_rgba = {0.50F, 0.52F, 0.60F, 1.00F};
  ImVec4 error_rgba = {1.00F, 0.45F, 0.40F, 1.00F};
  ImFont* heading_font = nullptr;                                  // null: the font in use
  std::function<bool(const char* label, std::string&)> text_input; // empty: a plain field of one line
  std::function<bool()> cancelled; // whether the question being drawn is to close; empty: by Escape
};

// Several picture settings at once.
enum class LookPreset { kBestLooks, kSmooth };

// The settings on a category's page, as indexes of the registry.
std::vector<std::size_t> VisibleSettings(const settings::Registry& registry, settings::Category category,
                                         const Options& options);

i18n::Text PresetName(settings::Preset preset);
std::string PresetExplanation(settings::Preset preset);
std::string ValueForPeople(const settings::Registry& registry, std::size_t i, const settings::Value& value);

int ApplyLookPreset(settings::Registry& registry, LookPreset preset); // how many settings it changed

// The preset to switch to now: the one that was clicked or, where that would replace the user's own changes, the one
// for which he has agreed to that. Draws the question, so it is called in every frame.
std::optional<settings::Preset> AskBeforeSwitch(const settings::Registry& registry,
                                                std::optional<settings::Preset> clicked, const Options& options);
bool DrawPresetChooser(settings::Registry& registry, const Options& options);
// The table for `DrawSettingRow`, which `ImGui::EndTable` ends. A narrow one has each control below its text.
bool BeginSettingRows(const char* id);
bool DrawSettingRow(settings::Registry& registry, std::size_t i, const Options& options);
bool DrawCategory(settings::Registry& registry, settings::Category category, const Options& options);

// Back to the preset's values on one page.
void ResetCategory(settings::Registry& registry, settings::Category category, const Options& options);

} // namespace engine::settings_ui
