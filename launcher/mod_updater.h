// Looks for newer versions of mods, installs them, and turns mods on with what they need.
#pragma once

#include "engine/mods/mod_list.h"

#include <imgui.h>

#include <functional>
#include <utility>

namespace engine::modcheck {
struct GameRules;
}

namespace launcher::modupd {

// What the launcher lends to the windows of the mod updater and the mod tools.
struct Ui {
  float scale = 1;
  ImVec4 good, warn, bad, dim;
  std::function<void(const char* text)> title;
  std::function<void(const std::string& text)> text;
  std::function<bool(const char* label)> primary_button;
  std::function<bool()> back_pressed;
  std::function<bool()> script_close;
};

struct Host {
  std::filesystem::path mods_folder;
  std::filesystem::path state_folder;
  const engine::modcheck::GameRules* rules = nullptr;
  bool read_only = false;
  engine::mods::ModList* mod_list = nullptr;
  const std::vector<engine::mods::ModFolder>* mods = nullptr;
  std::function<std::string()> target; // empty while the disc isn't known
  std::function<std::vector<std::pair<std::string, std::filesystem::path>>()> slots;
  std::function<void()> save_mod_list;
  std::function<void()> reload_mods;
  std::function<void(const std::string& text)> log;
  std::function<void(const std::filesystem::path& name, bool save, std::function<void(const std::string& path)> done)>
      choose_file;
  std::function<void(const std::string& text)> notice;
};

// The version that the last update of a mod replaced.
struct PreviousInfo {
  bool exists = false;
  std::string version;
  std::string date;
};

class Updater {
public:
  void Init(const Host& host);
  void OnStart();
  bool WaitPending() const;
  void Poll();
  void Draw(const Ui& ui);
  void DoStep(const std::string& name, const std::string& argument, bool& ok);

  void RequestCheck(bool by_player);
  bool Offers(const std::string& id, std::string& version, std::string* text) const;
  PreviousInfo Previous(const std::string& id) const;
  void BeginTurnOn(const std::string& id);
  void SortList(bool report);
  void AskRollBack(const std::string& id);
  void StartExport();
  void StartImport();
};

} // namespace launcher::modupd
