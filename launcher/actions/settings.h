// The launcher's settings, and what the player was asked at the first start.
#pragma once

#include "engine/settings/settings.h"
#include "launcher/game/game_info.h"

#include <optional>

namespace launcher {

struct SettingsState {
  void ReadSettings();
  void TakeOthersSettings();    // which the game, or another launcher, has saved
  void SaveSettingsIfChanged(); // a failure is told once for each change, not with every frame
  void SaveSettings();          // tries again what couldn't be saved before

  const GameInfo& info;
  engine::settings::Registry settings;
  engine::settings::SavedState saved_settings; // as last saved, or tried to be
  engine::settings::SavedState settings_in_file;
  std::optional<std::string> settings_file_text; // as last read or written
  std::vector<std::string> settings_messages;    // notes about settings.ini
  Text settings_error;                           // why it couldn't be saved
  bool settings_existed = false;
  std::optional<std::string> followed_language;
};

// Which questions of the first start were answered, and which were closed. launcher.ini keeps that.
struct FirstStartState {
  void ReadLauncherState();
  void SaveLauncherState() const;

  const GameInfo& info;
  bool preset_asked = false;
  bool preset_pending = false;
  bool data_asked = false;
  bool data_pending = false;
};

} // namespace launcher
