// Checks mods and packs them for others.
#pragma once

#include "engine/mods/load.h"
#include "launcher/mod_updater.h"

namespace launcher::modtools {

// Declares the set of tools that checks and packs mods, together with what it borrows for that:
// folders, pointers to the rules and the mod list, and callbacks for the disc, the choice of a zip
// and messages. Init receives all of it as one Host.
struct Host {
  std::filesystem::path mods_folder;
  const engine::modcheck::GameRules* rules = nullptr;
  const std::vector<engine::mods::ModFolder>* mods = nullptr;
  std::function<std::string()> disc_path;
  std::function<bool()> disc_busy;
  std::function<bool(const std::string& disc, engine::mods::LoadOptions& out, std::string& error)> open_disc;
  std::function<void()> close_disc;
  // The chosen path comes back through `done`, not as a return value, so the answer may arrive in
  // a later frame.
  std::function<void(const std::string& suggested_name, std::function<void(const std::string& path)> done)> choose_zip;
  std::function<void(const std::filesystem::path& path)> show_in_system;
  std::function<void(const std::string& id)> turn_on;
  std::function<void(const std::string& text)> notice;
  std::function<void(const std::string& text)> log;
  std::filesystem::path work_folder;
};

class Tools {
public:
  void Init(const Host& host);
  bool WaitPending() const;
  bool Busy() const;
  void Poll();
  void Draw(const modupd::Ui& ui);
  void DoStep(const std::string& name, const std::string& argument, bool& ok);

  void StartCheck(const std::string& id);
  void StartPack(const std::string& id);
  void BeforeOn(const std::string& id);
};

} // namespace launcher::modtools
