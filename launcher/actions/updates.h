// The versions of the program: those that are installed, and the one that is offered.
#pragma once

#include "engine/update/layout.h"
#include "launcher/background.h"
#include "launcher/game/game_info.h"
#include "launcher/look/answer.h"

namespace launcher {

enum class UpdateState { kNone, kChecking, kNewest, kOffered, kInstalling, kInstalled, kFailed };

struct VersionsState {
  struct UpdateNews {
    UpdateState state = UpdateState::kNone;
    engine::update::Manifest manifest;
    Text message;
    bool offer = false; // its window is to open
  };

  std::string NewestInstalled() const;
  std::string FolderVersionOf(const std::string& folder) const;
  void StartUpdateCheck(bool asked);
  void SkipUpdate();
  void ReadUpdaterState();
  void SaveUpdaterState() const;

  const GameInfo& info;
  engine::update::Layout layout;
  Progress<std::uint64_t> update_progress; // bytes
  std::atomic<bool> update_unpacking{false};
  UpdateState update_state = UpdateState::kNone;
  engine::update::Manifest update_manifest;
  Text update_message;
  ScrollTarget update_answer; // what came of "Check now"
  bool updates_asked = false;
  bool ask_updates = false; // requests to open a window
  bool open_offer = false;
  bool tell_failure = false; // to a player who has just said yes to checks
  bool open_go_back = false;
  std::string skipped_version;
  std::string update_folder;
  Text restart_message;

  Job<UpdateNews> update_job;
};

} // namespace launcher
