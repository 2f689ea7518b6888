// The launcher's settings, its language, and its own memory of what it has asked the player.
#include "base/files.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"

#include <utility>

namespace launcher {

using base::Fmt;
using engine::i18n::Tr;

namespace {

constexpr char kPresetAsked[] = "preset_asked=yes";
constexpr char kPresetPending[] = "preset_pending=yes";
constexpr char kDataAsked[] = "data_asked=yes";
constexpr char kDataPending[] = "data_pending=yes";

std::filesystem::path SettingsFile(const GameInfo& info) { return info.settings_folder / "settings.ini"; }

// Reads settings.ini, or returns nothing when it can't be read.
std::optional<std::string> SettingsText(const GameInfo& info) {
  constexpr std::uint64_t kLongestSettings = 16 << 20;
  std::error_code error;
  return base::ReadTextFile(SettingsFile(info), kLongestSettings, error);
}

// Adds only the player's own changes to the file: the running game and a second launcher write it too.
bool WriteSettings(SettingsState& state) {
  if (SettingsText(state.info) != state.settings_file_text) {
    const engine::settings::SavedState before = state.settings_in_file;
    before.KeepChanges(state.settings, [&] { state.ReadSettings(); });
    state.saved_settings.Remember(state.settings);
  }
  if (!state.settings.Save(state.info.settings_folder)) return false;
  state.settings_file_text = state.settings.FileText();
  state.settings_in_file.Remember(state.settings);
  return true;
}

void SaveOrTellWhyNot(SettingsState& state) {
  state.saved_settings.Remember(state.settings);
  state.settings_error = {};
  state.settings_messages = state.settings.report.problems; // without those of the try before
  if (state.info.player_files_read_only) {
    Log("settings: " + state.info.read_only_notice);
  } else if (WriteSettings(state)) {
    state.settings_existed = true;
  } else {
    state.settings_error = Text("Your settings couldn't be saved to %s.", SettingsFile(state.info));
  }
}

std::string Line(std::string_view text) { return std::string(text) + "\r\n"; }

// Makes texts anew that were put together in the language before.
void RenewTexts(App& app) {
  app.Set(ModReviewState{});
  app.LookAtReports(true);
  if (app.info.saves.edit_reword) app.info.saves.edit_reword(app.edit);
}

} // namespace

void App::LoadSettings() {
  settings.warn = [this](const std::string& text) {
    settings_messages.push_back(text);
    Log("settings: " + text);
  };
  info.register_settings(settings);
  ReadSettings();
  // A file that can't be read is no sign of a new player.
  settings_existed = settings.report.found || settings.report.unreadable;
  if (!info.command_line_disc.empty() && settings.SetText("system.disc_path", info.command_line_disc)) {
    Log("disc from the command line: " + info.command_line_disc);
  }
  FollowLanguage();
  const std::string file = SettingsFile(info).string();
  const bool unreadable = settings.report.unreadable;
  Log(unreadable         ? "couldn't read " + file + ": the defaults (Original)"
      : settings_existed ? "read " + file
                         : "no " + file + " yet: the defaults (Original)");
}

void SettingsState::ReadSettings() {
  settings_messages.clear();
  settings_file_text = SettingsText(info);
  settings.Load(info.settings_folder);
  settings_in_file.Remember(settings);
  saved_settings.Remember(settings);
}

void SettingsState::TakeOthersSettings() {
  if (!settings_error.empty() || info.player_files_read_only) return;
  if (SettingsText(info) != settings_file_text) ReadSettings();
}

void SettingsState::SaveSettingsIfChanged() {
  if (saved_settings.Changed(settings)) SaveOrTellWhyNot(*this);
}

void SettingsState::SaveSettings() {
  if (!settings_error.empty() || saved_settings.Changed(settings)) SaveOrTellWhyNot(*this);
}

void App::SaveAgain() {
  SaveSettings();
  if (!mods_error.empty()) SaveMods();
}

void App::FollowLanguage() {
  const std::size_t i = settings.Find(info.extra.language_setting);
  if (i == engine::settings::npos) return;
  const std::string language = settings.ValueText(i);
  if (language == followed_language) return;
  const bool is_first = !std::exchange(followed_language, language);
  const bool translated = engine::i18n::SetLanguage(language);
  if (!is_first) RenewTexts(*this);
  Log("language: " + language + (translated ? " (texts of this port translated)" : " (English)"));
}

void App::ChoosePreset(engine::settings::Preset preset) {
  settings.ApplyPreset(preset);
  SaveSettingsIfChanged();
  // The choice makes the file even where it changed nothing.
  if (!settings_existed && !info.player_files_read_only) SaveOrTellWhyNot(*this);
  preset_asked = true;
  preset_pending = false;
  SaveLauncherState();
  Log("preset chosen in the first window: " + engine::settings_ui::PresetName(preset).English());
}

void FirstStartState::ReadLauncherState() {
  preset_asked = preset_pending = data_asked = data_pending = false;
  for (const std::string& line : LinesIn(info.settings_folder / "launcher.ini")) {
    preset_asked |= line == kPresetAsked;
    preset_pending |= line == kPresetPending;
    data_asked |= line == kDataAsked;
    data_pending |= line == kDataPending;
  }
}

void FirstStartState::SaveLauncherState() const {
  if (info.player_files_read_only) return;
  std::string text =
      Line("# The launcher's own memory. Delete this file to be asked \"How do you want to play?\" again.");
  if (preset_asked) {
    text += Line(kPresetAsked);
  } else if (preset_pending) {
    text += Line(kPresetPending);
  }
  if (data_asked) {
    text += Line(kDataAsked);
  } else if (data_pending) {
    text += Line(kDataPending);
  }

  std::error_code error;
  std::filesystem::create_directories(info.settings_folder, error);
  if (base::ReplaceFile(info.settings_folder / "launcher.ini", std::string_view(text))) {
    Log("launcher.ini couldn't be saved in " + info.settings_folder.string());
  }
}

} // namespace launcher
