// Draws presets and settings with Dear ImGui, inside whatever window the caller has opened, on the UI thread. Changes
// go through the registry's own setters at once. A function that returns true has stored one in this frame.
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
  std::string game; // when not empty, only this game's settings are shown
  std::vector<std::string> hidden_ids;
  std::vector<std::string> hidden_prefixes;
  ImVec4 accent_rgba = {0.70F, 0.55F, 1.00F, 1.00F};
  ImVec4 dim_rgba = {0.68F, 0.70F, 0.78F, 1.00F};
  ImVec4 muted_rgba = {0.50F, 0.52F, 0.60F, 1.00F};
  ImVec4 error_rgba = {1.00F, 0.45F, 0.40F, 1.00F};
  ImFont* heading_font = nullptr;                                  // null: the font in use
  std::function<bool(const char* label, std::string&)> text_input; // empty: a plain field of one line
  std::function<bool()> cancelled; // whether the question being drawn is to close; when empty, Escape closes it
};

// A look preset sets several picture settings at once.
enum class LookPreset { kBestLooks, kSmooth };

// Lists the settings on a category's page, as indexes of the registry.
std::vector<std::size_t> VisibleSettings(const settings::Registry& registry, settings::Category category,
                                         const Options& options);

i18n::Text PresetName(settings::Preset preset);
std::string PresetExplanation(settings::Preset preset);
std::string ValueForPeople(const settings::Registry& registry, std::size_t i, const settings::Value& value);

int ApplyLookPreset(settings::Registry& registry, LookPreset preset); // how many settings it changed

// Gives the preset to switch to now: the one that was clicked or, where that would replace the user's own changes, the
// one for which he has agreed to that. It draws the question, so call it in every frame.
std::optional<settings::Preset> AskBeforeSwitch(const settings::Registry& registry,
                                                std::optional<settings::Preset> clicked, const Options& options);
bool DrawPresetChooser(settings::Registry& registry, const Options& options);
// Begins the table for `DrawSettingRow`, which `ImGui::EndTable` ends. In a narrow table each control is below its
// text.
bool BeginSettingRows(const char* id);
bool DrawSettingRow(settings::Registry& registry, std::size_t i, const Options& options);
bool DrawCategory(settings::Registry& registry, settings::Category category, const Options& options);

// Takes the settings of one page, or all of them, back to the preset's values.
void ResetCategory(settings::Registry& registry, settings::Category category, const Options& options);
void ResetToPreset(settings::Registry& registry);

} // namespace engine::settings_ui
