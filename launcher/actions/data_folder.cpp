// The folder that holds all of the player's data.
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "platform/user_folder.h"

namespace launcher {

using engine::i18n::Tr;

namespace {

void TellMissing(App& app) {
  app.data_message_ok = false;
  app.data_message = Tr("This version of the launcher can't do that yet.");
}

} // namespace

bool App::DataLocked(std::string& reason) {
  if (play_pending || SavesInUse()) {
    reason = Tr("Close the game first: it has the memory card open.");
  } else if (info.player_files_read_only) {
    reason = Tr("Test run on the player's own files: the data is not changed.");
  } else if (data_busy) {
    reason = Tr("Your data is being copied.");
  } else if (background.preparing || background.shaders_pending) {
    reason = Tr("The launcher is still preparing pictures for your disc; try again in a minute.");
  } else {
    return false;
  }
  return true;
}

void App::AskMoveData(bool /*portable*/) { TellMissing(*this); }

void App::AskRemoveData() { TellMissing(*this); }

void App::OpenDataFolder() {
  const std::filesystem::path folder = PortUser_Folder(info.name.c_str());
  std::error_code error; // shows when the folder doesn't open
  std::filesystem::create_directories(folder, error);
  OpenInSystem(folder);
}

} // namespace launcher
