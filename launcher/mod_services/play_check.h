// Checks the mods that the next game will use.
#pragma once

#include "launcher/mod_services/desk.h"

namespace launcher::modupd {

class PlayCheck {
public:
  explicit PlayCheck(Desk& desk) : desk_(desk) {}

  // Starts a check of each mod that the game will use, unless it was checked as it is now. True when all were: call it
  // again until then.
  bool CheckTheRest();

private:
  std::vector<std::string> UncheckedMods() const;
  void Check(const std::string& id);

  Desk& desk_;
  std::vector<std::string> left_out_; // of the next game, as the player wants it
};

} // namespace launcher::modupd
