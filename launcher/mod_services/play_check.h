// Checks the mods that the next game will use.
#pragma once

#include "launcher/mod_services/desk.h"

namespace launcher::modupd {

class PlayCheck {
public:
  explicit PlayCheck(Desk& desk) : desk_(desk) {}

  // Tells whether each mod that the game will use was checked as it is now. If not, starts the checks: ask again after
  // them.
  bool IsDone();

private:
  std::vector<std::string> UncheckedMods() const;
  void Check(const std::string& id);

  Desk& desk_;
  std::vector<std::string> left_out_; // of the next game, as the player wants it
};

} // namespace launcher::modupd
